#pragma once

#include <functional>
#include <map>
#include <string>

// A file as it may lie on a share of another computer, in a cloud or on a phone.
struct SharedFile {
    std::string content = {};
    bool hides_size = false; // it has 0 bytes until somebody reads it
    int failures = 0;        // so many times its second half can't be read
    int reads = 0;           // of that half, before it fails
    bool ends_early = false; // instead of failing, as when an FTP server breaks off
    bool has_inode = true;   // a number by which it is told from others
    bool in_one_go = false;  // each read has to begin where the one before has ended
    bool is_refused = false; // when it is opened, though its mode allows that
    bool in_turns = false;   // while somebody has it open, nobody else can open it
    bool is_renamed = false; // since the names in the folder were read
    bool ends_list = false;  // the names from this one on can't be read
};

// Runs a part of a test in a process of its own that sees these files, by their names, in the folder it is given. The
// volume tells that it has 0 of 0 blocks. kind: of the file system, "fuse" or "fuse.gocryptfs" for example. Skips the
// test where the system doesn't let us mount it.
void OnShare(const std::map<std::string, SharedFile>& files, const std::function<void(const std::string& folder)>& body,
    const char* kind = "fuse");

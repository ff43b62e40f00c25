#pragma once

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <ctime>
#include <fcntl.h>
#include <string>
#include <sys/stat.h>

// When the first file of the list was added, or the program began. The window may be open for days, and the photos of
// today are younger than it is.
inline std::atomic<time_t> g_list_start = std::time(nullptr);

// Whether nobody has written, moved or copied a file since then. When it has changed all the same, it is another one:
// the memory cards of a camera often have the same name, and so their files the same paths.
inline bool LIsOlderThanList(const std::string& path)
{
    // Copies may keep the first time, on memory sticks also the second one; each is 0 where it isn't known.
    struct statx file;
    return statx(AT_FDCWD, path.c_str(), 0, STATX_MTIME | STATX_CTIME | STATX_BTIME, &file) == 0 &&
           std::max({file.stx_mtime.tv_sec, file.stx_ctime.tv_sec, file.stx_btime.tv_sec}) < g_list_start;
}

// A song or film that is changed or unplugged while it is read may seem to end there, or go on in silence. The file
// tells.
struct FileState {
    explicit FileState(const std::string& path)
    {
        // Of a film that it has copied to a Windows share, this computer may remember a wrong time until it asks there.
        struct statx of_server;
        statx(AT_FDCWD, path.c_str(), AT_STATX_FORCE_SYNC, STATX_MTIME, &of_server);
        error = stat(path.c_str(), &status) == 0 ? 0 : errno;
        is_older_than_list = LIsOlderThanList(path);
    }
    bool operator==(const FileState& other) const
    {
        return error == other.error && status.st_size == other.status.st_size &&
               status.st_mtim.tv_sec == other.status.st_mtim.tv_sec &&
               status.st_mtim.tv_nsec == other.status.st_mtim.tv_nsec;
    }

    struct stat status = {};
    int error = 0;
    bool is_older_than_list = false;
};

inline constexpr const char* kAnotherFile =
    "another file has taken its place. Remove it from the list and add it again, or copy what lies on discs and memory "
    "cards to the hard drive first";
// The window notices the new length by itself. Added again, it would lose its place, its titles and its chapters.
inline constexpr const char* kIsShorter = "It is shorter than when it was added. If it is whole, try again";

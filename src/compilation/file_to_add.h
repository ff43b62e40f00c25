#pragma once

#include "foundation/files/file_state.h"
#include "foundation/person.h"
#include "foundation/texts/dates.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// A file or folder that is to go into the compilation.
struct FileToAdd {
    std::string path;
    uint64_t size = 0;
    LDateTime time = 0; // of its last change, or of its making: as the person has chosen
    LListedFile listed = {};
    time_t touched = 0; // written or moved, as far as this computer knows without asking a share again
    bool is_folder = false;
    bool has_content = false;       // pipes and devices have none that a disc could hold, nor have links to nothing
    std::string withheld = {};      // why its content can't be had, though the file is there
    int error = 0;                  // why nothing is known of it, or why it can't be read, as errno tells it
    std::string drive = {};         // on whose disc it lies; empty: elsewhere
    uint64_t device = 0, inode = 0; // the same for all names of one file
    std::string absent_disk = {};   // why what belongs there may be missing, when its content was asked for

    // Of a folder, when it was asked for: by name, without links to a folder that they lie in.
    std::vector<FileToAdd> content = {};
    int content_error = 0; // why that isn't all, as errno tells it
};

// Whether the person wants the time of a file's making on the disc, not of its last change.
bool WantsCreationTime();

FileToAdd ExamineFile(const std::string& path, bool with_creation_time = WantsCreationTime());

// The same for many, in their order. Several are asked for at once: another computer, or an old disk, takes its time
// for each, and one that doesn't answer holds up nobody who cancels. None then.
std::vector<FileToAdd> ExamineFiles(LPerson& person, const std::vector<std::string>& paths);
std::vector<FileToAdd> ExamineFiles(
    LTaskProgress& progress, const std::vector<std::string>& paths, bool with_content = false);

// Whether this file or folder comes along when the folder is added that it lies in.
bool ComesWithItsFolder(const std::string& path);

// Why a file can't be read; empty when it can.
std::string FindReasonNotToRead(const FileToAdd& item);

// What lies on a disc is never edited, either.
bool IsNeverEditedSince(const FileToAdd& item, const LListedFile& listed);

// Where a link leads that leads to nothing; empty for everything else.
std::string FindDeadLink(const FileToAdd& item);

// Projects need the whole path, and discs a name, which "." and "folder/" don't tell.
std::string FindWholePath(const std::string& path);

// The lines of a text file with a path in each; none when it can't be read or is something else.
std::optional<std::vector<std::string>> ReadPathList(const std::string& list);

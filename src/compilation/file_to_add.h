#pragma once

#include "foundation/texts/dates.h"
#include "foundation/threads/task_progress.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// A file or folder that is to go into the compilation.
struct FileToAdd {
    std::string path;
    uint64_t size = 0;
    LDateTime time = 0; // of its last change, or of its making: as the person has chosen
    bool is_folder = false;
    bool has_content = false; // pipes and devices have none that a disc could hold, nor have links to nothing
    int error = 0;            // why nothing is known of it, as errno tells it
};

// Whether the person wants the time of a file's making on the disc, not of its last change.
bool WantsCreationTime();

FileToAdd ExamineFile(const std::string& path, bool with_creation_time = WantsCreationTime());

// The same for many, in their order. Several are asked for at once: another computer, or an old disk, takes its time for
// each. None when it is cancelled.
std::vector<FileToAdd> ExamineFiles(LTaskProgress& progress, const std::vector<std::string>& paths);

// Where a link leads that leads to nothing; empty for everything else.
std::string FindDeadLink(const FileToAdd& item);

// Whether this is a link to a folder that it lies in.
bool LeadsBack(const std::string& folder);

// Projects need the whole path, and discs a name, which "." and "folder/" don't tell.
std::string FindWholePath(const std::string& path);

// The lines of a text file with a path in each; none when it can't be read.
std::optional<std::vector<std::string>> ReadPathList(const std::string& list);

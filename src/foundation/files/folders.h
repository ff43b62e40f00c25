#pragma once

#include "foundation/files/folder_iterator.h"
#include "foundation/threads/task_progress.h"

#include <cstdint>
#include <string>

bool LFileExists(const std::string& path);
bool LIsFolder(const std::string& path);
bool LCanWriteInFolder(const std::string& path); // tried with a file of its own
uint64_t LGetVolumeFreeSpace(const std::string& path);
std::string LGetMountPoint(const std::string& path);

// An existing target is replaced in one step; a link is copied as a link.
bool LCopyFile(const std::string& source, const std::string& target);
// Refuses to copy a folder into itself. Afterwards the source may be deleted: the copy outlives a power cut.
bool LCopyFolder(const std::string& source, const std::string& target);
// A file or a folder, also to another disk, to a path that is free. When that fails, the source stays whole. The half of
// a folder, as a crash may leave it, ends in ".part".
bool LMove(const std::string& source, const std::string& target);
bool LCreateFolder(const std::string& path);     // with its parents; false when it exists already
bool LMakeTreeWritable(const std::string& path); // for the user

// These never follow a link out of the folder. True when the folder itself is gone.
bool LDeleteFolder(const std::string& path);
bool LDeleteFolderForce(const std::string& path); // also what is write-protected
bool LDeleteFolderFiles(const std::string& path); // the files in it, then the folder if it is empty

// What somebody has locked, such as an LWorkFolder, stays.
LTaskResult LDeleteOldFiles(LTaskProgress& progress, const std::string& folder, int64_t age_in_seconds);
LTaskResult LDeleteOldFilesAndFolder(LTaskProgress& progress, const std::string& folder, int64_t age_in_seconds);

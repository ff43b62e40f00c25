#pragma once

#include "foundation/threads/task_progress.h"

#include <string>

// Unpacking Zip archives with the system's unzip, which keeps every entry inside the folder. Files that exist there are
// replaced. True only when all of it has been unpacked.
bool LUnzipFile(const std::string& archive, const std::string& folder);

// One entry by its exact name; an empty name stands for all.
bool LUnzipFileEntry(const std::string& archive, const std::string& entry, const std::string& folder);

LTaskResult LExtractZipWithProgress(LTaskProgress& progress, const std::string& archive, const std::string& folder);

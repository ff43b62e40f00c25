#pragma once

#include "foundation/threads/task_progress.h"

#include <memory>
#include <string>

class FFmpegReader;

// What every way into a film begins with. Null for what is neither film nor sound.
std::unique_ptr<FFmpegReader> OpenMediaFile(LTaskProgress& progress, const std::string& path);

void ShowProtectedError(LTaskProgress& progress, const std::string& path);

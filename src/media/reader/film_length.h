#pragma once

#include "foundation/threads/task_progress.h"
#include "video/settings/video_output_settings.h"

#include <string>

// How long a film is, in milliseconds. Where the file doesn't state that, it is read to its end: minutes for a long
// recording. Failed is what is no film; the task tells the person only what else is wrong,
// also when a part of the film can't be shown.
LTaskResult ScanVideoDuration(
    LTaskProgress& progress, const std::string& path, int64_t& duration, LFilmLook* look = nullptr);

// The same for the sound of any file; 0 when there is none.
int64_t GetMediaAudioDuration(LTaskProgress& progress, const std::string& path);

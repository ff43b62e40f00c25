#pragma once

#include "foundation/threads/task_progress.h"
#include "video/settings/video_output_settings.h"

// Whether a film can be written as the settings say, before any work begins. When something is missing, the task's
// ShowError names the package that brings it.
LTaskResult EnsureEncoderComponents(LTaskProgress& progress, const VideoOutputSettings& settings, bool with_sound);

bool HasEncoder(int32_t codec); // by our numbers; false without FFmpeg, too

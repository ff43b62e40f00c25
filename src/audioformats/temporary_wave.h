#pragma once

#include "foundation/files/file.h"
#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

// The sound of a WAV file that was unpacked into a temporary one, which lives as long as the source: read by our own
// reader or, where that has no decoder, by FFmpeg.
LSoundSource LOpenTempWaveFile(LFile file, LTaskProgress& progress);

// Copies bytes from where one file stands to where the other does. False when they aren't all there, or when the task
// is cancelled.
bool LCopyFileBytes(LTaskProgress& progress, LFile& from, LFile& to, int64_t byte_count);

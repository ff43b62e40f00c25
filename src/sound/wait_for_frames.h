#pragma once

#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

// How many frames of a source can be read now, at most so many. Waits while it has none but still grows: 0 means its
// end, or that the task has been cancelled. A length may change as the source is read, so ask before each block.
int64_t LWaitForFrames(LTaskProgress& progress, const LSoundSource& source, int64_t most);

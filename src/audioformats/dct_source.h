#pragma once

#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

#include <string>

// The sound of a ".dct" dictation. When several people were recorded, each has a channel.
LSoundSource LOpenDctSource(const std::string& path, LTaskProgress& progress);

#pragma once

#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

#include <string>

// The sound of a ".dart" dictation.
LSoundSource LOpenDartSource(const std::string& path, LTaskProgress& progress);

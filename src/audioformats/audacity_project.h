#pragma once

#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

#include <string>

// All tracks of an Audacity project, mixed to one channel. The person hears of pieces that are missing; there is
// silence in their place.
LSoundSource LImportAudacityProject(const std::string& path, LTaskProgress& progress);

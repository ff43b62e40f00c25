#pragma once

#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

#include <string>

// The sound of a file that we have no reader for: of whatever FFmpeg can decode, films included. It is decoded while it
// is read, and any seek is exact. Large files of some formats have to be read once to know their length; then progress
// is asked whether to go on.
LSoundSource LOpenExtAudioFileSource(const std::string& path, LTaskProgress& progress);

#pragma once

#include "sound/sound_source.h"

#include <string>

// The sound of a file that we have no reader for: of whatever FFmpeg can decode, films included. It is decoded while it
// is read, and any seek is exact.
LSoundSource LOpenExtAudioFileSource(const std::string& path);

#pragma once

#include "sound/sound_source.h"

#include <string>

// The sound of a FLAC file. A damaged frame becomes silence of its length.
LSoundSource LOpenFlacSource(const std::string& path);

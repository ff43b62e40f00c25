#pragma once

#include "sound/sound_source.h"

#include <string>

// The sound of a ".ds2" dictation, of the standard mode; nobody has told how the better one is packed.
LSoundSource LOpenDs2Source(const std::string& path);

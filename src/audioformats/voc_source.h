#pragma once

#include "sound/sound_source.h"

#include <string>

// A recording of the sound cards of the nineties.
LSoundSource LOpenVocSource(const std::string& path);

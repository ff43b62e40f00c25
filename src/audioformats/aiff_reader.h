#pragma once

#include "sound/sound_source.h"

#include <string>

// The sound of an AIFF or AIFC file whose samples are not compressed.
LSoundSource LOpenAiffSource(const std::string& path);

#pragma once

#include "sound/sound_source.h"

#include <string>

// The sound of an AU file, also of those that Audacity keeps in its projects.
LSoundSource LOpenAuSource(const std::string& path);

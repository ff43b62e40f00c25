#pragma once

#include "sound/sound_source.h"

#include <string>

bool LIsAuFile(const std::string& path); // whatever it is called

// The sound of an AU file, also of those that Audacity keeps in its projects.
LSoundSource LOpenAuSource(const std::string& path);

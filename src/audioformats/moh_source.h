#pragma once

#include "sound/sound_source.h"

#include <string>

// The sound of a ".moh" file: speech in segments that are decoded when it is opened.
LSoundSource LOpenMohSource(const std::string& path);

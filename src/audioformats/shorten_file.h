#pragma once

#include "sound/sound_source.h"

#include <string>

class LTaskProgress;

// A song that was packed with Shorten, as many concerts were passed on.
LSoundSource LOpenShortenFile(const std::string& path, LTaskProgress& progress);

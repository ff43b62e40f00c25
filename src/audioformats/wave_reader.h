#pragma once

#include "sound/sound_source.h"

#include <string>

// The source has an error when the file can't be read, is damaged, or needs a decoder that isn't here.
LSoundSource LOpenWaveFile(const std::string& path);

// What the samples of a WAV file are packed with, for people: "Microsoft PCM Format".
std::string LWaveFormatName(const std::string& path);

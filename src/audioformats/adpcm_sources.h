#pragma once

#include "foundation/files/file.h"
#include "sound/sound_source.h"

#include <string>

// Speech of telephone systems: four bits a sample, and no header that would tell the rate. There is one channel.
LSoundSource LOpenVoxFile(const std::string& path, int32_t sample_rate);

// The IMA's ADPCM of a WAV file with one channel, from where the file stands.
LSoundSource LOpenImaAdpcmWave(LFile file, int64_t data_size, int32_t sample_rate, int block_align);

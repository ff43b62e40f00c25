#pragma once

#include "sound/sound_writer.h"

#include <string>

// Writes whole numbers of 8, 16, 24 or 32 bits: the next size that holds the wanted bits. The file takes its name once
// it is finished; what had this name before stays until then.
LPtr<LSoundWriter> LCreateWavWriter(const std::string& path, int32_t sample_rate, uint8_t channels, int bits);

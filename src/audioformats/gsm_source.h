#pragma once

#include "foundation/files/file.h"
#include "sound/sound_source.h"

#include <string>

LSoundSource LOpenGsmSource(const std::string& path);

// GSM 6.10 in a WAV file, from where the file stands.
LSoundSource LMakeWavGsmSource(LFile file, int64_t data_size, int32_t sample_rate);

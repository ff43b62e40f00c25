#pragma once

#include "sound/sound_source.h"

// Brings a source to a sample rate (0: 44100) and a count of channels. The result may exceed full scale: put the
// limiter behind it before samples become whole numbers.
LSoundSource LConvertSoundFormat(const LSoundSource& source, int32_t sample_rate, uint8_t channels);

#pragma once

#include "sound/sound_source.h"

// Brings a film's sound to a sample rate (0: 44100) and a count of channels, mixed as FFmpeg's encoders expect it. The
// result may exceed full scale.
LSoundSource LConvertFilmSound(const LSoundSource& sound, int32_t sample_rate, uint8_t channels);

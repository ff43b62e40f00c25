#pragma once

#include "sound/sound_source.h"

// Gives a source another sample rate.
class LResamplerPlugin {
public:
    explicit LResamplerPlugin(int32_t sample_rate) : m_sample_rate(sample_rate > 0 ? sample_rate : 44100) {}

    LSoundSource CreateFilter(const LSoundSource& input) const; // the input itself when there is nothing to do

private:
    int32_t m_sample_rate;
};

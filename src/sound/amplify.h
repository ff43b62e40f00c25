#pragma once

#include "sound/sound_source.h"

// Makes a source louder or quieter by a fixed factor.
class LAmplifyPlugin {
public:
    explicit LAmplifyPlugin(float gain) : m_gain(gain) {}

    LSoundSource CreateFilter(const LSoundSource& input) const;

private:
    float m_gain;
};

#pragma once

#include "sound/sound_source.h"

// Mixes the channels of a source into more or fewer.
class LChannelConverterPlugin {
public:
    explicit LChannelConverterPlugin(uint8_t channels) : m_channels(channels) {}

    LSoundSource CreateFilter(const LSoundSource& input) const; // the input itself when there is nothing to do

private:
    uint8_t m_channels;
};

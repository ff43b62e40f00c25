#pragma once

#include "sound/sound_source.h"

#include <vector>

struct LSoundConcatEntry {
    LSoundSource source;
    int64_t fallback_length = 0; // milliseconds of silence in place of a source that has an error
};

// Plays sources one after the other.
LSoundSource LMakeConcatSource(const std::vector<LSoundConcatEntry>& entries, int32_t sample_rate, uint8_t channels);

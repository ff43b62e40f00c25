#pragma once

#include "sound/levels.h"
#include "sound/sound_source.h"

// Keeps every sample within a threshold. It looks ahead, so the sound is turned down before a loud place, not cut off
// there.
class LLimiterPlugin {
public:
    explicit LLimiterPlugin(float threshold = kSoundFullScale) : m_threshold(threshold) {}

    LSoundSource CreateFilter(const LSoundSource& input) const; // the input itself when it can't exceed the threshold

private:
    float m_threshold;
};

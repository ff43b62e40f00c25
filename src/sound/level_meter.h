#pragma once

#include <cstdint>
#include <vector>

// Of each channel, in decibels from -127 (silence) to 127.
using LLevels = std::vector<int8_t>;

// Tells 30 times a second how loud a sound is.
class LLevelMeter {
public:
    LLevelMeter(int32_t sample_rate, uint8_t channels)
        : m_interval(sample_rate / 30), m_squares(channels), m_levels(channels, -127)
    {
    }

    bool Add(const float* samples, int64_t frames); // true when there are new levels
    const LLevels& Levels() const { return m_levels; }

private:
    const int64_t m_interval; // frames
    int64_t m_frames = 0;     // since the last levels
    std::vector<double> m_squares;
    LLevels m_levels;
};

#include "sound/level_meter.h"

#include "sound/levels.h"

#include <algorithm>
#include <cmath>
#include <utility>

static int8_t ToDecibels(double mean_square)
{
    constexpr double kZeroDecibels = 0.03154787; // twelve below a full sine
    if (mean_square == 0)
        return -127;
    return int8_t(std::clamp(10 * std::log10(mean_square / kZeroDecibels), -127., 127.));
}

bool LLevelMeter::Add(const float* samples, int64_t frames)
{
    const int channels = int(m_squares.size());
    for (int channel = 0; channel < channels; channel++)
        m_squares[channel] += double(LGetChannelMeanSquare(channel, samples, frames, channels)) * double(frames);
    m_frames += frames;
    if (m_frames == 0 || m_frames < m_interval)
        return false;
    for (int channel = 0; channel < channels; channel++)
        m_levels[channel] = ToDecibels(std::exchange(m_squares[channel], 0) / double(m_frames));
    m_frames = 0;
    return true;
}

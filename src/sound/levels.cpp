#include "sound/levels.h"

#include <algorithm>
#include <cmath>

float LGetPeakLevel(const float* samples, int64_t frames, int channels)
{
    const int64_t count = frames * channels;
    float peak = 0;
    for (int64_t i = 0; i < count; i++)
        peak = std::max(peak, std::abs(samples[i]));
    return peak;
}

float LGetMeanSquare(const float* samples, int64_t frames, int channels)
{
    return LGetChannelMeanSquare(0, samples, frames * channels, 1);
}

float LGetChannelMeanSquare(int channel, const float* samples, int64_t frames, int channels)
{
    double sum = 0;
    for (int64_t i = 0; i < frames; i++) {
        const double sample = samples[i * channels + channel];
        sum += sample * sample;
    }
    return frames > 0 ? float(sum / frames) : 0;
}

void LApplyGain(float* samples, size_t count, float gain)
{
    for (size_t i = 0; i < count; i++)
        samples[i] *= gain;
}

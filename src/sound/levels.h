#pragma once

#include <cstddef>
#include <cstdint>

// The largest sample that 16 bits can hold. What may exceed it passes the limiter before it becomes whole numbers.
constexpr float kSoundFullScale = 32767 / 32768.f;

float LGetPeakLevel(const float* samples, int64_t frames, int channels); // the largest sample, whatever its sign

// Of all samples, and of those of one channel. Their root is the RMS level.
float LGetMeanSquare(const float* samples, int64_t frames, int channels);
float LGetChannelMeanSquare(int channel, const float* samples, int64_t frames, int channels);

void LApplyGain(float* samples, size_t count, float gain);

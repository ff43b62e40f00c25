#pragma once

#include <cstddef>
#include <cstdint>

// The largest sample that 16 bits can hold. What may exceed it passes the limiter before it becomes whole numbers.
constexpr float kSoundFullScale = 32767 / 32768.f;

// The peak of sounds that may exceed full scale, nobody knows by how much: mixes, and files of real numbers.
constexpr float kNoFirmPeak = 16;

float LGetPeakLevel(const float* samples, int64_t frames, int channels); // the largest sample, whatever its sign

// Of all samples, and of those of one channel. Their root is the RMS level.
float LGetMeanSquare(const float* samples, int64_t frames, int channels);
float LGetChannelMeanSquare(int channel, const float* samples, int64_t frames, int channels);

void LApplyGain(float* samples, size_t count, float gain);

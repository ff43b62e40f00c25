/*
 * Gives tests sounds that are calculated from a function of frame and channel, and helpers to read
 * them and compare them with the output of sox. MakeSound wraps such a function, for instance one
 * from Tone, as a source; ReadFrames pulls interleaved samples out of it, and LargestDifference
 * measures how far they are from the printed ones. Reading moves the position that the source
 * keeps, so successive reads continue each other.
 */
#pragma once

#include "sound/sound_source.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <numbers>
#include <string>
#include <vector>

// A sound whose every sample a test calculates.
class MemorySound : public LSoundSourceBase {
public:
    using Function = std::function<float(int64_t frame, int channel)>;

    // The length counts frames, not samples. The function is called just for frames from 0 to
    // length - 1, so it needs no check of its own.
    MemorySound(int32_t sample_rate, uint8_t channels, int64_t length, Function sample, float peak = 1)
        : LSoundSourceBase(sample_rate, channels, peak), m_length(length), m_sample(std::move(sample))
    {
    }

    // Fills frames times channels floats. Outside the sound it writes silence and still moves on:
    // with a length of 3 and a position of 2, reading 3 frames gives one calculated frame and two
    // silent ones, and leaves the position at 5.
    void Read(float* buffer, int64_t frames) override
    {
        for (int64_t i = 0; i < frames; i++, m_position++)
            for (int channel = 0; channel < GetChannels(); channel++)
                *buffer++ = m_position >= 0 && m_position < m_length ? m_sample(m_position, channel) : 0;
    }
    LSoundTime GetPosition() const override { return m_position; }
    LSoundTime GetLength() const override { return m_length; }
    void Seek(LSoundTime frame) override { m_position = frame; }

protected:
    int64_t m_length;

private:
    Function m_sample;
    LSoundTime m_position = 0;
};

// The lambda copies its values because it outlives this call. All channels get the same sample:
// 1000 Hz at a rate of 48000 repeats every 48 frames and first peaks, at level, in frame 12.
inline MemorySound::Function Tone(double hertz, int32_t sample_rate, float level = 0.5f)
{
    return [=](int64_t frame, int) {
        return level * float(std::sin(2 * std::numbers::pi * hertz * double(frame) / sample_rate));
    };
}

inline LSoundSource MakeSound(
    int32_t sample_rate, uint8_t channels, int64_t length, MemorySound::Function sample, float peak = 1)
{
    return LSoundSource(std::make_shared<MemorySound>(sample_rate, channels, length, std::move(sample), peak));
}

// Starts where the source stands and leaves it that many frames further; call Seek first to read
// from elsewhere.
inline std::vector<float> ReadFrames(const LSoundSource& source, int64_t frames)
{
    std::vector<float> samples(frames * source->GetChannels(), NAN); // what isn't written shows
    source->Read(samples.data(), frames);
    return samples;
}

// From samples as "sox ... -t f32 -" prints them, multiplied by a factor.
inline double LargestDifference(const std::vector<float>& samples, const std::string& printed, double factor)
{
    // The text is raw bytes, four to a float, so 100 samples need 400 of them. Any other length
    // gives infinity, which exceeds every finite tolerance.
    if (samples.size() * sizeof(float) != printed.size())
        return INFINITY;
    double largest = 0;
    for (size_t i = 0; i < samples.size(); i++) {
        float sample;
        // Copied rather than cast, as the characters of a string needn't be aligned for a float.
        memcpy(&sample, &printed[i * sizeof sample], sizeof sample);
        largest = std::max(largest, std::abs(samples[i] - sample * factor));
    }
    return largest;
}

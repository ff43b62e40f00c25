#pragma once

#include "sound/sound_source.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <vector>

// How far samples may be from what reading straight through gives.
struct SoundTolerance {
    float difference = 0; // decoders that add noise of their own
    int shift = 0;        // formats whose times are too coarse to find every frame again
};

// Reads a place, and fails unless the whole request is filled and the position goes on by as much.
inline std::vector<float> ReadSound(const LSoundSource& source, int64_t frames)
{
    const LSoundTime start = source->GetPosition();
    constexpr float kUntouched = 1e9;
    std::vector<float> samples(size_t(frames + 1) * source->GetChannels(), kUntouched);
    source->Read(samples.data(), frames);
    EXPECT_EQ(source->GetPosition(), start + frames);
    EXPECT_EQ(std::count(samples.begin(), samples.end(), kUntouched), source->GetChannels())
        << frames << " frames from " << start;
    samples.resize(size_t(frames) * source->GetChannels());
    return samples;
}

// The largest difference between two sounds, when one is moved by that many frames.
inline float SoundDifference(const std::vector<float>& a, const std::vector<float>& b, int64_t shift, int channels)
{
    float largest = 0;
    for (int64_t i = 0; i < int64_t(a.size()); i++) {
        const int64_t other = i + shift * channels;
        if (other >= 0 && other < int64_t(b.size()))
            largest = std::max(largest, std::abs(a[i] - b[other]));
    }
    return largest;
}

// What every source has to keep, whatever it reads or changes. Returns its sound.
inline std::vector<float> CheckSoundSource(const LSoundSource& source, SoundTolerance tolerance = {})
{
    EXPECT_EQ(source->GetError(), kSoundHealthy);
    const int channels = source->GetChannels();
    const LSoundTime length = source->GetLength();
    constexpr LSoundTime kAround = 3000; // silence that is looked at on both sides

    source->Seek(-kAround);
    std::vector<float> all;
    while (source->GetPosition() < length + kAround) {
        const int64_t left = length + kAround - source->GetPosition();
        const std::vector<float> block = ReadSound(source, std::min<int64_t>(left, 8192));
        all.insert(all.end(), block.begin(), block.end());
    }
    const auto silence = [&](auto from, auto to) { return std::all_of(from, to, [](float s) { return s == 0; }); };
    EXPECT_TRUE(silence(all.begin(), all.begin() + kAround * channels)) << "before the start";
    EXPECT_TRUE(silence(all.end() - kAround * channels, all.end())) << "after the end";
    const float peak = std::abs(*std::ranges::max_element(all, {}, [](float s) { return std::abs(s); }));
    EXPECT_LE(peak, std::max(source->GetPeak(), 32768 / 32767.f));

    // To the start, to odd places, back and far ahead; in one piece and in two.
    for (LSoundTime place : {LSoundTime(0), length / 2 + 1, LSoundTime(1), length - 777, LSoundTime(-5), length / 3,
             LSoundTime(0), length + 5, length / 3 + 10000}) {
        if (place > length + kAround - 2000)
            continue;
        source->Seek(place);
        EXPECT_EQ(source->GetPosition(), place);
        std::vector<float> piece = ReadSound(source, 7);
        const std::vector<float> rest = ReadSound(source, 1993);
        piece.insert(piece.end(), rest.begin(), rest.end());

        float difference = 1e9;
        const int shift = place <= 0 ? 0 : tolerance.shift;
        for (int64_t by = -shift; by <= shift && difference > tolerance.difference; by++)
            difference = std::min(difference, SoundDifference(piece, all, place + kAround + by, channels));
        EXPECT_LE(difference, tolerance.difference) << "at " << place << " of " << length;
    }
    source->Seek(0);
    const std::vector<float> large = ReadSound(source, 20000);
    EXPECT_LE(SoundDifference(large, all, kAround, channels), tolerance.difference) << "a request above 8192 frames";
    source->Seek(0);
    return {all.begin() + kAround * channels, all.end() - kAround * channels};
}

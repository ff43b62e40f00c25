/*
 * Feeds the limiter sounds far over full scale and checks that the output stays under the
 * threshold, while quiet frames at a distance come through unchanged. The peak given to MakeSound
 * decides whether the limiter works at all, so the loud sounds state 16. Amplify is tested beside
 * it, as its output may exceed full scale and its peak has to tell so.
 */
#include "sound/limiter.h"

#include "sound/amplify.h"
#include "support/memory_sound.h"

#include <gtest/gtest.h>

TEST(Limiter, KeepsEverySampleBelowTheThreshold)
{
    // The bursts reach 12 / 3 = 4; the growing sound passes 1 at frame 10000 in one channel and at
    // 15000 in the other.
    const std::pair<const char*, MemorySound::Function> sounds[] = {
        {"all loud", [](int64_t, int) { return 2.f; }},
        {"one sample", [](int64_t frame, int) { return frame == 20000 ? -5.f : 0.5f; }},
        {"bursts", [](int64_t frame, int) { return frame % 7000 < 900 ? float(frame % 13) / 3 : 0.9f; }},
        {"growing", [](int64_t frame, int channel) { return float(frame) / (10000 + 5000 * channel); }},
    };
    for (const auto& [name, sound] : sounds) {
        for (int32_t rate : {8000, 44100, 192000}) {
            const LSoundSource limited = LLimiterPlugin().CreateFilter(MakeSound(rate, 2, 100000, sound, 16));
            const std::vector<float> samples = ReadFrames(limited, 60000);
            EXPECT_LE(LGetPeakLevel(samples.data(), 60000, 2), 0.99997f) << name << " at " << rate;
        }
    }
}

TEST(Limiter, LeavesQuietPlacesAsTheyAre)
{
    const auto sound = [](int64_t frame, int) { return frame == 50000 ? 3.f : float(frame % 100) / 101; };
    const LSoundSource limited = LLimiterPlugin().CreateFilter(MakeSound(44100, 1, 200000, sound, 16));
    EXPECT_EQ(limited->GetPosition(), 0);
    const std::vector<float> samples = ReadFrames(limited, 100000);
    EXPECT_EQ(limited->GetPosition(), 100000);
    EXPECT_EQ(limited->GetLength(), 200000);

    const auto is_same = [&](int64_t frame) { return samples[frame] == sound(frame, 0); };
    for (int64_t frame = 0; frame < 45000; frame++)
        ASSERT_TRUE(is_same(frame)) << frame;
    EXPECT_NEAR(samples[50000], kSoundFullScale, 1e-4);
    // The input here is 99 / 101 = 0.98. The 3 one frame later brings it down to about a third, so
    // the limiter must look ahead.
    EXPECT_LT(samples[49999], 0.4f); // turned down with its neighbours, not cut off
    for (int64_t frame = 60000; frame < 100000; frame++)
        ASSERT_TRUE(is_same(frame)) << frame;

    limited->Seek(45000);
    EXPECT_EQ(limited->GetPosition(), 45000);
    ReadFrames(limited, 4000);
    // The position is that of the frames given out, not of those read ahead.
    EXPECT_EQ(limited->GetPosition(), 49000);

    const LSoundSource quiet = MakeSound(44100, 1, 10, sound, kSoundFullScale);
    EXPECT_EQ(LLimiterPlugin().CreateFilter(quiet), quiet);
}

TEST(Amplify, MultipliesAndMayExceedFullScale)
{
    const LSoundSource source = MakeSound(44100, 2, 100, Tone(1000, 44100), 0.9f);
    const LSoundSource louder = LAmplifyPlugin(3).CreateFilter(source);
    const std::vector<float> samples = ReadFrames(louder, 100);
    EXPECT_FLOAT_EQ(samples[20], 3 * Tone(1000, 44100)(10, 0));
    // The peak is a bound and no measurement: 3 * 0.9 is over full scale and states 16, while
    // halving leaves 0.9.
    EXPECT_EQ(louder->GetPeak(), 16);
    EXPECT_EQ(LAmplifyPlugin(0.5f).CreateFilter(source)->GetPeak(), 0.9f);
}

/*
 * Checks that a join puts the first sound on the left channel and the second on the right and
 * lasts as long as the longer one. Where samples matter, they carry their frame number, so a
 * swapped side or a shifted frame shows at once.
 */
#include "sound/stereo_join.h"

#include "support/memory_sound.h"

#include <gtest/gtest.h>
#include <vector>

// Each frame has its number, in thousandths, on all channels.
static LSoundSource Make(int32_t sample_rate, uint8_t channels, int64_t length, float sign)
{
    return MakeSound(sample_rate, channels, length, [sign](int64_t frame, int) { return sign * float(frame) / 1000; });
}

TEST(StereoJoin, PutsOneSoundOnEachSide)
{
    LStereoJoinSource joined(Make(44100, 1, 500, 1), Make(44100, 1, 900, -1));
    EXPECT_EQ(joined.GetError(), kSoundHealthy);
    EXPECT_EQ(joined.GetChannels(), 2);
    EXPECT_EQ(joined.GetLength(), 900); // nothing of the longer one is lost
    // The second start reads across the end of the shorter sound: after 50 frames, at frame 500,
    // the left side turns silent while the right goes on.
    for (int64_t start : {0, 450}) {
        joined.Seek(start);
        std::vector<float> samples(200);
        joined.Read(samples.data(), 100);
        EXPECT_EQ(joined.GetPosition(), start + 100);
        for (int64_t i = 0; i < 100; i++) {
            EXPECT_FLOAT_EQ(samples[2 * i], start + i < 500 ? float(start + i) / 1000 : 0);
            EXPECT_FLOAT_EQ(samples[2 * i + 1], -float(start + i) / 1000);
        }
    }
}

TEST(StereoJoin, TakesTheRateOfTheFirst)
{
    LStereoJoinSource joined(Make(44100, 2, 44100, 0), Make(22050, 1, 22050, 0));
    EXPECT_EQ(joined.GetSampleRate(), 44100);
    // Both last one second, so the second has about 44100 frames after its conversion; two frames
    // are left for rounding.
    EXPECT_NEAR(joined.GetLength(), 44100, 2);
}

TEST(StereoJoin, WorksWithOneOfThem)
{
    for (bool left : {true, false}) {
        const LSoundSource good = Make(48000, 1, 300, 1);
        const LSoundSource bad(kSoundCorrupt);
        LStereoJoinSource joined(left ? good : bad, left ? bad : good);
        EXPECT_EQ(joined.GetError(), kSoundHealthy);
        EXPECT_EQ(joined.GetSampleRate(), 48000);
        EXPECT_EQ(joined.GetLength(), 300);
        std::vector<float> samples(200);
        joined.Read(samples.data(), 100);
        // Samples 198 and 199 are left and right of frame 99, whose value is 0.099. If the left
        // one is good, !left is 0 and the sound is expected at 198, silence at 199.
        EXPECT_FLOAT_EQ(samples[198 + !left], 0.099f);
        EXPECT_EQ(samples[198 + left], 0);
    }
    EXPECT_EQ(LStereoJoinSource(LSoundSource(kSoundCorrupt), LSoundSource()).GetError(), kSoundInputFailed);
}

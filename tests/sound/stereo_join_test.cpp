#include "sound/stereo_join.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace {

// Each frame has its number, in thousandths, on all channels.
class Counting : public LSoundSourceBase {
public:
    Counting(int32_t sample_rate, uint8_t channels, int64_t length, float sign)
        : LSoundSourceBase(sample_rate, channels, 1), m_length(length), m_sign(sign)
    {
    }
    void Read(float* buffer, int64_t frames) override
    {
        for (int64_t i = 0; i < frames; i++, m_position++)
            std::fill_n(
                buffer + i * GetChannels(), GetChannels(), m_position < m_length ? m_sign * m_position / 1000 : 0);
    }
    LSoundTime GetPosition() const override { return m_position; }
    LSoundTime GetLength() const override { return m_length; }
    void Seek(LSoundTime frame) override { m_position = frame; }

private:
    const int64_t m_length;
    const float m_sign;
    int64_t m_position = 0;
};

LSoundSource Make(int32_t sample_rate, uint8_t channels, int64_t length, float sign)
{
    return LSoundSource(std::make_shared<Counting>(sample_rate, channels, length, sign));
}

} // namespace

TEST(StereoJoin, PutsOneSoundOnEachSide)
{
    LStereoJoinSource joined(Make(44100, 1, 500, 1), Make(44100, 1, 900, -1));
    EXPECT_EQ(joined.GetError(), kSoundHealthy);
    EXPECT_EQ(joined.GetChannels(), 2);
    EXPECT_EQ(joined.GetLength(), 900); // nothing of the longer one is lost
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
        EXPECT_FLOAT_EQ(samples[198 + !left], 0.099f);
        EXPECT_EQ(samples[198 + left], 0);
    }
    EXPECT_EQ(LStereoJoinSource(LSoundSource(kSoundCorrupt), LSoundSource()).GetError(), kSoundInputFailed);
}

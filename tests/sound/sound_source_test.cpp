/*
 * Checks what a sound handle gives for a missing, an impossible and a shared stream. Two small
 * sources stand behind the handles: one counts up sample by sample and can report its destruction
 * through a flag, the other halves what its input delivers, so the expected samples can be worked
 * out by hand.
 */
#include "sound/sound_source.h"

#include <gmock/gmock.h>
#include <thread>
#include <vector>

namespace {

class Ramp : public LSoundSourceBase {
public:
    Ramp(int32_t sample_rate, uint8_t channels, bool* is_gone = nullptr)
        : LSoundSourceBase(sample_rate, channels, 1), m_is_gone(is_gone)
    {
    }
    ~Ramp() override
    {
        if (m_is_gone)
            *m_is_gone = true;
    }
    void Read(float* buffer, int64_t frames) override
    {
        // The position grows by one per sample, so it counts frames only with one channel.
        for (int64_t i = 0; i < frames * GetChannels(); i++)
            buffer[i] = float(m_position++);
    }
    LSoundTime GetPosition() const override { return m_position; }
    LSoundTime GetLength() const override { return 1000; }
    void Seek(LSoundTime frame) override { m_position = frame; }

private:
    bool* m_is_gone;
    LSoundTime m_position = 0;
};

class Half : public LSoundFilter {
public:
    explicit Half(const LSoundSource& input) : LSoundFilter(input, 44100, 1, 0.5f) {}
    void Read(float* buffer, int64_t frames) override
    {
        // The input fills the buffer first and the halving is done in place.
        m_input->Read(buffer, frames);
        for (int64_t i = 0; i < frames; i++)
            buffer[i] /= 2;
    }
};

} // namespace

TEST(SoundSource, IsSilentWithoutAStream)
{
    LSoundSource source;
    // Ones, so that the zeros below must have been written by Read.
    float samples[] = {1, 1};
    source->Read(samples, 2);
    EXPECT_THAT(samples, testing::ElementsAre(0, 0));
    EXPECT_EQ(source->GetError(), kSoundFailed);
    EXPECT_EQ(source->GetSampleRate(), 11025);
    EXPECT_EQ(source->GetLength(), 0);
    EXPECT_EQ(source, LSoundSource(nullptr));
    EXPECT_EQ(LSoundSource(kSoundHealthy)->GetError(), kSoundHealthy);
    EXPECT_EQ(LSoundSource(kSoundEncrypted)->GetError(), kSoundEncrypted);
}

TEST(SoundSource, CorrectsImpossibleStreams)
{
    const LSoundSource source(std::make_shared<Ramp>(0, 0));
    EXPECT_EQ(source->GetSampleRate(), 44100);
    EXPECT_EQ(source->GetChannels(), 1);
    EXPECT_EQ(source->GetError(), kSoundCorrupt);
}

TEST(SoundSource, LivesAsLongAsItsLastHandle)
{
    bool is_gone = false;
    LSoundSource source(std::make_shared<Ramp>(44100, 1, &is_gone));
    LSoundSource moved = std::move(source);
    EXPECT_EQ(source, moved); // a handle is never empty
    LSoundSource filter(std::make_shared<Half>(moved));
    // The filter holds its own share of the ramp, which therefore outlives both handles.
    source.Reset();
    moved.Reset();
    EXPECT_FALSE(is_gone);

    // The seek goes through the filter to the ramp, whose next samples are 10 and 11; halved they
    // are 5 and 5.5.
    filter->Seek(10);
    float samples[2];
    filter->Read(samples, 2);
    EXPECT_THAT(samples, testing::ElementsAre(5, 5.5f));
    EXPECT_EQ(filter->GetPosition(), 12);
    filter.Reset();
    EXPECT_TRUE(is_gone);

    EXPECT_EQ(LSoundSource(std::make_shared<Half>(LSoundSource()))->GetError(), kSoundInputFailed);
}

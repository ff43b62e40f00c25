/*
 * Checks the table that ties layout indexes to channel masks, and the mixer that takes two such
 * indexes, from and to. Each channel holds a constant, so a mixed sample is a sum that can be
 * worked out by hand.
 */
#include "sound/mixer.h"

#include "sound/channel_layouts.h"
#include "support/memory_sound.h"
#include "support/sound_checks.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

// Channel 0 holds 0.1, channel 1 holds 0.2 ...
static LSoundSource Speakers(uint8_t channels)
{
    return MakeSound(48000, channels, 100000, [](int64_t, int channel) { return float(channel + 1) / 10; });
}

TEST(ChannelLayouts, HaveAnIndexAndAMask)
{
    // The place in this list is the index, so the order is tested with the values: 27 masks have
    // the indexes 0 to 26.
    constexpr uint64_t kMasks[] = {0x4, 0x3, 0xB, 0x103, 0x7, 0xF, 0x107, 0x10F, 0x603, 0x33, 0x607, 0x60F, 0x37, 0x3F,
        0x707, 0x6C3, 0x137, 0x70F, 0x13F, 0x6CB, 0x637, 0x6C7, 0x63F, 0x6CF, 0xFF, 0x737, 0x60000000};
    for (int i = 0; i < int(std::size(kMasks)); i++) {
        EXPECT_EQ(LLayoutMaskFromIndex(i), kMasks[i]);
        EXPECT_EQ(LLayoutIndexFromMask(kMasks[i]), i);
    }
    // A wrong index gives mask 0; an unknown mask or number of channels gives -1.
    EXPECT_EQ(LLayoutMaskFromIndex(27), 0);
    EXPECT_EQ(LLayoutMaskFromIndex(-1), 0);
    EXPECT_EQ(LLayoutIndexFromMask(1), -1);
    EXPECT_EQ(LGetDefaultLayoutIndex(2), 1);
    EXPECT_EQ(LLayoutMaskFromIndex(LGetDefaultLayoutIndex(6)), 0x3F);
    EXPECT_EQ(LGetDefaultLayoutIndex(200), -1);
}

TEST(ChannelLayouts, SeparateTheChannels)
{
    float samples[] = {1, 2, 3, 4, 5, 6}, scratch[6];
    LDeinterleaveInPlace(samples, scratch, 3, 2);
    EXPECT_THAT(samples, ElementsAre(1, 3, 5, 2, 4, 6));
}

TEST(Mixer, TurnsSurroundIntoStereo)
{
    const LSoundSource surround = Speakers(6);
    // Layout 11 is mask 0x60F with six channels, layout 1 is 0x3 with two. Left comes to 0.666 and
    // right to 0.836; channel 3 with its 0.4 has no part in either.
    const LSoundSource stereo = LMixerPlugin(11, 1).CreateFilter(surround);
    EXPECT_EQ(stereo->GetError(), kSoundHealthy);
    EXPECT_EQ(stereo->GetSampleRate(), 48000);
    EXPECT_EQ(stereo->GetPeak(), 16);
    ASSERT_EQ(stereo->GetChannels(), 2);

    // Each side: its own, and 0.707 of the centre and of its surround.
    const std::vector<float> mixed = ReadSound(stereo, 20000);
    for (size_t i : {size_t(0), size_t(8192), size_t(19999)}) {
        EXPECT_NEAR(mixed[i * 2], 0.1f + 0.70710678f * (0.3f + 0.5f), 1e-5);
        EXPECT_NEAR(mixed[i * 2 + 1], 0.2f + 0.70710678f * (0.3f + 0.6f), 1e-5);
    }
}

TEST(Mixer, FailsForLayoutsThatDontFit)
{
    const LSoundSource stereo = Speakers(2);
    // Layout 11 wants six channels and gets two; the next line names an index behind the table. A
    // broken input is handed back as it is.
    EXPECT_NE(LMixerPlugin(11, 1).CreateFilter(stereo)->GetError(), kSoundHealthy);
    EXPECT_NE(LMixerPlugin(1, 27).CreateFilter(stereo)->GetError(), kSoundHealthy);
    const LSoundSource broken(kSoundCorrupt);
    EXPECT_EQ(LMixerPlugin(0, 1).CreateFilter(broken), broken);
}

/*
 * Checks peak and mean square, the conversion to 16 bits and the table of channel choices against
 * numbers worked out by hand.
 */
#include "sound/format_choices.h"
#include "sound/levels.h"
#include "sound/pcm_samples.h"

#include <gmock/gmock.h>
#include <span>
#include <vector>

TEST(Levels, AreThoseOfTheSamples)
{
    const std::vector<float> samples = {0.2f, -0.7f, 0.5f, 0.1f, 0.2f, -0.1f};
    EXPECT_FLOAT_EQ(LGetPeakLevel(samples.data(), 3, 2), 0.7f);
    EXPECT_EQ(LGetPeakLevel(samples.data(), 0, 2), 0);
    EXPECT_FLOAT_EQ(LGetMeanSquare(samples.data(), 3, 2), 0.84f / 6);
    EXPECT_FLOAT_EQ(LGetChannelMeanSquare(1, samples.data(), 3, 2), 0.51f / 3);
    EXPECT_EQ(LGetMeanSquare(samples.data(), 0, 2), 0);
}

TEST(Levels, BecomeSixteenBitsWhereverTheyStand)
{
    const float samples[] = {0.5f, -0.5f, 1.5f, -1.5f, 0, 1, -1};
    const int16_t wanted[] = {16384, -16384, 32767, -32768, 0, 32767, -32767};
    // The values move through 40 places, as a conversion that takes several samples at once must
    // treat each place alike. 1 becomes 32767, and what lies beyond is held at the limits.
    for (size_t place = 0; place < 40; place++) {
        std::vector<float> in(40 + std::size(samples));
        std::ranges::copy(samples, in.begin() + place);
        std::vector<int16_t> out(in.size());
        LConvertFloatToInt16(out.data(), in.data(), in.size());
        EXPECT_TRUE(std::ranges::equal(std::span(out).subspan(place, std::size(wanted)), wanted)) << place;
    }
}

TEST(FormatChoices, LeadToChannelsAndBack)
{
    const int channels[] = {2, 1, 2, 6, 8, 2};
    for (int choice = 0; choice < 6; choice++)
        EXPECT_EQ(LChannelsFromChoice(choice), channels[choice]);
    EXPECT_EQ(LChoiceFromChannels(8), 4);
    // Choices 0, 2 and 5 all give two channels, so the way back is not exact; 3 channels, which
    // are not in the table, lead to choice 2.
    EXPECT_EQ(LChoiceFromChannels(3), 2);
}

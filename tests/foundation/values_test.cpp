/*
 * Checks small value types: ratios, colour channels cut out of a pixel, clocks and random numbers.
 * Tables of input and result cover zeros, limits and products beyond 32 bits.
 */
#include "foundation/bit_field_channel.h"
#include "foundation/counters.h"
#include "foundation/rational.h"

#include <gtest/gtest.h>
#include <set>

// GoogleTest finds this through the argument's type and uses it to show ratios in failure
// messages.
void PrintTo(LRational ratio, std::ostream* out)
{
    *out << ratio.num << ":" << ratio.den;
}

TEST(Rational, Reduces)
{
    // Zeros stay meaningful: 7:0 becomes 1:0 and 0:7 becomes 0:1, while 0:0 is left alone.
    const struct {
        LRational from, to;
    } cases[] = {{{50, 100}, {1, 2}}, {{0, 0}, {0, 0}}, {{7, 0}, {1, 0}}, {{0, 7}, {0, 1}}};
    for (auto [ratio, reduced] : cases) {
        ratio.Reduce();
        EXPECT_EQ(ratio, reduced);
    }
}

TEST(Rational, ShapesPixels)
{
    // The pixel's shape is num * height to den * width: 16 * 576 to 9 * 720 reduces to 64:45.
    // Input without a usable shape gives square pixels. In the last case the products need 64
    // bits.
    const struct {
        LRational display;
        int width, height;
        LRational pixel;
    } cases[] = {
        {{16, 9}, 720, 576, {64, 45}},
        {{16, 9}, 1920, 1080, {1, 1}},
        {{0, 9}, 720, 576, {1, 1}},
        {{16, 9}, 0, 576, {1, 1}},
        {{997, 1}, 720, 576, {1, 1}}, // not a sensible shape
        {{2000000000, 2000000000}, 2000000000, 1000000000, {1, 2}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(LRational::PixelAspectFromDisplayAspect(c.display, c.width, c.height), c.pixel);
}

TEST(Rational, ScalesValues)
{
    // The first argument is the answer when the ratio can't be used. Otherwise the second is
    // scaled: 576 * 64 / 45 is 819.2, cut to 819.
    EXPECT_EQ(LRational::ScaleValue(7, 100, {0, 1}), 7);
    EXPECT_EQ(LRational::ScaleValue(7, 576, {64, 45}), 819);
    EXPECT_EQ(LRational::ScaleValue(7, 2000000000, {1000000000, 1000000000}), 2000000000);
    EXPECT_EQ(LRational::ScaleValue(7, -5, {1, 1}), 0);
}

TEST(BitFieldChannel, ScalesToBytes)
{
    // The channel's highest value maps to 255: 1 of 31 gives 8. Gaps in the mask are closed first,
    // so 0x80 under 0x81 is 2 of 3, which gives 170.
    const struct {
        uint32_t mask, pixel;
        int value;
    } cases[] = {
        {0x1F, 31, 255},
        {0x1F, 1, 8},
        {0x1F, 0xFFE0, 0},
        {0x7C00, 0x7C00, 255},
        {0xFF000000, 0x12345678, 0x12},
        {4, 4, 255},
        {0x81, 0x80, 170}, // two bits with a gap between them
        {0xFFFFFFFF, 0x80000000, 128},
        {0xFFFFFFFF, 0xFFFFFFFF, 255},
    };
    for (const auto& c : cases)
        EXPECT_EQ(LBitFieldChannel(c.mask).Extract(c.pixel), c.value) << std::hex << c.mask << " " << c.pixel;
    EXPECT_FALSE(LBitFieldChannel().IsValid());
}

TEST(Counters, CountAndDraw)
{
    const uint32_t milliseconds = LGetMilliseconds();
    const uint32_t microseconds = LGetMicroseconds();
    // The unsigned difference stays right when the counter wraps round.
    while (LGetMicroseconds() - microseconds < 3000) {
    }
    // The two clocks may cut off fractions differently, so three milliseconds can show as two.
    EXPECT_GE(LGetMilliseconds() - milliseconds, 2u);

    std::set<int> drawn;
    std::set<bool> bits;
    for (int i = 0; i < 100; i++) {
        drawn.insert(LRandom());
        bits.insert(LRandomBit());
    }
    // A few numbers may come twice in 100 draws.
    EXPECT_GT(drawn.size(), 90u);
    EXPECT_EQ(bits.size(), 2u);
}

/*
 * Checks the conversions between RGB and YCbCr for four matrices, BT.601 and BT.709, each in
 * studio and full range. Known corner colours come first. Then the row functions are compared,
 * value for value, with the single-pixel functions or with the formula written out in plain
 * integers. Finally the integer weights are held against the floating-point formulas of the
 * standards.
 */
#include "image/buffers/ycbcr_rows.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>
#include <vector>

TEST(YCbCr, KnowsTheCornersOfTheColourCube)
{
    EXPECT_EQ(LRGBToYStudio(0, 0, 0), 16);
    EXPECT_EQ(LRGBToYStudio(255, 255, 255), 235);
    EXPECT_EQ(LRGBToYFull(0, 0, 0), 0);
    EXPECT_EQ(LRGBToYFull(255, 255, 255), 255);
    EXPECT_EQ(LRGBToCbStudio(0, 0, 255, 0), 240);
    EXPECT_EQ(LRGBToCbStudio(255, 255, 0, 0), 16);
    EXPECT_EQ(LRGBToCbFull(0, 0, 255, 0), 255);
    EXPECT_EQ(LRGBToCbFull(255, 255, 0, 0), 0);
    // The chroma functions take sums of 1 << shift pixels: a shift of 2 means four, so a grey of
    // 100 comes in as 400. Every grey must give exactly 128, which leaves no tint.
    for (int shift = 0; shift <= 2; ++shift) {
        for (int grey = 0; grey < 256; ++grey) {
            const int sum = grey << shift;
            EXPECT_EQ(LRGBToCbStudio(sum, sum, sum, shift), 128);
            EXPECT_EQ(LRGBToCrStudio(sum, sum, sum, shift), 128);
            EXPECT_EQ(LRGBToCbFull(sum, sum, sum, shift), 128);
            EXPECT_EQ(LRGBToCrFull(sum, sum, sum, shift), 128);
        }
    }
}

static std::vector<uint8_t> Noise(size_t size)
{
    std::minstd_rand random(7);
    std::vector<uint8_t> bytes(size);
    std::generate(bytes.begin(), bytes.end(), [&] { return random() >> 8; });
    return bytes;
}

// The rows calculate with 16 bits where the formulas need more.
TEST(YCbCr, MakesRGBAsTheFormulasSay)
{
    std::vector<uint8_t> y(256);
    std::iota(y.begin(), y.end(), 0);
    std::vector<uint8_t> bgra(4 * 256);
    for (const LYCbCrMatrix* m : {&kBT601Studio, &kBT601Full, &kBT709Studio, &kBT709Full}) {
        // The steps are 1, 2, 4 and over again, so three of seven pairs are tried, about 28,000,
        // with Cb in the low byte and Cr in the high one.
        for (int chroma = 0; chroma < 65536; chroma += 1 + chroma % 7) {
            const int u = chroma % 256 - 128;
            const int v = chroma / 256 - 128;
            const std::vector<uint8_t> cb(256, u + 128);
            const std::vector<uint8_t> cr(256, v + 128);
            LYCbCrToBGRA(*m, y.data(), cb.data(), cr.data(), bgra.data(), 256);
            int wrong = 0;
            for (int i = 0; i < 256; ++i) {
                // The weights are scaled by 1024; the shift takes that out and clamping comes
                // last, so values below 0 or above 255 saturate instead of wrapping.
                const auto channel = [&](int part) {
                    return std::clamp((m->luma * i + m->rgb_bias + part) >> 10, 0, 255);
                };
                wrong += bgra[4 * i] != channel(m->cb_to_b * u) ||
                         bgra[4 * i + 1] != channel(m->cb_to_g * u + m->cr_to_g * v) ||
                         bgra[4 * i + 2] != channel(m->cr_to_r * v) || bgra[4 * i + 3] != 255;
            }
            ASSERT_EQ(wrong, 0) << "Cb " << u + 128 << ", Cr " << v + 128;
        }
    }
}

TEST(YCbCr, MakesLumaAndChromaAsTheFormulasSay)
{
    for (const LYCbCrMatrix* m : {&kBT601Studio, &kBT601Full, &kBT709Studio, &kBT709Full}) {
        for (const int width : {1, 2, 3, 255, 4000}) {
            const std::vector<uint8_t> rows = Noise(8 * width);
            const uint8_t* top = rows.data();
            const uint8_t* bottom = top + 4 * width;
            std::vector<uint8_t> y(width);
            std::vector<uint8_t> cb((width + 1) / 2);
            std::vector<uint8_t> cr(cb.size());
            LBGRAToLuma(*m, top, y.data(), width);
            LBGRAToChroma(*m, top, bottom, cb.data(), cr.data(), width);
            for (int i = 0; i < width; ++i)
                ASSERT_EQ(y[i], LRGBToY(*m, top[4 * i + 2], top[4 * i + 1], top[4 * i]));
            for (int i = 0; i < width; i += 2) {
                // The last column of an odd width is a block of two pixels.
                const int columns = std::min(2, width - i);
                int sums[3] = {};
                for (int x = i; x < i + columns; ++x) {
                    for (int c = 0; c < 3; ++c)
                        sums[c] += top[4 * x + c] + bottom[4 * x + c];
                }
                // The last argument is the shift, and columns fits it: two columns of two rows are
                // 4 = 1 << 2 pixels, a single one is 2 = 1 << 1. The sums are in the byte order B,
                // G, R, so red is sums[2].
                ASSERT_EQ(cb[i / 2], LRGBToChroma(m->cb, sums[2], sums[1], sums[0], columns));
                ASSERT_EQ(cr[i / 2], LRGBToChroma(m->cr, sums[2], sums[1], sums[0], columns));
            }
        }
    }
}

// The weights are 1024 times the exact ones, rounded; the result is never further off than 1.
TEST(YCbCr, StaysWithinOneOfTheStandards)
{
    struct Case {
        const LYCbCrMatrix& matrix;
        double red, blue; // their shares of the luma
        double y_range, chroma_range, black;
    };
    for (const Case& c : {Case{kBT601Studio, 0.299, 0.114, 219, 224, 16}, Case{kBT601Full, 0.299, 0.114, 255, 255, 0},
             Case{kBT709Studio, 0.2126, 0.0722, 219, 224, 16}, Case{kBT709Full, 0.2126, 0.0722, 255, 255, 0}}) {
        for (int color = 0; color < 1 << 24; color += 997) {
            const int r = color >> 16, g = color >> 8 & 255, b = color & 255;
            const double luma = c.red * r + (1 - c.red - c.blue) * g + c.blue * b;
            const double y = c.black + luma * c.y_range / 255;
            // Pure blue in BT.601 has a luma of 0.114 * 255 = 29.07, and (255 - 29.07) / 0.886 / 2
            // = 127.5. Full range thus reaches 255.5, which is why cb and cr are limited to 255
            // below; studio range ends at 128 + 112 = 240.
            const double cb = 128 + (b - luma) / (1 - c.blue) / 2 * c.chroma_range / 255;
            const double cr = 128 + (r - luma) / (1 - c.red) / 2 * c.chroma_range / 255;
            ASSERT_NEAR(LRGBToY(c.matrix, r, g, b), y, 1);
            ASSERT_NEAR(LRGBToChroma(c.matrix.cb, r, g, b, 0), std::min(cb, 255.0), 1);
            ASSERT_NEAR(LRGBToChroma(c.matrix.cr, r, g, b, 0), std::min(cr, 255.0), 1);

            const uint8_t samples[] = {uint8_t(std::lround(y)), uint8_t(std::min(255l, std::lround(cb))),
                uint8_t(std::min(255l, std::lround(cr)))};
            // The way back starts from the rounded samples, not from r, g and b, so the loss by
            // rounding to bytes does not count against LYCbCrToBGRA.
            const double back_y = (samples[0] - c.black) * 255 / c.y_range;
            const double back_r = back_y + 2 * (1 - c.red) * (samples[2] - 128) * 255 / c.chroma_range;
            const double back_b = back_y + 2 * (1 - c.blue) * (samples[1] - 128) * 255 / c.chroma_range;
            // Luma is a weighted mean of the three, so green follows once red and blue are known.
            const double back_g = (back_y - c.red * back_r - c.blue * back_b) / (1 - c.red - c.blue);
            uint8_t bgra[4];
            LYCbCrToBGRA(c.matrix, &samples[0], &samples[1], &samples[2], bgra, 1);
            // Rounded samples can stand for colours slightly outside the cube; those are expected
            // at the nearest edge.
            ASSERT_NEAR(bgra[0], std::clamp(back_b, 0.0, 255.0), 1);
            ASSERT_NEAR(bgra[1], std::clamp(back_g, 0.0, 255.0), 1);
            ASSERT_NEAR(bgra[2], std::clamp(back_r, 0.0, 255.0), 1);
        }
    }
}

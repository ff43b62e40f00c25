/*
 * Checks alpha blending on pictures of a few pixels, whose bytes can be worked out by hand.
 * LBlendRect takes the source first and cuts the rectangle to both pictures, while
 * LCompositeCentered takes the page first and finds the place itself. Both write into the lower
 * picture, so a test that needs its old pixels has to set them again.
 */
#include "image/buffers/blend.h"
#include "pictures.h"

#include <gtest/gtest.h>

using enum LPixelFormat;

TEST(Blend, DividesBy255)
{
    // 65025 is 255 * 255, the largest product of two bytes.
    for (uint32_t x = 0; x <= 65025; ++x)
        ASSERT_EQ(LDivideBy255(x), x / 255);
}

TEST(Blend, MixesByTheAlphaOfTheUpperPicture)
{
    // Black with alpha 0x80 over white leaves 255 * (255 - 128) / 255 = 127, or 0x7F. Strings with
    // a zero byte need an explicit length, or they would end there.
    struct Case {
        std::string upper, lower, result;
    };
    for (const Case& c : std::vector<Case>{
             {"\1\2\3\xFF", "\x10\x20\x30\xFF", "\1\2\3\xFF"},
             {std::string("\1\2\3\0", 4), "\x10\x20\x30\x40", "\x10\x20\x30\x40"},
             {std::string("\0\0\0\x80", 4), "\xFF\xFF\xFF\xFF", "\x7F\x7F\x7F\xFF"},
         }) {
        TightPicture upper(BGRA32, 1, 1);
        std::copy_n(c.upper.data(), 4, upper.GetData());
        TightPicture lower(BGRA32, 1, 1);
        std::copy_n(c.lower.data(), 4, lower.GetData());
        LBlendRect(upper, lower, 0, 0, 0, 0, 1, 1);
        EXPECT_EQ(Bytes(lower), c.result);

        std::copy_n(c.lower.data(), 4, lower.GetData());
        EXPECT_TRUE(LCompositeCentered(lower, upper));
        EXPECT_EQ(Bytes(lower), c.result);
    }
}

TEST(Blend, StaysInsideBothPictures)
{
    TightPicture source(BGR24, 3, 3);
    SetBytes(source, {1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4, 4, 5, 5, 5, 6, 6, 6, 7, 7, 7, 8, 8, 8, 9, 9, 9});
    TightPicture target(BGR24, 2, 2);
    // Source pixel (1, 1), the 5, lands on target (0, 0); the row and column before it are cut
    // off.
    LBlendRect(source, target, -1, -1, 0, 0, 3, 3);
    EXPECT_EQ(Bytes(target), "\5\5\5\6\6\6\x8\x8\x8\x9\x9\x9");
    const std::string before = Bytes(target);
    LBlendRect(source, target, 2, 0, 0, 0, 3, 3);
    LBlendRect(source, target, 0, 0, 0, 3, 3, 3);
    EXPECT_EQ(Bytes(target), before);
}

TEST(Blend, CentersThePicture)
{
    TightPicture page(BGRA32, 4, 4);
    page.FillColor(0xFF000001);
    TightPicture picture(BGRA32, 1, 3);
    picture.FillColor(0xFF000002);
    EXPECT_TRUE(LCompositeCentered(page, picture));
    std::string blue;
    for (size_t i = 0; i < 64; i += 4)
        blue += Bytes(page)[i];
    // The column is (4 - 1) / 2, rounded down to 1, and the row (4 - 3) / 2, rounded down to 0.
    EXPECT_EQ(blue, "\1\2\1\1\1\2\1\1\1\2\1\1\1\1\1\1");

    EXPECT_FALSE(LCompositeCentered(picture, page)) << "too small";
    EXPECT_FALSE(LCompositeCentered(page, TightPicture(BGR24, 1, 1)));
}

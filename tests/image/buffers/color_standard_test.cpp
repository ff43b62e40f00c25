/*
 * Checks that a change of colour standard alters the stored YUV numbers but not the colours seen.
 * A plain colour is painted in BGRA32, turned into film in one standard, converted to the other
 * and shown as BGRA32 again. The colours are compared with a small tolerance, since each step
 * rounds.
 */
#include "image/buffers/color_standard.h"

#include "pictures.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>

using enum LPixelFormat;

// Compares the three low bytes only, so a difference in alpha goes unnoticed.
static int LargestDifference(uint32_t a, uint32_t b)
{
    int largest = 0;
    for (int shift : {0, 8, 16})
        largest = std::max(largest, std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)));
    return largest;
}

// The first pixel stands for the whole picture, which is enough because the pictures here have a
// single colour.
static uint32_t Show(const LImageBuffer& picture)
{
    LImageBuffer bgra({BGRA32, picture.GetWidth(), picture.GetHeight()});
    EXPECT_TRUE(bgra.ConvertFrom(picture));
    uint32_t color;
    std::memcpy(&color, bgra.GetData(), sizeof color);
    return color;
}

// A film in HD colours on a DVD: red would be 233 instead of 255 without the conversion.
TEST(ColorStandard, ChangesNumbersAndKeepsColors)
{
    for (LPixelFormat format : {YUV420, YUV420Full}) {
        for (LColorStandard from : {LColorStandard::BT709, LColorStandard::BT601}) {
            const LColorStandard to = from == LColorStandard::BT709 ? LColorStandard::BT601 : LColorStandard::BT709;
            for (uint32_t color :
                {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFF00, 0xFFFFFFFF, 0xFF000000, 0xFFC04020}) {
                SCOPED_TRACE(testing::Message() << std::hex << color << " in format " << int(format));
                LImageBuffer painted({BGRA32, 33, 7});
                painted.FillColor(color);
                LImageFormat film_format = TightFormat(format, 33, 7);
                film_format.colors = from;
                TightPicture film(film_format);
                ASSERT_TRUE(film.ConvertFrom(painted));
                // Makes sure the film itself shows the right colour, so that a failure further
                // down points to LConvertColorStandard.
                ASSERT_LE(LargestDifference(Show(film), color), 3);

                LImageBuffer converted;
                ASSERT_TRUE(LConvertColorStandard(converted, film, to));
                EXPECT_LE(LargestDifference(Show(converted), color), 4);
                // Source and destination may be the same picture. This comes last because it
                // overwrites the film.
                ASSERT_TRUE(LConvertColorStandard(film, film, to));
                EXPECT_EQ(Bytes(film), Bytes(converted));
            }
        }
    }
}

TEST(ColorStandard, FollowsTheSizeWhereNothingIsSaid)
{
    LImageFormat format(YUV420, 1280, 720);
    EXPECT_TRUE(format.HasHDColors());
    // A standard that is set outweighs the size, which alone would mean HD here.
    format.colors = LColorStandard::BT601;
    EXPECT_FALSE(format.HasHDColors());
    EXPECT_FALSE(LImageFormat(YUV420, 720, 576).HasHDColors());
}

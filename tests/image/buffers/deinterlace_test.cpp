/*
 * Checks on a tiny YUV420 picture that LDeinterlace keeps the even rows, counted from 0, and
 * calculates the odd ones.
 */
#include "image/buffers/deinterlace.h"
#include "pictures.h"

#include <gtest/gtest.h>

using enum LPixelFormat;

TEST(Deinterlace, CalculatesEverySecondRow)
{
    TightPicture picture(YUV420, 2, 6);
    SetBytes(picture, {0, 10, 200, 20, 0, 30, 255, 40, 0, 50, 100, 60, /* Cb */ 80, 0, 160, /* Cr */ 1, 2, 3});
    LImageBuffer result;
    ASSERT_TRUE(LDeinterlace(picture, result));
    // The numbers fit weights of -1, 4, 2, 4, -1 over five rows: entry 6 is (-200 + 0 + 510 + 0 -
    // 100 + 4) / 8 = 26.
    const int luma[] = {0, 10, 0, 18, 0, 30, 26, 40, 0, 50, 0, 55};
    const std::string bytes = Bytes(result);
    for (int i = 0; i < 12; ++i)
        EXPECT_EQ(uint8_t(bytes[i]), luma[i]) << i;
    EXPECT_EQ(uint8_t(bytes[12]), 80);
    EXPECT_EQ(uint8_t(bytes[13]), 120) << "chroma has rows of its own";
    EXPECT_EQ(uint8_t(bytes[14]), 160);
}

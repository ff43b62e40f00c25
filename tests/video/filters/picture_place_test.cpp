/*
 * Checks the arithmetic that fits pictures onto screens, with no picture data involved. One test
 * finds the size a picture has with square pixels, the other the rectangle it covers in a target
 * whose pixels may not be square. Both work on formats made by Format, where only size and pixel
 * aspect vary.
 */
#include "video/filters/picture_place.h"

#include <gtest/gtest.h>

using enum LPixelFormat;

static LImageFormat Format(int width, int height, LRational pixel_aspect = {1, 1})
{
    LImageFormat format(YUV420, width, height);
    format.SetPixelAspect(pixel_aspect);
    return format;
}

TEST(PicturePlace, FindsTheSizeWithSquarePixels)
{
    struct Case {
        int width, height;
        LRational shape;
        LImageSize expected;
    };
    // One side is kept and the other grows, so no detail is lost: 480 * 16 / 9 = 853.3 becomes
    // 854, while 1920 x 1080 at 4:3 keeps its width and gets 1440 rows. A picture that already has
    // the shape keeps even odd sides, and a shape of 0:0 changes nothing.
    for (const Case& c : std::vector<Case>{
             {720, 576, {4, 3}, {768, 576}},
             {720, 576, {16, 9}, {1024, 576}},
             {720, 480, {16, 9}, {854, 480}},
             {640, 480, {16, 9}, {854, 480}},
             {1920, 1080, {4, 3}, {1920, 1440}},
             {641, 481, {641, 481}, {641, 481}},
             {640, 480, {0, 0}, {640, 480}},
         })
        EXPECT_EQ(LGetSquarePixelSize(Format(c.width, c.height), c.shape), c.expected) << c.width << " x " << c.height;
}

TEST(PicturePlace, KeepsTheShapeOnTheScreen)
{
    const LImageFormat pal = Format(720, 576, {16, 15});
    const LImageFormat wide_pal = Format(720, 576, {64, 45});
    const LImageFormat ntsc = Format(720, 480, {8, 9});
    const LImageFormat wide_ntsc = Format(720, 480, {32, 27});
    const LImageFormat hd = Format(1920, 1080);
    struct Case {
        LImageFormat picture, target;
        LRectangle expected;
    };
    // Right and bottom lie just outside the picture. For 640 x 480 on wide_pal, 576 rows need 768
    // square pixels, which is 768 * 45 / 64 = 540 columns, so it runs from 90 to 630. An odd rest
    // goes below: 405 of 576 rows start at 85.
    const std::vector<Case> cases = {
        {hd, Format(720, 576), {0, 85, 720, 490}},
        {Format(1918, 1536), Format(720, 576), {0, 0, 720, 576}}, // 719 x 576
        {hd, wide_pal, {0, 0, 720, 576}},
        {hd, wide_ntsc, {0, 0, 720, 480}},
        {hd, pal, {0, 72, 720, 504}},
        {hd, ntsc, {0, 60, 720, 420}},
        {Format(640, 480), wide_pal, {90, 0, 630, 576}},
        {Format(640, 480), wide_ntsc, {90, 0, 630, 480}},
        {Format(640, 480), pal, {0, 0, 720, 576}},
        {Format(1080, 1920), wide_pal, {246, 0, 474, 576}},
        {Format(1080, 1920), pal, {208, 0, 512, 576}},
        {wide_pal, wide_pal, {0, 0, 720, 576}},
        {wide_pal, pal, {0, 72, 720, 504}},
        {pal, wide_ntsc, {90, 0, 630, 480}},
        {wide_pal, hd, {0, 0, 1920, 1080}},
        {pal, hd, {240, 0, 1680, 1080}},
        {hd, Format(1440, 1080), {0, 135, 1440, 945}},
    };
    for (const Case& c : cases) {
        const LRectangle place = LFindPicturePlace(c.picture, c.target);
        // The index comes from the address, so the loop has to go by reference over the named
        // vector.
        EXPECT_EQ(place, c.expected) << "case " << &c - cases.data() << ": " << place.left << " " << place.top << " "
                                     << place.right << " " << place.bottom;
    }
}

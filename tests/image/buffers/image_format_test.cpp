/*
 * Checks the arithmetic of LImageFormat, which describes a picture without holding pixels. The
 * constructor derives strides from pixel format and size, and IsValid judges the result, including
 * strides set by hand afterwards. The shape of a pixel is kept apart from this: it affects the
 * shape on the screen, and MakeSquarePixels turns it into a new size.
 */
#include "image/buffers/image_format.h"

#include <gtest/gtest.h>

using enum LPixelFormat;

TEST(ImageFormat, LaysPlanesOut)
{
    // Packed rows are rounded up to 4 bytes: 5 pixels of BGR24 take 15, so 16. Chroma sides are
    // halved upwards: 5 x 3 gives 3 x 2, hence 6 bytes a plane. NV12 counts 4 luma rows for a
    // height of 3.
    struct Case {
        LPixelFormat pixel_format;
        int width, height;
        std::array<size_t, 3> strides;
        size_t size;
    };
    for (const Case& c : std::vector<Case>{
             {BGRA32, 1, 1, {4, 0, 0}, 4},
             {BGR24, 5, 2, {16, 0, 0}, 32},
             {YUYV, 3, 1, {8, 0, 0}, 8},
             {YUV420, 5, 3, {5, 3, 3}, 15 + 6 + 6},
             {YUV420Full, 7, 5, {7, 4, 4}, 35 + 12 + 12},
             {NV12, 5, 3, {5, 6, 0}, 20 + 12},
             {Bits4, 3, 2, {4, 0, 0}, 8},
             {Index8, 5, 1, {8, 0, 0}, 8},
         }) {
        SCOPED_TRACE(int(c.pixel_format));
        const LImageFormat format(c.pixel_format, c.width, c.height);
        EXPECT_TRUE(format.IsValid());
        EXPECT_EQ(format.strides, c.strides);
        EXPECT_EQ(format.GetByteSize(), c.size);
    }
}

TEST(ImageFormat, RefusesPicturesThatCannotBe)
{
    EXPECT_FALSE(LImageFormat().IsValid());
    EXPECT_FALSE(LImageFormat(YUV420, 0, 10).IsValid());
    EXPECT_FALSE(LImageFormat(BGRA32, 10, -1).IsValid());
    // Would take nearly 2^64 bytes, so the size must be checked without overflowing.
    EXPECT_FALSE(LImageFormat(BGRA32, INT32_MAX, INT32_MAX).IsValid());
    LImageFormat narrow(BGRA32, 10, 10);
    // One byte less than 10 pixels of 4 bytes need.
    narrow.strides[0] = 39;
    EXPECT_FALSE(narrow.IsValid());
}

TEST(ImageFormat, AlignsStrides)
{
    LImageFormat format(YUV420, 35, 3);
    format.AlignStrides(16);
    // Luma needs 35 bytes and chroma 18, and each is rounded up to a multiple of 16.
    EXPECT_EQ(format.strides, (std::array<size_t, 3>{48, 32, 32}));
}

TEST(ImageFormat, KeepsTheShapeOfPixels)
{
    LImageFormat format(BGRA32, 720, 576);
    format.SetPixelAspect({10, 4});
    EXPECT_EQ(format.pixelAspect, (LRational{5, 2}));
    // A zero or negative part is ignored and the last good value stays. Reset leaves it alone,
    // too.
    format.SetPixelAspect({0, 5});
    format.SetPixelAspect({-4, 3});
    EXPECT_EQ(format.pixelAspect, (LRational{5, 2}));
    format.Reset();
    EXPECT_EQ(format.pixelAspect, (LRational{5, 2}));
    EXPECT_EQ(format.pixelFormat, None);
}

TEST(ImageFormat, KnowsItsShapeOnTheScreen)
{
    // 720 * 16 to 576 * 15 is 11520 to 8640, reduced to 4 to 3. An aspect of 0 to 1 counts as
    // square, and a picture without width has no shape.
    const struct {
        int32_t width, height;
        LRational aspect, expected;
    } cases[] = {
        {720, 576, {16, 15}, {4, 3}},
        {768, 576, {1, 1}, {4, 3}},
        {640, 480, {0, 1}, {4, 3}},
        {0, 480, {1, 1}, {0, 0}},
        {65521, 1, {65521, 1}, {2146500720, 1}}, // 65521 squared passes 31 bits
    };
    for (const auto& [width, height, aspect, expected] : cases) {
        LImageFormat format(LPixelFormat::BGRA32, width, height);
        format.pixelAspect = aspect;
        const LRational shape = format.GetDisplayAspect();
        EXPECT_EQ(shape.num, expected.num) << width << " x " << height;
        EXPECT_EQ(shape.den, expected.den) << width << " x " << height;
    }
}

TEST(ImageFormat, ShowsPixelsSquare)
{
    struct Case {
        LRational aspect;
        int width, height;
    };
    // The picture grows and does not shrink: wide pixels stretch the width, 720 * 16 / 15 = 768,
    // and tall ones the height, 576 * 9 / 8 = 648.
    for (const Case& c : std::vector<Case>{{{16, 15}, 768, 576}, {{8, 9}, 720, 648}, {{1, 1}, 720, 576}}) {
        LImageFormat format(BGRA32, 720, 576);
        format.SetPixelAspect(c.aspect);
        format.MakeSquarePixels();
        EXPECT_EQ(format.width, c.width);
        EXPECT_EQ(format.height, c.height);
        EXPECT_TRUE(format.HasSquarePixels());
        // Strides must follow the new width, since 768 pixels do not fit into rows made for 720.
        EXPECT_TRUE(format.IsValid());
    }
}

/*
 * Checks how pictures are scaled, fitted into boxes and copied in rectangles, in packed and planar
 * formats. Small pictures whose bytes encode their own place are compared exactly; larger ones are
 * filled with a flat colour, noise or a painted scene. PaintScene and Similarity serve the one
 * test with an outside reference: it writes the scene to a file, has ImageMagick scale it, reads
 * the result back and compares. Some targets are filled with a marker first, so that untouched
 * pixels stand out.
 */
#include "image/buffers/pixel_iterator.h"
#include "image/buffers/simple_scaling.h"
#include "pictures.h"
#include "support/temporary_folder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>

using enum LPixelFormat;

static LNullTaskProgress progress;

TEST(Scaling, FitsInsideABox)
{
    // 1080 * 720 / 1920 = 405 fits below 576, so the width decides; upright, the height decides
    // and 1080 * 576 / 1920 = 324. For 1000 x 1 the height would come out as 0 and is raised to 1,
    // whereas a picture without any height gives 0 x 0.
    EXPECT_EQ(LImageFitInside({1920, 1080}, {720, 576}), (LImageSize{720, 405}));
    EXPECT_EQ(LImageFitInside({1080, 1920}, {720, 576}), (LImageSize{324, 576}));
    EXPECT_EQ(LImageFitInside({1000, 1}, {10, 10}), (LImageSize{10, 1}));
    EXPECT_EQ(LImageFitInside({1920, 0}, {720, 576}), (LImageSize{0, 0}));
}

// One row of greys, twice, because pictures one pixel high are not for this scaler.
static std::vector<int> BoxScaleRow(const std::vector<int>& greys, int new_width)
{
    TightPicture source(BGR24, greys.size(), 2);
    for (size_t i = 0; i < 2 * greys.size(); ++i)
        std::fill_n(source.GetData() + 3 * i, 3, greys[i % greys.size()]);
    TightPicture scaled(BGR24, new_width, 2);
    EXPECT_TRUE(BoxScaleImage(scaled, source));
    std::vector<int> result;
    for (int i = 0; i < new_width; ++i)
        result.push_back(scaled.GetData()[3 * i]);
    return result;
}

TEST(Scaling, MixesNeighbours)
{
    using Row = std::vector<int>;
    EXPECT_EQ(BoxScaleRow({0, 100}, 4), (Row{0, 49, 100, 100}));
    EXPECT_EQ(BoxScaleRow({0, 100}, 3), (Row{0, 100, 100}));
    EXPECT_EQ(BoxScaleRow({0, 100, 200}, 5), (Row{0, 100, 149, 200, 200}));
    EXPECT_EQ(BoxScaleRow({0, 60, 120, 180}, 2), (Row{0, 149}));
    EXPECT_EQ(BoxScaleRow({0, 60, 120, 180, 240}, 3), (Row{0, 60, 209}));
    EXPECT_EQ(BoxScaleRow(Row(1000, 7), 2), (Row{7, 7}));
    EXPECT_EQ(BoxScaleRow({7, 7}, 1000), Row(1000, 7));

    EXPECT_EQ(LGetReciprocal255Table()[0], 0);
    EXPECT_EQ(LGetReciprocal255Table()[2], 127);
    EXPECT_EQ(LGetReciprocal255Table()[255], 1);
    // The target has to be a modifiable lvalue, which a temporary is not; dereferencing a
    // unique_ptr gives one that lives until the call is over.
    EXPECT_FALSE(BoxScaleImage(*std::make_unique<TightPicture>(BGRA32, 1, 5), TightPicture(BGRA32, 5, 5)));
    EXPECT_FALSE(BoxScaleImage(*std::make_unique<TightPicture>(YUYV, 4, 4), TightPicture(YUYV, 8, 8)));
}

TEST(Scaling, TakesThePixelInTheMiddle)
{
    TightPicture source(RGB565, 4, 4);
    // The low byte of each two-byte pixel names its place, so 31 is column 3 in row 1; the high
    // byte stays 0, as TightStore clears its memory.
    for (int i = 0; i < 16; ++i)
        source.GetData()[2 * i] = 10 * (i % 4) + i / 4; // column and row
    const auto scale = [&](int size, const LScaleArea& area) {
        TightPicture scaled(RGB565, size, size);
        EXPECT_EQ(LImageBuffer::ScaleRectNearest(scaled, source, area, progress), LTaskResult::Done);
        std::vector<int> result;
        for (int i = 0; i < size * size; ++i)
            result.push_back(scaled.GetData()[2 * i]);
        return result;
    };
    // Here {} stands for the whole picture. Each target pixel covers 2 x 2 source pixels and takes
    // the one right of and below their common corner, hence columns 1 and 3 and rows 1 and 3.
    EXPECT_EQ(scale(2, {}), (std::vector{11, 31, 13, 33}));
    EXPECT_EQ(scale(2, {1, 1, 2, 2}), (std::vector{11, 21, 12, 22}));
    const std::vector<int> larger = scale(8, {});
    for (int i = 0; i < 64; ++i)
        EXPECT_EQ(larger[i], 10 * (i % 8 / 2) + i / 16);

    TightPicture target(RGB565, 2, 2);
    EXPECT_EQ(LImageBuffer::ScaleRectNearest(target, source, {-1, 0, 2, 2}, progress), LTaskResult::Failed);
    EXPECT_EQ(LImageBuffer::ScaleRectNearest(target, source, {4, 0, 2, 2}, progress), LTaskResult::Failed);
}

// Whatever the way, a picture of one colour keeps it, and no pixel is left out.
TEST(Scaling, SetsEveryPixelOfEveryFormat)
{
    for (int code = 0; code < 14; ++code) {
        const auto format = LPixelFormat(code);
        const bool scalable = LIsPackedRGBFormat(format) || format == YUV420 || format == YUV420Full;
        for (const LScaleMethod method : {LScaleMethod::Nearest, LScaleMethod::Smooth}) {
            for (const auto& [from, to] : std::vector<std::pair<LImageSize, LImageSize>>{
                     {{7, 5}, {3, 9}}, {{7, 5}, {1, 1}}, {{1, 1}, {5, 3}}, {{40, 1}, {3, 2}}, {{5, 300}, {4, 3}}}) {
                SCOPED_TRACE(testing::Message() << code << ", method " << int(method) << ": " << from.width << " x "
                                                << from.height << " to " << to.width << " x " << to.height);
                TightPicture source(format, from.width, from.height);
                source.FillColor(0xFFC0A040);
                TightPicture expected(LImageFormat(format, to.width, to.height));
                // Formats that cannot be scaled still get a defined result: their pixels are
                // painted with colour 0, and both calls below are compared with that.
                expected.FillColor(scalable ? 0xFFC0A040 : 0);
                LImageBuffer scaled(expected.GetFormat());
                // A pixel left out would keep 0xAA and differ from the expected bytes. Gaps at the
                // row ends may keep it, since Bytes passes over them.
                std::fill_n(scaled.GetData(), scaled.GetFormat().GetByteSize(), 0xAA);
                source.ScaleTo(scaled, to.width, to.height, false, method);
                EXPECT_EQ(Bytes(scaled), Bytes(expected));
                std::fill_n(scaled.GetData(), scaled.GetFormat().GetByteSize(), 0xAA);
                // The area reaches outside, but only its part within the picture is scaled: from a
                // 7 x 5 source the 3 x 3 pixels at the top left, with no black mixed in.
                EXPECT_EQ(source.ScaleRectTo(progress, scaled, {-3, -3, 3, 3}, to.width, to.height, false, method),
                    LTaskResult::Done);
                EXPECT_EQ(Bytes(scaled), Bytes(expected));
            }
        }
    }
}

TEST(Scaling, KeepsTheShape)
{
    LImageBuffer source({BGRA32, 1000, 1000});
    source.SetXResolution(2835);
    source.SetPixelAspect({16, 15});
    LImageBuffer scaled;
    source.ScaleTo(scaled, 20, 10, true, LScaleMethod::Nearest);
    EXPECT_EQ(scaled.GetWidth(), 10);
    EXPECT_EQ(scaled.GetHeight(), 10);
    EXPECT_EQ(scaled.GetFormat().xResolution, 2835u);
    EXPECT_EQ(scaled.GetFormat().pixelAspect, (LRational{16, 15}));

    LImageBuffer tall({BGR24, 10, 1000});
    // A height of 10 would leave a width of 0.1. The width becomes 1 and the height follows it to
    // 1 * 1000 / 10 = 100, so the shape wins over the box, unlike in LImageFitInside.
    tall.ScaleTo(scaled, 10, 10, true, LScaleMethod::Smooth);
    EXPECT_EQ(scaled.GetWidth(), 1);
    EXPECT_EQ(scaled.GetHeight(), 100);
    tall.ScaleTo(scaled, 0, 10, false, LScaleMethod::Smooth);
    EXPECT_FALSE(scaled.IsValid());
}

TEST(Scaling, ShowsBlackBesideThePicture)
{
    TightPicture source(BGRA32, 4, 4);
    source.FillColor(0xFFFFFFFF);
    LImageBuffer scaled;
    // The area begins where the picture ends, at column 4. Nothing of it can be scaled, yet the
    // call succeeds and gives four pixels of zeros, alpha included.
    EXPECT_EQ(source.ScaleRectTo(progress, scaled, {4, 0, 8, 4}, 2, 2, false, LScaleMethod::Smooth), LTaskResult::Done);
    EXPECT_EQ(Bytes(scaled), std::string(16, '\0'));
    EXPECT_EQ(LImageBuffer().ScaleRectTo(progress, scaled, {0, 0, 1, 1}, 2, 2, false, LScaleMethod::Smooth),
        LTaskResult::Failed);
}

TEST(Scaling, CopiesEqualSizes)
{
    for (const LPixelFormat format : {BGRA32, YUV420}) {
        TightPicture source(format, 37, 11);
        FillWithNoise(source);
        TightPicture same(format, 37, 11);
        EXPECT_TRUE(LImageBuffer::ScaleSmooth(same, source));
        EXPECT_EQ(Bytes(same), Bytes(source));
    }
    EXPECT_FALSE(
        LImageBuffer::ScaleSmooth(*std::make_unique<TightPicture>(YUV420Full, 4, 4), TightPicture(YUV420, 8, 8)));
}

// Invisible pixels have no colour that could show at the edges of the visible ones.
TEST(Scaling, WeighsColoursByAlpha)
{
    LImageBuffer source({BGRA32, 16, 16});
    for (LImagePixelWriter pixel(source); pixel.HasMore(); pixel.Next())
        pixel.WritePixel((pixel.ReadPixel(), 0));
    // White in the middle 8 x 8 pixels, transparent black around. The edge at 4 falls on 4 * 7 /
    // 16 = 1.75 in the target, inside a pixel, so pixels with partial alpha arise.
    for (LImagePixelWriter pixel(source, {4, 4, 12, 12}); pixel.HasMore(); pixel.Next())
        pixel.WritePixel(0xFFFFFFFF);
    LImageBuffer scaled({BGRA32, 7, 7});
    ASSERT_TRUE(LImageBuffer::ScaleSmooth(scaled, source));
    int soft_pixels = 0;
    for (LImagePixelReader pixel(scaled); pixel.HasMore(); pixel.Next()) {
        const uint32_t alpha = pixel.ReadPixel() >> 24;
        soft_pixels += alpha > 20 && alpha < 235;
        // Without weights a half covered pixel would come out grey, near 128; weighted by alpha it
        // stays white and only its alpha drops.
        if (alpha > 20)
            EXPECT_GE(pixel.ReadPixel() & 0xFF, 250u);
    }
    EXPECT_GT(soft_pixels, 4);
}

// Rings, a gradient, hard edges and noise, with a transparent part.
static void PaintScene(LImageBuffer& picture, bool opaque)
{
    std::minstd_rand random(3);
    for (int y = 0; y < picture.GetHeight(); ++y) {
        for (int x = 0; x < picture.GetWidth(); ++x) {
            uint8_t* pixel = picture.GetRow(y) + 4 * x;
            const double radius = std::hypot(x - 150, y - 100);
            // The phase grows with the square of the radius, so the rings get narrower outwards;
            // 127 + 120 and 127 - 120 stay within a byte.
            pixel[0] = 127 + 120 * std::sin(radius * radius / 900);
            pixel[1] = 255 * x / picture.GetWidth();
            pixel[2] = (x / 24 + y / 16) % 2 * 200 + random() % 40;
            // Transparent at the centre and opaque from a radius of 127.5, where 2 * radius
            // reaches 255.
            pixel[3] = opaque ? 255 : std::clamp<int>(2 * radius, 0, 255);
        }
    }
}

// The mean structural similarity of two pictures (Wang et al. 2004) over blocks of 8 x 8, for the worst channel.
static double Similarity(const LImageBuffer& a, const LImageBuffer& b)
{
    // Both pictures must have the same size, at least 8 x 8, and four bytes a pixel: the loops
    // take their bounds from the first, and a smaller one would leave no block to divide by.
    double worst = 1;
    for (int channel = 0; channel < 4; ++channel) {
        double total = 0;
        int blocks = 0;
        for (int top = 0; top + 8 <= a.GetHeight(); top += 4) {
            for (int left = 0; left + 8 <= a.GetWidth(); left += 4, ++blocks) {
                double sum_a = 0, sum_b = 0, sum_aa = 0, sum_bb = 0, sum_ab = 0;
                for (int i = 0; i < 64; ++i) {
                    const double pixel_a = a.GetRow(top + i / 8)[4 * (left + i % 8) + channel];
                    const double pixel_b = b.GetRow(top + i / 8)[4 * (left + i % 8) + channel];
                    sum_a += pixel_a, sum_b += pixel_b;
                    sum_aa += pixel_a * pixel_a, sum_bb += pixel_b * pixel_b, sum_ab += pixel_a * pixel_b;
                }
                const double mean_a = sum_a / 64, mean_b = sum_b / 64;
                const double variances = (sum_aa + sum_bb) / 64 - mean_a * mean_a - mean_b * mean_b;
                const double covariance = sum_ab / 64 - mean_a * mean_b;
                // The constants are (0.01 * 255)^2 and (0.03 * 255)^2. They keep the divisor above
                // zero in black or flat blocks, where means or variances vanish; equal flat blocks
                // then give 1.
                total += (2 * mean_a * mean_b + 6.5025) * (2 * covariance + 58.5225) /
                         ((mean_a * mean_a + mean_b * mean_b + 6.5025) * (variances + 58.5225));
            }
        }
        worst = std::min(worst, total / blocks);
    }
    return worst;
}

TEST(Scaling, LooksLikeImageMagicks)
{
    const TemporaryFolder folder;
    for (const bool opaque : {true, false}) {
        for (const LImageSize size : {LImageSize{150, 100}, {131, 77}, {640, 512}, {301, 199}}) {
            SCOPED_TRACE(testing::Message() << size.width << " x " << size.height << ", opaque " << opaque);
            LImageBuffer source({BGRA32, 300, 200});
            PaintScene(source, opaque);
            const std::string old_file = folder.Path() + "/old.bgra";
            const std::string new_file = folder.Path() + "/new.bgra";
            // The temporary stream is closed at the end of this statement, so the file is complete
            // before convert opens it.
            std::ofstream(old_file, std::ios::binary) << Bytes(source);
            const std::string geometry = std::to_string(size.width) + "x" + std::to_string(size.height);
            // Needs ImageMagick's convert command. The file has no header, so the size and depth
            // are passed along, and the exclamation mark makes convert take the exact size even
            // where the shape changes, as in 640 x 512.
            ASSERT_EQ(std::system(("convert -size 300x200 -depth 8 " + old_file + " -filter Lanczos -resize " +
                                   geometry + "! " + new_file)
                                      .c_str()),
                0);

            LImageBuffer expected({BGRA32, size.width, size.height});
            std::ifstream(new_file, std::ios::binary)
                .read(reinterpret_cast<char*>(expected.GetData()), expected.GetFormat().GetByteSize());
            LImageBuffer scaled({BGRA32, size.width, size.height});
            ASSERT_TRUE(LImageBuffer::ScaleSmooth(scaled, source));
            EXPECT_GT(Similarity(scaled, expected), 0.998);
        }
    }
}

TEST(Scaling, CopiesRectanglesInsideBothPictures)
{
    struct Case {
        int to_x, to_y, from_x, from_y, width, height;
        std::string result; // of 3 x 2 pixels
    };
    LImageBuffer source({RGB565, 3, 3});
    SetBytes(source, {'a', 0, 'b', 0, 'c', 0, 'd', 0, 'e', 0, 'f', 0, 'g', 0, 'h', 0, 'i', 0});
    // Parts outside either picture are dropped and the rest keeps its place. With the target at
    // (-1, -1), 'a' would fall outside and 'e' from (1, 1) lands at (0, 0). With the source at
    // column -1, only 'a' is left for the last target pixel. When nothing remains, the copy still
    // counts as done.
    for (const Case& c : std::vector<Case>{
             {0, 0, 0, 0, 3, 3, "abcdef"},
             {0, 0, 1, 1, 9, 9, "ef.hi."},
             {-1, -1, 0, 0, 3, 3, "ef.hi."},
             {1, 1, -1, 0, 3, 3, ".....a"},
             {0, 0, -5, -5, 6, 6, "......"},
             {0, 0, -9, 0, 3, 3, "......"},
             {3, 0, 0, 0, 3, 3, "......"},
         }) {
        SCOPED_TRACE(c.result);
        TightPicture target(RGB565, 3, 2);
        SetBytes(target, {'.', 0, '.', 0, '.', 0, '.', 0, '.', 0, '.', 0});
        EXPECT_EQ(
            LImageBuffer::CopyRect(progress, source, target, c.to_x, c.to_y, c.from_x, c.from_y, c.width, c.height),
            LTaskResult::Done);
        std::string result;
        for (size_t i = 0; i < 6; ++i)
            result += Bytes(target)[2 * i];
        EXPECT_EQ(result, c.result);
    }
    EXPECT_EQ(LImageBuffer::CopyRect(progress, source, *std::make_unique<TightPicture>(YUV420, 3, 3), 0, 0, 0, 0, 3, 3),
        LTaskResult::Failed);
}

TEST(Scaling, ConvertsCopiedRectangles)
{
    LImageBuffer words({RGB555, 1, 1});
    SetBytes(words, {0x34, 0x12});
    TightPicture target(ARGB1555, 1, 1);
    EXPECT_EQ(LImageBuffer::CopyRect(progress, words, target, 0, 0, 0, 0, 1, 1), LTaskResult::Done);
    EXPECT_EQ(Bytes(target), "\x34\x92") << "opaque, although bit 15 was clear";

    struct : LNullTaskProgress {
        int questions = 0;
        // False to the first question and true from the second on, so the copy may go ahead once
        // and must then stop.
        bool IsCancelled() override { return ++questions > 1; }
    } cancelled;
    LImageBuffer tall({BGRA32, 1, 10});
    tall.FillColor(0xFFFFFFFF);
    LImageBuffer small({BGR24, 1, 10});
    small.FillBlack();
    EXPECT_EQ(LImageBuffer::CopyRect(cancelled, tall, small, 0, 0, 0, 0, 1, 10), LTaskResult::Cancelled);
    EXPECT_EQ(Bytes(small).substr(0, 4), std::string("\xFF\xFF\xFF\0", 4)) << "one row was done";
}

TEST(Scaling, PaintsBarsAroundAPicture)
{
    for (LPixelFormat format : {BGRA32, YUV420, YUV420Full}) {
        SCOPED_TRACE(int(format));
        LImageBuffer white({format, 192, 108});
        white.FillColor(0xFFFFFFFF);
        TightPicture target(format, 72, 57);
        ASSERT_TRUE(LImageBuffer::ScaleIntoRect(target, white, {0, 9, 72, 49}));
        const uint8_t black = format == YUV420 ? 16 : 0;
        for (int y = 0; y < 57; ++y) {
            const bool is_bar = y < 9 || y >= 49;
            EXPECT_EQ(target.GetRow(y)[0] == black, is_bar) << y;
            // Byte 68 is the luma of column 68 in the planar formats, but the blue of pixel 17 in
            // BGRA32.
            EXPECT_EQ(target.GetRow(y)[68] == black, is_bar) << y;
        }
        EXPECT_FALSE(LImageBuffer::ScaleIntoRect(target, white, {0, 9, 73, 49}));
    }
}

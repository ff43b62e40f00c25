/*
 * Checks both halves of the way to indexed colour: LGeneratePalette picks the colours and
 * ConvertToIndexedColor maps pixels to them. The pictures are painted so that the palette or the
 * indices can be worked out by hand; only the gradient is judged by its average error. Both
 * functions report through a progress object, which is silent, records the error or asks to
 * cancel, depending on the test. Helpers walk the pixels as one run and so need rows without
 * padding.
 */
#include "image/buffers/palette.h"
#include "pictures.h"

#include <gtest/gtest.h>

using enum LPixelFormat;

namespace {

LNullTaskProgress progress;

// Keeps the text of the last error so that a test can compare it.
struct Messages : LNullTaskProgress {
    std::string error;
    void ShowError(std::string_view text) override { error = text; }
};

constexpr std::initializer_list<LPaletteColor> kFiveColors = {
    {0, 0, 0}, {255, 0, 0}, {0, 255, 0}, {0, 0, 255}, {200, 210, 220}};

void SetPixel(LImageBuffer& picture, int x, int y, LPaletteColor color)
{
    uint8_t* pixel = picture.GetRow(y) + 4 * x;
    std::copy_n(color.data(), 3, pixel);
    pixel[3] = 255;
}

// Repeats the colours over the picture, row after row. The bytes are copied in the order of the
// palette colour, without swapping channels.
void PaintColors(LImageBuffer& picture, std::vector<LPaletteColor> colors, int alpha = 255)
{
    ASSERT_EQ(picture.GetPixelFormat(), BGRA32);
    for (int i = 0; i < picture.GetWidth() * picture.GetHeight(); ++i) {
        uint8_t* pixel = picture.GetData() + 4 * i;
        std::copy_n(colors[i % colors.size()].data(), 3, pixel);
        pixel[3] = alpha;
    }
}

// For tests that care only about the colours; it drops the index of the transparent entry.
std::vector<LPaletteColor> Generate(const LImageBuffer& picture, const LPaletteRequest& request)
{
    ImagePalette palette;
    EXPECT_EQ(LGeneratePalette(progress, picture, request, palette), LTaskResult::Done);
    return palette.colors;
}

} // namespace

TEST(Palette, KeepsFewColours)
{
    LImageBuffer picture({BGRA32, 10, 10});
    PaintColors(picture, kFiveColors);
    // In the order of their highest bits: red, green, blue.
    EXPECT_EQ(Generate(picture, {16}), std::vector(kFiveColors));
}

// Up to 64 x 64 pixels nothing wraps around: 4 * 63 and 2 * (63 + 63) are both 252. Each pixel
// there has a colour of its own.
static void PaintGradient(LImageBuffer& picture)
{
    for (int y = 0; y < picture.GetHeight(); ++y) {
        for (int x = 0; x < picture.GetWidth(); ++x)
            SetPixel(picture, x, y, {uint8_t(4 * x), uint8_t(4 * y), uint8_t(2 * (x + y))});
    }
}

// How far the channels of the indexed picture are off, on average.
static double MeanError(const LImageBuffer& picture, const LImageBuffer& indexed, const ImagePalette& palette)
{
    double sum = 0;
    // Uses the same running number for both pictures. The indexed one has rows padded to 4 bytes,
    // so the width must be a multiple of 4, as 64 is.
    for (int i = 0; i < picture.GetWidth() * picture.GetHeight(); ++i) {
        for (int channel = 0; channel < 3; ++channel)
            sum += std::abs(picture.GetData()[4 * i + channel] - palette.colors[indexed.GetData()[i]][channel]);
    }
    return sum / (3 * picture.GetWidth() * picture.GetHeight());
}

TEST(Palette, ReducesManyColours)
{
    LImageBuffer picture({BGRA32, 64, 64});
    PaintGradient(picture);
    for (const LPaletteMethod method : {LPaletteMethod::Octree, LPaletteMethod::MedianCut}) {
        for (const auto& [count, largest_error] : {std::pair(8, 40.0), {16, 25.0}, {256, 8.0}}) {
            SCOPED_TRACE(testing::Message() << int(method) << ", " << count);
            ImagePalette palette;
            EXPECT_EQ(LGeneratePalette(progress, picture, {size_t(count), method, true}, palette), LTaskResult::Done);
            EXPECT_LE(palette.colors.size(), size_t(count));
            LImageBuffer indexed;
            // Without dithering, the error comes from the palette alone and not from spreading.
            EXPECT_EQ(ConvertToIndexedColor(progress, picture, palette, indexed, false), LTaskResult::Done);
            EXPECT_LT(MeanError(picture, indexed, palette), largest_error);
        }
    }
}

TEST(Palette, CutsAtTheMedianOfPixels)
{
    LImageBuffer picture({BGRA32, 10, 10});
    PaintColors(picture, {{0, 0, 0}});
    SetPixel(picture, 0, 0, {100, 0, 0});
    SetPixel(picture, 1, 0, {200, 0, 0});
    // Of 100 pixels 98 are black. With two entries the other two share one, (100 + 200) / 2 = 150;
    // with a single entry the average is 300 / 100 = 3.
    const auto colors = Generate(picture, {2, LPaletteMethod::MedianCut, true});
    EXPECT_EQ(colors, (std::vector<LPaletteColor>{{150, 0, 0}, {0, 0, 0}}));
    EXPECT_EQ(Generate(picture, {1, LPaletteMethod::MedianCut, true}), (std::vector<LPaletteColor>{{3, 0, 0}}));
}

TEST(Palette, GivesInvisiblePixelsAnEntry)
{
    LImageBuffer picture({BGRA32, 8, 8});
    PaintGradient(picture);
    // Byte 3 is the alpha of the first pixel and byte 7 that of the second. SetPixel makes its
    // pixel opaque, so the alpha is cleared after it.
    picture.GetData()[3] = 0;
    SetPixel(picture, 1, 0, {20, 40, 60});
    picture.GetData()[7] = 0;

    ImagePalette palette;
    EXPECT_EQ(LGeneratePalette(progress, picture, {16}, palette), LTaskResult::Done);
    ASSERT_EQ(palette.transparentIndex, palette.colors.size() - 1);
    EXPECT_LE(palette.colors.size(), 16u);
    // The average of the two invisible pixels, {0, 0, 0} and {20, 40, 60}. The entry comes last
    // and counts towards the 16.
    EXPECT_EQ(palette.colors.back(), (LPaletteColor{10, 20, 30}));

    ImagePalette opaque;
    EXPECT_EQ(
        LGeneratePalette(progress, picture, {.colorCount = 16, .noTransparentEntry = true}, opaque), LTaskResult::Done);
    EXPECT_FALSE(opaque.transparentIndex);
}

TEST(Palette, TellsWhyItFails)
{
    Messages messages;
    ImagePalette palette;
    LImageBuffer indexed;
    EXPECT_EQ(LGeneratePalette(messages, LImageBuffer(), {}, palette), LTaskResult::Failed);
    EXPECT_EQ(messages.error, "Invalid source image");
    // The palette is still empty because the call before failed, and that is the error wanted
    // here.
    EXPECT_EQ(
        ConvertToIndexedColor(messages, LImageBuffer({BGRA32, 1, 1}), palette, indexed, false), LTaskResult::Failed);
    EXPECT_EQ(messages.error, "Invalid color palette");

    struct : LNullTaskProgress {
        bool IsCancelled() override { return true; }
    } cancelled;
    for (const LPaletteMethod method : {LPaletteMethod::Octree, LPaletteMethod::MedianCut})
        EXPECT_EQ(
            LGeneratePalette(cancelled, LImageBuffer({BGRA32, 1, 1}), {16, method}, palette), LTaskResult::Cancelled);
    EXPECT_TRUE(palette.colors.empty());
}

// Lays the pixels out as a single row and returns one index byte for each.
static std::string Map(
    const std::vector<LPaletteColor>& pixels, const ImagePalette& palette, bool dither, int alpha = 255)
{
    LImageBuffer picture({BGRA32, int(pixels.size()), 1});
    PaintColors(picture, pixels, alpha);
    LImageBuffer indexed;
    EXPECT_EQ(ConvertToIndexedColor(progress, picture, palette, indexed, dither), LTaskResult::Done);
    return Bytes(indexed);
}

TEST(Palette, MapsToTheNearestEntry)
{
    // 15 is as far from 10 as from 20, and the earlier entry wins. {16, 15, 15} has a squared
    // distance of 36 + 25 + 25 = 86 to the first and 16 + 25 + 25 = 66 to the second.
    const ImagePalette palette = {{{10, 10, 10}, {20, 20, 20}, {30, 30, 30}}, {}};
    EXPECT_EQ(
        Map({{0, 0, 0}, {15, 15, 15}, {16, 15, 15}, {255, 255, 255}}, palette, false), std::string("\0\0\1\2", 4));

    // Entry 1 would match 20 exactly but is closed to visible pixels, so the choice is between 10
    // and 30, equally far, and the first wins.
    const ImagePalette transparent = {palette.colors, 1};
    EXPECT_EQ(Map({{20, 20, 20}}, transparent, false), std::string("\0", 1)) << "only for invisible pixels";
    EXPECT_EQ(Map({{30, 30, 30}}, transparent, false, 0), "\1");
    EXPECT_EQ(Map({{30, 30, 30}}, palette, false, 0), "\2");
}

TEST(Palette, SpreadsWhatIsMissing)
{
    // The border between the two grays is 50. The next pixel gets 7/16 of the error: 48 * 7 / 16 =
    // 21 turns the second 48 into 69. If the -40 left over from 60 were handed on, 51 would drop
    // to about 33 and turn dark.
    const ImagePalette palette = {{{0, 0, 0}, {100, 100, 100}}, {}};
    // 48 is dark, but hands 21 on, which makes the next one bright.
    EXPECT_EQ(Map({{48, 48, 48}, {48, 48, 48}}, palette, true), std::string("\0\1", 2));
    EXPECT_EQ(Map({{48, 48, 48}, {48, 48, 48}}, palette, false), std::string("\0\0", 2));
    // 60 is made too bright, which nobody has to make up for.
    EXPECT_EQ(Map({{60, 60, 60}, {51, 51, 51}}, palette, true), "\1\1");
}

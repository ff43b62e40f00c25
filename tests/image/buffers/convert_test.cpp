/*
 * Drives ConvertFrom through pairs of pixel formats, by closeness after a round trip and by exact
 * bytes. Tolerance and IsConvertible hold what the loops expect: the loss a format may cause and
 * the pairs that work. The destination has to know its format and size beforehand; without a
 * format, or with another size, the conversion is refused. Odd sizes appear often because chroma
 * blocks and pixel pairs are then incomplete at the edge.
 */
#include "pictures.h"

#include <gtest/gtest.h>

using enum LPixelFormat;

// How far a colour channel may be off after a way through the format.
static int Tolerance(LPixelFormat format)
{
    // Five bits for a channel leave steps of about 8 between neighbouring values.
    if (format == RGB565 || format == ARGB1555 || format == RGB555)
        return 8;
    return LIsPackedRGBFormat(format) ? 0 : 3;
}

static bool IsConvertible(LPixelFormat from, LPixelFormat to)
{
    if (from == to)
        return true;
    // Relies on the order of the enum: the formats up to YUV420Full convert freely among
    // themselves. NV12 is only a source, and apart from itself only for YUV420.
    return to <= YUV420Full && (from <= YUV420Full || (from == NV12 && to == YUV420));
}

// Blocks of 2 x 2 pixels, so that less chroma loses nothing.
static void PaintBlocks(LImageBuffer& picture)
{
    for (int y = 0; y < picture.GetHeight(); ++y) {
        for (int x = 0; x < picture.GetWidth(); ++x) {
            // Four bytes a pixel, so the picture must be BGRA32. In wide pictures the values wrap
            // around: at x = 36 blue is 18 * 60 + 10 = 1090, stored as 66.
            uint8_t* pixel = picture.GetRow(y) + 4 * x;
            pixel[0] = x / 2 * 60 + 10;
            pixel[1] = y / 2 * 70 + 20;
            pixel[2] = 250 - x / 2 * 40;
            pixel[3] = 255;
        }
    }
}

TEST(Convert, GoesThereAndBackBetweenAllFormats)
{
    for (const auto& [width, height] : {std::pair(7, 5), {8, 6}, {1, 1}, {1, 4}, {37, 3}}) {
        TightPicture original(BGRA32, width, height);
        PaintBlocks(original);
        for (int from = 0; from <= int(YUV420Full); ++from) {
            for (int to = 0; to <= int(YUV420Full); ++to) {
                SCOPED_TRACE(testing::Message() << width << " x " << height << ": " << from << " to " << to);
                TightPicture first(LPixelFormat(from), width, height);
                TightPicture second(LPixelFormat(to), width, height);
                TightPicture back(BGRA32, width, height);
                ASSERT_TRUE(first.ConvertFrom(original));
                ASSERT_TRUE(second.ConvertFrom(first));
                ASSERT_TRUE(back.ConvertFrom(second));
                // Both formats on the way may lose something, so their tolerances add up: RGB565
                // to YUV420 may be off by 8 + 3 = 11.
                const int tolerance = Tolerance(LPixelFormat(from)) + Tolerance(LPixelFormat(to));
                for (int y = 0; y < height; ++y) {
                    for (int i = 0; i < 3 * width; ++i) {
                        // Steps over each fourth byte: i = 4 is channel 1 of pixel 1, at byte 5.
                        // Formats without alpha could not bring it back.
                        const int byte = i / 3 * 4 + i % 3; // not the alpha
                        ASSERT_NEAR(back.GetRow(y)[byte], original.GetRow(y)[byte], tolerance);
                    }
                }
            }
        }
    }
}

TEST(Convert, TellsWhatItCannotDo)
{
    for (int from = 0; from < 14; ++from) {
        for (int to = 0; to < 14; ++to) {
            SCOPED_TRACE(testing::Message() << from << " to " << to);
            LImageBuffer source({LPixelFormat(from), 4, 2});
            FillWithNoise(source);
            LImageBuffer destination({LPixelFormat(to), 4, 2});
            EXPECT_EQ(destination.ConvertFrom(source), IsConvertible(LPixelFormat(from), LPixelFormat(to)));
            EXPECT_FALSE(LImageBuffer({LPixelFormat(to), 5, 2}).ConvertFrom(source));
            EXPECT_FALSE(destination.ConvertFrom(LImageBuffer()));
            // A refused conversion must not cost the destination its picture.
            EXPECT_TRUE(destination.IsValid());
        }
    }
    EXPECT_FALSE(LImageBuffer().ConvertFrom(LImageBuffer({BGRA32, 4, 2})));
}

TEST(Convert, MakesMemoryForTheDestination)
{
    LImageBuffer source({BGR24, 3, 2});
    source.FillColor(0x102030);
    LImageBuffer destination;
    // SetFormat only notes the format; ConvertFrom has to provide the memory.
    destination.SetFormat({RGB24, 3, 2});
    EXPECT_TRUE(destination.ConvertFrom(source));
    EXPECT_EQ(Bytes(destination).substr(0, 3), "\x10\x20\x30");
    // Converting a picture into itself counts as success.
    EXPECT_TRUE(source.ConvertFrom(source));
}

TEST(Convert, LaysPixelsOut)
{
    // The 16-bit cases show how bits are widened, by repeating the upper ones below: in 0x1234 red
    // is 4, which becomes 4 * 8 + 4 / 4 = 33, or 0x21. Alpha turns into one bit between 0x7F and
    // 0x80. From full to limited range, luma 255 becomes 235 and chroma 0 and 255 become 16 and
    // 240.
    struct Case {
        LPixelFormat from;
        std::string pixel;
        LPixelFormat to;
        std::string result; // over bytes FF
    };
    // Puts the low byte first, as 16-bit pixels lie in memory.
    const auto word = [](int value) { return std::string{char(value), char(value >> 8)}; };
    for (const Case& c : std::vector<Case>{
             {BGR24, "\x0A\x14\x1E", RGBA32, "\x1E\x14\x0A\xFF"},
             {RGB24, "\x0A\x14\x1E", BGR24, "\x1E\x14\x0A"},
             {RGBA32, "\x0A\x14\x1E\x28", RGB24, "\x0A\x14\x1E"},
             {RGB565, word(0x0861), BGRA32, "\x08\x0C\x08\xFF"},
             {BGRA32, "\xFF\xFF\xFF\x7F", ARGB1555, word(0x7FFF)},
             {BGRA32, "\xFF\xFF\xFF\x80", ARGB1555, word(0xFFFF)},
             {BGRA32, std::string("\0\0\xFF\0", 4), RGB555, word(0xFC00)}, // keeps bit 15
             {RGB24, std::string("\xFF\0\0", 3), RGB555, word(0xFC00)},
             {ARGB1555, word(0x7C00), RGB555, word(0x7C00)},
             {RGB555, word(0x7C00), ARGB1555, word(0x7C00)},
             {RGB555, word(0x1234), BGRA32, "\xA5\x8C\x21\xFF"},
             {YUV420, "\xEB\x80\x80", BGRA32, "\xFF\xFF\xFF\xFF"},
             {YUV420, "\x10\x80\x80", ARGB1555, word(0x8000)},
             {RGB565, "\xFF\xFF", YUV420, "\xEB\x80\x80"},
             {YUV420Full, std::string("\xFF\0\xFF", 3), YUV420, "\xEB\x10\xF0"},
             {YUV420, "\x10\x80\x80", YUV420Full, std::string("\0\x80\x80", 3)},
         }) {
        SCOPED_TRACE(testing::Message() << int(c.from) << " to " << int(c.to));
        TightPicture source(c.from, 1, 1);
        size_t next = 0;
        // A picture of 1 x 1 has one row in each plane, so the start of the plane is the right
        // place, and the bytes of the case are used up plane by plane.
        ForEachRow(source, [&](int plane, int, size_t size) {
            std::copy_n(c.pixel.data() + next, size, source.GetData(plane));
            next += size;
        });
        TightPicture destination(c.to, 1, 1);
        // Bytes of FF reveal which bits a conversion leaves alone, such as bit 15 of RGB555.
        std::fill_n(destination.GetData(), destination.GetFormat().GetByteSize(), 0xFF);
        EXPECT_TRUE(destination.ConvertFrom(source));
        EXPECT_EQ(Bytes(destination), c.result);
    }
}

TEST(Convert, PairsThePixelsOfYUYV)
{
    LImageBuffer picture({BGRA32, 3, 1});
    // A black, a white and a red pixel. Black and white share neutral chroma, 0x80, and red
    // repeats its luma 0x51 to fill the second pair.
    SetBytes(picture, {0, 0, 0, 255, 255, 255, 255, 255, 0, 0, 255, 255});
    LImageBuffer video({YUYV, 3, 1});
    ASSERT_TRUE(video.ConvertFrom(picture));
    EXPECT_EQ(Bytes(video), "\x10\x80\xEB\x80\x51\x5A\x51\xF0") << "the last pixel has a pair of its own";

    LImageBuffer planar({YUV420, 3, 1});
    ASSERT_TRUE(planar.ConvertFrom(video));
    EXPECT_EQ(Bytes(planar), "\x10\xEB\x51\x80\x5A\x80\xF0");
    LImageBuffer again({YUYV, 3, 1});
    ASSERT_TRUE(again.ConvertFrom(planar));
    EXPECT_EQ(Bytes(again), Bytes(video));

    LImageFormat cut_format(YUYV, 3, 1);
    // Three pixels take 6 bytes, but the second pair needs 8. The row ends before the Cr of the
    // last pixel, so its colour cannot be known.
    cut_format.strides[0] = 6;
    TightPicture cut(cut_format);
    SetBytes(cut, {235, 128, 235, 128, 235, 128});
    ASSERT_TRUE(picture.ConvertFrom(cut));
    EXPECT_EQ(Bytes(picture).substr(8), std::string("\0\0\0\xFF", 4)) << "without room for its pair it is black";
}

TEST(Convert, KeepsTheChromaOfNV12)
{
    TightPicture frame(NV12, 3, 3);
    // Nine luma bytes, then Cb and Cr in turns: 10, 12, 14, 16 go to the Cb plane and 11, 13, 15,
    // 17 to the Cr plane.
    SetBytes(frame, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17});
    LImageBuffer planar({YUV420, 3, 3});
    ASSERT_TRUE(planar.ConvertFrom(frame));
    EXPECT_EQ(Bytes(planar), "\1\2\3\4\5\6\7\x8\x9\xA\xC\xE\x10\xB\xD\xF\x11");
}

TEST(Convert, TakesTheMatrixOfHighDefinitionForLargePictures)
{
    // Red has luma 16 + 219 * 0.299 = 81 in BT.601 and 16 + 219 * 0.2126 = 63 in BT.709. With
    // BGRA32, 720 rows at width 1280 or 900 at width 1024 bring the second one; BGR24 stays with
    // the first at 1280 x 720.
    struct Case {
        LPixelFormat from;
        int width, height;
        int luma_of_red;
    };
    for (const Case& c : {Case{BGRA32, 1280, 718, 81}, Case{BGRA32, 1280, 720, 63}, Case{BGRA32, 1024, 900, 63},
             Case{BGR24, 1280, 720, 81}}) {
        SCOPED_TRACE(testing::Message() << int(c.from) << ", " << c.width << " x " << c.height);
        LImageBuffer red({c.from, c.width, c.height});
        red.FillColor(0xFFFF0000);
        LImageBuffer video({YUV420, c.width, c.height});
        ASSERT_TRUE(video.ConvertFrom(red));
        EXPECT_EQ(*video.GetData(), c.luma_of_red);
        // The way back must use the same matrix, or red would miss 255 by far more than 2.
        ASSERT_TRUE(red.ConvertFrom(video));
        EXPECT_NEAR(red.GetData()[2], 255, 2);
        EXPECT_NEAR(red.GetData()[0], 0, 2);
    }
}

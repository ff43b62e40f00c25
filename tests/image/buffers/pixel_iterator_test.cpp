/*
 * Checks the reader and writer that walk over single pixels of a picture. A small picture filled
 * with known bytes is read in eight orders, forwards and then backwards, so that the value itself
 * tells which place was visited. Areas that leave the picture must yield no pixels, and a written
 * colour must give known bytes and a known colour when read back.
 */
#include "image/buffers/pixel_iterator.h"
#include "pictures.h"

#include <gtest/gtest.h>

using enum LPixelFormat;

TEST(PixelIterator, VisitsInEveryOrder)
{
    LImageBuffer picture({Index8, 3, 2});
    SetBytes(picture, {0, 1, 2, //
                          3, 4, 5});
    struct Case {
        LPixelOrder order;
        std::vector<uint32_t> pixels;
    };
    // TurnedLeft reads the picture as if turned anticlockwise: its rows are then 2 5, 1 4 and 0 3,
    // with the right column on top.
    for (const Case& c : std::vector<Case>{
             {LPixelOrder::Upright, {0, 1, 2, 3, 4, 5}},
             {LPixelOrder::TurnedLeft, {2, 5, 1, 4, 0, 3}},
             {LPixelOrder::TurnedAround, {5, 4, 3, 2, 1, 0}},
             {LPixelOrder::TurnedRight, {3, 0, 4, 1, 5, 2}},
             {LPixelOrder::MirroredOnMainDiagonal, {0, 3, 1, 4, 2, 5}},
             {LPixelOrder::TopToBottom, {3, 4, 5, 0, 1, 2}},
             {LPixelOrder::MirroredOnOtherDiagonal, {5, 2, 4, 1, 3, 0}},
             {LPixelOrder::LeftToRight, {2, 1, 0, 5, 4, 3}},
         }) {
        SCOPED_TRACE(int(c.order));
        LImagePixelReader reader(picture, c.order);
        // Ten places for six pixels: ReadPixels has to stop at the end by itself and return 6.
        std::vector<uint32_t> pixels(10);
        pixels.resize(reader.ReadPixels(pixels.data(), pixels.size()));
        EXPECT_EQ(pixels, c.pixels);

        for (size_t i = c.pixels.size(); i-- > 0;) {
            reader.Prev();
            EXPECT_EQ(reader.ReadPixel(), c.pixels[i]);
        }
        reader.Prev();
        EXPECT_FALSE(reader.HasMore());
    }

    LImagePixelReader turned(picture, LPixelOrder::TurnedLeft);
    turned.Seek(1, 2);
    EXPECT_EQ(turned.ReadPixel(), 3u);
}

TEST(PixelIterator, StaysInsideThePicture)
{
    LImageBuffer picture({BGRA32, 4, 4});
    const auto has_pixels = [&](const LRectangle& area) { return LImagePixelReader(picture, area).HasMore(); };
    // The right and bottom edges are exclusive, so 4 still fits; an area that reaches outside is
    // not cut down but refused whole.
    EXPECT_TRUE(has_pixels({1, 1, 4, 4}));
    EXPECT_FALSE(has_pixels({1, 1, 5, 4}));
    EXPECT_FALSE(has_pixels({-1, 1, 2, 2}));
    EXPECT_FALSE(has_pixels({2, 2, 2, 3}));
    EXPECT_FALSE(LImagePixelReader(LImageBuffer()).HasMore());
}

TEST(PixelIterator, ReadsAndWritesEveryFormat)
{
    struct Case {
        LPixelFormat format;
        uint32_t written;
        std::string bytes;
        uint32_t read;
    };
    // ARGB1555 keeps only the top bit of alpha, so 0x7F becomes 0. In RGB565, 0x181818 keeps 3 of
    // 31 for red, which reads back as 3 * 255 / 31 = 24.7, rounded to 0x19; green has 6 of 63 and
    // stays 0x18.
    for (const Case& c : std::vector<Case>{
             {BGRA32, 0x80112233, "\x33\x22\x11\x80", 0x80112233},
             {BGR24, 0x80112233, "\x33\x22\x11", 0xFF112233},
             {RGB565, 0x00080C08, "\x61\x08", 0xFF080C08},
             {ARGB1555, 0x80FF0000, std::string("\0\xFC", 2), 0xFFFF0000},
             {ARGB1555, 0x7FFF0000, std::string("\0\x7C", 2), 0x00FF0000},
             {RGB555, 0x7FFF0000, std::string("\0\x7C", 2), 0xFFFF0000},
             {RGB565, 0x00181818, "\xC3\x18", 0xFF191819},
             {RGBA32, 0x80112233, "\x11\x22\x33\x80", 0x80112233},
             {RGB24, 0x80112233, "\x11\x22\x33", 0xFF112233},
             {Index8, 0x112233FE, "\xFE", 0xFE},
         }) {
        SCOPED_TRACE(int(c.format));
        TightPicture picture(c.format, 1, 1);
        LImagePixelWriter pixel(picture);
        pixel.WritePixel(c.written);
        EXPECT_EQ(Bytes(picture), c.bytes);
        EXPECT_EQ(pixel.ReadPixel(), c.read);
    }
    LImageBuffer video({YUYV, 2, 1});
    EXPECT_EQ(LImagePixelReader(video).ReadPixel(), 0xFFFF00FFu);
}

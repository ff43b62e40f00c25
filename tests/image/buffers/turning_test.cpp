/*
 * Checks turning with cropping, and mirroring in place. Packed pictures are painted with one
 * letter a pixel, so that results read as strings; SetLetters writes them, and GetLetters also
 * checks that no pixel was torn apart. Planar and YUYV pictures are compared byte by byte, because
 * their chroma moves in steps of its own. LImageRotateCrop writes from a source into a second
 * picture, while LImageFlip changes the picture it is given.
 */
#include "image/buffers/flip.h"
#include "image/buffers/rotate_crop.h"
#include "pictures.h"

#include <gtest/gtest.h>

using enum LPixelFormat;

// A packed picture whose pixels repeat one letter, read from left to right and top to bottom.
static void SetLetters(LImageBuffer& picture, const std::string& letters)
{
    const int size = LBytesPerPixel(picture.GetPixelFormat());
    for (size_t i = 0; i < letters.size(); ++i)
        std::fill_n(picture.GetRow(i / picture.GetWidth()) + i % picture.GetWidth() * size, size, letters[i]);
}

static std::string GetLetters(const LImageBuffer& picture)
{
    const int size = LBytesPerPixel(picture.GetPixelFormat());
    const std::string bytes = Bytes(picture);
    std::string letters;
    // All bytes of a pixel must match, or two pixels were mixed. Padding is zero bytes and shows
    // as a dot.
    for (size_t i = 0; i < bytes.size(); i += size) {
        EXPECT_EQ(bytes.substr(i, size), std::string(size, bytes[i]));
        letters += bytes[i] ? bytes[i] : '.';
    }
    return letters;
}

TEST(RotateCrop, TurnsCutsAndPads)
{
    struct Case {
        int angle;
        LRectangle area;
        std::string result;
    };
    for (const LPixelFormat format : {BGRA32, BGR24, RGB565, ARGB1555, RGB555, RGBA32}) {
        TightPicture source(format, 4, 2);
        SetLetters(source, "abcd"
                           "efgh");
        // The area counts in the turned picture, and 90 turns clockwise: the rows become ea, fb,
        // gc, hd. From there {1, -1, 3, 2} takes columns 1 and 2 of rows -1 to 1, which gives two
        // dots, then a and a dot, then b and a dot.
        for (const Case& c : std::vector<Case>{
                 {0, {0, 0, 4, 2}, "abcdefgh"},
                 {90, {0, 0, 2, 4}, "eafbgchd"},
                 {180, {0, 0, 4, 2}, "hgfedcba"},
                 {270, {0, 0, 2, 4}, "dhcgbfae"},
                 {0, {1, 0, 3, 1}, "bc"},
                 {0, {-2, 0, 6, 2}, "..abcd....efgh.."},
                 {90, {1, -1, 3, 2}, "..a.b."},
                 {180, {3, 1, 5, 3}, "a..."},
                 {0, {10, 10, 12, 11}, ".."},
                 {0, {-9, -9, -7, -8}, ".."},
                 {90, {3, 0, 4, 2}, ".."},
             }) {
            SCOPED_TRACE(testing::Message() << int(format) << ": " << c.angle << ", " << c.result);
            TightPicture turned(format, c.area.Width(), c.area.Height());
            SetLetters(turned, std::string(c.area.Width() * c.area.Height(), 'x'));
            EXPECT_EQ((LImageRotateCrop{c.angle, c.area}.Apply(turned, source)), LTaskResult::Done);
            EXPECT_EQ(GetLetters(turned), c.result);
        }
    }
}

TEST(RotateCrop, TurnsPlanes)
{
    // Turned, the luma rows are 4 1, 5 2 and 6 3. The area starts one row above them, so a row of
    // black comes first, luma 16 and chroma 128, and the last chroma sample of both planes, 8 and
    // 10, drops out.
    TightPicture source(YUV420, 3, 2);
    SetBytes(source, {1, 2, 3, 4, 5, 6, /**/ 7, 8, /**/ 9, 10});
    TightPicture turned(YUV420, 2, 4);
    EXPECT_EQ((LImageRotateCrop{90, {0, -1, 2, 3}}.Apply(turned, source)), LTaskResult::Done);
    // An odd edge moves the chroma by half a sample.
    EXPECT_EQ(Bytes(turned), "\x10\x10\4\1\5\2\6\3"
                             "\x80\7"
                             "\x80\x9");

    TightPicture full(YUV420Full, 2, 2);
    EXPECT_EQ((LImageRotateCrop{0, {5, 5, 7, 7}}.Apply(full, TightPicture(YUV420Full, 3, 3))), LTaskResult::Done);
    EXPECT_EQ(Bytes(full), std::string("\0\0\0\0\x80\x80", 6));
}

TEST(RotateCrop, UndoesItselfInLargePictures)
{
    for (const LPixelFormat format : {BGRA32, BGR24, RGB565, YUV420}) {
        // 270 and 90 degrees add up to a full turn. The sides are odd, so the chroma planes of
        // YUV420 have 38 x 22 samples, rounded up.
        TightPicture source(format, 75, 43);
        FillWithNoise(source);
        TightPicture left(format, 43, 75);
        TightPicture back(format, 75, 43);
        EXPECT_EQ((LImageRotateCrop{270, {0, 0, 43, 75}}.Apply(left, source)), LTaskResult::Done);
        EXPECT_EQ((LImageRotateCrop{90, {0, 0, 75, 43}}.Apply(back, left)), LTaskResult::Done);
        EXPECT_EQ(Bytes(back), Bytes(source));
    }
}

TEST(RotateCrop, WantsOneFormat)
{
    LImageBuffer target({RGB565, 2, 2});
    EXPECT_EQ((LImageRotateCrop{0, {0, 0, 2, 2}}.Apply(target, TightPicture(BGR24, 2, 2))), LTaskResult::Failed);
    LImageBuffer video({YUYV, 2, 2});
    EXPECT_EQ((LImageRotateCrop{0, {0, 0, 2, 2}}.Apply(video, TightPicture(YUYV, 2, 2))), LTaskResult::Failed);
}

TEST(ImageFlip, MirrorsPackedPictures)
{
    for (const LPixelFormat format : {BGRA32, BGR24, RGB565, ARGB1555, RGBA32}) {
        for (const auto& [mode, result] : std::vector<std::pair<LImageFlipMode, std::string>>{
                 {LImageFlipMode::None, "abcdefghi"},
                 {LImageFlipMode::LeftToRight, "cbafedihg"},
                 {LImageFlipMode::TopToBottom, "ghidefabc"},
                 {LImageFlipMode::Both, "ihgfedcba"},
             }) {
            SCOPED_TRACE(testing::Message() << int(format) << ": " << result);
            TightPicture picture(format, 3, 3);
            SetLetters(picture, "abcdefghi");
            EXPECT_EQ(LImageFlip(mode, picture), LTaskResult::Done);
            EXPECT_EQ(GetLetters(picture), result);
        }
    }
    for (const LPixelFormat format : {RGB555, RGB24, NV12, Index8})
        EXPECT_EQ(LImageFlip(LImageFlipMode::None, *std::make_unique<TightPicture>(format, 3, 3)), LTaskResult::Failed);
}

TEST(ImageFlip, MirrorsVideo)
{
    // In YUYV two pixels share a Cb and a Cr. The lumas 10, 20, 30, 40 turn round one by one, but
    // 140 and 150 move to the front as a pair in their old order.
    TightPicture pairs(YUYV, 4, 1);
    SetBytes(pairs, {10, 128, 20, 130, 30, 140, 40, 150});
    EXPECT_EQ(LImageFlip(LImageFlipMode::LeftToRight, pairs), LTaskResult::Done);
    EXPECT_EQ(Bytes(pairs), "\x28\x8C\x1E\x96\x14\x80\xA\x82");

    // The third pixel has a pair to itself. Its chroma, 13 and 14, moves to the first pair; the
    // last pair is then only half used, so just its first luma and its Cb are compared.
    TightPicture odd(YUYV, 3, 1);
    SetBytes(odd, {1, 11, 2, 12, 3, 13, 3, 14});
    EXPECT_EQ(LImageFlip(LImageFlipMode::LeftToRight, odd), LTaskResult::Done);
    EXPECT_EQ(Bytes(odd).substr(0, 6), "\3\xD\2\xE\1\xB");

    // Each plane swaps its own rows: three of luma and two in each chroma plane, where 13 14 then
    // comes before 11 12.
    TightPicture planes(YUV420, 3, 3);
    SetBytes(planes, {1, 2, 3, 4, 5, 6, 7, 8, 9, /**/ 11, 12, 13, 14, /**/ 21, 22, 23, 24});
    EXPECT_EQ(LImageFlip(LImageFlipMode::TopToBottom, planes), LTaskResult::Done);
    EXPECT_EQ(Bytes(planes), "\7\x8\x9\4\5\6\1\2\3\xD\xE\xB\xC\x17\x18\x15\x16");
}

/*
 * Exercises LImageBuffer from getting memory to giving it away. SetFormat only describes a
 * picture, Create provides memory at once, and GetData provides it when first asked. MoveFrom and
 * Swap hand memory over where the store behind it allows that and carry the pixels across
 * otherwise; TightPicture and LentStore play the stores of others. Tests therefore compare
 * addresses to see whether memory was passed on, and Bytes to see whether the pixels survived.
 */
#include "image/buffers/pixel_iterator.h"
#include "pictures.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

using enum LPixelFormat;

TEST(ImageBuffer, ReusesMemoryThatFits)
{
    LImageBuffer buffer({BGRA32, 100, 100});
    const uint8_t* first = buffer.GetData();
    EXPECT_EQ(uintptr_t(first) % 64, 0u);

    // 80 x 80 pixels need 25600 of the 40000 bytes, which is enough use to keep them. The 50 x 50
    // below need only 10000.
    EXPECT_TRUE(buffer.Create({BGRA32, 80, 80}));
    EXPECT_EQ(buffer.GetData(), first);
    EXPECT_TRUE(buffer.Create({BGRA32, 100, 100}));
    EXPECT_EQ(buffer.GetData(), first);

    buffer.SetFormat({BGRA32, 50, 50});
    EXPECT_FALSE(buffer.IsValid()) << "less than half of the memory would be used";
}

// Large pictures leave their memory to those that come after them, on other threads, too.
TEST(ImageBufferThreads, HaveNoMemoryInCommon)
{
    // Shared by the threads, hence atomic. The threads only count here, and the check comes after
    // they have ended.
    std::atomic<int> wrong = 0;
    const auto paint = [&](uint32_t first_color) {
        LImageBuffer before;
        for (uint32_t color = first_color; color < first_color + 50; color++) {
            // Heights from 360 to 362 make the sizes differ a little, so memory left by one
            // picture may serve another that needs slightly less or more.
            LImageBuffer picture({BGRA32, 640, 360 + int(color % 3)});
            picture.FillColor(color);
            const uint8_t* const pixels = before.GetData();
            // The previous picture must still have its own colour after the new one was painted;
            // if both had the same memory, it would show the new one. In the first round there is
            // no previous picture and the pointer is null.
            wrong += pixels && pixels[0] != uint8_t(color - 1);
            before.MoveFrom(picture);
        }
    };
    {
        // The first colours lie 64 apart and a thread uses 50, so no two threads paint the same
        // blue. Leaving the block joins the threads, which has to happen before the count is read.
        std::jthread threads[] = {
            std::jthread(paint, 0xFF000000), std::jthread(paint, 0xFF000040), std::jthread(paint, 0xFF000080)};
    }
    EXPECT_EQ(wrong, 0);
}

TEST(ImageBuffer, EndsEmptyWithoutAPictureOrMemory)
{
    LImageBuffer buffer({BGRA32, 10, 10});
    EXPECT_FALSE(buffer.Create({}));
    EXPECT_FALSE(buffer.IsValid());
    EXPECT_EQ(buffer.GetData(), nullptr);

    // A size that cannot be had also clears the format, so the buffer does not describe a picture
    // it lacks.
    EXPECT_FALSE(buffer.Create({BGRA32, 70000, 70000}));
    EXPECT_EQ(buffer.GetPixelFormat(), None);
}

TEST(ImageBuffer, MakesMemoryOnFirstAccess)
{
    LImageFormat format(BGRA32, 3, 2);
    format.strides[0] = 100; // wider than usual
    LImageBuffer buffer;
    buffer.SetFormat(format);
    EXPECT_FALSE(buffer.IsValid());
    // This call makes the memory, with the stride of 100 kept although 3 pixels need only 12
    // bytes. The new pixels read as opaque magenta until something is painted.
    ASSERT_NE(buffer.GetData(), nullptr);
    EXPECT_EQ(buffer.GetStride(), 100u);
    for (LImagePixelReader pixel(buffer); pixel.HasMore(); pixel.Next())
        EXPECT_EQ(pixel.ReadPixel(), 0xFFFF00FFu);
}

TEST(ImageBuffer, CopiesEveryFormat)
{
    for (int code = 0; code < 14; ++code) {
        SCOPED_TRACE(code);
        TightPicture picture(LPixelFormat(code), 5, 3);
        FillWithNoise(picture);

        LImageBuffer copy;
        EXPECT_TRUE(copy.CopyFrom(picture));
        EXPECT_EQ(Bytes(copy), Bytes(picture));

        LImageFormat wide(LPixelFormat(code), 5, 3);
        // Gives the copy other strides than the tight source, so copying the memory in one piece
        // would put rows in the wrong place.
        wide.AlignStrides(64);
        LImageBuffer wide_copy(wide);
        EXPECT_TRUE(wide_copy.CopyPixels(picture));
        EXPECT_EQ(Bytes(wide_copy), Bytes(picture));
        EXPECT_FALSE(LImageBuffer({LPixelFormat(code), 5, 4}).CopyPixels(picture));
    }
}

TEST(ImageBuffer, MovesOwnMemoryAndCopiesThatOfOthers)
{
    LImageBuffer own({BGRA32, 4, 4});
    const uint8_t* memory = own.GetData();
    LImageBuffer target;
    target.MoveFrom(own);
    EXPECT_EQ(target.GetData(), memory);
    EXPECT_EQ(own.GetPixelFormat(), None);

    // The source was emptied by the first move. Moving from it again must not throw away what the
    // target holds.
    target.MoveFrom(own);
    EXPECT_EQ(target.GetData(), memory) << "an empty source leaves the target alone";

    TightPicture frame(NV12, 5, 3);
    FillWithNoise(frame);
    const std::string pixels = Bytes(frame);
    // Noted before the move, as the frame is empty afterwards. Its memory belongs to somebody
    // else, so the target gets a copy.
    const uint8_t* frame_memory = frame.GetData();
    target.MoveFrom(frame);
    EXPECT_EQ(Bytes(target), pixels);
    EXPECT_NE(target.GetData(), frame_memory);
    EXPECT_FALSE(frame.IsValid());
}

TEST(ImageBuffer, SwapsWithAFrameOfSomebodyElse)
{
    TightPicture frame(YUV420, 5, 3);
    FillWithNoise(frame);
    const std::string frame_pixels = Bytes(frame);
    LImageBuffer own({BGRA32, 4, 4});
    own.FillOpaqueBlack();
    const std::string own_pixels = Bytes(own);

    // The frame cannot give its memory away, yet both sides must end up with the other's format
    // and pixels, here even of different kinds and sizes.
    frame.Swap(own);
    EXPECT_EQ(Bytes(own), frame_pixels);
    EXPECT_EQ(Bytes(frame), own_pixels);

    LImageBuffer empty;
    own.Swap(empty);
    EXPECT_FALSE(own.IsValid());
    EXPECT_EQ(Bytes(empty), frame_pixels);
}

TEST(ImageBuffer, FillsWithAColour)
{
    // For planar formats the bytes go plane by plane: 3 x 1 pixels of YUV420 have 3 luma, 2 Cb and
    // 2 Cr bytes. Blue has luma 0.114 * 255 = 29 (0x1D) in full range and 16 + 0.114 * 219 = 41
    // (0x29) in limited range. For Index8 the colour is the index itself.
    struct Case {
        LPixelFormat format;
        uint32_t color;
        std::string bytes; // of a picture of 3 x 1 pixels
    };
    for (const Case& c : std::vector<Case>{
             {BGRA32, 0x80102030, "\x30\x20\x10\x80\x30\x20\x10\x80\x30\x20\x10\x80"},
             {BGR24, 0xFF102030, "\x30\x20\x10\x30\x20\x10\x30\x20\x10"},
             {ARGB1555, 0xFFFF0000, std::string("\0\xFC\0\xFC\0\xFC", 6)},
             {YUYV, 0xFFFFFFFF, "\xEB\x80\xEB\x80\xEB\x80\xEB\x80"},
             {YUV420, 0xFF000000, "\x10\x10\x10\x80\x80\x80\x80"},
             {YUV420Full, 0xFF0000FF, "\x1D\x1D\x1D\xFF\xFF\x6B\x6B"},
             {NV12, 0xFF0000FF, "\x29\x29\x29\xF0\x6E\xF0\x6E"},
             {Index8, 7, "\7\7\7"},
         }) {
        SCOPED_TRACE(int(c.format));
        TightPicture picture(LImageFormat(c.format, 3, 1));
        EXPECT_EQ(picture.FillColor(c.color), LTaskResult::Done);
        EXPECT_EQ(Bytes(picture), c.bytes);
    }
    EXPECT_EQ(LImageBuffer().FillColor(0), LTaskResult::Failed);
}

TEST(ImageBuffer, StopsFillingWhenCancelled)
{
    struct : LNullTaskProgress {
        bool IsCancelled() override { return true; }
    } cancelled;
    // The wish to cancel is there from the start but has no effect on 500 rows; one more row is
    // needed before it is noticed.
    LImageBuffer small({BGRA32, 1, 500});
    EXPECT_EQ(small.FillColorWithProgress(cancelled, 0), LTaskResult::Done);
    LImageBuffer large({BGRA32, 1, 501});
    EXPECT_EQ(large.FillColorWithProgress(cancelled, 0), LTaskResult::Cancelled);
}

TEST(ImageBuffer, FlattensAlpha)
{
    LImageBuffer picture({BGRA32, 2, 1});
    SetBytes(picture, {200, 100, 50, 128, 1, 2, 3, 255});
    LImageBuffer on_white;
    // Blue becomes (200 * 128 + 255 * 127) / 255 = 227, or 0xE3. With kKeepColors only the alpha
    // changes.
    EXPECT_TRUE(picture.FlattenOntoColor(on_white, 0xFFFFFF));
    EXPECT_EQ(Bytes(on_white), "\xE3\xB1\x98\xFF\1\2\3\xFF");
    LImageBuffer opaque;
    EXPECT_TRUE(picture.FlattenOntoColor(opaque, LImageBuffer::kKeepColors));
    EXPECT_EQ(Bytes(opaque), "\xC8\x64\x32\xFF\1\2\3\xFF");

    // Flattens in place onto black, 200 * 128 / 255 = 100, and so has to follow the calls that
    // need the old pixels.
    EXPECT_EQ(picture.FlattenAlpha(), LTaskResult::Done);
    EXPECT_EQ(Bytes(picture), "\x64\x32\x19\xFF\1\2\3\xFF");

    LImageBuffer words({ARGB1555, 2, 1});
    // The words are 0x7FFF and 0xFFFF. The first has its alpha bit clear, so its white vanishes
    // and opaque black, 0x8000, remains.
    SetBytes(words, {0xFF, 0x7F, 0xFF, 0xFF});
    EXPECT_EQ(words.FlattenAlpha(), LTaskResult::Done);
    EXPECT_EQ(Bytes(words), std::string("\0\x80\xFF\xFF", 4));
}

// A decoder's picture: it can go anywhere, but nobody may write into it.
struct LentStore : TightStore {
    using TightStore::TightStore;
    bool IsMovable() const override { return true; }
    // Makes the buffer copy the pixels before it hands out a pointer for writing.
    bool IsWritable() const override { return false; }
};

TEST(ImageBuffer, MovesLentPicturesAndWritesIntoCopies)
{
    const LImageFormat format = TightFormat(YUV420, 5, 3);
    auto store = std::make_unique<LentStore>(format.GetByteSize());
    // Taken from the store directly, before the buffer owns it: asking the buffer for a writable
    // pointer would already bring a copy.
    uint8_t* const memory = store->planes[0];
    memory[0] = 1;
    LImageBuffer lent;
    lent.AttachStore(format, std::move(store));
    // The const GetData only reads, so it shows the lent memory itself. The other one, used on the
    // target at the end, moves the buffer to a copy.
    EXPECT_EQ(std::as_const(lent).GetData(), memory);

    LImageBuffer other({YUV420, 5, 3});
    other.Swap(lent);
    LImageBuffer target;
    target.MoveFrom(other);
    EXPECT_EQ(std::as_const(target).GetData(), memory);

    EXPECT_TRUE(lent.CopyFrom(target));
    EXPECT_NE(std::as_const(lent).GetData(), memory);

    ASSERT_NE(target.GetData(), nullptr);
    EXPECT_NE(target.GetData(), memory);
    EXPECT_EQ(*target.GetData(), 1);
}

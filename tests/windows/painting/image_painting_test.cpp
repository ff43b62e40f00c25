/*
 * Checks painting into image buffers and turning buffers into pictures and back.
 * LImagePaintContext holds its painting apart from the buffer until CommitToImage or its
 * destructor writes it there; ReloadFromImage takes in the buffer's present pixels and Release
 * drops what is pending. LImageDirectPaintContext paints on the buffer itself, and
 * LGuiImagePaintTarget hands its result to an image when it is destroyed. One test paints on
 * several threads at once and compares the results.
 */
#include "painting/image_buffer_pictures.h"
#include "windows/painting/painted.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

const LGuiColor kWhite{255, 255, 255};

TEST(ImagePaintContext, PaintsOnEveryPixelFormat)
{
    for (const LPixelFormat format :
        {LPixelFormat::BGRA32, LPixelFormat::BGR24, LPixelFormat::RGB565, LPixelFormat::RGBA32, LPixelFormat::YUV420}) {
        SCOPED_TRACE(int(format));
        LImageBuffer picture(LImageFormat(format, 32, 32));
        picture.FillColor(0xFF000000);
        // The temporary context is destroyed at the end of this statement, which writes the
        // painting into the picture.
        LImagePaintContext(picture).Context().FillRect(kWhite, 8, 8, 16, 16);
        ASSERT_EQ(picture.GetPixelFormat(), format);
        LImageBuffer seen(LImageFormat(LPixelFormat::BGRA32, 32, 32));
        // Converting to one format lets the same code read each case. Only the lowest byte is
        // compared, which is enough to tell white from black, and the limits leave room for
        // formats that lose precision.
        ASSERT_TRUE(seen.ConvertFrom(picture));
        const auto at = [&](int32_t x, int32_t y) { return reinterpret_cast<uint32_t*>(seen.GetRow(y))[x] & 0xFF; };
        EXPECT_GT(at(9, 9), 250u);
        EXPECT_GT(at(22, 22), 250u);
        EXPECT_LT(at(4, 4), 5u);
    }
}

TEST(ImagePaintContext, KeepsWhatOthersPaintBetweenCommitAndReload)
{
    LImageBuffer picture(LImageFormat(LPixelFormat::BGRA32, 32, 32));
    picture.FillColor(0xFF000000);
    {
        LImagePaintContext painting(picture);
        painting.Context().FillRect(LGuiColor{255, 0, 0}, 0, 0, 8, 8);
        painting.CommitToImage();
        // Written behind the context's back, after its own red square has reached the picture.
        reinterpret_cast<uint32_t*>(picture.GetRow(20))[20] = 0xFF00FF00;
        // Without this the context would still hold the old pixel and could write it over the
        // green one when it commits at the end of the block.
        painting.ReloadFromImage();
        painting.Context().FillRect(LGuiColor{0, 0, 255}, 8, 0, 8, 8);
    }
    const auto at = [&](int32_t x, int32_t y) { return reinterpret_cast<uint32_t*>(picture.GetRow(y))[x]; };
    EXPECT_EQ(at(0, 0), 0xFFFF0000);
    EXPECT_EQ(at(20, 20), 0xFF00FF00);
    EXPECT_EQ(at(8, 0), 0xFF0000FF);
}

TEST(ImagePaintContext, BeginsAnewOnAnotherSize)
{
    LImageBuffer picture(LImageFormat(LPixelFormat::BGR24, 8, 8));
    LImagePaintContext painting(picture);
    picture.Create(LImageFormat(LPixelFormat::BGR24, 64, 32));
    picture.FillColor(0xFF000000);
    // The buffer was created anew with another size while the context existed. Reloading adopts
    // that size; the context cannot go on with its 8 by 8 surface.
    painting.ReloadFromImage();
    EXPECT_EQ(painting.Context().GetSize(), (LPixelSize{64, 32}));
    painting.Context().FillRect(kWhite, 60, 0, 4, 32);
    painting.CommitToImage();
    // The last pixel of the last row, at three bytes a pixel.
    EXPECT_EQ(picture.GetRow(31)[63 * 3], 255);
}

TEST(ImagePaintContext, PaintsNothingWithoutPixels)
{
    LImageBuffer none;
    LImagePaintContext(none).Context().FillRect(kWhite, 0, 0, 8, 8);
    EXPECT_FALSE(none.IsValid());

    LImageBuffer other_format(LImageFormat(LPixelFormat::BGR24, 8, 8));
    other_format.FillColor(0xFF000000);
    // Painting directly needs a format that can be painted on as it is. BGR24 is not one, so the
    // calls do nothing and the pixels stay black.
    LImageDirectPaintContext(other_format).Context().FillRect(kWhite, 0, 0, 8, 8);
    EXPECT_EQ(other_format.GetRow(0)[0], 0);
}

TEST(ImagePaintContext, GivesUpWhatWasNotCommitted)
{
    LImageBuffer picture(LImageFormat(LPixelFormat::BGRA32, 8, 8));
    picture.FillColor(0xFF000000);
    {
        LImagePaintContext painting(picture);
        painting.Context().FillRect(kWhite, 0, 0, 8, 8);
        // Release drops the white square. Painting afterwards is allowed but has no effect, and
        // the destructor then commits nothing.
        painting.Release();
        painting.Context().FillRect(kWhite, 0, 0, 8, 8);
    }
    EXPECT_EQ(picture.GetRow(0)[0], 0);
}

TEST(GuiImagePaintTarget, BecomesTheImageInTheEnd)
{
    LGuiImage image;
    {
        LGuiImagePaintTarget target(image, {20, 10});
        target.Context().FillRect(LGuiColor{255, 0, 0, 128}, 10, 0, 10, 10);
        // The image is set only when the target is destroyed, at the end of the block.
        EXPECT_TRUE(image.IsEmpty());
    }
    EXPECT_EQ(image.GetSize(), (LPixelSize{20, 10}));
    Painted painted;
    image.Draw(painted.Context().Canvas(), 0, 0);
    EXPECT_EQ(painted.At(9, 9), 0xFFFFFFFF);
    // Red with alpha 128 over white leaves 255 - 128 = 127 of the blue. The left half was never
    // painted and stays transparent, so the white shows through.
    EXPECT_NEAR(painted.At(10, 0) & 255, 127, 1);

    {
        // A surface of this size cannot be made. The image ends up empty and does not keep the
        // picture it had before.
        LGuiImagePaintTarget target(image, {1'000'000, 1'000'000});
    }
    EXPECT_TRUE(image.IsEmpty());
}

TEST(ImagePaintContext, FitsUnitsToThePicture)
{
    LImageBuffer picture(LImageFormat(LPixelFormat::BGRA32, 200, 100));
    picture.FillColor(0xFF000000);
    LImageDirectPaintContext target(picture);
    // Two units spread over 200 by 100 pixels give 2 / 200 = 0.01 and 2 / 100 = 0.02 units a
    // pixel. The square from (1, 1) therefore covers pixels 100 to 199 across and 50 to 99 down.
    target.FitContextToSize(target.Context(), 2, 2, {});
    EXPECT_EQ(LPaintTarget::GetUnitsPerPixel(target.Context()), (platform::Size{0.01, 0.02}));
    target.Context().FillRect(kWhite, 1, 1, 1, 1);
    const auto at = [&](int32_t x, int32_t y) { return reinterpret_cast<uint32_t*>(picture.GetRow(y))[x] & 0xFF; };
    EXPECT_EQ(at(99, 50), 0u);
    EXPECT_EQ(at(100, 49), 0u);
    EXPECT_EQ(at(100, 50), 255u);
    EXPECT_EQ(at(199, 99), 255u);

    target.FitContextToSize(target.Context(), 0, 2, {}); // changes nothing
    // With proportions kept, both directions get the smaller value, 0.25. The earlier fit is
    // replaced, not multiplied.
    target.ScaleContext(target.Context(), 0.5, 0.25, {.keepProportions = true});
    EXPECT_EQ(LPaintTarget::GetUnitsPerPixel(target.Context()), (platform::Size{0.25, 0.25}));
}

// As disc menus and subtitles are painted.
TEST(ImagePaintContextThreads, PaintAtTheSameTime)
{
    const auto paint = [] {
        LImageBuffer picture(LImageFormat(LPixelFormat::YUV420, 200, 100));
        picture.FillColor(0xFF000000);
        {
            // The inner block ends the context before the bytes are copied, as the painting
            // reaches the picture only then.
            LImagePaintContext painting(picture);
            LPaintContext& context = painting.Context();
            context.FillAxialGradient({0, 0, 128}, {0, 128, 255}, true, 0, 0, 200, 100);
            LGuiIcon(375).DrawStretched(context.Canvas(), 10, 10, 40, 40);
            context.font.Create(24, {.bold = true, .underline = true}, "DejaVu Sans");
            context.textColor = kWhite;
            context.outlineText = true;
            context.DrawTextCentered("Chapter 1\nשלום", 60, 0, 140, 60);
            LGuiPath path;
            path.AddText({10, 60}, "Play", context.font);
            context.FillPath(kWhite, path);
        }
        // In YUV420 the brightness comes first with one byte a pixel, so these 200 * 100 bytes
        // leave the colour planes out of the comparison.
        return std::vector<uint8_t>(picture.GetData(), picture.GetData() + 200 * 100);
    };
    // Painted before any worker starts, this is the result that every parallel run has to match
    // byte for byte.
    const std::vector<uint8_t> expected = paint();
    std::vector<std::thread> workers;
    for (int i = 0; i < 4; ++i)
        workers.emplace_back([&] {
            for (int round = 0; round < 5; ++round)
                EXPECT_EQ(paint(), expected);
        });
    // The workers refer to local variables, so they must have finished before the test returns.
    for (std::thread& worker : workers)
        worker.join();
}

TEST(ImageBufferPictures, KeepColoursOfTransparentPixels)
{
    LImageBuffer picture(LImageFormat(LPixelFormat::BGRA32, 4, 4));
    picture.FillColor(0x80C86432);
    LNullTaskProgress progress;
    LImageBuffer back;
    ASSERT_EQ(LImageBufferFromPicture(progress, back, LCreatePicture(picture)), LTaskResult::Done);
    const uint32_t pixel = *reinterpret_cast<const uint32_t*>(back.GetRow(3));
    // Each channel may be off by one, since colours can be rounded on the way through a
    // half-transparent picture.
    for (const int shift : {0, 8, 16, 24})
        EXPECT_NEAR(int(pixel >> shift & 255), int(0x80C86432 >> shift & 255), 1);

    // With true the alpha is ignored: the picture is opaque and its colour values are exactly
    // those of the buffer.
    EXPECT_EQ(LImageBufferFromPicture(progress, back, LCreatePicture(picture, true)), LTaskResult::Done);
    EXPECT_EQ(*reinterpret_cast<const uint32_t*>(back.GetRow(0)), 0xFFC86432);
    EXPECT_TRUE(LCreatePicture(LImageBuffer()).isEmpty());
}

TEST(ImageBufferPictures, TakeProgramPictures)
{
    LImageBuffer preview;
    ASSERT_TRUE(LoadResourceImage(preview, 366));
    EXPECT_EQ(preview.GetWidth(), 544);
    EXPECT_EQ(preview.GetHeight(), 306);
    // The alpha byte of the pixel in the middle, at 272 of 544 across and 153 of 306 down, has to
    // be opaque.
    EXPECT_EQ(preview.GetRow(153)[272 * 4 + 3], 255);
    EXPECT_FALSE(LoadResourceImage(preview, 1));
}

} // namespace

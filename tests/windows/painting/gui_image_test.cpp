/*
 * Checks images, image lists, icons and mouse cursors: loading by number or from files, sizes,
 * transparency and what is left after a failure. Drawing tests paint on a Painted canvas and read
 * its pixels back. Cursor files are written to a temporary folder and read again.
 */
#include "support/temporary_folder.h"
#include "windows/painting/cursors.h"
#include "windows/painting/painted.h"

#include "platform/graphics/cursor.h"

#include <fstream>
#include <gtest/gtest.h>

TEST(GuiImage, LoadsByNumberAndFromFiles)
{
    LGuiImage image;
    EXPECT_FALSE(image.LoadResource(299));
    ASSERT_TRUE(image.LoadResource(372));
    EXPECT_EQ(image.GetSize(), (LPixelSize{32, 32}));
    EXPECT_FALSE(image.LoadResource(299)); // keeps what it had
    EXPECT_FALSE(image.IsEmpty());
    // A file that fails to load empties the image, unlike an unknown resource number, which leaves
    // the former picture in place.
    EXPECT_FALSE(image.LoadFile("/no/such/picture.png"));
    EXPECT_TRUE(image.IsEmpty());
    EXPECT_FALSE(image.RenderToBitmap(10, 10));
}

TEST(GuiImage, TakesTheSizeInWhichItIsRendered)
{
    LGuiImage image;
    // The square picture of 32 by 32 takes exactly the size asked for, without keeping its
    // proportions.
    image.CopyScaled(LGuiImage(LGuiIcon(372)), 64, 48);
    EXPECT_EQ(image.GetSize(), (LPixelSize{64, 48}));
    EXPECT_FALSE(image.RenderToBitmap(0, 10));
}

TEST(GuiImage, DrawsWithAnAlphaOfItsOwn)
{
    LImageBuffer black(LImageFormat(LPixelFormat::BGRA32, 10, 10));
    black.FillColor(0xFF000000);
    LGuiImage image;
    image.SetFromImageBuffer(black);
    Painted painted;
    platform::Canvas& canvas = painted.Context().Canvas();
    canvas.setAlpha(0.5);
    image.Draw(canvas, 10, 10);
    // The given alpha replaces the canvas's 0.5. Black on white at 0.25 leaves 255 * 0.75 = 191,
    // while the product 0.125 would leave 223.
    image.DrawAlpha(canvas, 30, 10, 0.25); // not an eighth
    image.DrawStretched(canvas, 50, 10, 20, 30);
    EXPECT_NEAR(painted.At(15, 15) & 255, 128, 1);
    EXPECT_NEAR(painted.At(35, 15) & 255, 191, 1);
    // The ink ends with the stretched copy: 50 + 20 = 70 to the right and 10 + 30 = 40 at the
    // bottom.
    EXPECT_EQ(painted.Ink(), (LRectangle{10, 10, 70, 40}));
}

TEST(GuiImageList, KnowsImagesByTheirIndex)
{
    LGuiImageList list;
    EXPECT_EQ(list.Add(LGuiIcon(396)), 0);
    EXPECT_EQ(list.Add(LGuiIcon(372)), 1);
    EXPECT_EQ(list.GetImage(1).GetSize(), (LPixelSize{32, 32}));
    // An index outside the list gives an empty image, not an error.
    EXPECT_TRUE(list.GetImage(2).IsEmpty());
    EXPECT_TRUE(list.GetImage(-1).IsEmpty());
}

TEST(GuiIcon, PicturesStandForThemselves)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path() + "/wide.svg";
    std::ofstream(path) << R"(<svg xmlns="http://www.w3.org/2000/svg" width="100" height="50"/>)";
    LGuiIcon icon;
    // The size limits the longer side. A picture of 100 by 50 becomes 16 by 8 and is not padded to
    // a square.
    ASSERT_TRUE(icon.LoadForFile(path, 16));
    EXPECT_EQ(icon.GetSize(), (LPixelSize{16, 8}));
}

TEST(Cursors, FilesTellThePointThatClicks)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path() + "/pointer.cur";
    struct Case {
        const char* name;
        std::string file;
        std::optional<LPixelPoint> hot_spot;
    };
    // The lengths are passed explicitly, because the data contains zero bytes that would otherwise
    // end the strings.
    const std::string entry("\x20\x20\0\0\x05\0\x01\x01", 8);
    for (const Case& c : std::vector<Case>{
             {"pointer", std::string("\0\0\2\0\1\0", 6) + entry, LPixelPoint{5, 257}},
             {"icon", std::string("\0\0\1\0\1\0", 6) + entry, std::nullopt},
             {"no pictures", std::string("\0\0\2\0\0\0", 6) + entry, std::nullopt},
             {"cut off", std::string("\0\0\2\0\1\0\x20", 7), std::nullopt},
         }) {
        SCOPED_TRACE(c.name);
        // The temporary stream is closed at the end of this statement, so the file is complete
        // before it is read.
        std::ofstream(path, std::ios::binary) << c.file;
        EXPECT_EQ(LReadCursorHotSpot(path), c.hot_spot);
    }
    EXPECT_FALSE(LReadCursorHotSpot(folder.Path() + "/none.cur"));
}

TEST(Cursors, AHiddenPointerComesBack)
{
    platform::Cursor::hide();
    LSetWaitCursor();
    EXPECT_FALSE(platform::Cursor::isHidden());
    const platform::Cursor wait = platform::Cursor::current();
    LSetCursorFromResource(299);
    // An unknown number keeps the current cursor.
    EXPECT_EQ(platform::Cursor::current(), wait);
    platform::Cursor::hide();
    LSetWaitCursor(); // the same one again
    // Setting the cursor that is already current must still show a hidden pointer, so that case
    // may not be skipped as no change.
    EXPECT_FALSE(platform::Cursor::isHidden());
    LSetArrowCursor();
    EXPECT_EQ(platform::Cursor::current(), platform::Cursor());
}

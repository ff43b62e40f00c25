/*
 * Loads camera negatives and a HEIF photo through LoadImageFile, with a Window as the progress
 * that the loader waits on. The Window counts the waits and can cancel from a chosen one on, so
 * the tests see that the main thread waits while the work is done and that a cancelled load leaves
 * no picture. Developed negatives are compared with what dcraw_emu makes of the same file.
 */
#include "foundation/threads/thread.h"
#include "image/files/image_files.h"
#include "judge.h"
#include "negative.h"
#include "phone_photo.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <gtest/gtest.h>

namespace {

// A window that handles its events while the task waits.
struct Window : LNullTaskProgress {
    int waits = 0;
    int cancel_after = INT32_MAX;

    LWaitResult WaitForSignal(const LSignalObject& signal, uint32_t milliseconds) override
    {
        EXPECT_TRUE(LIsMainThread());
        // The count rises before the comparison: with cancel_after 0 the first wait is cancelled,
        // with 1 the second.
        return ++waits > cancel_after ? LWaitResult::Cancelled : LNullTaskProgress::WaitForSignal(signal, milliseconds);
    }
};

} // namespace

TEST(CameraRaw, IsDevelopedUpright)
{
    TemporaryFolder folder;
    for (const int orientation : {1, 6}) {
        SCOPED_TRACE(orientation);
        const std::string path = folder / "photo.DNG";
        Negative(240, 160, orientation).Save(path);
        Window window;
        LImageBuffer loaded;
        ImageLoadRequest request{path, loaded};
        EXPECT_EQ(LoadImageFile(window, request), LTaskResult::Done);
        EXPECT_GT(request.bitsPerPixel, 0);
        EXPECT_GT(window.waits, 0);
        // Orientation 6 is a quarter turn, so the negative of 240 x 160 comes out 160 wide.
        EXPECT_EQ(loaded.GetWidth(), orientation == 6 ? 160 : 240);

        // -w takes the white balance from the file and -T writes a TIFF, which lands beside the
        // negative with .tiff added to its name.
        OutputOf("dcraw_emu -w -T '" + path + "'");
        LImageBuffer expected;
        ReadByOthers(expected, path + ".tiff");
        EXPECT_LE(LargestDifference(loaded, expected), 1);
    }
}

TEST(CameraRaw, CancelEndsTheDevelopment)
{
    TemporaryFolder folder;
    const std::string path = folder / "photo.dng";
    // The development of so large a picture has to be still running at the second wait, which is
    // the one that cancels.
    Negative(6000, 4000, 1).Save(path);
    Window window;
    window.cancel_after = 1;
    LImageBuffer loaded;
    ImageLoadRequest request{path, loaded};
    EXPECT_EQ(LoadImageFile(window, request), LTaskResult::Cancelled);
    EXPECT_FALSE(loaded.IsValid());
}

TEST(ImageFiles, PhotosOfPhonesLeaveTheWindowAlive)
{
    TemporaryFolder folder;
    const std::string path = folder / "photo.heic";
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGR24, 800, 600);
    WritePhonePhoto(scene, path, 1);
    for (const bool is_cancelled : {false, true}) {
        Window window;
        window.cancel_after = is_cancelled ? 0 : INT32_MAX;
        LImageBuffer loaded;
        ImageLoadRequest request{path, loaded};
        EXPECT_EQ(LoadImageFile(window, request), is_cancelled ? LTaskResult::Cancelled : LTaskResult::Done);
        EXPECT_GT(window.waits, 0);
        EXPECT_EQ(loaded.IsValid(), !is_cancelled);
    }
}

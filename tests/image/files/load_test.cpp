#include "image/files/image_files.h"
#include "judge.h"
#include "support/command.h"
#include "support/recording_progress.h"
#include "support/temporary_folder.h"

#include <gmock/gmock.h>

#include <sys/stat.h>

using testing::ElementsAre;
using testing::IsEmpty;

// As ImageMagick writes them, with the largest difference to what ImageMagick reads.
TEST(ImageFiles, LoadsWhatOthersWrite)
{
    struct {
        const char* name;
        const char* options;
        int bits_per_pixel;
        int tolerance = 0;
    } const cases[] = {
        {"photo.jpg", "-quality 90", 24, 1},
        {"progressive.jpeg", "-interlace JPEG -sampling-factor 2x2", 24, 2},
        {"grey.jpe", "-alpha off -colorspace Gray", 8, 1},
        {"inks.jpg", "-alpha off -colorspace CMYK -quality 100", 32, 2},
        {"colours.png", "-alpha off -define png:color-type=2", 24},
        {"alpha.png", "-define png:color-type=6", 32},
        {"interlaced.png", "-interlace PNG -define png:color-type=6", 32},
        {"deep.png", "-resize 97x53! -define png:color-type=6 -define png:bit-depth=16", 64, 1},
        {"grey.png", "-alpha off -colorspace Gray", 8},
        {"grey-alpha.png", "-colorspace Gray -define png:color-type=4", 16},
        {"black-and-white.png", "-alpha off -monochrome -define png:bit-depth=1", 1},
        {"palette.png", "-alpha off -colors 13 -define png:color-type=3 -define png:bit-depth=4", 4},
    };
    TemporaryFolder folder;
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGRA32, 97, 53);
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        const std::string path = folder / one.name;
        WriteByOthers(scene, path, one.options);
        LImageBuffer loaded;
        EXPECT_EQ(LoadFromFile(loaded, path), one.bits_per_pixel);
        LImageBuffer expected;
        ReadByOthers(expected, path);
        EXPECT_LE(LargestDifference(loaded, expected), one.tolerance);

        const std::string bytes = ReadBytes(path);
        LImageBuffer from_memory;
        EXPECT_EQ(LoadFromMemory(from_memory, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()},
                      ImageFileTypeFromPath(path)),
            one.bits_per_pixel);
        EXPECT_EQ(LargestDifference(loaded, from_memory), 0);
        EXPECT_EQ(loaded.GetFormat(), from_memory.GetFormat());
    }
}

TEST(ImageFiles, TheContentSaysWhatAPictureIs)
{
    TemporaryFolder folder;
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGRA32, 20, 10);
    WriteByOthers(scene, folder / "from the web.png");
    rename((folder / "from the web.png").c_str(), (folder / "from the web.JPG").c_str());
    LImageBuffer loaded;
    EXPECT_GT(LoadFromFile(loaded, folder / "from the web.JPG"), 0);
    EXPECT_EQ(LargestDifference(loaded, scene), 0);
}

// Exif data with nothing but an orientation.
static std::string ExifMarker(int orientation)
{
    std::string marker("\xFF\xE1\0\x22"
                       "Exif\0\0"
                       "MM\0*\0\0\0\x08\0\x01"
                       "\x01\x12\0\x03\0\0\0\x01\0\0\0\0\0\0\0\0",
        36);
    marker[29] = char(orientation);
    return marker;
}

TEST(ImageFiles, PhotosStandUpright)
{
    TemporaryFolder folder;
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGR24, 40, 24);
    const std::string path = folder / "photo.jpg";
    for (int orientation = 1; orientation <= 8; ++orientation) {
        SCOPED_TRACE(orientation);
        WriteByOthers(scene, path, "-density 300x150 -units PixelsPerInch -quality 100 -sampling-factor 1x1");
        std::string bytes = ReadBytes(path);
        bytes.insert(20, ExifMarker(orientation)); // behind the JFIF marker
        WriteBytes(path, bytes);

        LImageBuffer loaded;
        LImageBuffer expected;
        EXPECT_EQ(LoadFromFile(loaded, path), 24);
        ReadByOthers(expected, path);
        EXPECT_LE(LargestDifference(loaded, expected), 1);
        const bool lies = orientation > 4;
        EXPECT_EQ(loaded.GetWidth(), lies ? 24 : 40);
        EXPECT_EQ(loaded.GetFormat().xResolution, lies ? 5906u : 11811u);
        EXPECT_EQ(loaded.GetFormat().yResolution, lies ? 11811u : 5906u);
    }
}

TEST(ImageFiles, TellsWhyNothingWasLoaded)
{
    TemporaryFolder folder;
    WriteBytes(folder / "letter.txt", "Dear Orvelle");
    WriteBytes(folder / "letter.jpg", "Dear Orvelle");
    WriteBytes(folder / "empty.png", "");
    WriteBytes(folder / "drawing.svg", "<svg/>");
    mkfifo((folder / "pipe.png").c_str(), 0600);
    struct {
        const char* name;
        const char* message;
    } const cases[] = {
        {"missing.jpg", "The file could not be found."},
        {"letter.txt", "The file type is not recognized."},
        {"letter.jpg", "The image could not be loaded."},
        {"empty.png", "The image could not be loaded."},
        {"drawing.svg", "The image could not be loaded."},
        {"pipe.png", "The file could not be opened."},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        RecordingProgress progress;
        LImageBuffer image({LPixelFormat::BGRA32, 5, 5}); // of before
        ImageLoadRequest request{folder / one.name, image};
        EXPECT_EQ(LoadImageFile(progress, request), LTaskResult::Failed);
        EXPECT_THAT(progress.Errors(), ElementsAre(one.message));
        EXPECT_FALSE(image.IsValid());
    }
}

TEST(ImageFiles, SaysWhatItDoes)
{
    TemporaryFolder folder;
    LImageBuffer image;
    PaintScene(image, LPixelFormat::BGR24, 5, 200);
    const std::string name = "A quite long name of a picture of our holidays by the sea.png";
    RecordingProgress saving;
    ASSERT_EQ(SaveImageFile(saving, {image, folder / name}), LTaskResult::Done);
    EXPECT_THAT(saving.Texts(), ElementsAre("0 Saving " + name, "1 Encoding PNG image"));

    RecordingProgress loading;
    ImageLoadRequest request{folder / name, image};
    ASSERT_EQ(LoadImageFile(loading, request), LTaskResult::Done);
    EXPECT_THAT(
        loading.Texts(), ElementsAre("0 Loading A quite long name ...days by the sea.png", "1 Decoding PNG image"));
    EXPECT_TRUE(std::is_sorted(loading.Fractions().begin(), loading.Fractions().end()));
    EXPECT_GT(loading.Fractions().size(), 50u);
    EXPECT_THAT(loading.Errors(), IsEmpty());
}

// 3 KB that claim 1.6 GB of pixels, for which libjpeg would take 2.4 GB more.
TEST(ImageFiles, AClaimedSizeTakesNoMemory)
{
    TemporaryFolder folder;
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGR24, 64, 64);
    const std::string path = folder / "claim.jpg";
    WriteByOthers(scene, path, "-interlace JPEG");
    std::string bytes = ReadBytes(path);
    const size_t frame = bytes.find("\xFF\xC2");
    ASSERT_NE(frame, std::string::npos);
    bytes.replace(frame + 5, 4, "\x4E\x20\x4E\x20"); // 20,000 x 20,000
    WriteBytes(path, bytes);
    LImageBuffer image;
    EXPECT_EQ(LoadFromFile(image, path), 0);
    EXPECT_FALSE(image.IsValid());
}

TEST(ImageFiles, KnowsTheirExtensions)
{
    EXPECT_TRUE(CanLoadFile("/photos/IMG_1.JPG"));
    EXPECT_TRUE(CanLoadFile("a.b.heic"));
    EXPECT_FALSE(CanLoadFile("/photos.jpg/README"));
    EXPECT_FALSE(CanLoadFile("photo.jpeg.bak"));
    EXPECT_FALSE(CanLoadFile("animation.gif"));
    EXPECT_FALSE(CanLoadFile("drawing.svg")); // can only be saved
}

#include "image/files/image_files.h"
#include "judge.h"
#include "support/command.h"
#include "support/recording_progress.h"
#include "support/temporary_folder.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <csignal>
#include <random>
#include <sys/resource.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

TEST(ImageFiles, OthersReadWhatIsSaved)
{
    struct {
        const char* name;
        LPixelFormat format;
        const char* judge; // says something only when the file is wrong
        int tolerance = 0;
    } const cases[] = {
        {"menu.jpg", LPixelFormat::BGR24, "jpeginfo -c %s | grep -v ' OK '", 3},
        {"frame.jpg", LPixelFormat::YUV420, "jpeginfo -c %s | grep -v ' OK '", 3},
        {"button.png", LPixelFormat::BGRA32, "pngcheck -q %s"},
        {"small.png", LPixelFormat::RGB565, "pngcheck -q %s"},
    };
    TemporaryFolder folder;
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        LImageBuffer image;
        PaintScene(image, LPixelFormat::BGRA32, 61, 38);
        if (!LHasAlpha(one.format)) {
            LImageBuffer opaque({one.format, 61, 38});
            ASSERT_TRUE(opaque.ConvertFrom(image));
            image.MoveFrom(opaque);
        }
        const std::string path = folder / one.name;
        ASSERT_TRUE(SaveToFile(image, path));
        EXPECT_EQ(OutputOf(LFormat(one.judge, path) + " || true"), "");
        LImageBuffer read;
        ReadByOthers(read, path);
        LImageBuffer expected({LPixelFormat::BGRA32, 61, 38});
        ASSERT_TRUE(expected.ConvertFrom(image));
        EXPECT_LE(LargestDifference(read, expected), one.tolerance);

        LMemoryStream memory;
        EXPECT_TRUE(SaveToMemory(image, memory, ImageFileTypeFromPath(path)));
        EXPECT_EQ(std::string(memory.Bytes().begin(), memory.Bytes().end()), ReadBytes(path));
    }
}

TEST(ImageFiles, KeepsTheResolution)
{
    TemporaryFolder folder;
    for (const char* name : {"photo.jpg", "photo.png"}) {
        SCOPED_TRACE(name);
        LImageBuffer image;
        PaintScene(image, LPixelFormat::BGR24, 8, 8);
        ASSERT_TRUE(SaveToFile(image, folder / name));
        LImageBuffer loaded;
        ASSERT_TRUE(LoadFromFile(loaded, folder / name));
        EXPECT_EQ(loaded.GetFormat().xResolution, 0u);

        image.SetXResolution(11811);
        ASSERT_TRUE(SaveToFile(image, folder / name));
        EXPECT_THAT(OutputOf("identify -units PixelsPerInch -format '%x %y' " + (folder / name)),
            testing::MatchesRegex("(300|299\\.9[0-9]*) (300|299\\.9[0-9]*)"));
        ASSERT_TRUE(LoadFromFile(loaded, folder / name));
        EXPECT_EQ(loaded.GetFormat().xResolution, 11811u);
        EXPECT_EQ(loaded.GetFormat().yResolution, 11811u);
    }
}

// Only the person's own file counts: what went wrong leaves it as it was, and nothing beside it.
TEST(ImageFiles, AFullDiskLeavesTheOldPicture)
{
    std::signal(SIGXFSZ, SIG_IGN);
    LImageBuffer old_image;
    PaintScene(old_image, LPixelFormat::BGRA32, 10, 10);
    LImageBuffer new_image;
    PaintScene(new_image, LPixelFormat::BGRA32, 200, 200);
    std::generate_n(new_image.GetData(), 200 * 4 * 200, std::minstd_rand());
    for (const char* name : {"picture.jpg", "picture.png"}) {
        SCOPED_TRACE(name);
        TemporaryFolder folder;
        const std::string path = folder / name;
        ASSERT_TRUE(SaveToFile(old_image, path));
        const std::string before = ReadBytes(path);

        rlimit limit;
        getrlimit(RLIMIT_FSIZE, &limit);
        const rlimit small = {1000, limit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        RecordingProgress progress;
        const LTaskResult result = SaveImageFile(progress, {new_image, path});
        setrlimit(RLIMIT_FSIZE, &limit);

        EXPECT_EQ(result, LTaskResult::Failed);
        EXPECT_THAT(progress.Errors(), ElementsAre("The image could not be saved"));
        EXPECT_TRUE(ReadBytes(path) == before);
        EXPECT_EQ(OutputOf("ls -A " + folder.Path()), std::string(name) + "\n");
    }
}

TEST(ImageFiles, TellsWhyNothingWasSaved)
{
    TemporaryFolder folder;
    LImageBuffer image;
    PaintScene(image, LPixelFormat::BGR24, 4, 4);
    RecordingProgress progress;
    EXPECT_EQ(SaveImageFile(progress, {image, folder / "animation.gif"}), LTaskResult::Failed);
    EXPECT_EQ(SaveImageFile(progress, {image, folder / "no such folder/picture.png"}), LTaskResult::Failed);
    EXPECT_THAT(progress.Errors(), ElementsAre("The file type is not recognized.", "The file could not be opened."));
    EXPECT_EQ(OutputOf("ls -A " + folder.Path()), "");
}

/*
 * Feeds damaged and odd pictures to the loader and checks that its two answers agree: the returned
 * number is above 0 exactly when the buffer is valid. A crash ends the run by itself, so no line
 * looks for one. Two tests walk through files on disk, one of them comparing pixels as well; the
 * parameterised one has WriteSample make a file, flips bits in copies of it and loads these from
 * memory.
 */
#include "image/files/image_files.h"
#include "judge.h"
#include "negative.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <random>
#include <set>

namespace fs = std::filesystem;

namespace {

// Of Debian's gdk-pixbuf-tests: files that broke other programs, and some with the right picture beside them.
const fs::path kPictures = "/usr/libexec/installed-tests/gdk-pixbuf/test-images";

// Goes through subfolders too and picks by extension. The reference pictures are PNG files
// themselves and would otherwise be tested like the rest. Directories are listed in no fixed
// order, hence the sorting. A missing folder throws, which fails the test.
std::vector<fs::path> FilesToLoad(const fs::path& folder)
{
    std::vector<fs::path> files;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        if (CanLoadFile(entry.path().string()) && !entry.path().string().ends_with(".ref.png"))
            files.push_back(entry.path());
    }
    std::sort(files.begin(), files.end());
    return files;
}

} // namespace

TEST(DamagedImageFiles, BreakNothing)
{
    int count = 0;
    for (const char* folder : {"fail", "randomly-modified"}) {
        for (const fs::path& path : FilesToLoad(kPictures / folder)) {
            SCOPED_TRACE(path);
            LImageBuffer image;
            const bool loaded = LoadFromFile(image, path) > 0;
            EXPECT_EQ(loaded, image.IsValid());
            ++count;
        }
    }
    // Without this, an empty folder would pass.
    EXPECT_GT(count, 20);
}

TEST(ImageFiles, LoadWhatOtherProgramsGotWrong)
{
    // The first breaks off, the second has larger pictures than the one beside it, the third colours that it doesn't
    // name.
    const std::set<std::string> others = {"bug696331.png", "bug785447.ico", "colormap-too-small.tga"};
    const std::vector<fs::path> files = FilesToLoad(kPictures / "reftests");
    EXPECT_GT(files.size(), 40u);
    for (const fs::path& path : files) {
        if (others.contains(path.filename()))
            continue;
        SCOPED_TRACE(path);
        LImageBuffer image;
        LImageBuffer expected;
        EXPECT_GT(LoadFromFile(image, path), 0);
        ASSERT_GT(LoadFromFile(expected, path.string() + ".ref.png"), 0);
        EXPECT_LE(LargestDifference(image, expected), 1);
    }
}

namespace {

struct Sample {
    const char* name;
    const char* command = ""; // makes the file of a picture; empty for those that we write ourselves
};

// GoogleTest finds this by the type of its argument; otherwise it would print the raw bytes of the
// struct.
void PrintTo(const Sample& sample, std::ostream* out)
{
    *out << sample.name;
}

class DamagedImageFilesSlow : public testing::TestWithParam<Sample> {};

// Makes the file and gives its bytes.
std::string WriteSample(const Sample& sample, const std::string& folder)
{
    const std::string path = folder + "/" + sample.name;
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGR24, 61, 38);
    if (path.ends_with(".dng")) {
        Negative(64, 48, 1).Save(path);
    } else if (*sample.command) {
        // EXPECT, because ASSERT can't be used in a function that returns a value.
        EXPECT_TRUE(SaveToFile(scene, folder + "/scene.ppm"));
        OutputOf(std::string(sample.command) + " < '" + folder + "/scene.ppm' > '" + path + "'");
    } else {
        EXPECT_TRUE(SaveToFile(scene, path));
    }
    return ReadBytes(path);
}

} // namespace

// 2,000 copies of each, in which one bit of 2,000 is wrong. Raw files take long, so there are fewer.
TEST_P(DamagedImageFilesSlow, BreakNothing)
{
    const int copies = ImageFileTypeFromPath(GetParam().name) == ImageFileType::CameraRaw ? 100 : 2000;
    constexpr double damage = 0.0005;
    TemporaryFolder folder;
    const std::string whole = WriteSample(GetParam(), folder.Path());
    // The seed is fixed, so that a copy that fails does so again in the next run.
    std::mt19937 random(1);
    std::geometric_distribution<size_t> distance(damage);
    for (int copy = 0; copy < copies; ++copy) {
        std::vector<uint8_t> bytes(whole.begin(), whole.end());
        // Jumps from one wrong bit to the next instead of drawing for each bit. The distance is
        // the number of right bits between them, 1,999 on average, so 10,000 bytes get about 40
        // wrong bits. Without the added 1, a distance of 0 would flip the same bit back. Bit 19,
        // for example, is in byte 2 and has the mask 8.
        for (size_t bit = distance(random); bit < 8 * bytes.size(); bit += 1 + distance(random))
            bytes[bit / 8] ^= 1 << bit % 8;
        LImageBuffer image;
        const bool loaded = LoadFromMemory(image, bytes, ImageFileTypeFromPath(GetParam().name)) > 0;
        ASSERT_EQ(loaded, image.IsValid());
    }
}

INSTANTIATE_TEST_SUITE_P(Formats, DamagedImageFilesSlow,
    testing::Values(Sample{"photo.jpg"}, Sample{"progressive.jpg", "convert - -interlace JPEG jpeg:-"},
        Sample{"picture.png"}, Sample{"interlaced.png", "convert - -interlace PNG png:-"}, Sample{"photo.heic"},
        Sample{"picture.tif"}, Sample{"packed.tif", "convert - -compress LZW tiff:-"}, Sample{"photo.dng"},
        Sample{"picture.bmp"}, Sample{"runs.bmp", "convert - -colors 20 -compress RLE bmp:-"}, Sample{"icon.ico"},
        Sample{"picture.pcx"}, Sample{"picture.ppm"}, Sample{"text.pgm", "convert - -compress None pgm:-"},
        Sample{"picture.psd"}, Sample{"picture.ras"}, Sample{"runs.ras", "pnmtorast -quiet -rle"},
        Sample{"picture.tga"}, Sample{"picture.wbmp"}));

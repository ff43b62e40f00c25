/*
 * Saves pictures to files and to memory and has the results judged from outside. Command line
 * tools check and decode the files in a temporary folder, and LargestDifference compares the
 * pixels with those that were saved. Tiny pictures of one colour are compared with the expected
 * bytes instead, and PsdWriter is driven call by call to show which order it accepts. The last
 * tests make saving fail and check the messages that RecordingProgress collected and what is left
 * in the folder.
 */
#include "image/buffers/pixel_iterator.h"
#include "image/files/image_files.h"
#include "image/files/psd_writer.h"
#include "image/files/streams.h"
#include "judge.h"
#include "support/command.h"
#include "support/recording_progress.h"
#include "support/temporary_folder.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <csignal>
#include <random>
#include <sys/resource.h>

using namespace std::literals;
using testing::ElementsAre;

TEST(ImageFiles, OthersReadWhatIsSaved)
{
    struct {
        const char* name;
        LPixelFormat format;
        const char* judge; // says something only when the file is wrong
        // Lossless formats keep the 0 and have to match exactly; JPEG and HEIC lose a little, so
        // they get some room.
        int tolerance = 0;
    } const cases[] = {
        {"menu.jpg", LPixelFormat::BGR24, "jpeginfo -c %s | grep -v ' OK '", 3},
        {"frame.jpg", LPixelFormat::YUV420, "jpeginfo -c %s | grep -v ' OK '", 3},
        {"button.png", LPixelFormat::BGRA32, "pngcheck -q %s"},
        {"small.png", LPixelFormat::RGB565, "pngcheck -q %s"},
        {"menu.tif", LPixelFormat::BGR24, "tiffinfo -D %s >/dev/null"},
        {"button.tif", LPixelFormat::BGRA32, "tiffinfo -D %s >/dev/null"},
        {"menu.heic", LPixelFormat::BGR24, "heif-info %s >/dev/null", 8},
        {"button.heic", LPixelFormat::BGRA32, "heif-info %s >/dev/null", 8},
        {"menu.bmp", LPixelFormat::BGR24, "bmptopnm -quiet %s >/dev/null"},
        {"button.bmp", LPixelFormat::BGRA32, "bmptopnm -quiet %s >/dev/null"},
        {"menu.pcx", LPixelFormat::BGR24, "pcxtoppm %s >/dev/null"},
        {"menu.ppm", LPixelFormat::BGR24, "pamfile %s >/dev/null"},
        {"menu.psd", LPixelFormat::BGR24, "identify %s >/dev/null"},
        {"button.psd", LPixelFormat::BGRA32, "identify %s >/dev/null"},
        {"menu.tga", LPixelFormat::BGR24, "tgatoppm %s >/dev/null"},
        {"button.tga", LPixelFormat::BGRA32, "tgatoppm %s >/dev/null"},
        {"button.svg", LPixelFormat::BGRA32, "xmllint --noout %s", 2},
    };
    TemporaryFolder folder;
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        LImageBuffer image;
        PaintScene(image, LPixelFormat::BGRA32, 61, 38);
        // The scene is painted with alpha. For a format without it, the scene is converted first,
        // so that the saver gets a picture in the format of the case.
        if (!LHasAlpha(one.format)) {
            LImageBuffer opaque({one.format, 61, 38});
            ASSERT_TRUE(opaque.ConvertFrom(image));
            image.MoveFrom(opaque);
        }
        const std::string path = folder / one.name;
        ASSERT_TRUE(SaveToFile(image, path));
        // grep -v ends with status 1 when it prints nothing, which is the good case here. With "||
        // true" the command succeeds either way, and only its output decides.
        EXPECT_EQ(OutputOf(LFormat(one.judge, path) + " || true"), "");
        LImageBuffer read;
        ReadByOthers(read, path);
        // The reference is made from the converted image, not from the painted scene. What RGB565
        // or YUV420 lost before saving thus doesn't count against the file.
        LImageBuffer expected({LPixelFormat::BGRA32, 61, 38});
        ASSERT_TRUE(expected.ConvertFrom(image));
        EXPECT_LE(LargestDifference(read, expected), one.tolerance);

        // Saving to memory has to yield the same bytes as saving to a file, with the type taken
        // from the ending of the path.
        LMemoryStream memory;
        EXPECT_TRUE(SaveToMemory(image, memory, ImageFileTypeFromPath(path)));
        EXPECT_EQ(std::string(memory.Bytes().begin(), memory.Bytes().end()), ReadBytes(path));
    }
}

TEST(ImageFiles, NetpbmReadsSunRasters)
{
    TemporaryFolder folder;
    LImageBuffer image;
    PaintScene(image, LPixelFormat::BGR24, 61, 38);
    ASSERT_TRUE(SaveToFile(image, folder / "menu.ras"));
    // rasttopnm does the decoding; ReadByOthers only sees the PPM that it makes.
    OutputOf("rasttopnm -quiet '" + (folder / "menu.ras") + "' > '" + (folder / "menu.ppm") + "'");
    LImageBuffer read;
    ReadByOthers(read, folder / "menu.ppm");
    EXPECT_EQ(LargestDifference(read, image), 0);
}

// An icon of three sizes, which icotool takes apart. The picture lies in the middle of each.
TEST(ImageFiles, OthersReadIcons)
{
    TemporaryFolder folder;
    // The picture is twice as wide as high, so in a square of size n it fills the rows from n / 4
    // to n * 3 / 4 - 1. At 16 pixels these are the rows 4 to 11, and the loop below probes the
    // rows 3, 4 and 12 in the middle column.
    LImageBuffer image({LPixelFormat::BGRA32, 100, 50});
    image.FillColor(0xFF2040C0);
    ImageSaveOptions options;
    options.icoSizes |= 0x200;
    ASSERT_TRUE(SaveToFile(image, folder / "icon.ico", options));
    // The first two fields of each line tell the kind and the index; cut leaves the sizes, the
    // depth and the palette.
    EXPECT_EQ(OutputOf("icotool -l '" + (folder / "icon.ico") + "' | cut -d' ' -f3-6"),
        "--width=16 --height=16 --bit-depth=4 --palette-size=16\n"
        "--width=32 --height=32 --bit-depth=8 --palette-size=256\n"
        "--width=48 --height=48 --bit-depth=32 --palette-size=0\n"
        "--width=256 --height=256 --bit-depth=32 --palette-size=0\n");
    OutputOf("cd '" + folder.Path() + "' && icotool -x icon.ico");
    for (const char* name :
        {"icon_1_16x16x4.png", "icon_2_32x32x8.png", "icon_3_48x48x32.png", "icon_4_256x256x32.png"}) {
        SCOPED_TRACE(name);
        LImageBuffer square;
        ReadByOthers(square, folder / name);
        const int size = square.GetWidth();
        ASSERT_EQ(square.GetHeight(), size);
        LImagePixelReader reader(square);
        reader.Seek(uint32_t(size / 2), uint32_t(size / 4 - 1));
        // Only the alpha matters outside the picture, so the colour is shifted away.
        EXPECT_EQ(reader.ReadPixel() >> 24, 0u);
        reader.Seek(uint32_t(size / 2), uint32_t(size / 4));
        EXPECT_EQ(reader.ReadPixel(), 0xFF2040C0);
        reader.Seek(uint32_t(size / 2), uint32_t(size * 3 / 4));
        EXPECT_EQ(reader.ReadPixel() >> 24, 0u);
    }
}

TEST(ImageFiles, SmallPicturesByteForByte)
{
    // Gives the whole file of a picture in a single colour as a string, which may contain zero
    // bytes.
    const auto bytes = [](uint32_t color, int width, int height, ImageFileType type, const ImageSaveOptions& options) {
        LImageBuffer image({LPixelFormat::BGRA32, width, height});
        image.FillColor(color);
        LMemoryStream file;
        EXPECT_TRUE(SaveToMemory(image, file, type, options));
        return std::string(file.Bytes().begin(), file.Bytes().end());
    };
    ImageSaveOptions text;
    text.pnmKind = PnmKind::TextPixmap;
    EXPECT_EQ(bytes(0xFFFF0000, 2, 1, ImageFileType::PNM, text), "P3\n2 1\n255\n255 0 0 255 0 0\n");
    ImageSaveOptions bitmap;
    bitmap.pnmKind = PnmKind::Bitmap;
    // In a PBM bitmap a set bit is black. Ten pixels fill one byte and two bits of the next, so
    // the rest of 0xC0 is padding. The grey 0x1F still counts as black, and 0x20 in the next check
    // is already white.
    EXPECT_EQ(bytes(0xFF1F1F1F, 10, 1, ImageFileType::PNM, bitmap), "P4\n10 1\n\xFF\xC0");
    EXPECT_EQ(bytes(0xFF202020, 10, 1, ImageFileType::PNM, bitmap), "P4\n10 1\n\0\0"s);
    // In WBMP a set bit is white, the reverse of PBM. The two zeros are followed by the width 10
    // and the height 1.
    EXPECT_EQ(bytes(0xFFFFFFFF, 10, 1, ImageFileType::WBMP, {}), "\0\0\x0A\x01\xFF\xC0"s);
    // Sizes are written in groups of seven bits, with the high bit set on all but the last: 200 =
    // 1 * 128 + 72 gives 0x81 0x48.
    EXPECT_EQ(bytes(0xFF000000, 200, 1, ImageFileType::WBMP, {}).substr(0, 5), "\0\0\x81\x48\x01"s);

    const std::string pcx = bytes(0xFFC54040, 200, 1, ImageFileType::PCX, {});
    // Behind the header of 128 bytes, a run is 0xC0 plus its length, at most 63. The 200 equal red
    // bytes become three runs of 63 and one of 11, which is 0xCB.
    EXPECT_EQ(pcx.substr(128, 8), "\xFF\xC5\xFF\xC5\xFF\xC5\xCB\xC5");
    // A byte from 0xC0 on would look like a run, so even a single 0xC5 needs the prefix 0xC1,
    // while 0x40 stands for itself. The zero after each channel pads the row to an even length.
    EXPECT_EQ(bytes(0xFFC54040, 1, 1, ImageFileType::PCX, {}).substr(128), "\xC1\xC5\0\x40\0\x40\0"s);

    const std::string targa = bytes(0xFFFF0000, 4, 4, ImageFileType::TGA, {});
    // No text, a palette, and type 9: numbers of palette colours packed in runs.
    EXPECT_EQ(targa.substr(0, 3), "\0\x01\x09"s);
    // The header takes 18 bytes. Then come the only palette entry, red as blue, green, red, and
    // the first row: 0x82 repeats number 0 three times, and a raw packet of one pixel adds the
    // fourth.
    EXPECT_EQ(targa.substr(18, 7), "\0\0\xFF\x82\0\0\0"s);

    ImageSaveOptions on_white;
    on_white.bmpMode = BmpMode::Colors24;
    const std::string bmp = bytes(0x00000000, 3, 2, ImageFileType::BMP, on_white);
    // A row of three pixels takes 9 bytes and is padded to 12, so two rows and the 54 bytes of
    // headers make 78. The fully transparent pixels come out as 0xFE in each channel, since this
    // mode keeps no alpha.
    EXPECT_EQ(bmp.size(), 78u);
    EXPECT_EQ(bmp.substr(54, 12), "\xFE\xFE\xFE\xFE\xFE\xFE\xFE\xFE\xFE\0\0\0"s);
}

// ImageMagick numbers the layers from 1 on; 0 is the whole.
TEST(ImageFiles, PhotoshopDocumentsHaveManyLayers)
{
    const TemporaryFolder folder;
    const std::string path = folder / "layers.psd";
    LImageBuffer whole, button, plain({LPixelFormat::BGRA32, 120, 90});
    PaintScene(whole, LPixelFormat::BGR24, 120, 90);
    PaintScene(button, LPixelFormat::BGRA32, 31, 17);
    plain.FillColor(0x80FF8000);

    LMemoryStream file;
    LMemoryWriter output(file);
    LNullTaskProgress progress;
    PsdWriter writer(output);
    constexpr auto kDone = LTaskResult::Done, kFailed = LTaskResult::Failed;
    // The writer wants Begin once, then AddLayer for all layers, then WriteNextLayer with the
    // pictures in the same order, and WriteComposite once at the end. A call out of turn fails
    // without spoiling the document: the right calls after it still succeed, and the finished file
    // is checked below.
    EXPECT_EQ(writer.AddLayer(progress, plain), kFailed);
    ASSERT_EQ(writer.Begin(progress, whole), kDone);
    EXPECT_EQ(writer.Begin(progress, whole), kFailed);
    EXPECT_EQ(writer.WriteNextLayer(progress, plain), kFailed);
    ASSERT_EQ(writer.AddLayer(progress, plain), kDone);
    ASSERT_EQ(writer.AddLayer(progress, button, "Größe"), kDone);
    ASSERT_EQ(writer.AddLayer(progress, whole, std::string(300, 'x')), kDone);
    EXPECT_EQ(writer.WriteNextLayer(progress, button), kFailed) << "it is not its turn";
    ASSERT_EQ(writer.WriteNextLayer(progress, plain), kDone);
    // Once the pixels of the first layer are written, the list of layers is closed.
    EXPECT_EQ(writer.AddLayer(progress, plain), kFailed);
    ASSERT_EQ(writer.WriteNextLayer(progress, button), kDone);
    EXPECT_EQ(writer.WriteComposite(progress, whole), kFailed) << "a layer is missing";
    ASSERT_EQ(writer.WriteNextLayer(progress, whole), kDone);
    EXPECT_EQ(writer.WriteComposite(progress, button), kFailed) << "it has another size";
    ASSERT_EQ(writer.WriteComposite(progress, whole), kDone);
    EXPECT_EQ(writer.WriteComposite(progress, whole), kFailed);
    WriteBytes(path, {reinterpret_cast<const char*>(file.Bytes().data()), file.Bytes().size()});

    // The composite comes first and has no label. The layer added without a name is called "Layer
    // 0", and the name of 300 letters is cut to 255.
    EXPECT_EQ(OutputOf("identify -format '%wx%h %[label]\\n' " + path),
        "120x90 \n120x90 Layer 0\n31x17 Größe\n120x90 " + std::string(255, 'x') + "\n");
    // These are in the order of the indices: the composite, then the layers as they were added.
    const LImageBuffer* const pictures[] = {&whole, &plain, &button, &whole};
    for (int i = 0; i < 4; i++) {
        const std::string picture = folder / ("layer" + std::to_string(i) + ".png");
        OutputOf("convert '" + path + "[" + std::to_string(i) + "]' " + picture);
        LImageBuffer read;
        ReadByOthers(read, picture);
        EXPECT_EQ(LargestDifference(read, *pictures[i]), 0) << i;
    }
    // Our own loader gives the composite, not one of the layers.
    LImageBuffer ours;
    ASSERT_TRUE(LoadFromFile(ours, path));
    EXPECT_EQ(LargestDifference(ours, whole), 0);
}

TEST(ImageFiles, KeepsTheResolution)
{
    TemporaryFolder folder;
    for (const char* name : {"photo.jpg", "photo.png", "photo.tif"}) {
        SCOPED_TRACE(name);
        LImageBuffer image;
        PaintScene(image, LPixelFormat::BGR24, 8, 8);
        ASSERT_TRUE(SaveToFile(image, folder / name));
        LImageBuffer loaded;
        ASSERT_TRUE(LoadFromFile(loaded, folder / name));
        // A picture without a resolution must not gain one on its way through the file.
        EXPECT_EQ(loaded.GetFormat().xResolution, 0u);

        // 11811 dots per metre are 299.9994 per inch, so tools may print 300 or slightly less.
        // Only the x resolution is set, and the file has to carry the same value for y.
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
    // Writing beyond the limit on file sizes raises SIGXFSZ, which would end the test program.
    // When it is ignored, the write fails with "File too large" instead, and the saver has an
    // error to report.
    std::signal(SIGXFSZ, SIG_IGN);
    LImageBuffer old_image;
    PaintScene(old_image, LPixelFormat::BGRA32, 10, 10);
    LImageBuffer new_image;
    PaintScene(new_image, LPixelFormat::BGRA32, 200, 200);
    // Random bytes hardly compress, so the new picture exceeds the limit of 1000 bytes in the
    // packed formats too.
    std::generate_n(new_image.GetData(), 200 * 4 * 200, std::minstd_rand());
    for (const char* name :
        {"picture.jpg", "picture.png", "picture.tif", "picture.heic", "picture.bmp", "picture.ico", "picture.pcx",
            "picture.ppm", "picture.psd", "picture.ras", "picture.svg", "picture.tga", "picture.wbmp"}) {
        SCOPED_TRACE(name);
        TemporaryFolder folder;
        const std::string path = folder / name;
        ASSERT_TRUE(SaveToFile(old_image, path));
        const std::string before = ReadBytes(path);

        rlimit limit;
        getrlimit(RLIMIT_FSIZE, &limit);
        // Only the soft limit is lowered. The hard one stays, as an ordinary process couldn't
        // raise it again afterwards.
        const rlimit small = {1000, limit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        RecordingProgress progress;
        const LTaskResult result = SaveImageFile(progress, {new_image, path});
        // The limit is lifted before the checks, because commands started by OutputOf would
        // inherit it and the next round has to save its old picture.
        setrlimit(RLIMIT_FSIZE, &limit);

        EXPECT_EQ(result, LTaskResult::Failed);
        EXPECT_THAT(progress.Errors(), ElementsAre("The image could not be saved\n\n" + path + ": File too large"));
        // Comparing inside EXPECT_TRUE keeps two binary files out of the message when they differ.
        EXPECT_TRUE(ReadBytes(path) == before);
        // -A lists hidden files too, so a temporary file left behind would show.
        EXPECT_EQ(OutputOf("ls -A " + folder.Path()), std::string(name) + "\n");
    }
}

TEST(ImageFiles, TellsWhyNothingWasSaved)
{
    TemporaryFolder folder;
    LImageBuffer image;
    PaintScene(image, LPixelFormat::BGR24, 4, 4);
    RecordingProgress progress;
    // The first path fails by its ending, the second by its folder. Each failure adds one message,
    // and neither leaves anything in the folder.
    EXPECT_EQ(SaveImageFile(progress, {image, folder / "animation.gif"}), LTaskResult::Failed);
    EXPECT_EQ(SaveImageFile(progress, {image, folder / "no such folder/picture.png"}), LTaskResult::Failed);
    EXPECT_THAT(progress.Errors(), ElementsAre("The file type is not recognized.\n\n" + (folder / "animation.gif"),
                                       "The file could not be opened.\n\n" + (folder / "no such folder/picture.png") +
                                           ": No such file or directory"));
    EXPECT_EQ(OutputOf("ls -A " + folder.Path()), "");
}

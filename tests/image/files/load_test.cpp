/*
 * Checks loading from end to end, mostly against what ImageMagick makes of the same file. The
 * large tables go through ExpectToLoad, which writes a scene in each format and loads it from disk
 * and from memory. Other tests take a good file and change a few bytes at known places, to get
 * orientations, cuts, shared references or false sizes that the tools don't write on request. The
 * rest look at messages, progress and filters through LoadImageFile and SaveImageFile, with a
 * RecordingProgress that keeps what was reported.
 */
#include "foundation/system/components.h"
#include "image/files/image_files.h"
#include "judge.h"
#include "phone_photo.h"
#include "support/command.h"
#include "support/recording_progress.h"
#include "support/small_volume.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <gmock/gmock.h>

#include <dlfcn.h>
#include <sys/mount.h>
#include <sys/stat.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// As ImageMagick writes it, with the largest difference to what ImageMagick reads.
struct FileOfOthers {
    // The extension chooses the format in which ImageMagick writes, and is also the source of the
    // type given to LoadFromMemory.
    const char* name;
    const char* options;
    // What the load functions must return. It describes the file and not always the buffer: a CMYK
    // picture has 32, for four inks of 8 bits.
    int bits_per_pixel;
    int tolerance = 0;
};

// Each file is loaded twice, by name and from its bytes, and both must give the same pixels in the
// same format. All files share one scene and one folder, so names in a table must differ.
void ExpectToLoad(std::initializer_list<FileOfOthers> files)
{
    TemporaryFolder folder;
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGRA32, 97, 53);
    for (const FileOfOthers& file : files) {
        SCOPED_TRACE(file.name);
        const std::string path = folder / file.name;
        WriteByOthers(scene, path, file.options);
        LImageBuffer loaded;
        EXPECT_EQ(LoadFromFile(loaded, path), file.bits_per_pixel);
        LImageBuffer expected;
        // The judge is what ImageMagick reads back, not the scene. Losses from compression, a
        // small palette or a change to grey are in the file already and so don't count; only the
        // two decoders are compared.
        ReadByOthers(expected, path);
        EXPECT_LE(LargestDifference(loaded, expected), file.tolerance);

        const std::string bytes = ReadBytes(path);
        LImageBuffer from_memory;
        EXPECT_EQ(LoadFromMemory(from_memory, std::span(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()),
                      ImageFileTypeFromPath(path)),
            file.bits_per_pixel);
        EXPECT_EQ(LargestDifference(loaded, from_memory), 0);
        EXPECT_EQ(loaded.GetFormat(), from_memory.GetFormat());
    }
}

} // namespace

TEST(ImageFiles, LoadsPhotosOfOthers)
{
    // The third value follows from the options: grey with alpha is 2 * 8 = 16, four channels of 16
    // bits are 64, and 13 colours fit into 4 bits. Formats without loss mostly have to match
    // exactly. A tolerance is given where decoders may round differently, as with JPEG, inks or
    // multiplied alpha.
    ExpectToLoad({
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
        {"colours.tif", "-alpha off", 24},
        {"alpha.tif", "-define tiff:alpha=unassociated -compress LZW", 32},
        {"multiplied.tiff", "-define tiff:alpha=associated", 32, 3},
        {"deep.tif", "-depth 16 -resize 97x53! -compress Zip", 64, 1},
        {"grey.tif", "-alpha off -colorspace Gray", 8},
        {"palette.tif", "-alpha off -colors 13 -type Palette", 4, 1},
        {"fax.tif", "-alpha off -monochrome -compress Group4", 1},
        {"inks.tif", "-alpha off -colorspace CMYK", 32, 2},
        {"photo.tif", "-alpha off -compress JPEG -quality 95", 24, 3},
        {"tiles.tif", "-alpha off -define tiff:tile-geometry=32x32", 24},
        {"phone.heic", "-alpha off -quality 95", 24, 3},
    });
}

TEST(ImageFiles, LoadsOlderFormatsOfOthers)
{
    // The exclamation mark in a size makes ImageMagick ignore the proportions: without it, the
    // scene of 97 x 53 would become an icon of 256 x 140. Some numbers are those of the loader
    // rather than of the file's pixels, such as 2 for a black-and-white WBMP.
    ExpectToLoad({
        {"colours.bmp", "-alpha off", 24},
        {"alpha.bmp", "", 32},
        {"palette.bmp", "-alpha off -colors 200 -type Palette", 8},
        {"sixteen.bmp", "-alpha off -colors 16 -type Palette", 4},
        {"black-and-white.bmp", "-alpha off -monochrome", 1},
        {"runs.bmp", "-alpha off -colors 200 -type Palette -compress RLE", 8},
        {"five-bits.bmp", "-alpha off -define bmp:subtype=RGB555", 16, 1},
        {"six-bits.bmp", "-alpha off -define bmp:subtype=RGB565", 16, 1},
        {"icon.ico", "", 32},
        {"palette.ico", "-alpha off -colors 200 -type Palette", 8},
        {"large.ico", "-resize 256x256!", 32, 1},
        {"colours.pcx", "-alpha off", 24},
        {"palette.pcx", "-alpha off -colors 200 -type Palette", 8},
        {"plain.pcx", "-alpha off -compress None", 24},
        {"colours.ppm", "-alpha off", 24},
        {"deep.ppm", "-alpha off -depth 16 -resize 97x53!", 48, 1},
        {"text.ppm", "-alpha off -compress None", 24},
        {"grey.pgm", "-alpha off", 8},
        {"text.pgm", "-alpha off -compress None", 8},
        {"bits.pbm", "-alpha off", 1},
        {"text.pbm", "-alpha off -compress None", 1},
        {"colours.psd", "-alpha off", 24},
        {"alpha.psd", "", 32},
        {"runs.psd", "-alpha off -compress RLE", 24},
        {"deep.psd", "-alpha off -depth 16 -resize 97x53!", 48, 1},
        {"deep-alpha.psd", "-depth 16", 64, 1},
        {"grey.psd", "-alpha off -colorspace Gray", 8},
        {"inks.psd", "-alpha off -colorspace CMYK", 32, 2},
        {"colours.ras", "-alpha off", 24},
        {"alpha.ras", "", 24},
        {"palette.ras", "-alpha off -colors 200 -type Palette", 24},
        {"black-and-white.ras", "-alpha off -monochrome", 24},
        {"colours.tga", "-alpha off -compress None", 24},
        {"alpha.tga", "-compress RLE", 32},
        {"palette.tga", "-alpha off -colors 200 -type Palette -compress RLE", 8},
        {"grey.tga", "-alpha off -colorspace Gray", 8},
        {"bits.wbmp", "-alpha off -monochrome", 2},
    });
}

static std::string WithSize(const std::string& bytes)
{
    // A big-endian length of four bytes, then the content. Only the last byte of the length is
    // filled in, so the content must stay below 256 bytes. Two bytes 0 and 1 become 0 0 0 2 0 1.
    return std::string(3, '\0') + char(bytes.size()) + bytes;
}

static std::string Resource(int number, const std::string& bytes)
{
    // The number is big-endian, 1005 being 3 * 256 + 237. The two zeros are an empty name. Content
    // of odd length gets one more byte, which the length doesn't count.
    return std::string("8BIM") + char(number / 256) + char(number % 256) + std::string(2, '\0') + WithSize(bytes) +
           std::string(bytes.size() % 2, '\0');
}

// The fourth channel of a Photoshop picture is its transparency, or a selection that somebody has saved.
TEST(ImageFiles, SavedSelectionsHideNothing)
{
    using namespace std::string_literals;
    // The first resource has a single byte of content, so the list of channel names after it is
    // only found by a reader that skips the padding.
    const std::string size = Resource(1005, "1"), selection = size + Resource(1006, "\3One");
    // A big-endian count of 16 bits: 1, and -1. A negative count says that the first extra channel
    // is the transparency of the whole picture.
    const std::string one = "\0\1"s, transparent = "\xFF\xFF"s; // layers
    const std::string deep = WithSize("") + WithSize("");       // where they would be if they had 8 bits
    // The expected format tells how the fourth channel was understood: BGRA32 as transparency,
    // BGR24 as a selection. The cases also settle which hint wins. A layer count of -1 beats a
    // list that names a selection, and a count of 1 means a selection even without a list. With no
    // hint at all it is transparency.
    const struct {
        const char* about;
        std::string resources, layers;
        LPixelFormat format;
    } cases[] = {
        {"nothing told", "", "", LPixelFormat::BGRA32},
        {"a layer", "", WithSize(one), LPixelFormat::BGR24},
        {"a transparent layer", "", WithSize(transparent), LPixelFormat::BGRA32},
        {"no layers", "", WithSize(""), LPixelFormat::BGRA32},
        {"a selection", selection, "", LPixelFormat::BGR24},
        {"a selection, no layers", selection, WithSize(""), LPixelFormat::BGR24},
        {"a selection behind the transparency", selection, WithSize(transparent), LPixelFormat::BGRA32},
        {"a numbered selection", selection + Resource(1053, "\0\0\0\1"s), "", LPixelFormat::BGR24},
        {"transparency in the list", Resource(1006, "\14Transparency"), "", LPixelFormat::BGRA32},
        {"the same in German", Resource(1006, "\13Transparenz") + Resource(1053, "\0\0\0\0"s), "",
            LPixelFormat::BGRA32},
        {"a deep layer", selection, deep + "8BIMLr16" + WithSize(one + "\0\0"s), LPixelFormat::BGR24},
        {"a transparent deep layer", selection, deep + "8BIMLr16" + WithSize(transparent + "\0\0"s),
            LPixelFormat::BGRA32},
        {"a deep layer and the mark of transparency", selection,
            deep + "8BIMMt16" + WithSize("") + "8BIMLr16" + WithSize(one + "\0\0"s), LPixelFormat::BGRA32},
        {"another part before it", selection,
            deep + "8BIMPatt" + WithSize("12345") + "\0\0\0"s + "8BIMLr16" + WithSize(transparent + "\0\0"s),
            LPixelFormat::BGRA32},
    };
    const TemporaryFolder folder;
    for (const auto& one_case : cases) {
        SCOPED_TRACE(one_case.about);
        // The header says 4 channels, height 1, width 2, 8 bits (octal 10) and RGB, with no
        // palette. After resources and layers come two zeros for no compression, then the planes
        // one by one, two bytes each. The fourth is all 0, so the red would be invisible if it
        // were transparency. The suffix s keeps the zeros, at which a plain literal would end.
        std::ofstream(folder / "red.psd", std::ios::binary)
            << "8BPS\0\1\0\0\0\0\0\0\0\4\0\0\0\1\0\0\0\2\0\10\0\3\0\0\0\0"s << WithSize(one_case.resources)
            << WithSize(one_case.layers) << "\0\0\xFF\xFF\0\0\0\0\0\0"s; // red, and nothing selected
        LImageBuffer loaded;
        // The file has four channels of 8 bits, so this is 32 even where the buffer becomes BGR24.
        ASSERT_EQ(LoadFromFile(loaded, folder / "red.psd"), 32);
        EXPECT_EQ(loaded.GetFormat().pixelFormat, one_case.format);
        // Red is the third byte of a pixel in both formats.
        EXPECT_EQ(loaded.GetRow(0)[2], 0xFF);
    }

    LImageBuffer scene, loaded;
    PaintScene(scene, LPixelFormat::BGRA32, 20, 10);
    // The same question for TIFF: a fourth channel whose meaning is left open. The scene's alpha
    // falls to 65 at the right, so 0xFF in every pixel shows that it wasn't taken for
    // transparency.
    WriteByOthers(scene, folder / "scene.tif", "-define tiff:alpha=unspecified");
    ASSERT_GT(LoadFromFile(loaded, folder / "scene.tif"), 0);
    for (int x = 0; x < 20; x++)
        EXPECT_EQ(loaded.GetRow(0)[4 * x + 3], 0xFF);
}

TEST(ImageFiles, TheContentSaysWhatAPictureIs)
{
    TemporaryFolder folder;
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGRA32, 20, 10);
    WriteByOthers(scene, folder / "from the web.png");
    WriteByOthers(scene, folder / "drawing.bmp");
    const struct {
        const char* file;
        const char* name;
    } cases[] = {
        {"from the web.png", "from the web.JPG"},
        {"from the web.png", "favicon.ico"},
        {"from the web.png", "scan.bmp"},
        {"from the web.png", "photo.nef"},
        {"drawing.bmp", "drawing.png"},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        // The bytes stay the same and only the name lies, so a loader that trusted the extension
        // would choose the wrong decoder.
        WriteBytes(folder / one.name, ReadBytes(folder / one.file));
        LImageBuffer loaded;
        EXPECT_GT(LoadFromFile(loaded, folder / one.name), 0);
        // Here the scene itself can be the judge, as both files keep all 32 bits without loss.
        EXPECT_EQ(LargestDifference(loaded, scene), 0);
    }
}

// Exif data with nothing but an orientation.
static std::string ExifMarker(int orientation)
{
    // The length 0x22 is 34: the 36 bytes without the two of the marker. After "Exif" comes a
    // big-endian TIFF header, then one entry, tag 0x0112 of type 3, a 16-bit number. The literal
    // is split after \x22 because the E of "Exif" would be read as another hexadecimal digit. The
    // 36 is given because of the zeros inside.
    std::string marker("\xFF\xE1\0\x22"
                       "Exif\0\0"
                       "MM\0*\0\0\0\x08\0\x01"
                       "\x01\x12\0\x03\0\0\0\x01\0\0\0\0\0\0\0\0",
        36);
    // The value takes up bytes 28 and 29, the higher one first, so 1 to 8 go into the second.
    marker[29] = char(orientation);
    return marker;
}

TEST(ImageFiles, PhotosOfPhonesStandUpright)
{
    TemporaryFolder folder;
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGR24, 96, 64);
    for (int orientation = 1; orientation <= 8; ++orientation) {
        SCOPED_TRACE(orientation);
        const std::string path = folder / "photo.heic";
        WritePhonePhoto(scene, path, orientation);
        LImageBuffer loaded;
        LImageBuffer expected;
        EXPECT_EQ(LoadFromFile(loaded, path), 24);
        ReadByOthers(expected, path);
        EXPECT_LE(LargestDifference(loaded, expected), 1);
        // Orientations 5 to 8 include a quarter turn, which swaps the sides: 96 x 64 becomes 64 x
        // 96.
        EXPECT_EQ(loaded.GetWidth(), orientation > 4 ? 64 : 96);
    }
}

TEST(ImageFiles, PhotosCutOnAPhoneAreSmallerThanWhatTheyWereCutFrom)
{
    TemporaryFolder folder;
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGR24, 401, 301);
    const std::string path = folder / "photo.heic";
    WritePhonePhoto(scene, path, 1);
    std::string bytes = ReadBytes(path);
    const size_t cut = bytes.find("clap");
    // If nothing was found, npos + 4 would wrap around to 3 and the start of the file would be
    // overwritten.
    ASSERT_NE(cut, std::string::npos);
    // Behind the name come fractions, each a numerator and a denominator of four bytes. The first
    // two are width and height, here 100/1 and 80/1. As many bytes go in as come out, so sizes and
    // offsets elsewhere in the file stay true.
    bytes.replace(cut + 4, 16, "\0\0\0\x64\0\0\0\1\0\0\0\x50\0\0\0\1", 16);
    WriteBytes(path, bytes);
    LImageBuffer loaded;
    LImageBuffer expected;
    EXPECT_EQ(LoadFromFile(loaded, path), 24);
    ReadByOthers(expected, path);
    EXPECT_LE(LargestDifference(loaded, expected), 1);
    EXPECT_EQ(loaded.GetWidth(), 100);
}

TEST(ImageFiles, PhotosOfIPhonesHavePicturesThatBelongToSeveral)
{
    using namespace std::string_literals;
    TemporaryFolder folder;
    LImageBuffer scene;
    // With alpha, so that the file gets an auxiliary picture besides the small one.
    PaintScene(scene, LPixelFormat::BGRA32, 96, 64);
    ASSERT_TRUE(SaveToFile(scene, folder / "scene.png"));
    const std::string path = folder / "photo.heic";
    OutputOf("heif-enc -t 32 -o " + path + " " + (folder / "scene.png")); // with a smaller one
    // Loaded before the bytes are changed. The changed references must not alter the picture.
    LImageBuffer expected;
    EXPECT_GT(LoadFromFile(expected, path), 0);

    std::string bytes = ReadBytes(path);
    // A box starts with its size, four bytes before its name.
    const size_t ties = bytes.rfind("auxl") - 4; // the last two, of 14 bytes each, become one
    for (const char* kind : {"auxl", "thmb"}) {
        bytes.replace(ties, 8, "\0\0\0\x1C"s + kind);
        // A reference has 4 bytes of size, 4 of name, 2 for the picture it comes from, 2 for a
        // count and 2 for each target. With 8 targets that is 28, or 0x1C, as long as the two old
        // ones together. The source at offset 8 is kept; the targets are 2 and 6 by turns. In the
        // second round this writes the same bytes again and only the kind changes.
        bytes.replace(ties + 10, 18, "\0\x8\0\2\0\6\0\2\0\6\0\2\0\6\0\2\0\6"s);
        WriteBytes(path, bytes);
        LImageBuffer loaded;
        EXPECT_GT(LoadFromFile(loaded, path), 0) << kind;
        EXPECT_EQ(LargestDifference(loaded, expected), 0);
    }
}

// Its width of 40 pixels has 300 dots an inch, its height of 24 has 150.
static void ExpectUpright(const std::string& path, int orientation)
{
    SCOPED_TRACE(path + " " + std::to_string(orientation));
    LImageBuffer loaded;
    LImageBuffer expected;
    EXPECT_EQ(LoadFromFile(loaded, path), 24);
    ReadByOthers(expected, path);
    EXPECT_LE(LargestDifference(loaded, expected), 1);
    // From 5 on, the picture is turned by a quarter, and the resolutions must change places
    // together with the sides.
    const bool lies = orientation > 4;
    EXPECT_EQ(loaded.GetWidth(), lies ? 24 : 40);
    // Dots per metre: 300 / 0.0254 is 11,811, and 150 / 0.0254 is 5,905.5, rounded up.
    EXPECT_EQ(loaded.GetFormat().xResolution, lies ? 5906u : 11811u);
    EXPECT_EQ(loaded.GetFormat().yResolution, lies ? 11811u : 5906u);
}

TEST(ImageFiles, PhotosStandUpright)
{
    TemporaryFolder folder;
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGR24, 40, 24);
    // Full quality and no reduced colour channels keep the JPEG decoders within the tolerance of
    // 1. The two densities differ, so that a forgotten swap shows.
    const std::string options = "-density 300x150 -units PixelsPerInch -quality 100 -sampling-factor 1x1";
    WriteByOthers(scene, folder / "photo.jpg", options);
    const std::string photo = ReadBytes(folder / "photo.jpg");
    // In the order of the Exif numbers, which start at 1.
    constexpr std::array names = {
        "TopLeft", "TopRight", "BottomRight", "BottomLeft", "LeftTop", "RightTop", "RightBottom", "LeftBottom"};
    for (int orientation = 1; orientation <= 8; ++orientation) {
        // Starts from the unturned photo each time; otherwise the markers would pile up.
        std::string turned = photo;
        // 2 bytes for the start of the file and 18 for the JFIF marker make 20. A marker may only
        // be put between two others.
        turned.insert(20, ExifMarker(orientation)); // behind the JFIF marker
        WriteBytes(folder / "turned.jpg", turned);
        ExpectUpright(folder / "turned.jpg", orientation);

        WriteByOthers(scene, folder / "turned.tif", options + " -alpha off -orient " + names[orientation - 1]);
        ExpectUpright(folder / "turned.tif", orientation);
    }
}

TEST(ImageFiles, TellsWhyNothingWasLoaded)
{
    TemporaryFolder folder;
    WriteBytes(folder / "letter.txt", "Dear Orvelle");
    WriteBytes(folder / "letter.jpg", "Dear Orvelle");
    WriteBytes(folder / "empty.png", "");
    WriteBytes(folder / "drawing.svg", "<svg/>");
    // Opening a pipe for reading usually waits until somebody writes. Nobody does here, so the
    // loader has to notice what it is instead of waiting.
    mkfifo((folder / "pipe.png").c_str(), 0600);
    symlink("/proc/self/mem", (folder / "scratched.jpg").c_str()); // whose beginning can't be read
    // The %s stands for the full path. letter.txt fails by its name alone, while letter.jpg and
    // drawing.svg have names of known types and fail by their content.
    struct {
        const char* name;
        const char* message;
    } const cases[] = {
        {"missing.jpg", "The file could not be found.\n\n%s"},
        {"letter.txt", "The file type is not recognized.\n\n%s"},
        {"letter.jpg", "The image could not be loaded.\n\n%s: it is damaged, or no picture that can be read"},
        {"empty.png", "The image could not be loaded.\n\n%s: it is damaged, or no picture that can be read"},
        {"drawing.svg", "The image could not be loaded.\n\n%s: it is damaged, or no picture that can be read"},
        {"scratched.jpg", "The image could not be loaded.\n\n%s: Input/output error"},
        {"pipe.png", "The file could not be opened.\n\n%s: it is no file"},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        RecordingProgress progress;
        // Starts out valid, so the last check shows that a failed load leaves no old picture
        // behind.
        LImageBuffer image({LPixelFormat::BGRA32, 5, 5}); // of before
        ImageLoadRequest request{folder / one.name, image};
        EXPECT_EQ(LoadImageFile(progress, request), LTaskResult::Failed);
        // Exactly one message, so that nobody has to close two for the same failure.
        EXPECT_THAT(progress.Errors(), ElementsAre(LFormat(one.message, folder / one.name)));
        EXPECT_FALSE(image.IsValid());
    }
}

// A private view of the disk, in which a library isn't there, or has been damaged.
TEST(ImageFiles, ArentBlamedForTheirLibrary)
{
    // RTLD_NOLOAD loads nothing and only tells whether the library is in this process already. If
    // so, it would go on being used whatever lies at its path, and the test would prove nothing.
    if (dlopen("libtiff.so.6", RTLD_LAZY | RTLD_NOLOAD))
        GTEST_SKIP() << "an earlier test of this process has opened it";
    TemporaryFolder folder;
    LImageBuffer scene;
    PaintScene(scene, LPixelFormat::BGR24, 5, 5);
    // Written while the library is still in its place, as ImageMagick may need it too.
    WriteByOthers(scene, folder / "scan.tif", "");
    std::ofstream(folder / "damaged") << "no library";
    std::string library;
    ASSERT_TRUE(LGetComponentPath("tiff", library));
    for (const auto& [file, reason] : {std::pair<std::string, const char*>("/dev/null", "\"libtiff6\", which is not"),
             {folder / "damaged", "\"libtiff6\", which is damaged"}}) {
        SCOPED_TRACE(file);
        OnSmallVolume(4096, [&](const std::string&) {
            // Lays the file over the library's path, so that opening the library finds an empty
            // device or a text instead.
            ASSERT_EQ(mount(file.c_str(), library.c_str(), nullptr, MS_BIND, nullptr), 0);
            RecordingProgress progress;
            LImageBuffer image;
            ImageLoadRequest request{folder / "scan.tif", image};
            EXPECT_EQ(LoadImageFile(progress, request), LTaskResult::Failed);
            EXPECT_THAT(progress.Errors(), ElementsAre(testing::HasSubstr(reason)));
        });
    }
}

TEST(ImageFiles, TakeOnlyTheWantedTypes)
{
    TemporaryFolder folder;
    LImageBuffer image;
    PaintScene(image, LPixelFormat::BGR24, 5, 5);
    // Asked with the type of the file; false refuses it. The same filter serves for saving and
    // loading.
    const ImageTypeFilter no_bitmaps = [](ImageFileType type) { return type != ImageFileType::BMP; };
    RecordingProgress progress;
    EXPECT_EQ(SaveImageFile(progress, {image, folder / "a.bmp", {}, no_bitmaps}), LTaskResult::Failed);
    EXPECT_EQ(SaveImageFile(progress, {image, folder / "a.png", {}, no_bitmaps}), LTaskResult::Done);
    // Saved without the filter, so that there is a bitmap whose loading can be refused.
    EXPECT_TRUE(SaveToFile(image, folder / "b.bmp"));
    ImageLoadRequest request{folder / "b.bmp", image, 0, no_bitmaps};
    EXPECT_EQ(LoadImageFile(progress, request), LTaskResult::Failed);
    const std::string refusal = "The file format is not supported.\n\n";
    // One progress is used for all calls, so this also shows that saving the PNG file reported no
    // error.
    EXPECT_THAT(progress.Errors(), ElementsAre(refusal + (folder / "a.bmp"), refusal + (folder / "b.bmp")));
}

TEST(ImageFiles, SaysWhatItDoes)
{
    TemporaryFolder folder;
    LImageBuffer image;
    // High rather than wide: the 200 rows leave room for the more than 50 steps of progress
    // expected below.
    PaintScene(image, LPixelFormat::BGR24, 5, 200);
    const std::string name = "A quite long name of a picture of our holidays by the sea.png";
    RecordingProgress saving;
    ASSERT_EQ(SaveImageFile(saving, {image, folder / name}), LTaskResult::Done);
    EXPECT_THAT(saving.Texts(), ElementsAre("0 Saving " + name, "1 Encoding PNG image"));

    RecordingProgress loading;
    ImageLoadRequest request{folder / name, image};
    ASSERT_EQ(LoadImageFile(loading, request), LTaskResult::Done);
    // The name of 61 characters is cut to 40: the first 18, three dots and the last 19. While
    // saving it stayed whole.
    EXPECT_THAT(
        loading.Texts(), ElementsAre("0 Loading A quite long name ...days by the sea.png", "1 Decoding PNG image"));
    // Progress may stand still but never go back.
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
    // A progressive file spreads each pixel over several scans, so a decoder has to keep the
    // coefficients of the whole picture before it can finish a row.
    WriteByOthers(scene, path, "-interlace JPEG");
    std::string bytes = ReadBytes(path);
    const size_t frame = bytes.find("\xFF\xC2");
    ASSERT_NE(frame, std::string::npos);
    // Behind the two bytes of the marker come two of length and one of precision, then height and
    // width with two bytes each. 0x4E20 is 20,000. The data behind it still belongs to 64 x 64
    // pixels.
    bytes.replace(frame + 5, 4, "\x4E\x20\x4E\x20"); // 20,000 x 20,000
    WriteBytes(path, bytes);
    LImageBuffer image;
    EXPECT_EQ(LoadFromFile(image, path), 0);
    EXPECT_FALSE(image.IsValid());
}

TEST(ImageFiles, KnowsTheirExtensions)
{
    // Only names are looked at; none of these files exists. Capitals don't matter, and what counts
    // is the part behind the last dot of the file's own name, not of a folder.
    EXPECT_TRUE(CanLoadFile("/photos/IMG_1.JPG"));
    EXPECT_TRUE(CanLoadFile("a.b.heic"));
    EXPECT_FALSE(CanLoadFile("/photos.jpg/README"));
    EXPECT_FALSE(CanLoadFile("photo.jpeg.bak"));
    EXPECT_FALSE(CanLoadFile("animation.gif"));
    EXPECT_FALSE(CanLoadFile("drawing.svg")); // can only be saved
}

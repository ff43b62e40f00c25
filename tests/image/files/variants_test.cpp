/*
 * Builds image files byte by byte and loads them from memory. Bmp, Ras, Tga and Psd write the
 * headers, the tests append palettes, masks and pixels, and Load returns the colours as 0xAARRGGBB
 * in reading order. Other tests expect impossible files to be refused with the result 0 and an
 * invalid image. The last one turns to saving and expects an error for pictures that are too large
 * for their format.
 */
#include "foundation/files/folders.h"
#include "image/buffers/pixel_iterator.h"
#include "image/files/image_files.h"
#include "image/files/row_writer.h"
#include "judge.h"
#include "support/recording_progress.h"
#include "support/temporary_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

// Files that no program at hand writes, made by hand.

namespace {

FileBytes Big()
{
    return FileBytes(std::endian::big);
}

FileBytes Little()
{
    return FileBytes(std::endian::little);
}

std::vector<uint32_t> ColorsOf(const LImageBuffer& image)
{
    std::vector<uint32_t> colors;
    for (LImagePixelReader reader(image); reader.HasMore(); reader.Next())
        colors.push_back(reader.ReadPixel());
    return colors;
}

std::vector<uint32_t> Load(const FileBytes& file, ImageFileType type)
{
    LImageBuffer image;
    LoadFromMemory(image, file.Bytes(), type);
    return ColorsOf(image);
}

// Masks follow the header, or belong to it when it says so by its size.
FileBytes Bmp(
    int32_t width, int32_t height, int bits, uint32_t compression, uint32_t color_count, uint32_t header_size = 40)
{
    // Compression 3 means that three masks of four bytes tell where the colours lie. The offset of
    // the pixels is the same whether the masks follow a header of 40 bytes or end one of 52: 14 +
    // 40 + 12 = 14 + 52 = 66.
    const uint32_t size_with_masks = 40 + (compression == 3 ? 12 : 0);
    FileBytes file = Little();
    file.AddText("BM").AddZeros(8).Add32(14 + size_with_masks + 4 * color_count);
    file.Add32(header_size)
        .Add32(uint32_t(width))
        .Add32(uint32_t(height))
        .Add16(1)
        .Add16(uint32_t(bits))
        .Add32(compression);
    // The two densities are pixels per metre, twice as many down as across, so that a test can
    // tell them apart.
    return file.Add32(0).Add32(3780).Add32(7560).Add32(color_count).Add32(0);
}

// The picture is 2 x 1, and the length of its data is left at 0, so the loader has to do without
// it.
FileBytes Ras(uint32_t depth, uint32_t type, uint32_t map_type = 0, uint32_t map_size = 0)
{
    return Big().Add32(0x59A66A95).Add32(2).Add32(1).Add32(depth).Add32(0).Add32(type).Add32(map_type).Add32(map_size);
}

// The picture is 2 x 2. A palette, if there is one, has entries of 24 bits and is appended by the
// caller, as are the pixels.
FileBytes Tga(int type, int first_entry, int map_length, int pixel_bits, int descriptor)
{
    FileBytes file = Little();
    file.Add8(0).Add8(map_length > 0).Add8(uint32_t(type)).Add16(uint32_t(first_entry)).Add16(uint32_t(map_length));
    file.Add8(map_length > 0 ? 24 : 0).Add32(0).Add16(2).Add16(2);
    return file.Add8(uint32_t(pixel_bits)).Add8(uint32_t(descriptor));
}

FileBytes Psd(int channels, int depth, int mode, int table_size = 0)
{
    FileBytes file = Big();
    file.AddText("8BPS").Add16(1).AddZeros(6).Add16(uint32_t(channels)).Add32(1).Add32(2).Add16(uint32_t(depth));
    file.Add16(uint32_t(mode)).Add32(uint32_t(table_size));
    // The table holds all reds, then all greens, then all blues. Entry k is k, k + 10, k + 20, so
    // number 1 gives the colour 0x010B15.
    for (int i = 0; i < table_size; ++i)
        file.Add8(uint32_t(i / 256 * 10 + i % 256));
    return file.Add32(0).Add32(0);
}

} // namespace

TEST(ImageFiles, ReadsBitmapsOfAllKinds)
{
    const auto type = ImageFileType::BMP;
    // A negative height means that the rows run from top to bottom. Each row of 6 bytes is padded
    // to 8.
    EXPECT_THAT(Load(Bmp(2, -2, 24, 0, 0).AddBytes({1, 2, 3, 4, 5, 6, 0, 0, 7, 8, 9, 10, 11, 12, 0, 0}), type),
        ElementsAre(0xFF030201, 0xFF060504, 0xFF090807, 0xFF0C0B0A));
    // Without masks, 16 bits hold five for each colour with blue lowest. The full value 31 has to
    // become 255, not 248.
    EXPECT_THAT(Load(Bmp(2, 1, 16, 0, 0).Add16(0x7FFF).Add16(0x001F), type), ElementsAre(0xFFFFFFFF, 0xFF0000FF));
    // Masks in another order than usual, with alpha missing.
    EXPECT_THAT(Load(Bmp(1, 1, 32, 3, 0).Add32(0xFF).Add32(0xFF00).Add32(0x3FF0000).Add32(0x03FF2010), type),
        ElementsAre(0xFF1020FF));
    EXPECT_THAT(Load(Bmp(1, 1, 32, 3, 0, 52).Add32(0xFF).Add32(0xFF00).Add32(0xFF0000).Add32(0x302010), type),
        ElementsAre(0xFF102030));
    // The fourth byte counts when any pixel has one.
    EXPECT_THAT(Load(Bmp(2, 1, 32, 0, 0).Add32(0x112233).Add32(0x445566), type), ElementsAre(0xFF112233, 0xFF445566));
    EXPECT_THAT(Load(Bmp(2, 1, 32, 0, 0).Add32(0x112233).Add32(0x01445566), type), ElementsAre(0x00112233, 0x01445566));
    // Runs of nibbles: three pixels in turns, and three one by one.
    EXPECT_THAT(
        Load(Bmp(6, 1, 4, 2, 2).Add32(0).Add32(0xFFFFFF).AddBytes({3, 0x10, 0, 3, 0x01, 0x10, 0, 0, 0, 1}), type),
        ElementsAre(0xFFFFFFFF, 0xFF000000, 0xFFFFFFFF, 0xFF000000, 0xFFFFFFFF, 0xFFFFFFFF));

    LImageBuffer image;
    LoadFromMemory(image, Bmp(1, 1, 24, 0, 0).AddZeros(4).Bytes(), type);
    // The density across is 3780 and down 7560, so a pixel is twice as wide as it is high.
    EXPECT_EQ(image.GetFormat().xResolution, 3780u);
    EXPECT_EQ(image.GetFormat().pixelAspect, (LRational{2, 1}));
}

TEST(ImageFiles, ReadsSunRastersOfAllKinds)
{
    const auto type = ImageFileType::RAS;
    // Type 1 stores blue first and type 3 red first. With 32 bits an unused byte comes before the
    // colours.
    EXPECT_THAT(Load(Ras(24, 1).AddBytes({1, 2, 3, 4, 5, 6}), type), ElementsAre(0xFF030201, 0xFF060504));
    EXPECT_THAT(Load(Ras(24, 3).AddBytes({1, 2, 3, 4, 5, 6}), type), ElementsAre(0xFF010203, 0xFF040506));
    EXPECT_THAT(Load(Ras(32, 1).AddBytes({0, 1, 2, 3, 0, 4, 5, 6}), type), ElementsAre(0xFF030201, 0xFF060504));
    EXPECT_THAT(Load(Ras(32, 3).AddBytes({0, 1, 2, 3, 0, 4, 5, 6}), type), ElementsAre(0xFF010203, 0xFF040506));
    // The palette holds all reds, then greens, then blues: entry 1 is 255, 1, 2. The pixels are
    // the numbers 1 and 0.
    EXPECT_THAT(Load(Ras(8, 1, 1, 6).AddBytes({0, 255, 0, 1, 0, 2, 1, 0}), type), ElementsAre(0xFFFF0102, 0xFF000000));
    // 0x80 starts a run, and the next byte is its length less one: 1 means two pixels of 7.
    // Without a palette they are greys.
    EXPECT_THAT(Load(Ras(8, 2).AddBytes({0x80, 1, 7}), type), ElementsAre(0xFF070707, 0xFF070707));
}

TEST(ImageFiles, ReadsTargasOfAllKinds)
{
    const auto type = ImageFileType::TGA;
    const std::vector<uint8_t> greys = {1, 2, 3, 4};
    // With descriptor 0 the bottom row comes first in the file, so 1 and 2 end up below 3 and 4.
    EXPECT_THAT(
        Load(Tga(3, 0, 0, 8, 0).AddBytes(greys), type), ElementsAre(0xFF030303, 0xFF040404, 0xFF010101, 0xFF020202));
    // 0x20 puts the top row first and 0x10 runs each row from right to left, so 1, 2 becomes 2, 1.
    EXPECT_THAT(
        Load(Tga(3, 0, 0, 8, 0x30).AddBytes(greys), type), ElementsAre(0xFF020202, 0xFF010101, 0xFF040404, 0xFF030303));
    // 0x83 is a run of four pixels, which goes on beyond the end of the two-pixel row. The highest
    // bit of 0x03E0 is clear, yet the pixels are opaque.
    EXPECT_THAT(Load(Tga(10, 0, 0, 16, 0x20).Add8(0x83).Add16(0x03E0), type),
        ElementsAre(0xFF00FF00, 0xFF00FF00, 0xFF00FF00, 0xFF00FF00));
    // Its colours are those of the numbers 5 and 6.
    EXPECT_THAT(Load(Tga(1, 5, 2, 8, 0x20).AddBytes({1, 2, 3, 4, 5, 6, 5, 6, 6, 5}), type),
        ElementsAre(0xFF030201, 0xFF060504, 0xFF060504, 0xFF030201));
}

// The packed case needs 3 channels x 2 pixels x 2 bytes = 12 bytes. 0xFB repeats the 9 for 257 -
// 251 = 6 bytes, which covers red and the first green value; 5 then announces six plain bytes for
// the second green value and blue. The row lengths before them are all 0.
TEST(ImageFiles, ReadsPhotoshopFilesOfAllKinds)
{
    const auto type = ImageFileType::PSD;
    EXPECT_THAT(Load(Psd(1, 8, 2, 768).Add16(0).AddBytes({1, 2}), type), ElementsAre(0xFF010B15, 0xFF020C16));
    // The inks are inverted: none, and half of black.
    EXPECT_THAT(Load(Psd(4, 8, 4).Add16(0).AddBytes({255, 255, 255, 255, 255, 255, 255, 128}), type),
        ElementsAre(0xFFFFFFFF, 0xFF808080));
    // One packet goes on into the next channel; 0x80 means nothing. Of two bytes the first counts.
    EXPECT_THAT(Load(Psd(3, 16, 3).Add16(1).AddZeros(6).AddBytes({0x80, 0xFB, 9, 5, 1, 0, 2, 0, 3, 0}), type),
        ElementsAre(0xFF090902, 0xFF090103));
}

TEST(ImageFiles, ReadsIconsOfAllKinds)
{
    // Of three pictures the last one has the most colours, though it comes first in the file.
    FileBytes file = Little();
    file.Add16(0).Add16(1).Add16(2);
    // This entry has 16 colours and points beyond the end of the file, so the load succeeds only
    // if it is passed over. The next one names 0 colours, which means too many for the byte, and
    // starts at 6 + 2 * 16 = 38.
    file.Add8(1).Add8(1).Add8(16).Add8(0).Add32(0).Add32(1000).Add32(1000);
    file.Add8(1).Add8(1).Add8(0).Add8(0).Add32(0).Add32(48).Add32(38);
    // The height in the bitmap header counts colours and mask together, so 4 means two rows. It
    // counts more than the 1 x 1 of the directory.
    file.Add32(40).Add32(1).Add32(4).Add16(1).Add16(24).AddZeros(24);
    // Rows lie from bottom to top. The first mask row has its bit set, which makes the lower pixel
    // transparent.
    file.AddBytes({1, 2, 3, 0, 4, 5, 6, 0}).AddBytes({0x80, 0, 0, 0, 0, 0, 0, 0});
    EXPECT_THAT(Load(file, ImageFileType::ICO), ElementsAre(0xFF060504, 0x00030201));
}

TEST(ImageFiles, ADensityCountsOnlyWithItsUnit)
{
    LImageBuffer image({LPixelFormat::BGR24, 8, 8});
    image.FillOpaqueBlack();
    LMemoryStream photo;
    ASSERT_TRUE(SaveToMemory(image, photo, ImageFileType::JPEG));
    enum { None = 1, Inches, Centimetres };
    // 100 dots per inch are 100 / 0.0254 = 3937 per metre, and 100 per centimetre are 10000.
    // Without a unit, the number gives only a ratio and the resolution stays 0.
    for (const auto& [unit, dots_per_metre] : {std::pair(None, 0u), {Inches, 3937u}, {Centimetres, 10000u}}) {
        FileBytes exif = Big().AddText("Exif").Add16(0).AddText("MM").Add16(42).Add32(8).Add16(2);
        // Both entries lie in a directory that starts at 8 and takes 2 + 2 * 12 + 4 bytes, so the
        // fraction 100 / 1 follows at 38. Offsets count from "MM", not from "Exif".
        exif.Add16(0x11A).Add16(5).Add32(1).Add32(38).Add16(0x128).Add16(3).Add32(1).Add16(unit).Add16(0).Add32(0);
        exif.Add32(100).Add32(1);
        constexpr int start = 20; // with the JFIF marker, which says nothing about it
        FileBytes file = Big().AddBytes({photo.Bytes().begin(), photo.Bytes().begin() + start});
        // The length of a JPEG segment includes its own two bytes.
        file.Add16(0xFFE1).Add16(uint32_t(exif.Size() + 2)).AddBytes(exif.Bytes());
        file.AddBytes({photo.Bytes().begin() + start, photo.Bytes().end()});
        ASSERT_GT(LoadFromMemory(image, file.Bytes(), ImageFileType::JPEG), 0);
        EXPECT_NEAR(image.GetFormat().xResolution, dots_per_metre, 10);
    }
}

// None of them may take more memory than it has bytes for, or be shown as a picture.
TEST(ImageFiles, RefusesWhatCannotBe)
{
    FileBytes icon = Little();
    icon.Add16(0).Add16(1).Add16(1).Add8(1).Add8(1).Add32(0).Add16(0).Add32(48).Add32(22);
    icon.Add32(40).Add32(uint32_t(-5)).Add32(0).Add16(1).Add16(32).AddZeros(100);
    // Zeros behind the headers keep cases such as a width of -1 from failing merely because the
    // file ends early. For "no row" they are too few on purpose: one row needs 90000 bytes. The
    // numbers of "a palette behind its end" have 8 bits and cannot reach entry 300, and 65536 x
    // 32768 pixels are one more than an int32_t holds.
    const struct {
        const char* what;
        FileBytes file;
        ImageFileType type;
    } cases[] = {
        {"height -2^31", Bmp(1, INT32_MIN, 24, 0, 0).AddZeros(100), ImageFileType::BMP},
        {"width -1", Bmp(-1, 1, 24, 0, 0).AddZeros(100), ImageFileType::BMP},
        {"no row", Bmp(30000, 30000, 24, 0, 0).AddZeros(100), ImageFileType::BMP},
        {"300 colours", Bmp(1, 1, 8, 0, 300).AddZeros(2000), ImageFileType::BMP},
        {"colour 5 of 2", Bmp(1, 1, 8, 0, 2).AddZeros(8).Add32(5), ImageFileType::BMP},
        {"masks in each other", Bmp(1, 1, 32, 3, 0).Add32(0xFF).Add32(0xFF).Add32(0xFF00).Add32(1), ImageFileType::BMP},
        {"a run beyond the edge", Bmp(2, 1, 8, 1, 1).Add32(0).AddBytes({9, 0, 0, 1}), ImageFileType::BMP},
        {"-5 x 0", icon, ImageFileType::ICO},
        {"a palette behind its end", Tga(1, 300, 2, 8, 0x20).AddZeros(100), ImageFileType::TGA},
        {"4 bits of alpha", Tga(2, 0, 0, 32, 4).AddZeros(100), ImageFileType::TGA},
        {"type 4", Ras(24, 4).AddZeros(100), ImageFileType::RAS},
        {"25 channels", Psd(25, 8, 3).AddZeros(100), ImageFileType::PSD},
        {"a short palette", Psd(1, 8, 2, 767).AddZeros(100), ImageFileType::PSD},
        {"nothing above 0", Little().AddText("P5 1 1 0\n").AddZeros(100), ImageFileType::PNM},
        {"a sample short", Little().AddText("P3 1 1 255 1 2"), ImageFileType::PNM},
        {"2^31 pixels", Little().AddText("P5 65536 32768 255\n").AddZeros(100), ImageFileType::PNM},
        {"type 1", Little().AddBytes({1, 0, 1, 1, 0}), ImageFileType::WBMP},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        LImageBuffer image;
        // The result 0 means failure; a load that worked gives a number above it.
        EXPECT_EQ(LoadFromMemory(image, one.file.Bytes(), one.type), 0);
        EXPECT_FALSE(image.IsValid());
    }
}

TEST(ImageFiles, DoesNotSaveWhatAFormatCannotHold)
{
    // A size of 65537 doesn't fit into 16 bits, where it would turn into 1 and give a readable but
    // wrong file. Photoshop documents end at 30000 pixels a side.
    const struct {
        const char* name;
        int32_t width, height;
    } cases[] = {
        {"wide.pcx", 65537, 1}, {"high.tga", 1, 65537}, {"wide.psd", 30001, 1}, {"wide.jpg", 65537, 1},
        {"wide.svg", 1'000'001, 1}, // its PNG fails
    };
    TemporaryFolder folder;
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        LImageBuffer image({LPixelFormat::BGR24, one.width, one.height});
        image.FillOpaqueBlack();
        RecordingProgress progress;
        EXPECT_EQ(SaveImageFile(progress, {image, folder / one.name}), LTaskResult::Failed);
        EXPECT_THAT(progress.Errors(), ElementsAre("The image could not be saved\n\n" + (folder / one.name) +
                                                   ": this kind of file cannot hold it"));
        // The refusal must not leave an empty or half-written file under the chosen name.
        EXPECT_FALSE(LFileExists(folder / one.name));
    }
}

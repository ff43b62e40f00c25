/*
 * Checks what the reader finds in disc images: the label, the boot loader and the sector where the
 * data end. The images come from WriteImage or from other programs run through the shell, and some
 * are then lengthened, cut, overwritten or damaged. A reader is opened by path or with a function
 * that hands out sectors of 2048 bytes, and opening it again turns it to another image.
 */
#include "discrec/filesystems/disc_image_reader.h"

#include "discrec/filesystems/source_tree.h"
#include "support/command.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <random>

// A failed Open and a missing label both give "none", while a label that is there but empty gives
// "".
static std::string LabelOf(const std::string& image)
{
    DiscImageReader reader;
    std::string label;
    return reader.Open(image) && reader.GetVolumeLabel(label) ? label : "none";
}

TEST(DiscImageReader, ReadsTheLabel)
{
    struct Case {
        DiskType disc_type;
        std::string label;
        std::string expected;
    };
    const std::string holiday = "\xC3\x85sa \xE6\x97\xA5\xE6\x9C\xAC";
    // A DVD video gives its label in capitals with underscores, a data CD as written while it fits
    // Joliet's field of 32 bytes, that is 16 characters. The last label is longer, so its ISO 9660
    // form is expected.
    for (const Case& c : std::vector<Case>{{kVideoDvd, "Video DVD", "VIDEO_DVD"}, {kVideoBluRay, holiday, holiday},
             {kDataCd, holiday, holiday}, {kDataCdUdf, "My Disc", "My Disc"}, {kDataCdHybrid, holiday, holiday},
             {kDataCd, "", ""}, {kDataCdUdf, "", ""},
             {kDataCd, "A label of 23 characters", "A_LABEL_OF_23_CHARACTERS"}}) {
        SCOPED_TRACE(c.label + " on type " + std::to_string(int(c.disc_type)));
        TemporaryFolder folder;
        WriteImage(LAbstractFileSystem(c.label), {.disc_type = c.disc_type}, folder / "image.iso");
        EXPECT_EQ(LabelOf(folder / "image.iso"), c.expected);
    }
}

TEST(DiscImageReader, FindsNoLabelWhereThereIsNone)
{
    TemporaryFolder folder;
    // These 16 bytes end long before sector 16, where volume descriptors begin. The 1,000,000
    // bytes of the next file reach past it, byte 32,768, but hold no descriptor there.
    std::ofstream(folder / "text") << "This is no disc.";
    std::ofstream(folder / "large") << std::string(1'000'000, 'x');
    EXPECT_EQ(LabelOf(folder / "text"), "none");
    EXPECT_EQ(LabelOf(folder / "large"), "none");
    EXPECT_EQ(LabelOf(folder / "missing"), "none");
    EXPECT_EQ(LabelOf(folder.Path()), "none");
}

static uint64_t SizeOfLoader(const std::string& image)
{
    DiscImageReader reader;
    EXPECT_TRUE(reader.Open(image));
    const std::optional<DiscImageReader::BootLoader> loader = reader.FindBootLoader();
    return loader ? loader->byte_count : 0;
}

TEST(DiscImageReader, FindsTheWholeLoader)
{
    SourceTree source;
    source.WriteFile("floppy", std::string(1440 * 1024, 'f'));
    source.WriteFile("plain code", std::string(5120, 'p'));
    // Bytes 8 to 63 are the place of the boot information table. The whole size, 8 + 56 + 9000 =
    // 9064 bytes, is no multiple of 512, so a count of whole sectors cannot give it.
    source.WriteFile("with a table", std::string(8, 'j') + std::string(56, '\0') + std::string(9000, 't'));
    TemporaryFolder folder;
    const std::string image = folder / "image.iso";
    for (const char* name : {"floppy", "plain code", "with a table"}) {
        SCOPED_TRACE(name);
        WriteImage(source.Compilation(), {.boot_sectors = source / name}, image);
        EXPECT_EQ(SizeOfLoader(image), std::filesystem::file_size(source / name));
    }

    // Other programs name the loader in a folder, and only its beginning in the catalogue.
    OutputOf("genisoimage -quiet -no-emul-boot -boot-load-size 4 -b 'plain code' -o '" + image + "' '" + source.Path() +
             "' 2>&1");
    // The catalogue counts in units of 512 bytes, so the load size of 4 means 2048 bytes. The 5120
    // have to come from the file's entry in its folder.
    EXPECT_EQ(SizeOfLoader(image), 5120u);

    WriteImage(source.Compilation(), {}, image);
    EXPECT_EQ(SizeOfLoader(image), 0u) << "a disc without a loader";
}

// A rewritable disc has older data, or none, behind these.
TEST(DiscImageReader, FindsWhereTheDataEnd)
{
    SourceTree source;
    source.WriteFile("film", std::string(3'000'000, 'f'));
    TemporaryFolder folder;
    const std::string image = folder / "image";
    const std::string with_partition = "xorriso -as mkisofs -quiet -no-pad -append_partition 2 0xef " +
                                       (source / "film") + " -o " + image + " " + source.Path();
    // The zeros cover sectors 16 to 31 and so take away the ISO 9660 descriptors, which leaves the
    // HFS+ volume to tell the size.
    const std::string of_a_mac = "xorriso -as mkisofs -quiet -no-pad -hfsplus -o " + image + " " + source.Path() +
                                 " && dd if=/dev/zero of=" + image + " bs=2048 seek=16 count=16 conv=notrunc";
    // Takes the length before it appends, so a reader that goes by the file's length answers about
    // 976 sectors too many. The image is removed at the end because truncate, in one of the
    // commands, keeps what a file already holds.
    const auto expect_end = [&image] {
        const auto size = int64_t(std::filesystem::file_size(image) / 2048);
        std::ofstream(image, std::ios::app) << std::string(2'000'000, 'x');
        DiscImageReader reader;
        ASSERT_TRUE(reader.Open(image));
        EXPECT_EQ(reader.FindDataEnd(), size);
        std::filesystem::remove(image);
    };
    for (const std::string& command : {with_partition, with_partition + " -appended_part_as_gpt",
             "genisoimage -quiet -no-pad -udf -o " + image + " " + source.Path(),
             "truncate -s 20M " + image + " && mkudffs -b 2048 " + image, of_a_mac}) {
        SCOPED_TRACE(command);
        OutputOf(command + " 2>&1");
        expect_end();
    }
    for (const DiskType disc_type : {kVideoDvd, kVideoBluRay, kDataCd, kDataCdUdf, kDataCdHybrid, kDataBluRayUdf}) {
        SCOPED_TRACE(disc_type);
        WriteImage(source.Compilation(), {.disc_type = disc_type}, image);
        expect_end();
    }

    // Where no file system tells, everything may be data.
    std::ofstream(image) << std::string(2'000'000, 'x');
    DiscImageReader reader;
    ASSERT_TRUE(reader.Open(image));
    EXPECT_EQ(reader.FindDataEnd(), std::nullopt);
    WriteImage(source.Compilation(), {.disc_type = kDataCdHybrid}, image);
    // UDF has its anchor in sector 256, and the empty answer stands for a failed read. The ISO
    // 9660 part of the hybrid image can still be read, but that must not be enough for an answer.
    reader.Open([&image](uint32_t first, uint32_t count) {
        std::ifstream file(image, std::ios::binary);
        std::string sectors(first == 256 ? 0 : count * 2048, '\0'); // scratched there
        file.seekg(int64_t(first) * 2048).read(sectors.data(), int64_t(sectors.size()));
        return sectors;
    });
    EXPECT_EQ(reader.FindDataEnd(), std::nullopt);
    // Other programs format a disc anew and leave the anchor of what it held before.
    OutputOf("truncate -s 20M " + image + " && mkudffs -b 2048 " + image + " 2>&1 && dd if=/dev/zero of=" + image +
             " bs=2048 seek=16 count=16 conv=notrunc 2>&1");
    ASSERT_TRUE(reader.Open(image));
    EXPECT_EQ(reader.FindDataEnd(), std::nullopt);
    // The marks go into the first sector, which ISO 9660 leaves free, so the older file systems
    // behind it stay intact and still must not be believed. A plain fstream overwrites in place
    // and keeps the rest of the image.
    for (const auto& [place, mark] : {std::pair(3, "NTFS    "), {3, "EXFAT   "}, {82, "FAT32   "}}) {
        WriteImage(source.Compilation(), {.disc_type = kDataCdHybrid}, image);
        std::fstream(image).seekp(place) << mark;
        ASSERT_TRUE(reader.Open(image));
        EXPECT_EQ(reader.FindDataEnd(), std::nullopt) << mark;
    }
}

TEST(DiscImageReader, FindsWhereTheFilesOfHalfAnImageWouldEnd)
{
    constexpr int kFilm = 1000;
    SourceTree source;
    source.WriteFile("folder/film", std::string(kFilm * 2048, 'f'));
    source.WriteFile("short", "text");
    TemporaryFolder folder;
    const std::string image = folder / "image";
    for (const DiskType disc_type : {kDataCd, kDataCdUdf, kDataCdHybrid, kDataBluRayUdf}) {
        SCOPED_TRACE(disc_type);
        WriteImage(source.Compilation(), {.disc_type = disc_type}, image);
        const auto size = int64_t(std::filesystem::file_size(image) / 2048);
        // Cuts off 500 sectors, half of the film. The tolerance of 160 below is smaller, so an
        // answer that merely repeats the shortened length fails.
        std::filesystem::resize_file(image, (size - kFilm / 2) * 2048);
        DiscImageReader reader;
        ASSERT_TRUE(reader.Open(image));
        EXPECT_NEAR(double(reader.FindFileSystemEnd(size - kFilm / 2)), double(size), 160) << "without the padding";
    }
}

// Their folders lie at the end. Without them the disc would show no file.
TEST(DiscImageReader, KnowsThatTheEndOfABluRayDiscIsNoPadding)
{
    SourceTree source;
    source.WriteFile("BDMV/STREAM/00000.m2ts", std::string(1000 * 2048, 'x'));
    for (const DiskType disc_type : {kVideoBluRay, kDataBluRayUdf}) {
        SCOPED_TRACE(int(disc_type));
        const TemporaryFolder folder;
        const std::string image = folder / "image.iso";
        WriteImage(source.Compilation(), {.disc_type = disc_type}, image);
        const auto size = int64_t(std::filesystem::file_size(image) / 2048);
        DiscImageReader reader;
        ASSERT_TRUE(reader.Open(image));
        EXPECT_FALSE(reader.HasFileBehind(size));
        EXPECT_TRUE(reader.HasFileBehind(size - 100));
    }
}

// Whatever a damaged disc says, the reader comes to an end and stays inside the file.
TEST(DiscImageReader, SurvivesDamage)
{
    SourceTree source;
    source.WriteFile("a/b/c", "file");
    source.WriteFile("loader", std::string(5000, 'x'));
    // The fixed seed brings the same damage in each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (DiskType type : {kDataCd, kDataCdUdf}) {
        TemporaryFolder folder;
        const std::string path = folder / "image.iso";
        WriteImage(source.Compilation(), {.disc_type = type, .boot_sectors = source / "loader"}, path);
        std::ifstream file(path, std::ios::binary);
        const std::string image(std::istreambuf_iterator<char>(file), {});
        for (int round = 0; round < 300; ++round) {
            std::string damaged = image;
            for (int i = 0; i < 40; ++i)
                damaged[16 * 2048 + random() % (damaged.size() - 16 * 2048)] = char(random());
            // In ISO 9660 the root folder's record starts at byte 156 of the descriptor in sector
            // 16. Two bytes of lengths come first, then 16 with place and size in both byte
            // orders, so this hits one of the bytes 32,926 to 32,941.
            damaged[156 + 16 * 2048 + 2 + random() % 16] = char(random()); // the root folder's place and size
            DiscImageReader reader;
            reader.Open([&](uint32_t first, uint32_t count) {
                // substr throws if it starts behind the end, so a sector number beyond the image
                // is moved back to the end and gives an empty answer.
                const size_t begin = std::min<size_t>(size_t(first) * 2048, damaged.size());
                return damaged.substr(begin, size_t(count) * 2048);
            });
            std::string label;
            // The answers are not compared, as the damage may change them. A crash, an exception
            // or an endless loop is what fails here.
            reader.GetVolumeLabel(label);
            reader.FindBootLoader();
            reader.FindDataEnd();
            reader.FindFileSystemEnd(0);
        }
    }
}

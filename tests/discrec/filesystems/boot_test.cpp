#include "discrec/filesystems/boot_image.h"
#include "discrec/filesystems/byte_writer.h"
#include "discrec/filesystems/disc_image_reader.h"
#include "discrec/filesystems/source_tree.h"
#include "support/command.h"

#include <filesystem>
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// What a computer that starts from this disc sends to its serial port before it starts again.
std::string StartFrom(const std::string& image)
{
    return OutputOf("timeout 60 qemu-system-x86_64 -m 64 -display none -monitor none -nic none -no-reboot -boot d "
                    "-cdrom '" +
                    image + "' -serial stdio </dev/null 2>/dev/null");
}

// A disk whose first sector writes a text to the serial port and resets the computer.
std::string StartableDisk(std::string_view text, size_t size)
{
    constexpr unsigned char kCode[] = {
        0x31, 0xC0, 0x8E, 0xD8, // data segment 0
        0xBE, 0x18, 0x7C,       // the text, behind this code
        0xAC, 0x84, 0xC0,       // its next letter
        0x74, 0x06,             // to the reset when it is 0
        0xBA, 0xF8, 0x03, 0xEE, // to the port
        0xEB, 0xF5,             // again
        0xB0, 0xFE, 0xE6, 0x64, // reset
        0xEB, 0xFE,             // wait for it
    };
    std::string disk(std::begin(kCode), std::end(kCode));
    disk += text;
    disk.resize(510);
    disk += "\x55\xAA";
    disk.resize(size);
    return disk;
}

} // namespace

TEST(BootSlow, ALoaderThatReadsItsOwnPlaceStarts)
{
    const std::string isolinux = "/usr/lib/ISOLINUX/isolinux.bin";
    SourceTree source;
    source.WriteFile("isolinux/isolinux.cfg", "SERIAL 0\nDEFAULT reboot.c32\n");
    for (const char* module : {"ldlinux.c32", "libcom32.c32", "reboot.c32"})
        std::filesystem::copy(
            std::string("/usr/lib/syslinux/modules/bios/") + module, source / "isolinux" + "/" + module);
    for (DiskType type : {kDataCd, kDataDvdHybrid}) {
        SCOPED_TRACE(type);
        TemporaryFolder folder;
        WriteImage(source.Compilation(), {.disc_type = type, .boot_sectors = isolinux}, folder / "image.iso");
        // It gets to the restart only when it has found its settings and modules on the disc.
        EXPECT_THAT(StartFrom(folder / "image.iso"), HasSubstr("ISOLINUX"));

        DiscImageReader reader;
        ASSERT_TRUE(reader.Open(folder / "image.iso"));
        const auto loader = reader.FindBootLoader();
        ASSERT_TRUE(loader);
        EXPECT_EQ(loader->byte_count, std::filesystem::file_size(isolinux)) << "only its beginning is in the catalogue";
    }
}

TEST(BootSlow, AFloppyDiskStarts)
{
    SourceTree source;
    source.WriteFile("floppy.img", StartableDisk("Hello from the floppy\n", 1440 * 1024));
    TemporaryFolder folder;
    WriteImage(source.Compilation(), {.boot_sectors = source / "floppy.img"}, folder / "image.iso");
    EXPECT_THAT(StartFrom(folder / "image.iso"), HasSubstr("Hello from the floppy"));
}

// As the discs of many tools for the BIOS have it.
TEST(BootSlow, AHardDiskStarts)
{
    constexpr size_t kSize = 10 * 1024 * 1024, kStart = 63;
    std::string disk = StartableDisk("Hello from the hard disk\n", kSize);
    ByteWriter partition; // the only one
    partition.U32(0x00010180);
    partition.U32(0x093F0F06);
    partition.U32(kStart);
    partition.U32(kSize / BootImage::kBootSectorSize - kStart);
    disk.replace(446, partition.Size(), partition.Bytes());

    SourceTree source;
    source.WriteFile("disk.img", disk);
    TemporaryFolder folder;
    WriteImage(LAbstractFileSystem(), {.boot_sectors = source / "disk.img"}, folder / "image.iso");
    EXPECT_THAT(StartFrom(folder / "image.iso"), HasSubstr("Hello from the hard disk"));

    DiscImageReader reader;
    ASSERT_TRUE(reader.Open(folder / "image.iso"));
    const auto loader = reader.FindBootLoader();
    ASSERT_TRUE(loader);
    EXPECT_EQ(loader->byte_count, kSize) << "no file of the disc tells its size";
}

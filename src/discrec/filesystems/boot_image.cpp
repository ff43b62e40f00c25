#include "discrec/filesystems/boot_image.h"

#include "foundation/files/file.h"
#include "foundation/texts/format.h"

#include <cstring>

static constexpr uint32_t kDescriptorSector = 16; // the first volume descriptor
static constexpr size_t kLargestLoader = 0xFFFF * BootImage::kBootSectorSize;

size_t BootImage::FloppySize(unsigned media_type)
{
    constexpr size_t kSizes[] = {0, 1200 * 1024, 1440 * 1024, 2880 * 1024};
    return media_type < std::size(kSizes) ? kSizes[media_type] : 0;
}

HardDisk HardDisk::Find(std::string_view beginning)
{
    constexpr size_t kTable = 446, kEntry = 16, kSignature = 510;
    HardDisk disk;
    if (beginning.size() < BootImage::kBootSectorSize || ReadU16(beginning, kSignature) != 0xAA55)
        return {};
    for (size_t at = kTable; at < kSignature; at += kEntry) {
        const unsigned type = uint8_t(beginning[at + 4]);
        const uint64_t start = ReadU32(beginning, at + 8), count = ReadU32(beginning, at + 12);
        const bool is_entry = (beginning[at] & 0x7F) == 0; // else it is code
        if (!is_entry || (type != 0 && (disk.partition_type != 0 || start == 0 || count == 0)))
            return {};
        if (type != 0)
            disk = {type, (start + count) * BootImage::kBootSectorSize};
    }
    return disk;
}

// What the firmware is to make of the loader: a floppy disk, a hard disk, or 0 for plain code.
static unsigned MediaType(const std::string& loader)
{
    for (unsigned type = 1; type <= 3; ++type) {
        if (loader.size() == BootImage::FloppySize(type))
            return type;
    }
    const HardDisk disk = HardDisk::Find(loader);
    return disk.partition_type != 0 && disk.size <= loader.size() ? HardDisk::kMediaType : 0;
}

bool BootInfoTable::IsIn(std::string_view loader)
{
    if (loader.size() <= kEnd)
        return false;
    const std::string_view table = loader.substr(kOffset, kEnd - kOffset);
    // Its makers leave it zero or fill it with one odd number until somebody knows the disc.
    const bool is_empty = table.substr(4) == table.substr(0, table.size() - 4) &&
                          (ReadU32(table, 0) == 0 || ReadU32(table, 0) == 0xDEADBEEF);
    return is_empty || (ReadU32(table, 0) == kDescriptorSector && ReadU32(table, 8) == loader.size());
}

void BootInfoTable::Fill(std::string& loader, uint32_t loader_sector)
{
    uint32_t checksum = 0;
    std::string padded = loader;
    padded.resize((loader.size() + 3) / 4 * 4);
    for (size_t offset = kEnd; offset < padded.size(); offset += 4)
        checksum += ReadU32(padded, offset);

    ByteWriter table;
    table.U32(kDescriptorSector);
    table.U32(loader_sector);
    table.U32(uint32_t(loader.size()));
    table.U32(checksum);
    table.Zeros(kEnd - kOffset - table.Size());
    loader.replace(kOffset, table.Size(), table.Bytes());
}

uint32_t BootInfoTable::LoaderSize(std::string_view beginning, uint32_t loader_sector)
{
    const bool is_table = beginning.size() > kEnd && ReadU32(beginning, kOffset) == kDescriptorSector &&
                          ReadU32(beginning, kOffset + 4) == loader_sector;
    return is_table ? ReadU32(beginning, kOffset + 8) : 0;
}

bool BootImage::Load(const std::string& path, DiscImageNotes& notes)
{
    LFile file = LOpenToRead(path);
    const int64_t size = file.IsOpen() ? file.Size() : -1;
    if (size < 0) {
        notes.push_back(LFormat("The boot sector file \"%s\" cannot be read: %s.", path, strerror(file.Error())));
        return false;
    }
    if (size == 0 || uint64_t(size) > kLargestLoader) {
        notes.push_back(LFormat("\"%s\" is no boot sector file: its size must be between 1 byte and 32 MB.", path));
        return false;
    }
    m_loader.resize(size);
    if (file.Read(m_loader.data(), m_loader.size()) != m_loader.size()) {
        notes.push_back(LFormat("The boot sector file \"%s\" cannot be read completely.", path));
        return false;
    }
    m_has_table = MediaType(m_loader) == 0 && BootInfoTable::IsIn(m_loader);
    return true;
}

uint32_t BootImage::Place(uint32_t first_sector)
{
    m_sector = first_sector;
    if (m_has_table)
        BootInfoTable::Fill(m_loader, m_sector + 1);
    return m_sector + 1 + uint32_t(SectorsFor(m_loader.size()));
}

void BootImage::WriteDescriptor(ImageOutput& out) const
{
    ByteWriter descriptor;
    descriptor.U8(0);
    descriptor.Add("CD001");
    descriptor.U8(1);
    descriptor.Text("EL TORITO SPECIFICATION", 64, '\0');
    descriptor.U32(m_sector);
    descriptor.PadToMultipleOf(kSectorSize);
    out.Write(descriptor.Bytes());
}

void BootImage::WriteCatalogAndLoader(ImageOutput& out) const
{
    const unsigned media_type = MediaType(m_loader);
    // What the firmware loads: one sector of a disk; of a loader with a table its beginning, which fetches the rest,
    // because some firmware fails on more; otherwise all.
    const size_t loaded = media_type ? 1 : m_has_table ? 4 : (m_loader.size() + kBootSectorSize - 1) / kBootSectorSize;

    ByteWriter catalog;
    catalog.U8(1); // begins the entry by which the catalogue is recognised
    catalog.Zeros(27);
    catalog.U16(0x55AA); // makes the sum of the entry's words 0
    catalog.U16(0xAA55);
    catalog.U8(0x88); // begins an entry that can be started
    catalog.U8(media_type);
    catalog.U16(0); // loaded to the usual address
    catalog.U16(media_type == HardDisk::kMediaType ? HardDisk::Find(m_loader).partition_type : 0);
    catalog.U16(loaded);
    catalog.U32(m_sector + 1);
    catalog.PadToMultipleOf(kSectorSize);
    out.Write(catalog.Bytes());
    out.Write(m_loader);
    out.FillSector();
}

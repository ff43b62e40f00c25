#include "discrec/filesystems/disc_image_reader.h"

#include "discrec/filesystems/boot_image.h"
#include "discrec/filesystems/udf_files.h"
#include "discrec/filesystems/udf_volume.h"
#include "foundation/big_endian.h"
#include "foundation/texts/encodings.h"

#include <algorithm>
#include <deque>
#include <set>

namespace {

constexpr uint32_t kFirstDescriptor = 16;
constexpr uint32_t kMostDescriptors = 32;
constexpr unsigned kBootDescriptor = 0;
constexpr unsigned kPrimaryDescriptor = 1;
constexpr unsigned kUnicodeDescriptor = 2;
constexpr unsigned kTerminator = 255;
constexpr size_t kRootRecord = 156; // in the primary one
constexpr uint32_t kLargestFolder = 32 * 1024 * 1024;

std::string TrimBlanks(std::string text)
{
    const size_t end = text.find_last_not_of(std::string_view(" \0", 2));
    text.resize(end == text.npos ? 0 : end + 1);
    return text;
}

std::string BigEndianToUTF8(std::string_view bytes)
{
    std::u16string text;
    for (size_t i = 0; i + 1 < bytes.size(); i += 2)
        text += char16_t(uint8_t(bytes[i]) << 8 | uint8_t(bytes[i + 1]));
    return LUTF16ToUTF8(text);
}

constexpr uint32_t kAnchorSector = UdfVolume::kAnchorSector;

} // namespace

bool IsUdfAnchor(const std::string& sector, uint32_t number)
{
    return sector.size() == kSectorSize && UdfTagOf(sector) == UdfTag::Anchor && ReadU32(sector, 12) == number;
}

bool DiscImageReader::Open(const std::string& path)
{
    Close();
    m_file = LOpenToRead(path);
    if (!m_file.IsOpen() || m_file.Size() < 0)
        return false;
    m_read = [this](uint32_t first_sector, uint32_t count) {
        std::string sectors(size_t(count) * kSectorSize, '\0');
        const size_t size =
            m_file.Seek(int64_t(first_sector) * kSectorSize) ? m_file.Read(sectors.data(), sectors.size()) : 0;
        sectors.resize(size / kSectorSize * kSectorSize);
        return sectors;
    };
    return true;
}

void DiscImageReader::Close()
{
    m_read = nullptr;
    m_file = LFile();
}

// The first volume descriptor of ISO 9660 of this type; empty when there is none.
std::string DiscImageReader::ReadDescriptor(unsigned type) const
{
    for (uint32_t sector = kFirstDescriptor; m_read && sector < kFirstDescriptor + kMostDescriptors; ++sector) {
        std::string descriptor = m_read(sector, 1);
        if (descriptor.size() != kSectorSize || descriptor.compare(1, 5, "CD001") != 0)
            break;
        const unsigned found = uint8_t(descriptor[0]);
        if (found == type)
            return descriptor;
        if (found == kTerminator)
            break;
    }
    return {};
}

bool DiscImageReader::GetVolumeLabel(std::string& label) const
{
    constexpr size_t kLabelOffset = 40;
    constexpr size_t kLabelSize = 32;
    const std::string primary = ReadDescriptor(kPrimaryDescriptor);
    if (primary.empty())
        return GetUdfLabel(label);

    label = TrimBlanks(primary.substr(kLabelOffset, kLabelSize));
    const std::string unicode = ReadDescriptor(kUnicodeDescriptor);
    // The Unicode field is as wide but holds only half as many characters.
    if (!unicode.empty() && label.size() <= kLabelSize / 2)
        label = TrimBlanks(BigEndianToUTF8(std::string_view(unicode).substr(kLabelOffset, kLabelSize)));
    return true;
}

// Leads to the descriptors of UDF; empty when there is no UDF.
std::string DiscImageReader::ReadAnchor() const
{
    std::string sector = m_read ? m_read(kAnchorSector, 1) : std::string();
    return IsUdfAnchor(sector, kAnchorSector) ? sector : std::string();
}

// The first descriptor of UDF of this type; empty when there is none.
std::string DiscImageReader::ReadUdfDescriptor(UdfTag type) const
{
    const std::string anchor = ReadAnchor();
    if (anchor.empty())
        return {};
    const uint32_t first = ReadU32(anchor, 20);
    const uint32_t count = std::min<uint32_t>(ReadU32(anchor, 16) / kSectorSize, kMostDescriptors);
    for (uint32_t i = 0; i < count; ++i) {
        std::string descriptor = m_read(first + i, 1);
        if (descriptor.size() != kSectorSize)
            break;
        if (UdfTagOf(descriptor) == type)
            return descriptor;
    }
    return {};
}

bool DiscImageReader::IsReadFromEnd() const
{
    return ReadUdfDescriptor(UdfTag::LogicalVolume).find("*UDF Virtual Partition") != std::string::npos;
}

bool DiscImageReader::GetUdfLabel(std::string& label) const
{
    constexpr size_t kLabelOffset = 84;
    constexpr size_t kLabelSize = 128;

    const std::string descriptor = ReadUdfDescriptor(UdfTag::LogicalVolume);
    if (descriptor.empty())
        return false;
    const std::string_view field = std::string_view(descriptor).substr(kLabelOffset, kLabelSize);
    const size_t size = std::min<size_t>(uint8_t(field.back()), kLabelSize - 1);
    const std::string_view text = field.substr(size > 0, size ? size - 1 : 0);
    label = field[0] == 16 ? BigEndianToUTF8(text) : LLatin1ToUTF8(text);
    return true;
}

int64_t DiscImageReader::FindFileSystemEnd(int64_t there, bool has_room) const
{
    int64_t udf_end = IsReadFromEnd() ? 0 : FindUdfEnd(); // those have room for more files
    if (udf_end > there)                                  // some recorders give it the size of a whole disc
        udf_end =
            FindEndOfUdfFiles(m_read, ReadUdfDescriptor(UdfTag::LogicalVolume), ReadUdfDescriptor(UdfTag::Partition))
                .value_or(has_room ? 0 : udf_end);
    return std::max(FindIsoEnd(), udf_end);
}

// A rewritable disc that Windows has formatted like a memory stick. Of what it held before, the descriptors may be
// left.
bool DiscImageReader::IsMarkedAsStick() const
{
    const std::string start = m_read ? m_read(0, 1) : std::string();
    return start.size() == kSectorSize &&
           (start.compare(3, 8, "NTFS    ") == 0 || start.compare(3, 8, "EXFAT   ") == 0 ||
               start.compare(82, 8, "FAT32   ") == 0);
}

std::optional<int64_t> DiscImageReader::FindDataEnd() const
{
    if (IsMarkedAsStick())
        return {};
    const bool is_udf = IsMarkedAsUdf(); // its anchor outlives it on a disc that is formatted anew
    const int64_t udf_end = is_udf ? FindUdfEnd() : 0;
    const int64_t end = std::max({FindIsoEnd(), udf_end, FindMacPartitionEnd()});
    if (end == 0 || (is_udf && udf_end == 0))
        return {};
    // What a computer starts from often lies in a partition of its own behind the file system.
    return std::max(end, FindPartitionEnd());
}

// Whether there should be UDF, though its anchor may be out of reach.
bool DiscImageReader::IsMarkedAsUdf() const
{
    for (uint32_t number = kFirstDescriptor; m_read && number < kFirstDescriptor + kMostDescriptors; ++number) {
        const std::string sector = m_read(number, 1);
        const std::string mark = sector.size() == kSectorSize ? sector.substr(1, 5) : "";
        if (mark == "NSR02" || mark == "NSR03")
            return true;
        if (mark != "CD001" && mark != "BEA01")
            break;
    }
    return false;
}

// 0 without ISO 9660.
int64_t DiscImageReader::FindIsoEnd() const
{
    constexpr size_t kVolumeSizeOffset = 80;
    const std::string primary = ReadDescriptor(kPrimaryDescriptor);
    return primary.empty() ? 0 : int64_t(ReadU32(primary, kVolumeSizeOffset));
}

// 0 without UDF.
int64_t DiscImageReader::FindUdfEnd() const
{
    const std::string anchor = ReadAnchor();
    if (anchor.empty())
        return 0;
    int64_t end = kAnchorSector + 1;
    for (const size_t descriptors : {16, 24}) // and their copy
        end = std::max<int64_t>(end, ReadU32(anchor, descriptors + 4) + SectorsFor(ReadU32(anchor, descriptors)));
    const std::string partition = ReadUdfDescriptor(UdfTag::Partition);
    if (!partition.empty())
        end = std::max(end, int64_t(ReadU32(partition, 188)) + ReadU32(partition, 192));

    // Further anchors stand in the last sector and 256 before it.
    for (int64_t number = end; number <= end + kAnchorSector && number < UINT32_MAX; ++number) {
        const std::string sector = m_read(uint32_t(number), 1);
        if (sector.size() != kSectorSize)
            break;
        if (IsUdfAnchor(sector, uint32_t(number)))
            end = number + 1;
    }
    return end;
}

// By the table of up to four partitions that a computer looks for in the first 512 bytes; 0 without one.
int64_t DiscImageReader::FindPartitionEnd() const
{
    constexpr size_t kTable = 446, kEntry = 16, kEntryCount = 4, kSignature = 510;
    constexpr int64_t kUnitsInSector = kSectorSize / 512;
    const std::string start = m_read ? m_read(0, 1) : std::string();
    int64_t end = 0;
    if (start.size() != kSectorSize || ReadU16(start, kSignature) != 0xAA55)
        return end;
    for (size_t at = kTable; at < kTable + kEntryCount * kEntry; at += kEntry) {
        const bool is_used = start[at + 4] != 0;
        if (is_used)
            end = std::max(end, int64_t(ReadU32(start, at + 8)) + ReadU32(start, at + 12));
    }
    return (end + kUnitsInSector - 1) / kUnitsInSector;
}

// By the table of partitions of a Mac, whose older discs often have nothing else; 0 without one.
int64_t DiscImageReader::FindMacPartitionEnd() const
{
    constexpr size_t kType = 48, kMostUnits = 64;
    std::string table = m_read ? m_read(0, 1) : std::string();
    if (table.size() != kSectorSize || !table.starts_with("ER"))
        return 0;
    const size_t unit = ReadBig16(table.data() + 2);
    if (unit != 512 && unit != kSectorSize)
        return 0;
    table = m_read(0, uint32_t(kMostUnits * unit / kSectorSize));
    int64_t end = 0;
    for (size_t at = unit; at + unit <= table.size() && table.compare(at, 2, "PM") == 0; at += unit) {
        const bool is_used = table.compare(at + kType, 10, "Apple_Free") != 0;
        if (is_used)
            end = std::max(end, int64_t(ReadBig32(table.data() + at + 8)) + ReadBig32(table.data() + at + 12));
    }
    return int64_t(SectorsFor(uint64_t(end) * unit));
}

std::optional<DiscImageReader::BootLoader> DiscImageReader::FindBootLoader() const
{
    const std::string descriptor = ReadDescriptor(kBootDescriptor);
    if (descriptor.empty() || descriptor.compare(7, 23, "EL TORITO SPECIFICATION") != 0)
        return {};
    const std::string catalog = m_read(ReadU32(descriptor, 71), 1);
    constexpr size_t kEntry = 32; // behind the one by which the catalogue is recognised
    if (catalog.size() != kSectorSize || catalog[0] != 1 || ReadU16(catalog, 30) != 0xAA55)
        return {};

    BootLoader loader = {.sector = ReadU32(catalog, kEntry + 8)};
    const unsigned media_type = uint8_t(catalog[kEntry + 1]) & 0x0F;
    if (const size_t floppy_size = BootImage::FloppySize(media_type)) {
        loader.byte_count = floppy_size;
    } else if (const std::optional<uint64_t> file_size = SizeOfFileAt(loader.sector)) {
        loader.byte_count = *file_size;
    } else {
        // The catalogue counts only what the firmware loads; the loader itself may know better.
        const std::string beginning = m_read(loader.sector, 1);
        const uint64_t disk_size = media_type == HardDisk::kMediaType ? HardDisk::Find(beginning).size : 0;
        loader.byte_count = std::max<uint64_t>({ReadU16(catalog, kEntry + 6) * BootImage::kBootSectorSize,
            BootInfoTable::LoaderSize(beginning, loader.sector), disk_size});
    }
    return loader;
}

// By the folder that players look for. Its name stands behind its length.
bool DiscImageReader::HasIsoFolder(std::string_view name) const
{
    const std::string primary = ReadDescriptor(kPrimaryDescriptor);
    if (primary.empty())
        return false;
    const uint32_t byte_count = std::min(ReadU32(primary, kRootRecord + 10), kLargestFolder);
    const std::string root = m_read(ReadU32(primary, kRootRecord + 2), uint32_t(SectorsFor(byte_count)));
    return root.find(char(name.size()) + std::string(name)) != std::string::npos;
}

bool DiscImageReader::IsVideoDvd() const
{
    return HasIsoFolder("VIDEO_TS");
}

// Most have UDF alone, where the first names stand near the beginning, behind their character set. The films of a
// camcorder have a folder of the same name, but not the second one.
bool DiscImageReader::IsVideoBluray() const
{
    constexpr uint32_t kBeginning = 1024;
    if (HasIsoFolder("BDMV"))
        return true;
    const std::string start = IsMarkedAsUdf() ? m_read(0, kBeginning) : std::string();
    return start.find("\010BDMV") != start.npos && start.find("\010CERTIFICATE") != start.npos;
}

// Calls look with the first sector and the size of each file, until it answers true.
bool DiscImageReader::FindIsoFile(const std::function<bool(uint32_t sector, uint64_t byte_count)>& look) const
{
    constexpr size_t kShortestRecord = 34;
    constexpr uint64_t kMostToRead = 256 * 1024 * 1024; // no person's disc has so many files
    struct Folder {
        uint32_t sector;
        uint32_t byte_count;
    };

    const std::string primary = ReadDescriptor(kPrimaryDescriptor);
    if (primary.empty())
        return false;
    std::deque<Folder> folders = {{ReadU32(primary, kRootRecord + 2), ReadU32(primary, kRootRecord + 10)}};
    std::set<uint32_t> seen = {folders.front().sector};
    uint64_t byte_count_read = 0;
    for (; !folders.empty() && byte_count_read < kMostToRead; folders.pop_front()) {
        const auto [first_sector, byte_count] = folders.front();
        const std::string content = m_read(first_sector, uint32_t(SectorsFor(std::min(byte_count, kLargestFolder))));
        byte_count_read += content.size();
        for (size_t at = 0; at + kShortestRecord <= content.size();) {
            const size_t length = uint8_t(content[at]);
            if (length < kShortestRecord || at + length > content.size()) {
                at = (at / kSectorSize + 1) * kSectorSize; // no more records in this sector
                continue;
            }
            const Folder found = {ReadU32(content, at + 2), ReadU32(content, at + 10)};
            const bool is_folder = content[at + 25] & 0x02;
            if (is_folder && seen.insert(found.sector).second)
                folders.push_back(found);
            else if (!is_folder && found.byte_count > 0 && look(found.sector, found.byte_count))
                return true;
            at += length;
        }
    }
    return false;
}

std::optional<uint64_t> DiscImageReader::SizeOfFileAt(uint32_t sector) const
{
    std::optional<uint64_t> size;
    FindIsoFile([&](uint32_t start, uint64_t byte_count) {
        if (start == sector)
            size = byte_count;
        return size.has_value();
    });
    return size;
}

bool DiscImageReader::HasFileBehind(int64_t end) const
{
    const auto ends_behind = [end](uint32_t start, uint64_t byte_count) {
        return int64_t(start + SectorsFor(byte_count)) > end;
    };
    const std::string volume = ReadUdfDescriptor(UdfTag::LogicalVolume);
    const std::string partition = ReadUdfDescriptor(UdfTag::Partition);
    return FindIsoFile(ends_behind) || FindEndOfUdfFiles(m_read, volume, partition).value_or(0) > end ||
           FindEndOfUdfFolders(m_read, volume, partition).value_or(0) > end;
}

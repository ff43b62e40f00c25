/*
 * Lays out a UDF file system and writes it into an image from front to back. The constructor names
 * the items, Place fixes the sectors of the records and folder lists, and PlaceSecondRecords those
 * of the second copy. Writing comes after both and after the caller has completed items and facts,
 * because early descriptors already point to what lies far behind them. The free functions append
 * fields of fixed width to a ByteWriter; Descriptor puts a tag with checksums before such a body,
 * and WriteDescriptor fills it up to a sector. The writing methods repeat the order that Place
 * counted, so a change to one needs the same change to the other.
 */
#include "discrec/filesystems/udf_volume.h"

#include "foundation/texts/encodings.h"
#include "foundation/texts/format.h"

#include <algorithm>
#include <array>
#include <ctime>

namespace {

// Types of files in their records.
enum : unsigned { kFolder = 4, kPlainFile = 5, kRecordFile = 250, kSpareRecordFile = 251 };

// The two sequences take 16 sectors each, 32 to 47 and 48 to 63, and so end just before the
// integrity descriptor at 64.
constexpr uint32_t kDescriptorsSector = UdfVolume::kFirstSector;
constexpr uint32_t kDescriptorsCopySector = 48;
constexpr uint32_t kDescriptorsSize = 16 * kSectorSize;
constexpr uint32_t kIntegritySector = 64;
constexpr uint32_t kRecordAlignment = 32; // of the record partition of revision 2.50

// Of the records: the file set and its terminator come first, then one for each item.
constexpr uint32_t kFirstItemRecord = 2;

// The rest of a record's sector has room for addresses.
constexpr uint32_t kFileEntrySize = 176, kExtendedFileEntrySize = 216;
// These must match what AddExtent and AddLongAddress append, as LargestFile divides by them.
constexpr uint32_t kShortAddressSize = 8, kLongAddressSize = 16;

// The upper two bits of an extent's length tell its type, which leaves 30 bits for bytes. This is
// the largest such length in whole sectors of 2048 bytes: 524287 of them.
constexpr uint32_t kLargestExtent = 0x3FFFF800;
// Five bits each for others, group and owner, and in each group the bits 1 (enter) and 4 (read): 5
// + (5 << 5) + (5 << 10) = 0x14A5.
constexpr uint32_t kReadAndEnterForAll = 0x14A5;
constexpr uint32_t kNobody = 0xFFFFFFFF;

// The checksum of ITU-T V.41, as descriptors have it.
uint16_t Checksum(std::string_view bytes)
{
    // Built once, at the first call. The entry for byte 1 starts as 0x100, reaches 0x8000 after
    // seven shifts, and the eighth gives 0x10000 ^ 0x1021, which the cast cuts to 0x1021.
    static const std::array<uint16_t, 256> table = [] {
        std::array<uint16_t, 256> result;
        for (unsigned byte = 0; byte < 256; ++byte) {
            unsigned value = byte << 8;
            for (int bit = 0; bit < 8; ++bit)
                value = value << 1 ^ (value & 0x8000 ? 0x1021 : 0);
            result[byte] = uint16_t(value);
        }
        return result;
    }();
    uint16_t sum = 0;
    // A char may be negative and then widens with ones in front; the mask in the index takes them
    // off again.
    for (char byte : bytes)
        sum = uint16_t(sum << 8 ^ table[(sum >> 8 ^ byte) & 0xFF]);
    return sum;
}

// One byte a character while all are Latin-1, else two; the first byte says which.
std::string Compress(std::u16string_view text)
{
    // An empty text still gives the byte 8, so callers that want nothing for it must see to that
    // themselves.
    ByteWriter out;
    if (std::all_of(text.begin(), text.end(), [](char16_t c) { return c <= 0xFF; })) {
        out.U8(8);
        for (char16_t c : text)
            out.U8(c);
    } else {
        out.U8(16);
        out.BigText(text);
    }
    return out.Bytes();
}

// A text field of fixed width, with its length in the last byte.
void AddText(ByteWriter& out, std::string_view text, size_t width)
{
    // Cutting to the width first bounds the loop below, which compresses the text anew for each
    // character it drops. In a field of 32 bytes, 31 are left for the text and its first byte: 30
    // characters of Latin-1, or 15 when one of them needs two bytes.
    std::u16string rest = LUTF8ToUTF16(text).substr(0, width); // a stranger's project may have a book for a label
    while (Compress(rest).size() > width - 1)
        rest.pop_back();
    // The cut may have gone through a surrogate pair; a first half without its second is no
    // character, so it goes too.
    if (!rest.empty() && rest.back() >= 0xD800 && rest.back() < 0xDC00)
        rest.pop_back();
    // An empty text leaves the whole field zero, its length included, instead of a length of 1 for
    // the leading byte alone.
    const std::string compressed = rest.empty() ? std::string() : Compress(rest);
    out.Text(compressed, width - 1, '\0');
    out.U8(compressed.size());
}

// Takes 64 bytes: the type, then the name filled up with zeros.
void AddCharacterSet(ByteWriter& out)
{
    out.U8(0);
    out.Text("OSTA Compressed Unicode", 63, '\0');
}

// Takes 12 bytes. The upper four bits of the first number are the type of time, the lower twelve
// the offset in minutes. Months count from 0 in tm but from 1 here, and a leap second, 60, becomes
// 59.
void AddTime(ByteWriter& out, LDateTime time)
{
    tm utc = {};
    const time_t seconds = time;
    gmtime_r(&seconds, &utc);
    out.U16(0x1000); // local time, which is 0 minutes from UTC
    out.U16(std::clamp(utc.tm_year + 1900, 1, 9999));
    out.U8(utc.tm_mon + 1);
    out.U8(utc.tm_mday);
    out.U8(utc.tm_hour);
    out.U8(utc.tm_min);
    out.U8(std::min(utc.tm_sec, 59));
    out.Zeros(3);
}

// Takes 8 bytes, the length before the place. What the sector counts from is up to the caller: the
// image for the anchor's extents, the partition for those of files.
void AddExtent(ByteWriter& out, uint32_t byte_count, uint32_t sector)
{
    out.U32(byte_count);
    out.U32(sector);
}

// Takes 16 bytes. The partition is the place of its map in the logical volume descriptor, not a
// sector: 0 is the whole one, 1 that of the records.
void AddLongAddress(ByteWriter& out, uint32_t byte_count, uint32_t sector, unsigned partition, uint32_t unique_id = 0)
{
    AddExtent(out, byte_count, sector);
    out.U16(partition);
    out.U16(0);
    out.U32(unique_id);
}

// Describes where a file lies, in as many pieces as it takes. Long addresses name the first partition.
void AddExtents(ByteWriter& out, uint64_t byte_count, uint32_t sector, bool long_addresses)
{
    // An empty file gets no address at all. Every piece but the last is whole sectors, so the
    // division loses nothing. 3 GiB become three pieces of 524287 sectors and a fourth of 6144
    // bytes.
    while (byte_count > 0) {
        const uint32_t part = uint32_t(std::min<uint64_t>(byte_count, kLargestExtent));
        if (long_addresses)
            AddLongAddress(out, part, sector, 0);
        else
            AddExtent(out, part, sector);
        sector += part / kSectorSize;
        byte_count -= part;
    }
}

// Takes 24 of an identifier's 32 bytes; the caller has to add the 8 of its suffix, whose meaning
// depends on the kind of identifier.
void AddIdentifier(ByteWriter& out, std::string_view name)
{
    out.U8(0);
    out.Text(name, 23, '\0');
}

void AddImplementation(ByteWriter& out)
{
    AddIdentifier(out, "*Orvelle");
    out.U8(4); // Unix
    out.U8(5); // Linux
    out.Zeros(6);
}

// The suffix for names that UDF itself defines: the revision comes first, then the same two bytes
// for the system as in AddImplementation.
void AddUdfIdentifier(ByteWriter& out, std::string_view name, unsigned revision)
{
    AddIdentifier(out, name);
    out.U16(revision);
    out.U8(4);
    out.U8(5);
    out.Zeros(4);
}

// The root is 0; 1 to 15 are reserved.
uint32_t UniqueId(uint32_t index)
{
    // Index 1 becomes 16, the first number that is free.
    return index ? index + 15 : 0;
}

} // namespace

// The names are made here, so the tree of items must be complete by now; sectors and facts may
// still follow. The partition begins at sector 257, or for revision 2.50 at 288, the next multiple
// of 32.
UdfVolume::UdfVolume(
    unsigned revision, ItemNameRule names, const std::vector<ImageItem>& items, const VolumeFacts& facts)
    : m_items(items)
    , m_facts(facts)
    , m_revision(revision)
    , m_names(NameItems(items, names))
    , m_partition(revision >= 0x250 ? uint32_t(RoundUp(kAnchorSector + 1, kRecordAlignment)) : kAnchorSector + 1)
{
}

// A record has no second sector for more addresses, so their number limits the size. With short
// ones there is room for (2048 - 176) / 8 = 234 pieces, with long ones for (2048 - 216) / 16 =
// 114, each a little under 1 GiB.
uint64_t UdfVolume::LargestFile() const
{
    const uint32_t address_count = HasRecordPartition() ? (kSectorSize - kExtendedFileEntrySize) / kLongAddressSize
                                                        : (kSectorSize - kFileEntrySize) / kShortAddressSize;
    return address_count * uint64_t(kLargestExtent);
}

// Folder lists follow the records in the order of the names, at sectors counted from m_records.
// For a root with two files in revision 1.02, records end at 2 + 3 = 5, the root's list takes
// sector 5, and the answer is 257 + 6 = 263. FolderContent may be asked for its size here although
// later folders have no sector yet: sectors change its tags, not its length.
uint32_t UdfVolume::Place()
{
    // The aligned block before the records is for the file record that describes them as a file;
    // WriteRecordFile puts it there.
    m_records = HasRecordPartition() ? m_partition + kRecordAlignment : m_partition;
    m_record_sectors = kFirstItemRecord + uint32_t(m_names.size());
    for (uint32_t i = 0; i < m_names.size(); ++i) {
        if (m_items[m_names[i].item].is_folder) {
            m_names[i].sector = m_record_sectors;
            m_record_sectors += uint32_t(SectorsFor(FolderContent(i).size()));
        }
    }
    if (HasRecordPartition())
        m_record_sectors = uint32_t(RoundUp(m_record_sectors, kRecordAlignment));
    return m_records + m_record_sectors;
}

// Needs the size that Place has found. When the files end at sector 1000, the record file goes to
// 1024 and the records to 1056. Without a partition of records nothing is placed and the sector
// comes back unchanged.
uint32_t UdfVolume::PlaceSecondRecords(uint32_t first_sector)
{
    if (!HasRecordPartition())
        return first_sector;
    m_second_records = uint32_t(RoundUp(first_sector, kRecordAlignment)) + kRecordAlignment;
    return m_second_records + m_record_sectors;
}

// Writes three sectors wherever the output stands; the caller brings it to the right place.
void UdfVolume::WriteRecognition(ImageOutput& out) const
{
    for (std::string_view name : {"BEA01", HasRecordPartition() ? "NSR03" : "NSR02", "TEA01"}) {
        ByteWriter sector;
        sector.U8(0);
        sector.Add(name);
        sector.U8(1);
        sector.PadToMultipleOf(kSectorSize);
        out.Write(sector.Bytes());
    }
}

// The sectors must rise from step to step, as the output is only filled forward. After the spare
// record file the output stands at m_records; in revision 1.02 that is m_partition itself, so
// WriteRecords begins at the right sector either way.
void UdfVolume::WriteVolume(ImageOutput& out) const
{
    out.FillTo(kDescriptorsSector);
    WriteDescriptors(out);
    out.FillTo(kDescriptorsCopySector);
    WriteDescriptors(out);
    out.FillTo(kIntegritySector);
    WriteIntegrity(out);
    out.FillTo(kAnchorSector);
    WriteAnchor(out);
    out.FillTo(m_partition);
    if (HasRecordPartition())
        WriteRecordFile(out, kSpareRecordFile, m_records);
    WriteRecords(out);
}

void UdfVolume::WriteSecondRecords(ImageOutput& out) const
{
    if (!HasRecordPartition())
        return;
    // Back by the same block that PlaceSecondRecords left free before the records.
    out.FillTo(m_second_records - kRecordAlignment);
    WriteRecordFile(out, kRecordFile, m_second_records);
    WriteRecords(out);
}

// The tag takes 16 bytes. Its checksum covers the body, and the sum in byte 4 covers the other tag
// bytes, so it is filled in last, while that byte is still zero. Body length has 16 bits.
std::string UdfVolume::Descriptor(UdfTag type, uint32_t sector, const ByteWriter& body) const
{
    ByteWriter tag;
    tag.U16(unsigned(type));
    tag.U16(HasRecordPartition() ? 3 : 2);
    tag.U8(0); // the sum of the others, below
    tag.U8(0);
    tag.U16(1);
    tag.U16(Checksum(body.Bytes()));
    tag.U16(unsigned(body.Size()));
    tag.U32(sector);
    std::string bytes = tag.Bytes();
    unsigned sum = 0;
    for (char byte : bytes)
        sum += uint8_t(byte);
    bytes[4] = char(sum);
    return bytes + body.Bytes();
}

// A descriptor that fills a sector; it says which one, counted from the first of its partition.
void UdfVolume::WriteDescriptor(ImageOutput& out, UdfTag type, const ByteWriter& body, uint32_t first_sector) const
{
    // The output must stand at the beginning of a sector. A record file at sector 1024 in a
    // partition from 288 is numbered 736.
    out.Write(Descriptor(type, uint32_t(out.Position() / kSectorSize) - first_sector, body));
    out.FillSector();
}

void UdfVolume::AddDomain(ByteWriter& out) const
{
    AddIdentifier(out, "*OSTA UDF Compliant");
    out.U16(m_revision);
    out.Zeros(6);
}

// Called once for each copy of the sequence. The bytes can't be written twice from one buffer,
// because each tag holds its own sector and has its sum. The first number in the bodies, 1 to 5,
// is the place in the sequence.
void UdfVolume::WriteDescriptors(ImageOutput& out) const
{
    ByteWriter primary;
    primary.U32(1); // place in this sequence
    primary.U32(0);
    AddText(primary, m_facts.label, 32);
    primary.U16(1); // number of the disc in its set
    primary.U16(1);
    primary.U16(2); // interchange levels
    primary.U16(3);
    primary.U32(1); // character sets
    primary.U32(1);
    AddText(primary, m_facts.set_identifier, 128);
    AddCharacterSet(primary);
    AddCharacterSet(primary);
    AddExtent(primary, 0, 0); // abstract
    AddExtent(primary, 0, 0); // copyright notice
    AddImplementation(primary);
    AddTime(primary, m_facts.time);
    AddImplementation(primary);
    primary.Zeros(64 + 4 + 2 + 22);
    WriteDescriptor(out, UdfTag::PrimaryVolume, primary);

    ByteWriter information;
    information.U32(2);
    AddUdfIdentifier(information, "*UDF LV Info", m_revision);
    AddCharacterSet(information);
    AddText(information, m_facts.label, 128);
    information.Zeros(3 * 36); // owner, organisation, contact
    AddImplementation(information);
    information.Zeros(128);
    WriteDescriptor(out, UdfTag::ImplementationUse, information);

    ByteWriter partition;
    partition.U32(3);
    partition.U16(1); // its space is allocated
    partition.U16(0); // its number
    AddIdentifier(partition, HasRecordPartition() ? "+NSR03" : "+NSR02");
    partition.Zeros(8 + 128);
    partition.U32(1); // read only
    partition.U32(m_partition);
    // The last sector of the image is left out, as it holds the second anchor: with 10000 sectors
    // and a partition from 257, the length is 9742 and the partition ends at 9998.
    partition.U32(m_facts.sector_count - 1 - m_partition);
    AddImplementation(partition);
    partition.Zeros(128 + 156);
    WriteDescriptor(out, UdfTag::Partition, partition);

    // The order of the maps gives partitions the numbers that long addresses use. The first map
    // takes 6 bytes and the second 64, as their second bytes say.
    ByteWriter maps;
    maps.U8(1);
    maps.U8(6);
    maps.U16(1);
    maps.U16(0);
    if (HasRecordPartition()) {
        maps.U8(2);
        maps.U8(64);
        maps.U16(0);
        AddUdfIdentifier(maps, "*UDF Metadata Partition", m_revision);
        maps.U16(1);
        maps.U16(0);
        // Both numbers point to the file records, one block before the records themselves, counted
        // from the partition. The main one is behind the files; the spare one comes out as 0.
        maps.U32(m_second_records - kRecordAlignment - m_partition);
        maps.U32(m_records - kRecordAlignment - m_partition);
        maps.U32(0xFFFFFFFF); // no map of free space on a disc that is only read
        maps.U32(kRecordAlignment);
        maps.U16(kRecordAlignment);
        maps.U8(1); // the spare one has sectors of its own
        maps.Zeros(5);
    }
    ByteWriter logical;
    logical.U32(4);
    AddCharacterSet(logical);
    AddText(logical, m_facts.label, 128);
    logical.U32(kSectorSize);
    AddDomain(logical);
    // The bool serves as the number of the partition: 1 where the records have their own, else 0.
    // Sector 0 in it is the file set, and the length includes its terminator.
    AddLongAddress(logical, kFirstItemRecord * kSectorSize, 0, HasRecordPartition()); // the file set
    logical.U32(uint32_t(maps.Size()));
    logical.U32(HasRecordPartition() ? 2 : 1);
    AddImplementation(logical);
    logical.Zeros(128);
    AddExtent(logical, 2 * kSectorSize, kIntegritySector);
    logical.Add(maps.Bytes());
    WriteDescriptor(out, UdfTag::LogicalVolume, logical);

    ByteWriter unallocated;
    unallocated.U32(5);
    unallocated.U32(0);
    WriteDescriptor(out, UdfTag::UnallocatedSpace, unallocated);

    ByteWriter terminator;
    terminator.Zeros(496);
    WriteDescriptor(out, UdfTag::Terminator, terminator);
}

// Two sectors, the descriptor and its terminator, as the logical volume descriptor announces them.
void UdfVolume::WriteIntegrity(ImageOutput& out) const
{
    const auto folder_count =
        std::count_if(m_items.begin(), m_items.end(), [](const ImageItem& item) { return item.is_folder; });

    ByteWriter integrity;
    AddTime(integrity, m_facts.time);
    integrity.U32(1); // closed properly
    AddExtent(integrity, 0, 0);
    // Items use the indexes below the count, so the count itself gives the first number not in
    // use.
    integrity.U64(UniqueId(uint32_t(m_items.size()))); // the next one
    integrity.Zeros(24);
    integrity.U32(HasRecordPartition() ? 2 : 1);
    // Length of the part from AddImplementation on: 32 + 4 + 4 + 3 * 2 = 46. It changes with any
    // field added there.
    integrity.U32(46);
    // Free sectors of all partitions come first, then the sizes of all, in the order of the maps.
    integrity.Zeros(HasRecordPartition() ? 8 : 4); // free sectors
    integrity.U32(m_facts.sector_count - 1 - m_partition);
    if (HasRecordPartition())
        integrity.U32(m_record_sectors);
    AddImplementation(integrity);
    integrity.U32(uint32_t(m_items.size() - folder_count));
    integrity.U32(uint32_t(folder_count));
    integrity.U16(m_revision); // needed to read
    integrity.U16(m_revision); // needed to write
    integrity.U16(m_revision); // newest that has written
    WriteDescriptor(out, UdfTag::Integrity, integrity);

    ByteWriter terminator;
    terminator.Zeros(496);
    WriteDescriptor(out, UdfTag::Terminator, terminator);
}

// WriteVolume uses it for sector 256; for the last sector the caller has to bring the output there
// first. The tag takes its number from that position.
void UdfVolume::WriteAnchor(ImageOutput& out) const
{
    ByteWriter anchor;
    AddExtent(anchor, kDescriptorsSize, kDescriptorsSector);
    AddExtent(anchor, kDescriptorsSize, kDescriptorsCopySector);
    anchor.Zeros(480);
    WriteDescriptor(out, UdfTag::Anchor, anchor);
}

// The file that is the partition of the records, or the spare one.
void UdfVolume::WriteRecordFile(ImageOutput& out, unsigned type, uint32_t first_sector) const
{
    // Expects the output one block before first_sector and leaves it at first_sector, ready for
    // WriteRecords. The record itself lies in the first partition, so its tag and its short
    // addresses count from m_partition.
    FileFacts file = {.type = type, .size = uint64_t(m_record_sectors) * kSectorSize, .time = m_facts.time};
    AddExtents(file.extents, file.size, first_sector - m_partition, false);
    WriteDescriptor(out, UdfTag::ExtendedFileEntry, FileRecord(file), m_partition);
    out.FillTo(first_sector);
}

// What lies in the partition of the records, or at the beginning of the only one.
void UdfVolume::WriteRecords(ImageOutput& out) const
{
    // Taking the beginning from the output lets the same code write both copies. All tags count
    // from here, so the copies are the same byte for byte.
    const uint32_t first_sector = uint32_t(out.Position() / kSectorSize);
    WriteDescriptor(out, UdfTag::FileSet, FileSet(), first_sector);
    ByteWriter terminator;
    terminator.Zeros(496);
    WriteDescriptor(out, UdfTag::Terminator, terminator, first_sector);

    // Item i must land in sector 2 + i, because AddRecordAddress works out addresses that way
    // without looking them up.
    for (uint32_t i = 0; i < m_names.size() && !out.IsStopped(); ++i) {
        const ImageItem& item = m_items[m_names[i].item];
        FileFacts file = item.is_folder ? FactsOfFolder(i) : FactsOfFile(item);
        file.time = item.time;
        file.unique_id = UniqueId(i);
        WriteDescriptor(
            out, HasRecordPartition() ? UdfTag::ExtendedFileEntry : UdfTag::FileEntry, FileRecord(file), first_sector);
    }
    for (uint32_t i = 0; i < m_names.size() && !out.IsStopped(); ++i) {
        if (m_items[m_names[i].item].is_folder) {
            out.Write(FolderContent(i));
            out.FillSector();
        }
    }
    // In revision 2.50 this fills the block that Place has rounded up to.
    out.FillTo(first_sector + m_record_sectors);
}

ByteWriter UdfVolume::FileSet() const
{
    ByteWriter set;
    AddTime(set, m_facts.time);
    set.U16(3); // interchange levels
    set.U16(3);
    set.U32(1); // character sets
    set.U32(1);
    set.U32(0);
    set.U32(0);
    AddCharacterSet(set);
    AddText(set, m_facts.label, 128);
    AddCharacterSet(set);
    AddText(set, m_facts.label, 32);
    set.Zeros(32 + 32); // copyright and abstract files
    // Index 0: the root must be the first of the names.
    AddRecordAddress(set, 0);
    AddDomain(set);
    set.Zeros(48);
    return set;
}

// A short address counts in the partition where its record lies. In revision 2.50 that is the
// partition of the records, while the content is in the first one, hence the long addresses. For
// an empty file the sector doesn't matter, as no address is written.
UdfVolume::FileFacts UdfVolume::FactsOfFile(const ImageItem& item) const
{
    FileFacts file = {.type = kPlainFile, .size = item.size, .link_count = 1, .long_addresses = HasRecordPartition()};
    AddExtents(file.extents, file.size, item.sector - m_partition, file.long_addresses);
    return file;
}

// The list lies in the same partition as the record, so short addresses do in both revisions. A
// folder with two folders and five files in it has 1 + 2 = 3 links. The children are counted by
// their indexes among the items, whereas FolderContent goes by those among the names.
UdfVolume::FileFacts UdfVolume::FactsOfFolder(uint32_t index) const
{
    FileFacts folder = {.type = kFolder, .size = FolderContent(index).size(), .link_count = 1};
    const ImageItem& item = m_items[m_names[index].item];
    for (uint32_t child = item.first_child; child < item.first_child + item.child_count; ++child)
        folder.link_count += m_items[child].is_folder; // each names its parent
    AddExtents(folder.extents, folder.size, m_names[index].sector, false);
    return folder;
}

// What comes before the addresses must add up, with the tag of 16 bytes, to kFileEntrySize or
// kExtendedFileEntrySize; LargestFile relies on that. The extended form has 40 bytes more: a
// second size, one more time, 4 unused bytes and an address of 16.
ByteWriter UdfVolume::FileRecord(const FileFacts& file) const
{
    const bool extended = HasRecordPartition();
    ByteWriter record;
    record.U32(0);
    record.U16(4); // found directly
    record.U16(0);
    record.U16(1);
    record.U8(0);
    record.U8(file.type);
    record.Zeros(6);
    // The lowest bits tell the kind of addresses that follow: 0 for short, 1 for long.
    record.U16(file.long_addresses);
    record.U32(kNobody); // user
    record.U32(kNobody); // group
    record.U32(kReadAndEnterForAll);
    record.U16(file.link_count);
    record.Zeros(6);
    record.U64(file.size);
    if (extended)
        record.U64(file.size);
    record.U64(SectorsFor(file.size));
    for (int i = 0; i < (extended ? 4 : 3); ++i)
        AddTime(record, file.time); // read, changed, created, its attributes changed
    record.U32(1);
    record.Zeros(extended ? 4 + 16 + 16 : 16); // attributes and streams of their own
    AddImplementation(record);
    record.U64(file.unique_id);
    record.U32(0);
    record.U32(uint32_t(file.extents.Size()));
    record.Add(file.extents.Bytes());
    return record;
}

// Index 3 gives sector 5 and the unique id 18. Sectors count from the records, which in revision
// 1.02 is also the beginning of the partition.
void UdfVolume::AddRecordAddress(ByteWriter& out, uint32_t index) const
{
    AddLongAddress(out, kSectorSize, kFirstItemRecord + index, HasRecordPartition(), UniqueId(index));
}

// Entries follow each other without regard to sectors, and each tag names the sector where its
// entry begins: one at byte 2040 still counts to the first. An entry takes 16 bytes of tag, 22 of
// fields and the name, filled up to a multiple of 4, so the parent's takes 40 and that of "a.txt",
// 6 bytes when compressed, takes 44. The length of a name has one byte, so 255 is the limit.
std::string UdfVolume::FolderContent(uint32_t folder) const
{
    constexpr unsigned kIsFolder = 0x02;
    constexpr unsigned kIsParent = 0x08;

    std::string content;
    const auto add = [&](uint32_t index, unsigned flags, std::string_view name) {
        ByteWriter identifier;
        identifier.U16(1);
        identifier.U8(flags);
        identifier.U8(unsigned(name.size()));
        AddRecordAddress(identifier, index);
        identifier.U16(0);
        identifier.Add(name);
        identifier.PadToMultipleOf(4);
        content += Descriptor(
            UdfTag::FileIdentifier, m_names[folder].sector + uint32_t(content.size() / kSectorSize), identifier);
    };
    add(m_names[folder].parent, kIsFolder | kIsParent, "");
    // The children of a folder must stand in one run among the names.
    const uint32_t first = m_names[folder].first_child;
    for (uint32_t i = first; i < first + m_items[m_names[folder].item].child_count; ++i)
        add(i, m_items[m_names[i].item].is_folder ? kIsFolder : 0, Compress(m_names[i].name));
    return content;
}

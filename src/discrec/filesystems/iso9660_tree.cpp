#include "discrec/filesystems/iso9660_tree.h"

#include "foundation/texts/encodings.h"
#include "foundation/texts/format.h"

#include <algorithm>
#include <ctime>

namespace {

// The largest part of a file that one record can describe and that ends with a whole sector.
constexpr uint64_t kLargestExtent = 0xFFFFF800;

constexpr unsigned kFolderFlag = 0x02;
constexpr unsigned kMoreExtentsFlag = 0x80;

void AddTime(ByteWriter& out, LDateTime time)
{
    tm utc = {};
    const time_t seconds = time;
    gmtime_r(&seconds, &utc);
    out.U8(std::clamp(utc.tm_year, 0, 255));
    out.U8(utc.tm_mon + 1);
    out.U8(utc.tm_mday);
    out.U8(utc.tm_hour);
    out.U8(utc.tm_min);
    out.U8(utc.tm_sec);
    out.U8(0);
}

std::string TimeAsDigits(LDateTime time)
{
    tm utc = {};
    const time_t seconds = time;
    gmtime_r(&seconds, &utc);
    return LFormat("%04d%02d%02d%02d%02d%02d00", utc.tm_year + 1900, utc.tm_mon + 1, utc.tm_mday, utc.tm_hour,
               utc.tm_min, utc.tm_sec) +
           '\0';
}

void AddRecord(
    ByteWriter& out, std::string_view identifier, uint32_t sector, uint32_t size, LDateTime time, unsigned flags)
{
    const size_t length = (33 + identifier.size() + 1) / 2 * 2;
    if (out.Size() % kSectorSize + length > kSectorSize)
        out.PadToMultipleOf(kSectorSize);
    const size_t end = out.Size() + length;
    out.U8(length);
    out.U8(0);
    out.Both32(sector);
    out.Both32(size);
    AddTime(out, time);
    out.U8(flags);
    out.U8(0);
    out.U8(0);
    out.Both16(1);
    out.U8(identifier.size());
    out.Add(identifier);
    out.Zeros(end - out.Size());
}

} // namespace

Iso9660Tree::Iso9660Tree(Kind kind, const std::vector<ImageItem>& items, const VolumeFacts& facts)
    : m_items(items)
    , m_facts(facts)
    , m_kind(kind)
    , m_names(NameItems(items, kind == Kind::Primary ? IsoName : JolietName))
{
    m_folder_numbers.resize(m_names.size());
    for (uint32_t i = 0; i < m_names.size(); ++i) {
        if (m_items[m_names[i].item].is_folder) {
            m_folder_numbers[i] = uint32_t(m_folders.size());
            m_folders.push_back(i);
        }
    }
}

uint32_t Iso9660Tree::Place(uint32_t first_sector)
{
    m_path_table_sector = first_sector;
    m_path_table_size = uint32_t(PathTable(false).size());
    uint32_t sector = first_sector + 2 * uint32_t(SectorsFor(m_path_table_size));
    for (uint32_t folder : m_folders) {
        const uint32_t size = uint32_t(FolderContent(folder).size());
        m_folder_sizes.push_back(size);
        m_names[folder].sector = sector;
        sector += size / kSectorSize;
    }
    return sector;
}

void Iso9660Tree::WriteFolders(ImageOutput& out) const
{
    for (bool big_endian : {false, true}) {
        out.Write(PathTable(big_endian));
        out.FillSector();
    }
    for (uint32_t folder : m_folders) {
        if (out.IsStopped())
            return;
        out.Write(FolderContent(folder));
    }
}

// The name as it is recorded: files have a version, and in the primary tree always a point.
std::string Iso9660Tree::Identifier(const NamedItem& named) const
{
    std::u16string name = named.name;
    if (!m_items[named.item].is_folder) {
        if (m_kind == Kind::Primary && name.find(u'.') == name.npos)
            name += u'.';
        name += u";1";
    }
    if (m_kind == Kind::Primary)
        return LUTF16ToUTF8(name);
    ByteWriter identifier;
    identifier.BigText(name);
    return identifier.Bytes();
}

std::string Iso9660Tree::FolderContent(uint32_t folder) const
{
    ByteWriter out;
    const auto add_folder = [&](std::string_view identifier, uint32_t index) {
        const uint32_t number = m_folder_numbers[index];
        const uint32_t size = number < m_folder_sizes.size() ? m_folder_sizes[number] : 0;
        AddRecord(out, identifier, m_names[index].sector, size, m_items[m_names[index].item].time, kFolderFlag);
    };
    add_folder(std::string_view("\0", 1), folder);
    add_folder(std::string_view("\1", 1), m_names[folder].parent);

    const uint32_t first = m_names[folder].first_child;
    for (uint32_t i = first; i < first + m_items[m_names[folder].item].child_count; ++i) {
        const ImageItem& item = m_items[m_names[i].item];
        const std::string identifier = Identifier(m_names[i]);
        if (item.is_folder) {
            add_folder(identifier, i);
            continue;
        }
        uint32_t sector = item.sector;
        uint64_t rest = item.size;
        for (; rest > kLargestExtent; rest -= kLargestExtent) {
            AddRecord(out, identifier, sector, uint32_t(kLargestExtent), item.time, kMoreExtentsFlag);
            sector += kLargestExtent / kSectorSize;
        }
        AddRecord(out, identifier, sector, uint32_t(rest), item.time, 0);
    }
    out.PadToMultipleOf(kSectorSize);
    return out.Bytes();
}

std::string Iso9660Tree::PathTable(bool big_endian) const
{
    ByteWriter out;
    for (uint32_t folder : m_folders) {
        const NamedItem& named = m_names[folder];
        const std::string identifier = folder == 0 ? std::string(1, '\0') : Identifier(named);
        const uint32_t parent_number = m_folder_numbers[named.parent] + 1;
        out.U8(identifier.size());
        out.U8(0);
        if (big_endian) {
            out.Big32(named.sector);
            out.Big16(parent_number);
        } else {
            out.U32(named.sector);
            out.U16(parent_number);
        }
        out.Add(identifier);
        out.PadToMultipleOf(2);
    }
    return out.Bytes();
}

std::string Iso9660Tree::TextField(std::string_view text, size_t width) const
{
    if (m_kind == Kind::Primary) {
        std::string field(text.substr(0, width));
        field.resize(width, ' ');
        return field;
    }
    std::string field(width, '\0');
    LUTF16ToBigEndian(LUTF8ToUTF16(text), reinterpret_cast<uint8_t*>(field.data()), width / 2);
    return field;
}

void Iso9660Tree::WriteDescriptor(ImageOutput& out) const
{
    const bool joliet = m_kind == Kind::Joliet;
    const std::u16string name = LUTF8ToUTF16(m_facts.label);
    const std::string label = LUTF16ToUTF8(joliet || name.empty() ? JolietLabel(name) : IsoName(name, true, 0));
    const std::string written = TimeAsDigits(m_facts.time);
    const std::string never = std::string(16, '0') + '\0';

    ByteWriter descriptor;
    descriptor.U8(joliet ? 2 : 1);
    descriptor.Add("CD001");
    descriptor.U8(1);
    descriptor.U8(0);
    descriptor.Add(TextField("", 32)); // system
    descriptor.Add(TextField(label, 32));
    descriptor.Zeros(8);
    descriptor.Both32(m_facts.sector_count);
    descriptor.Text(joliet ? "%/E" : "", 32, '\0');
    descriptor.Both16(1); // discs in the set
    descriptor.Both16(1); // number of this one
    descriptor.Both16(kSectorSize);
    descriptor.Both32(m_path_table_size);
    descriptor.U32(m_path_table_sector);
    descriptor.U32(0);
    descriptor.Big32(m_path_table_sector + uint32_t(SectorsFor(m_path_table_size)));
    descriptor.U32(0);
    AddRecord(descriptor, std::string_view("\0", 1), m_names[0].sector, m_folder_sizes[0], m_facts.time, kFolderFlag);
    descriptor.Add(TextField("", 128)); // set of discs
    descriptor.Add(TextField("", 128)); // publisher
    descriptor.Add(TextField("", 128)); // preparer
    descriptor.Add(TextField("ORVELLE", 128));
    for (int i = 0; i < 3; ++i)
        descriptor.Add(TextField("", 37)); // copyright, abstract and bibliographic files
    descriptor.Add(written);
    descriptor.Add(written); // modified
    descriptor.Add(never);   // expires
    descriptor.Add(never);   // comes into force
    descriptor.U8(1);
    descriptor.PadToMultipleOf(kSectorSize);
    out.Write(descriptor.Bytes());
}

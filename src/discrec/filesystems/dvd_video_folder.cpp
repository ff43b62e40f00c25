#include "discrec/filesystems/dvd_video_folder.h"

#include "discrec/filesystems/byte_writer.h"
#include "foundation/big_endian.h"
#include "foundation/files/file.h"
#include "foundation/texts/text_utilities.h"

#include <tuple>

namespace {

// What VIDEO_TS.IFO, VTS_02_1.VOB and the others tell by their names.
struct DvdFileName {
    enum Kind { Tables, Streams, Backup, Other };

    int title_set = 100; // 0 is the menu
    Kind kind = Other;
    int number = 0; // of the streams: 0 is the set's menu

    explicit DvdFileName(const std::string& on_hard_drive)
    {
        const std::string name = LStrToLower(on_hard_drive);
        if (name.size() == 12 && name.starts_with("video_ts."))
            title_set = 0;
        else if (name.size() != 12 || sscanf(name.c_str(), "vts_%2d_%1d.", &title_set, &number) != 2)
            return;
        kind = name.ends_with("ifo")   ? Tables
               : name.ends_with("vob") ? Streams
               : name.ends_with("bup") ? Backup
                                       : Other;
    }
};

} // namespace

bool LiesBeforeOnDvd(const LFileSystemNode& a, const LFileSystemNode& b)
{
    const DvdFileName x(a.Name()), y(b.Name());
    return std::tie(x.title_set, x.kind, x.number, a.Name()) < std::tie(y.title_set, y.kind, y.number, b.Name());
}

uint64_t DvdVideoPlaces::Find(const ImageItem& file, uint64_t next)
{
    constexpr uint64_t kLargestDvd = 4'200'000; // sectors; what lies behind them is no place but a damaged table

    const DvdFileName name(file.node->Name());
    uint64_t place = 0;
    if (name.kind == DvdFileName::Tables && name.title_set > 0)
        place = m_disc_start + m_title_sets[name.title_set];
    else if (name.kind == DvdFileName::Streams && name.number <= 1)
        place = m_set_start + (name.number == 0 ? m_menu : m_titles);
    else if (name.kind == DvdFileName::Backup && m_end > SectorsFor(file.size))
        place = m_set_start + m_end - SectorsFor(file.size);
    if (place < next || place - m_disc_start > kLargestDvd)
        place = next;

    if (name.kind == DvdFileName::Tables) {
        m_set_start = place;
        if (name.title_set == 0)
            m_disc_start = place;
        ReadTables(file.node->SourcePath());
    }
    return place;
}

void DvdVideoPlaces::ReadTables(const std::string& path)
{
    constexpr size_t kLastSector = 12;
    constexpr size_t kMenu = 192;
    constexpr size_t kTitles = 196; // in VIDEO_TS.IFO: the sector of the list of titles
    constexpr size_t kTitleSize = 12;

    m_menu = m_titles = m_end = 0;
    LFile file = LOpenToRead(path);
    std::string tables(kSectorSize, '\0');
    if (!file.IsOpen() || file.Size() < 0 || file.Read(tables.data(), tables.size()) != tables.size())
        return;
    const bool is_disc = tables.starts_with("DVDVIDEO-VMG");
    if (!is_disc && !tables.starts_with("DVDVIDEO-VTS"))
        return;
    m_end = ReadBig32(tables.data() + kLastSector) + 1;
    m_menu = ReadBig32(tables.data() + kMenu);
    if (!is_disc) {
        m_titles = ReadBig32(tables.data() + kTitles);
        return;
    }

    std::string titles(kSectorSize, '\0');
    file.Seek(int64_t(ReadBig32(tables.data() + kTitles)) * kSectorSize);
    titles.resize(file.Read(titles.data(), titles.size()));
    for (size_t title = 8; title + kTitleSize <= titles.size(); title += kTitleSize) {
        const size_t title_set = uint8_t(titles[title + 6]);
        if (title_set > 0 && title_set < m_title_sets.size())
            m_title_sets[title_set] = ReadBig32(titles.data() + title + 8);
    }
}

/*
 * Receives a stream of packs in pieces of any size and writes it out again one VOBU at a time.
 * OnOutputWrite gathers whole packs for TakePack, which keeps them in memory until the next
 * navigation pack comes, because a navigation pack tells things that are known only at the end of
 * its VOBU. CloseVobu then counts the pictures, replaces the navigation pack and hands everything
 * to WriteSplit. Finish has to come last, as nothing else writes the final VOBU.
 */
#include "media/dvd/vob_splitter.h"

#include "foundation/files/paths.h"
#include "media/time_stamps.h"

#include <algorithm>

using dvd::kPackSize;

// Sixteen bits are enough to compare with the start code that WalkPack hands out, which has lost
// its upper half.
static constexpr uint16_t kNavigation = 0x100 | dvd::kPrivateStream2;

VobSplitter::VobSplitter(OutputFileSink& sink, const std::string& first_path,
    const DvdProgramStreamWriter::Names& names, LRational time_base, VobuTable& vobus)
    : m_sink(sink), m_folder(LGetFolderFromPath(first_path)), m_names(names), m_time_base(time_base), m_vobus(vobus)
{
    m_vobus.clear();
}

bool VobSplitter::OnOutputWrite(const uint8_t* bytes, size_t count)
{
    while (count > 0 && !m_sink.HasFailed()) {
        // A piece may end within a pack: of 3000 bytes, 2048 make the first pack and 952 wait for
        // the next call.
        const size_t part = std::min(count, kPackSize - m_pack_size);
        std::copy_n(bytes, part, m_pack.begin() + m_pack_size);
        m_pack_size += part;
        bytes += part;
        count -= part;
        if (m_pack_size == kPackSize)
            TakePack();
    }
    return !m_sink.HasFailed();
}

void VobSplitter::TakePack()
{
    m_pack_size = 0;
    size_t position = 0;
    uint16_t start_code = 0;
    // This first walk has no entry and only finds out whether a new VOBU begins. The second one
    // below notes the facts, when the right entry is the last of the table.
    WalkPack(m_pack.data(), position, start_code);
    if (start_code == kNavigation) {
        // The old VOBU must be closed before the new entry is added, since CloseVobu works on the
        // last entry.
        CloseVobu(false);
        m_vobus.emplace_back();
    }
    if (m_vobus.empty())
        return m_sink.Fail("FFmpeg has written a film that is none for a DVD.");
    // The place is computed from the position in the title, as the pack is written only later. It
    // has to agree with the cuts of WriteSplit: at a position of exactly m_largest_file, the pack
    // is the first of file 2. A largest file of whole packs, like the default of 524,287, keeps
    // packs in one piece.
    const bool has_parts = m_names.HasParts();
    const PackPlace place = {.in_file = has_parts ? m_position % m_largest_file : m_position,
        .in_title = m_position,
        .file_number = uint8_t(has_parts ? m_position / m_largest_file + 1 : 1)};
    position = 0;
    WalkPack(m_pack.data(), position, start_code, &m_vobus.back(), place);
    m_packs.insert(m_packs.end(), m_pack.begin(), m_pack.end());
    m_position += kPackSize;
}

static std::span<const uint8_t> FindVideo(const uint8_t* pack)
{
    constexpr size_t kHeader = 9;
    size_t start = dvd::kPackHeaderSize;
    while (start + kHeader < kPackSize) {
        // A packet's length doesn't count the 6 bytes up to and including the length itself.
        const size_t end = start + 6 + ReadBig16(pack + start + 4);
        const size_t data = start + kHeader + pack[start + 8];
        if (ReadBig32(pack + start) == (0x100 | dvd::kVideoStream) && data <= end && end <= kPackSize)
            return {pack + data, pack + end};
        start = end;
    }
    return {};
}

// How many there are, and where the first ones end that others need.
void VobSplitter::NotePictures(VobuTableEntry& vobu)
{
    constexpr uint8_t kStart[] = {0, 0, 1, 0};
    constexpr int kBPicture = 3;
    // The pictures are searched in the joined data, because a start code may begin in one pack and
    // end in the next.
    std::vector<uint8_t> video;
    std::vector<size_t> pack_ends; // in the video
    for (size_t pack = 0; pack < m_packs.size(); pack += kPackSize) {
        const std::span<const uint8_t> part = FindVideo(&m_packs[pack]);
        video.insert(video.end(), part.begin(), part.end());
        // Packs without video repeat the last value, so that the index stays the pack's distance
        // from the navigation pack.
        pack_ends.push_back(video.size());
    }
    m_new_pictures = 0;
    size_t references = 0;
    bool is_reference = false;
    const auto end_picture = [&](size_t end) {
        // The first pack whose data reaches the end of the picture. With ends at 0, 2000 and 4000,
        // a picture that ends at 2000 gives 1, one that ends at 2001 gives 2.
        if (is_reference && references < vobu.reference_ends.size())
            vobu.reference_ends[references++] = uint32_t(std::ranges::lower_bound(pack_ends, end) - pack_ends.begin());
    };
    auto start = std::ranges::search(video, kStart).begin();
    while (video.end() - start > 5) {
        end_picture(start - video.begin());
        // The picture's type lies in three bits behind the ten bits of its number in the group.
        // Only B pictures aren't needed by others.
        is_reference = (start[5] >> 3 & 7) != kBPicture;
        m_new_pictures++;
        start = std::search(start + 4, video.end(), std::begin(kStart), std::end(kStart));
    }
    end_picture(video.size());
}

void VobSplitter::FillNavPack(const VobuTableEntry& entry, bool is_last)
{
    // The clock must be read before the new pack overwrites the old one.
    dvd::Vobu vobu = {.clock = dvd::ReadPackClock(m_packs.data()),
        .sector = entry.start_sector,
        .sector_count = entry.sector_count,
        .is_last = is_last,
        .reference_ends = entry.reference_ends,
        .first_sound = uint32_t(entry.first_audio),
        .start_time = entry.start_time,
        .end_time = entry.end_time,
        .vob_start_time = m_vobus.front().start_time,
        .first_picture = m_pictures,
        .vob_id = uint16_t(m_names.vob_number)};
    if (m_vobus.size() > 1)
        vobu.previous_sector_count = m_vobus[m_vobus.size() - 2].sector_count;
    std::ranges::copy(dvd::MakeNavPack(vobu, m_time_base), m_packs.begin());
}

bool VobSplitter::CloseVobu(bool is_last)
{
    // At the first navigation pack there is nothing to close yet.
    if (m_packs.empty())
        return true;
    VobuTableEntry& vobu = m_vobus.back();
    vobu.sector_count = uint32_t(m_packs.size() / kPackSize);
    NotePictures(vobu);
    // This replaces the time that the walk has noted, which is when the last time-stamped picture
    // starts, not when the pictures end.
    vobu.end_time = vobu.start_time + FindTimeStamp(m_new_pictures, m_time_base);
    FillNavPack(vobu, is_last);
    // Only now, since FillNavPack needs the number of the VOBU's first picture.
    m_pictures += m_new_pictures;
    const bool is_written = WriteSplit(m_packs);
    m_packs.clear();
    return is_written;
}

bool VobSplitter::WriteSplit(std::span<const uint8_t> packs)
{
    while (!packs.empty()) {
        // A new file is opened only when more data is there, so none stays empty. A VOBU may be
        // cut: with room for 40 packs, one of 100 puts 60 into the next file.
        if (m_names.HasParts() && m_sink.GetFileSize() == m_largest_file &&
            !m_names.StartPart(m_sink, m_folder, ++m_part))
            return false;
        const size_t room = m_names.HasParts() ? size_t(m_largest_file - m_sink.GetFileSize()) : packs.size();
        const std::span<const uint8_t> part = packs.first(std::min(packs.size(), room));
        if (!m_sink.Write(part.data(), part.size()))
            return false;
        packs = packs.subspan(part.size());
    }
    return true;
}

bool VobSplitter::Finish()
{
    return CloseVobu(true) && !m_vobus.empty();
}

/*
 * Fills the entries of a VobuTable in two ways. While a film is being written, WalkPack goes
 * through single packs and notes in an entry what their packets tell. For finished files,
 * ScanVobFiles and ReadSingleVobu take most facts from the navigation packs instead, which must
 * therefore be filled in already. ScanVobFiles goes through the files of a title in order and
 * carries the count of sectors along, so that addresses hold for the whole title.
 */
#include "media/dvd/vobu_table.h"

#include "foundation/big_endian.h"
#include "foundation/files/file.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "media/dvd/nav_pack.h"

#include <algorithm>
#include <optional>
#include <unistd.h>

using dvd::kPackSize;
using dvd::Pack;

static constexpr uint32_t kPackStart = 0x1BA;
static constexpr uint32_t kSystemHeaderStart = 0x1BB;
static constexpr uint32_t kPrivate1Start = 0x100 | dvd::kPrivateStream1;
static constexpr uint32_t kPrivate2Start = 0x100 | dvd::kPrivateStream2;
static constexpr uint32_t kVideoStart = 0x100 | dvd::kVideoStream;
static constexpr size_t kPtsInPacket = 9; // from its start code on
static constexpr size_t kDtsInPacket = 14;

static int64_t ReadTime(const uint8_t* in)
{
    // The 33 bits lie in pieces of 3, 15 and 15, each with a marker bit behind it that the shifts
    // drop. 90,000 is stored as 0, 2 and 24,464, as 2 x 32,768 + 24,464 = 90,000.
    return int64_t(in[0] >> 1 & 7) << 30 | int64_t(ReadBig16(in + 1) >> 1) << 15 | ReadBig16(in + 3) >> 1;
}

namespace {

struct PacketFacts {
    size_t data; // where it begins
    std::optional<int64_t> pts;
    std::optional<int64_t> dts;
};

} // namespace

static PacketFacts ReadPacketHeader(const uint8_t* pack, size_t start)
{
    // Byte 8 tells how many bytes of times, extensions and stuffing follow it. The caller makes
    // sure that it still lies in the pack.
    PacketFacts facts = {start + 9 + pack[start + 8], {}, {}};
    const bool has_pts = pack[start + 7] & 0x80;
    const bool has_dts = pack[start + 7] & 0x40;
    // A damaged or cut header may announce a time that would reach beyond the pack; it then counts
    // as absent.
    if (has_pts && start + kPtsInPacket + 5 <= kPackSize)
        facts.pts = ReadTime(pack + start + kPtsInPacket);
    if (has_dts && start + kDtsInPacket + 5 <= kPackSize)
        facts.dts = ReadTime(pack + start + kDtsInPacket);
    return facts;
}

static void NoteVideo(VobuTableEntry& entry, const PacketFacts& packet, const PackPlace& place)
{
    // 0 can mean "no pictures", because a navigation pack lies before them and so their position
    // is never 0.
    if (entry.video_mark == 0)
        entry.video_mark = place.in_title;
    if (entry.start_time == VobuTableEntry::kNoTime)
        entry.start_time = packet.pts.value_or(VobuTableEntry::kNoTime);
    // Each later time replaces the one before, while packets without a time leave it as it is.
    entry.end_time = packet.pts.value_or(entry.end_time);
    if (entry.first_decoding_time == 0)
        entry.first_decoding_time = packet.dts.value_or(0);
}

static void NoteNavigation(VobuTableEntry& entry, const PackPlace& place)
{
    entry.file_offset = place.in_file;
    entry.start_sector = uint32_t(place.in_title / kPackSize);
    entry.file_number = std::max<uint8_t>(place.file_number, 1);
    entry.vob_id = 1;
}

size_t WalkPack(
    const uint8_t* pack, size_t& position, uint16_t& start_code, VobuTableEntry* entry, const PackPlace& place)
{
    constexpr size_t kLast = 2043; // behind it no start code has room
    size_t navigation = 0;
    // A packet is looked at only when its first 9 bytes lie before the limit, since the header is
    // read up to byte 8.
    while (position + 9 <= kLast) {
        const size_t start = position;
        const uint32_t code = ReadBig32(pack + start);
        start_code = uint16_t(code);
        if (code == kPackStart) {
            position += dvd::kPackHeaderSize;
            continue;
        }
        if (code < kSystemHeaderStart || code > 0x1EF) { // padding after an unusual end
            position += 4;
            continue;
        }
        // The position moves on before any return, so that a caller can go on behind the packet it
        // was given.
        position += 6 + ReadBig16(pack + start + 4);
        if (code == kPrivate2Start) {
            navigation = start + 6;
            if (!entry)
                return navigation;
            NoteNavigation(*entry, place);
        } else if (code == kPrivate1Start || (code >= 0x1C0 && code <= 0x1EF)) {
            const PacketFacts packet = ReadPacketHeader(pack, start);
            // In private stream 1 the first byte of the data tells sound from sub-pictures, which
            // have 0x20 to 0x7F. For other streams 0 stands in, which is neither.
            const uint8_t kind = code == kPrivate1Start && packet.data < kPackSize ? pack[packet.data] : 0;
            if (kind >= 0x20 && kind < 0x80)
                return packet.data;
            if (entry && code >= kVideoStart)
                NoteVideo(*entry, packet, place);
            else if (entry && entry->first_audio == 0)
                entry->first_audio = place.in_title / kPackSize - entry->start_sector;
        }
    }
    return navigation;
}

static bool ReadPack(const LFile& file, int64_t sector, Pack& pack)
{
    // A pack cut short by the end of the file counts as a failure.
    return pread(file.Descriptor(), pack.data(), kPackSize, sector * int64_t(kPackSize)) == ssize_t(kPackSize);
}

static bool IsNavigationPack(const Pack& pack)
{
    // The system header right behind the pack header is the mark, as MakeNavPack puts it there.
    return ReadBig32(&pack[dvd::kPackHeaderSize]) == kSystemHeaderStart;
}

// Reads the fields from the places where MakeNavPack writes them. Addresses and the file's number
// are left to the caller.
static void ReadNavigationPack(const Pack& pack, VobuTableEntry& entry)
{
    entry.vob_id = 1;
    entry.start_time = ReadBig32(&pack[dvd::nav::kStartTime]);
    entry.end_time = ReadBig32(&pack[dvd::nav::kEndTime]);
    entry.first_audio = ReadBig16(&pack[dvd::nav::kFirstSound]);
    for (size_t i = 0; i < entry.reference_ends.size(); i++)
        entry.reference_ends[i] = ReadBig32(&pack[dvd::nav::kReferenceEnds + 4 * i]);
}

// The first pack with pictures tells when they are decoded.
static void FindVideo(const LFile& file, int64_t sector, int64_t end, VobuTableEntry& entry)
{
    Pack pack;
    // The search begins behind the navigation pack and ends at the next one, so it can't take
    // pictures of another VOBU. Without pictures the entry keeps its zeros.
    while (++sector < end && ReadPack(file, sector, pack) && !IsNavigationPack(pack)) {
        if (ReadBig32(&pack[dvd::kPackHeaderSize]) != kVideoStart)
            continue;
        entry.video_mark = sector * kPackSize;
        entry.first_decoding_time = ReadPacketHeader(pack.data(), dvd::kPackHeaderSize).dts.value_or(0);
        return;
    }
}

// The title's sectors before this file grow by its own.
static bool ScanFile(const LFile& file, uint8_t number, uint32_t& sectors_before, VobuTable& table)
{
    const int64_t count = file.Size() / int64_t(kPackSize);
    Pack pack;
    for (int64_t sector = 0; sector < count;) {
        if (!ReadPack(file, sector, pack))
            return false;
        // This steps over the rest of a VOBU that began in the file before, until the next
        // navigation pack comes.
        if (!IsNavigationPack(pack)) {
            sector++;
            continue;
        }
        VobuTableEntry entry;
        ReadNavigationPack(pack, entry);
        entry.start_sector = sectors_before + uint32_t(sector);
        entry.file_offset = sector * kPackSize;
        entry.file_number = number;
        // The end address is the last sector counted from this one: 119 in sector 100 leads to
        // 220. The limit keeps a VOBU that goes on in the next file within this one, and the added
        // 1 makes sure that the loop moves on.
        const int64_t next = std::min<int64_t>(sector + ReadBig32(&pack[dvd::nav::kEndAddress]) + 1, count);
        FindVideo(file, sector, next, entry);
        table.push_back(entry);
        sector = next;
    }
    sectors_before += uint32_t(count);
    return true;
}

bool ScanVobFiles(const std::string& folder, const std::string& pattern, int title_set, VobuTable& table)
{
    constexpr int kMostFiles = 9; // that a title has
    table.clear();
    uint32_t sectors = 0;
    std::string last_name;
    bool is_over = false;
    for (int number = 1; number <= kMostFiles; number++) {
        const std::string name = LFormat(pattern, title_set, number);
        if (name == last_name) // a menu has one file, whatever the number
            break;
        LFile file;
        const bool is_there = file.Open(LMakePath(folder, name));
        // Missing files are fine at the end but not in between: with parts 1 and 3 and no part 2,
        // the third finds is_over set and the scan fails. So does any error other than a missing
        // file.
        if (is_there ? is_over || !ScanFile(file, uint8_t(number), sectors, table) : file.Error() != ENOENT)
            return false; // a part is missing
        is_over = !is_there;
        last_name = name;
    }
    for (size_t i = 0; i < table.size(); i++) {
        // The length is taken from the start of the next VOBU rather than from the end address, so
        // it also holds for a VOBU that lies in two files. The last one reaches to the end of the
        // title.
        const uint32_t end = i + 1 < table.size() ? table[i + 1].start_sector : sectors;
        table[i].sector_count = end - table[i].start_sector;
    }
    return !table.empty();
}

bool ReadSingleVobu(const std::string& path, VobuTableEntry& entry)
{
    LFile file;
    Pack pack;
    if (!file.Open(path) || !ReadPack(file, 0, pack) || !IsNavigationPack(pack))
        return false;
    entry = {};
    ReadNavigationPack(pack, entry);
    entry.file_number = 1;
    // The whole file is the VOBU, so its size gives the length, whatever the navigation pack says.
    entry.sector_count = uint32_t(file.Size() / int64_t(kPackSize));
    return true;
}

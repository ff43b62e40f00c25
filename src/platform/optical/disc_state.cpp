#include "platform/optical/disc_state.h"

#include "platform/optical/disc_reader.h"

#include <algorithm>
#include <array>
#include <cerrno>

namespace platform {

bool isOverwritable(DiscProfile profile)
{
    switch (profile) {
    case DiscProfile::dvdRam:
    case DiscProfile::dvdRwOverwrite:
    case DiscProfile::dvdPlusRw:
    case DiscProfile::dvdPlusRwDualLayer:
    case DiscProfile::bdRe:
    case DiscProfile::hdDvdRam:
        return true;
    default:
        return false;
    }
}

namespace {

constexpr int kSpinUpSeconds = 45;

uint16_t big16(const uint8_t* bytes)
{
    return bytes[0] << 8 | bytes[1];
}
uint32_t big32(const uint8_t* bytes)
{
    return uint32_t(big16(bytes)) << 16 | big16(bytes + 2);
}

bool isCd(DiscProfile profile)
{
    return profile >= DiscProfile::cdRom && profile <= DiscProfile::cdRw;
}

// Asks twice: first how long the answer is, then for all of it.
std::vector<uint8_t> receiveTable(ScsiDevice& drive, std::array<uint8_t, 10> command)
{
    command[8] = 4;
    std::vector<uint8_t> header = drive.receive(command, 4);
    if (header.size() < 4)
        return {};
    size_t size = big16(header.data()) + 2;
    command[7] = size >> 8;
    command[8] = size;
    return drive.receive(command, size);
}

DiscProfile askProfile(ScsiDevice& drive)
{
    std::vector<uint8_t> answer = drive.receive(std::array<uint8_t, 10>{0x46, 2, 0, 0, 0, 0, 0, 0, 8}, 8);
    return answer.size() == 8 ? DiscProfile(big16(&answer[6])) : DiscProfile::none;
}

struct TrackAnswer {
    int session = 1;
    int64_t start = 0, length = 0, free = 0;
    bool isBlank = false;
};

bool askTrack(ScsiDevice& drive, int number, TrackAnswer& out)
{
    std::array<uint8_t, 10> command{0x52, 1, 0, 0, uint8_t(number >> 8), uint8_t(number), 0, 0, 36};
    std::vector<uint8_t> answer = drive.receive(command, 36);
    if (answer.size() < 28)
        return false;
    out.session = answer[3];
    out.isBlank = answer[6] & 0x40;
    out.start = big32(&answer[8]);
    out.free = answer[7] & 1 ? big32(&answer[16]) : 0;
    out.length = big32(&answer[24]);
    return true;
}

// As the kernel asks, which looks for the files there.
int64_t askLastSession(ScsiDevice& drive, const DiscState& disc)
{
    if (!isCd(disc.profile)) // each track is a session
        return disc.tracks.empty() ? 0 : disc.tracks.back().start;
    const std::vector<uint8_t> answer = receiveTable(drive, {0x43, 0, 1});
    const bool has_several = answer.size() >= 12 && answer[6] > 1; // its first track
    return has_several ? big32(&answer[8]) : 0;
}

// Of minutes, seconds and frames.
int64_t blockAt(const uint8_t* time)
{
    constexpr int kFirstBlock = 150; // two seconds into the disc
    return (time[0] * 60 + time[1]) * 75 + time[2] - kFirstBlock;
}

// Between two sessions of a CD lie minutes that nobody can read. Its full table of contents tells where each one ends.
void endTracksWithSessions(ScsiDevice& drive, std::vector<DiscTrack>& tracks)
{
    constexpr uint8_t kInMinutes = 2; // real drives always answer so, those of virtual machines only when asked
    constexpr int kPlaces = 1, kLeadOut = 0xa2;
    constexpr size_t kEntry = 11;
    const std::vector<uint8_t> table = receiveTable(drive, {0x43, kInMinutes, 2});
    for (size_t at = 4; at + kEntry <= table.size(); at += kEntry) {
        const int session = table[at], kind = table[at + 1] >> 4, point = table[at + 3];
        const int64_t place = blockAt(&table[at + 8]);
        for (DiscTrack& track : tracks) {
            if (kind == kPlaces && point == track.number)
                track.session = session;
            if (kind == kPlaces && point == kLeadOut && place > track.start)
                track.length = std::min(track.length, place - track.start);
        }
    }
}

// Of a DVD or Blu-ray disc with several sessions a drive may list only the first one and the last, as the standard has
// it. Each track has to be asked for, which also tells where it ends. Drives that can't write don't know that.
void findTracksUpToLast(ScsiDevice& drive, std::vector<DiscTrack>& listed)
{
    const DiscTrack last = listed.back();
    std::vector<DiscTrack> tracks;
    while (tracks.empty() || tracks.back().start < last.start) {
        const int number = int(tracks.size()) + 1;
        const int64_t earliest = tracks.empty() ? 0 : tracks.back().start + 1;
        TrackAnswer known;
        if (!askTrack(drive, number, known) || known.start < earliest || known.start > last.start)
            return;
        if (!tracks.empty())
            tracks.back().length = std::min(tracks.back().length, known.start - tracks.back().start);
        tracks.push_back({.number = number, .session = known.session, .start = known.start, .length = known.length});
    }
    tracks.back().length = last.length;
    listed = std::move(tracks);
}

// The table of contents has the tracks of every CD. Where one ends when a further session follows is known to drives
// that can write; the others have to be asked in another way.
void askTracks(ScsiDevice& drive, DiscState& out)
{
    const bool is_cd = isCd(out.profile);
    std::vector<uint8_t> table = receiveTable(drive, {0x43});
    bool knows_ends = true;
    for (size_t at = 4; at + 16 <= table.size(); at += 8) {
        DiscTrack track;
        track.number = table[at + 2];
        track.isAudio = !(table[at + 1] & 4);
        track.hasEmphasis = track.isAudio && (table[at + 1] & 1);
        track.start = big32(&table[at + 4]);
        track.length = big32(&table[at + 12]) - track.start;
        TrackAnswer known;
        if (is_cd && askTrack(drive, track.number, known) && known.start == track.start) {
            track.session = known.session;
            track.length = std::min(track.length, known.length);
        } else {
            knows_ends = false;
        }
        out.tracks.push_back(track);
        out.used = track.start + track.length;
    }
    if (is_cd && !knows_ends)
        endTracksWithSessions(drive, out.tracks);
    if (!is_cd && !out.tracks.empty() && out.tracks.back().start > 0)
        findTracksUpToLast(drive, out.tracks);
    out.lastSession = askLastSession(drive, out);
}

struct Formats {
    bool isFormatted = false;
    int64_t usable = 0;  // blocks of the disc as it is formatted, or as it will be by default
    int64_t largest = 0; // of any format that the disc can be given
};

Formats askFormats(ScsiDevice& drive)
{
    std::vector<uint8_t> answer = drive.receive(std::array<uint8_t, 10>{0x23, 0, 0, 0, 0, 0, 0, 0, 252}, 252);
    Formats formats;
    if (answer.size() < 12)
        return formats;
    formats.isFormatted = (answer[8] & 3) == 2;
    formats.usable = formats.largest = big32(&answer[4]);
    for (size_t at = 12; at + 8 <= answer.size(); at += 8) {
        bool is_default = answer[at + 4] >> 2 == 0;
        if (is_default && !formats.isFormatted)
            formats.usable = big32(&answer[at]);
        formats.largest = std::max<int64_t>(formats.largest, big32(&answer[at]));
    }
    return formats;
}

// A recordable CD says itself where its data have to end at the latest. Of a full CD-RW the formats tell too little:
// what it holds when it is written in packets, with gaps between them. And when a drive has written a DVD-R before, it
// may tell a wrong size of a blank CD.
int64_t askEndOfCd(ScsiDevice& drive)
{
    const std::vector<uint8_t> answer = receiveTable(drive, {0x43, 2, 4});
    return answer.size() < 15 ? 0 : blockAt(&answer[12]);
}

// Drives call such a disc complete or blank, with or without data on it. What cannot be read may be somebody's data;
// only what was never written counts as zeros.
bool beginsWithZeros(ScsiDevice& drive)
{
    constexpr int kBlocks = 273; // up to the first structure of any file system
    constexpr int kUnit = 16;    // blocks that a drive writes together
    for (int block = 0; block < kBlocks; block += kUnit) {
        std::vector<uint8_t> unit(std::min(kUnit, kBlocks - block) * kDataBlock);
        bool is_read = readDataBlocks(drive, block, unit);
        bool was_never_written = !is_read && (drive.sense().key == 5 || drive.sense().key == 8);
        bool is_zero = is_read && std::all_of(unit.begin(), unit.end(), [](uint8_t byte) { return byte == 0; });
        if (!is_zero && !was_never_written)
            return false;
    }
    return true;
}

bool askCopyProtection(ScsiDevice& drive, DiscProfile profile)
{
    if (profile == DiscProfile::dvdRom) {
        std::vector<uint8_t> answer = drive.receive(std::array<uint8_t, 12>{0xad, 0, 0, 0, 0, 0, 0, 1, 0, 8}, 8);
        return answer.size() == 8 && answer[4];
    }
    if (profile == DiscProfile::bdRom || profile == DiscProfile::hdDvdRom) {
        constexpr uint8_t kProtectionFeature[2] = {1, 0x0d};
        std::vector<uint8_t> answer = drive.receive(
            std::array<uint8_t, 10>{0x46, 2, kProtectionFeature[0], kProtectionFeature[1], 0, 0, 0, 0, 16}, 16);
        return answer.size() >= 12 && big16(&answer[8]) == big16(kProtectionFeature) && (answer[10] & 1);
    }
    return false;
}

void askAboutOverwritable(ScsiDevice& drive, DiscState& out)
{
    Formats formats = askFormats(drive);
    out.isOverwritable = out.isErasable = true;
    // These may be formatted only as far as they were written to; the rest follows while more is written.
    const bool grows = out.profile == DiscProfile::dvdPlusRw || out.profile == DiscProfile::dvdPlusRwDualLayer ||
                       out.profile == DiscProfile::dvdRwOverwrite;
    out.capacity = out.free = grows ? formats.largest : formats.usable;
    // A DVD+RW is formatted while it is written.
    out.needsFormat = !formats.isFormatted && out.profile != DiscProfile::dvdPlusRw;
    out.isBlank = !formats.isFormatted || beginsWithZeros(drive);
    out.used = out.isBlank ? 0 : out.capacity;
    if (!out.isBlank)
        out.tracks = {{.number = 1, .length = formats.usable}};
}

} // namespace

DriveAnswer askForDisc(const std::string& device, DiscState& out, SenseData* sense)
{
    out = {};
    ScsiDevice drive;
    auto answer = [&](DriveAnswer result) {
        if (sense)
            *sense = drive.sense();
        return result;
    };
    if (!drive.openUnlessWritten(device))
        return answer(errno == EACCES  ? DriveAnswer::noRight
                      : errno == EBUSY ? DriveAnswer::isWritten
                                       : DriveAnswer::noDrive);
    if (!drive.waitUntilReady(kSpinUpSeconds)) {
        if (drive.sense().isNoDisc())
            return answer(DriveAnswer::noDisc);
        return answer(drive.sense().key ? DriveAnswer::unreadable : DriveAnswer::noDrive);
    }

    out.profile = askProfile(drive);
    if (out.profile == DiscProfile::none)
        return answer(DriveAnswer::unreadable);
    if (isOverwritable(out.profile)) {
        askAboutOverwritable(drive, out);
        return DriveAnswer::answered;
    }

    int unclosed_session = 0;
    std::vector<uint8_t> info = drive.receive(std::array<uint8_t, 10>{0x51, 0, 0, 0, 0, 0, 0, 0, 34}, 34);
    if (info.size() >= 24) {
        constexpr int kEmpty = 0, kBegun = 1;
        const int status = info[2] & 3, last_session = info[2] >> 2 & 3, session_count = info[4] | info[9] << 8;
        // Some programs format a Blu-ray disc before they write, and may come no further.
        const bool is_only_formatted =
            out.profile == DiscProfile::bdR && status == 1 && session_count == 1 && last_session == kEmpty;
        out.isBlank = status == 0 || is_only_formatted;
        out.isAppendable = status == 1;
        out.isErasable = info[2] & 0x10;
        unclosed_session = last_session == kBegun ? session_count : 0;
        TrackAnswer next;
        int open_track = isCd(out.profile) ? 0xff : info[6] | info[11] << 8;
        if (status < 2 && askTrack(drive, open_track, next))
            out.free = next.free;
    }
    if (!out.isBlank)
        askTracks(drive, out);
    const int listed_sessions =
        isCd(out.profile) && !out.tracks.empty() ? out.tracks.back().session : int(out.tracks.size()); // one each
    out.hasMoreTracks = unclosed_session > listed_sessions;

    out.capacity = std::max(out.free, out.used);
    if (out.isErasable)
        out.capacity = std::max(out.capacity, askFormats(drive).largest);
    if (isCd(out.profile) && (out.isErasable || out.isBlank))
        if (const int64_t end = askEndOfCd(drive); end > 0)
            out.capacity = end;
    out.isCopyProtected = askCopyProtection(drive, out.profile);
    if (isCd(out.profile) && std::any_of(out.tracks.begin(), out.tracks.end(), [](auto& t) { return t.isAudio; })) {
        std::vector<uint8_t> packs = receiveTable(drive, {0x43, 0, 5});
        if (packs.size() > 4)
            out.cdText.assign(packs.begin() + 4, packs.end());
    }
    return DriveAnswer::answered;
}

} // namespace platform

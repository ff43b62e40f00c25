#include "discrec/writejobs/disc_track_info.h"

#include "discrec/drives/drive_list.h"
#include "discrec/drives/drive_question.h"
#include "discrec/filesystems/disc_image_reader.h"
#include "discrec/writejobs/image_check.h"
#include "foundation/texts/encodings.h"
#include "platform/optical/disc_reader.h"
#include "platform/optical/tray.h"

#include <algorithm>

namespace {

enum PackType : uint8_t { kTitle = 0x80, kPerformer = 0x81, kGenre = 0x87 };

constexpr size_t kPackSize = 18, kTextOffset = 4, kTextSize = 12;

// The texts of one kind run on from pack to pack.
std::string BytesOfType(std::span<const uint8_t> packs, PackType type)
{
    std::string bytes;
    for (size_t at = 0; at + kPackSize <= packs.size(); at += kPackSize) {
        int language = packs[at + 3] >> 4 & 7;
        if (packs[at] == type && language == 0)
            bytes.append(reinterpret_cast<const char*>(&packs[at + kTextOffset]), kTextSize);
    }
    return bytes;
}

// The album's text, then one for each track.
std::vector<std::string> TextsOfType(std::span<const uint8_t> packs, PackType type)
{
    std::string bytes = BytesOfType(packs, type);
    std::vector<std::string> texts;
    for (size_t start = 0; start < bytes.size();) {
        size_t end = std::min(bytes.find('\0', start), bytes.size());
        std::string text = LLatin1ToUTF8(bytes.substr(start, end - start));
        // A tab repeats the text before it.
        texts.push_back(text == "\t" && !texts.empty() ? texts.back() : text);
        start = end + 1;
    }
    return texts;
}

std::string TextAt(const std::vector<std::string>& texts, size_t index)
{
    return index < texts.size() ? texts[index] : std::string();
}

} // namespace

CdText ParseCdText(std::span<const uint8_t> packs)
{
    std::vector<std::string> titles = TextsOfType(packs, kTitle), artists = TextsOfType(packs, kPerformer);
    // The disc has one genre: its number in two bytes, then its name.
    std::string genre = BytesOfType(packs, kGenre);
    genre = genre.size() > 2 ? LLatin1ToUTF8(genre.substr(2, genre.find('\0', 2) - 2)) : "";

    CdText text{.album_title = TextAt(titles, 0), .album_artist = TextAt(artists, 0), .tracks = {}};
    for (size_t track = 1; track < std::max(titles.size(), artists.size()); track++)
        text.tracks.push_back({TextAt(titles, track), TextAt(artists, track), genre});
    while (!text.tracks.empty() && text.tracks.back().title.empty() && text.tracks.back().artist.empty())
        text.tracks.pop_back();
    return text;
}

bool DiscTrackInfo::HasDataTrack() const
{
    return std::any_of(tracks.begin(), tracks.end(), [](const auto& track) { return !track.isAudio; });
}

bool DiscTrackInfo::HasAudioTrack() const
{
    return std::any_of(tracks.begin(), tracks.end(), [](const auto& track) { return track.isAudio; });
}

bool DiscTrackInfo::HasWrongTracks() const
{
    return std::any_of(tracks.begin(), tracks.end(), [](const auto& track) { return track.length <= 0; });
}

LTaskResult ReadDiscTrackInfo(LTaskProgress& progress, DiscTrackInfo& info)
{
    const std::string device = GetDriveDevice(info.drive);
    progress.SetText("Getting track information", 0);
    const auto answer = AskDrive(progress, [device] {
        platform::flushDisc(device);
        return ReadDiscState(device);
    });
    if (!answer) {
        info.result = kCanceled;
        return LTaskResult::Cancelled;
    }

    const platform::DiscState& disc = answer->state;
    info.media = MediaTypeOf(disc.profile);
    info.result = answer->error;
    if (info.result != kNoErrors)
        return info.result == kNoDisc ? LTaskResult::Done : LTaskResult::Failed;
    info.is_blank = disc.isBlank;
    info.is_copy_protected = disc.isCopyProtected;
    info.is_overwritable = disc.isOverwritable;
    info.tracks = disc.tracks;
    info.last_session = disc.lastSession;
    info.has_more_tracks = disc.hasMoreTracks;
    info.mount_path = platform::discMountPoint(device);
    info.text = ParseCdText(disc.cdText);
    info.text_packs = disc.cdText;
    info.data_end = info.block_count = info.tracks.empty() ? 0 : info.tracks.back().start + info.tracks.back().length;
    return LTaskResult::Done;
}

// Whoever fears for a disc may have put data for its repair behind the files.
static bool HasRepairDataAt(platform::ScsiDevice& drive, int64_t block)
{
    return ReadSectors(drive, block, 1).starts_with("*dvdisaster*");
}

LTaskResult FindDataEnd(LTaskProgress& progress, DiscTrackInfo& info)
{
    if (info.tracks.empty())
        return LTaskResult::Done;
    // The last session has the list of all files, and counts from its own start.
    struct Ends {
        std::optional<int64_t> data;
        int64_t files = 0;
        bool has_repair_data = false;
    };
    const int64_t session = info.last_session;
    const auto ends = AskDrive(progress,
        [session, count = info.block_count, has_room = info.is_overwritable,
            device = GetDriveDevice(info.drive)]() -> Ends {
            platform::ScsiDevice drive;
            if (!drive.open(device))
                return {};
            DiscImageReader reader;
            reader.Open([&drive, session, count](uint32_t first, uint32_t sector_count) {
                return ReadSectors(drive, session + first, std::min<int64_t>(sector_count, count - session - first));
            });
            const std::optional<int64_t> end = reader.FindDataEnd();
            const bool has_repair_data = end && has_room && HasRepairDataAt(drive, session + *end);
            return {end, reader.FindFileSystemEnd(count - session, has_room), has_repair_data};
        });
    if (!ends)
        return LTaskResult::Cancelled;
    const bool has_more_tracks = info.tracks.back().start > session; // of which its list may not tell
    if (ends->data && !has_more_tracks)
        info.data_end = std::min(session + *ends->data, info.block_count);
    // Some programs count from the start of the disc, because the files before belong to the list, too.
    constexpr int64_t kMostBehindFiles = 300;
    const int64_t behind = info.block_count - ends->files;
    const bool counts_all_sessions = session > 0 && behind >= -kPaddingBlocks && behind <= kMostBehindFiles;
    if (!has_more_tracks && !counts_all_sessions)
        info.missing = std::max<int64_t>(0, session + ends->files - info.block_count);
    if (info.is_overwritable && !ends->has_repair_data)
        info.block_count = info.data_end;
    return LTaskResult::Done;
}

BurnErrorCode ReasonNotRead(platform::ScsiDevice& drive, std::string_view place)
{
    const platform::SenseData sense = drive.sense();
    if (sense.isNoDisc())
        return kDiscRemoved;
    const bool is_gone = !sense.key && !drive.waitUntilReady(0) && !drive.sense().key;
    return is_gone ? BurnErrorCode(kDriveNotResponding) : BurnErrorCode(kBlockUnreadable, place, sense);
}

std::string ReadSectors(platform::ScsiDevice& drive, int64_t first, int64_t count)
{
    std::string blocks;
    for (; count > 0; count--, first++) {
        const size_t end = blocks.size();
        blocks.resize(end + platform::kDataBlock);
        if (!readDataBlocks(drive, first, {reinterpret_cast<uint8_t*>(&blocks[end]), platform::kDataBlock})) {
            blocks.resize(end);
            break;
        }
    }
    return blocks;
}

#include "discrec/writejobs/copy_music_disc.h"

#include "discrec/drives/disc_identity.h"
#include "discrec/drives/drive_list.h"
#include "discrec/drives/drive_question.h"
#include "foundation/files/standard_folders.h"
#include "foundation/threads/threaded_task.h"
#include "platform/optical/disc_reader.h"
#include "sound/sound_time.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

namespace {

// All that lies on the disc, which has pauses and hidden songs, too: one may stand before the first track.
class MusicReader {
public:
    explicit MusicReader(const DiscTrackInfo& disc) : m_tracks(disc.tracks), m_device(GetDriveDevice(disc.drive)) {}

    LTaskResult Read(LTaskProgress& progress)
    {
        if (!music.Create(EndOf(m_tracks.size() - 1), error))
            return LTaskResult::Failed;
        if (!m_drive.open(m_device)) {
            error = kDriveNotResponding;
            return LTaskResult::Failed;
        }
        const DiscBeingRead disc(m_device);
        const int64_t hidden = m_tracks.front().start;
        std::vector<int64_t> starts;
        int64_t length = 0; // of the copy
        for (size_t track = 0; track < m_tracks.size(); track++) {
            const int64_t first = track ? m_tracks[track].start : 0;
            if (const LTaskResult result = ReadBlocks(progress, first, EndOf(track)); result != LTaskResult::Done)
                return result;
            starts.push_back(length);
            length += EndOf(track) - first;
            // Some tracks are shorter than a recorder can write them.
            const int64_t missing = std::max<int64_t>(0, kShortestTrack - (EndOf(track) - m_tracks[track].start));
            if (!music.AppendSilence(missing * DiscMusic::kFramesInBlock, error))
                return LTaskResult::Failed;
            length += missing;
        }
        if (const char* const change = disc.FindChange()) {
            error = BurnErrorCode(kDiscUnreadable, change);
            return LTaskResult::Failed;
        }
        return music.Finish(std::move(starts), length, hidden, error) ? LTaskResult::Done : LTaskResult::Failed;
    }

    // Once it has been read.
    DiscMusic music;
    BurnErrorCode error;
    std::vector<BurnErrorEntry> remarks;

private:
    // The pause before the next track belongs to this one, but not the minutes without sound between two sessions.
    int64_t EndOf(size_t track) const
    {
        const bool is_last = track + 1 == m_tracks.size() || m_tracks[track + 1].session != m_tracks[track].session;
        return is_last ? m_tracks[track].start + m_tracks[track].length : m_tracks[track + 1].start;
    }

    LTaskResult ReadBlocks(LTaskProgress& progress, int64_t first, int64_t end)
    {
        std::vector<uint8_t> part;
        for (int64_t block = first, count; block < end; block += count) {
            if (progress.IsCancelled())
                return LTaskResult::Cancelled;
            count = std::min<int64_t>(platform::kMostBlocksAtOnce, end - block);
            part.resize(count * platform::kAudioBlock);
            if (!ReadPart(block, part) || !music.Append(part, error))
                return LTaskResult::Failed;
            progress.SetProgress(double(block) / double(EndOf(m_tracks.size() - 1)));
        }
        return LTaskResult::Done;
    }

    // What can't be read at once is tried again block by block.
    bool ReadPart(int64_t first, std::span<uint8_t> part)
    {
        if (readAudioBlocks(m_drive, first, part))
            return true;
        for (int64_t block = first; !part.empty(); block++, part = part.subspan(platform::kAudioBlock)) {
            const std::span<uint8_t> out = part.first(platform::kAudioBlock);
            if (readAudioBlocks(m_drive, block, out))
                continue;
            if (!IsSilent(block)) {
                error = ReasonNotRead(m_drive, Describe(block));
                return false;
            }
            std::ranges::fill(out, 0);
        }
        return true;
    }

    // Where a drive that just failed to read has nothing to read: where a recorder stopped behind one track and began
    // anew, and, for some drives, before the first one.
    bool IsSilent(int64_t block)
    {
        const platform::DiscTrack* const track = FindTrack(block);
        if (track)
            return block >= track->start + track->length;
        if (m_tracks.front().start <= DiscMusic::kFirstPause)
            return true;
        if (!m_drive.sense().isRefused())
            return false;
        if (remarks.empty())
            remarks.push_back({kNoErrors,
                "The drive does not read what is hidden before track 1. It is silent on the copy.", m_drive.sense()});
        return true;
    }

    std::string Describe(int64_t block) const
    {
        const platform::DiscTrack* const track = FindTrack(block);
        const LSoundTime time = (block - (track ? track->start : 0)) * 1000 / DiscMusic::kBlocksInSecond;
        return track ? LFormat("track %d at %s", track->number, LFormatTimeHMS(time))
                     : LFormat("what is hidden before track 1, at %s", LFormatTimeHMS(time));
    }

    // The one that this block belongs to, or the pause behind it.
    const platform::DiscTrack* FindTrack(int64_t block) const
    {
        const auto track = std::ranges::find_if(
            m_tracks.rbegin(), m_tracks.rend(), [block](const auto& t) { return t.start <= block; });
        return track == m_tracks.rend() ? nullptr : &*track;
    }

    const std::vector<platform::DiscTrack> m_tracks;
    const std::string m_device;
    platform::ScsiDevice m_drive;
};

// A copy differs from its disc by the pauses of some recorders, and by the silence behind short tracks.
bool IsSameMusic(const std::vector<platform::DiscTrack>& one, const std::vector<platform::DiscTrack>& other)
{
    const auto length = [](const platform::DiscTrack& track) {
        return track.length + (track.number == 1 ? track.start : 0); // with what is hidden before the first one
    };
    return std::ranges::equal(one, other, [&length](const auto& a, const auto& b) {
        return a.isAudio == b.isAudio && std::abs(length(a) - length(b)) <= kShortestTrack;
    });
}

// Whether the disc in the drive is neither the one that was read nor a copy of it.
bool HoldsOtherMusic(LTaskProgress& progress, int drive, const DiscTrackInfo& source)
{
    const auto is_other = AskDrive(progress, [device = GetDriveDevice(drive), tracks = source.tracks] {
        platform::DiscState disc;
        const bool is_known = askForDisc(device, disc) == platform::DriveAnswer::answered &&
                              (disc.isBlank || !disc.tracks.empty()); // the list on a dirty disc may not be found
        return is_known && !IsSameMusic(disc.tracks, tracks);
    });
    return is_other.value_or(false);
}

} // namespace

BurnErrorCode CopyMusicDisc(LPerson& person, BurnOrder& order, const DiscTrackInfo& info,
    std::optional<RecorderLock>& source, const std::function<bool(const std::string& folder, uint64_t bytes)>& has_room)
{
    const uint64_t bytes = uint64_t(info.block_count) * platform::kAudioBlock;
    if (has_room && !has_room(LGetTempFolder(), bytes))
        return kCanceled;
    AudioCdBurnJob job;
    job.copied_texts = info.text_packs;
    for (const platform::DiscTrack& track : info.tracks)
        job.copied_emphasis.push_back(track.hasEmphasis);
    const auto reader = std::make_shared<MusicReader>(info);
    const auto read = [&](LTaskProgress& progress) {
        const LTaskResult result = LRunOrLeave(progress, [reader](LTaskProgress& task) { return reader->Read(task); });
        job.result = result == LTaskResult::Cancelled ? BurnErrorCode(kCanceled) : reader->error;
        if (result == LTaskResult::Done && order.settings.CDLoadEject)
            MoveTray(progress, info.drive, false);
        return result;
    };
    if (person.Watch({.title = "Reading Source Disc", .run = read, .tells_time_left = true}) != LTaskResult::Done)
        return job.result;
    job.music = reader->music;

    if (!TurnToCopyTarget(order, source))
        return kDriveNotResponding;
    order.is_music_copy = true;
    order.ready_work = &kReadMusic;
    const auto write = [&](bool choose) -> BurnErrorCode {
        if (choose && !order.choose(order, bytes))
            return kCanceled;
        if (order.IsForImage()) {
            person.Ask({.text = "You cannot copy to an image file",
                .caption = "Orvelle Disc Burning",
                .for_script = "Music CDs cannot be copied to an image file.",
                .kind = LQuestion::Kind::Error});
            order.is_told = person.IsThere();
            return kImageNotCreated;
        }
        const auto is_other = [&](LTaskProgress& progress) {
            return HoldsOtherMusic(progress, order.settings.CDDrive, info);
        };
        if (!WaitForOtherDisc(person, order, info.drive, is_other))
            return person.IsThere() ? kCanceled : kDiscNotEmpty;
        if (!ShowDisc(person, order))
            return kCanceled;
        BurnErrorCode result = WriteCopy(person, order, job, "Burn Audio CD");
        if (result != kNoErrors)
            return result;
        result.entries.insert(result.entries.end(), reader->remarks.begin(), reader->remarks.end());
        if (!order.settings.CDText && !job.copied_texts.empty())
            result.entries.push_back(
                {kNoErrors, "The copy has no titles, because \"Write titles and artists\" was off.", {}});
        if (!order.settings.SAO && info.tracks.size() > 1)
            result.entries.push_back({kNoErrors,
                "The copy has pauses of 2 seconds between its tracks, because they were not written in one session.",
                {}});
        if (!order.settings.SAO && info.tracks.front().start > DiscMusic::kFirstPause)
            result.entries.push_back({kNoErrors,
                "What was hidden before track 1 is its beginning, because it was not written in one session.", {}});
        return result;
    };
    return WriteCopies(person, order, write);
}

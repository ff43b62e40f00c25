#include "discrec/writejobs/copy_music_disc.h"

#include "discrec/driver/drive_list.h"
#include "discrec/driver/drive_question.h"
#include "foundation/files/standard_folders.h"
#include "foundation/threads/threaded_task.h"
#include "platform/optical/disc_reader.h"
#include "sound/sound_time.h"

#include <algorithm>
#include <memory>

namespace {

// All that lies between the first track and the end of the disc, which has pauses and hidden songs, too.
class MusicReader {
public:
    MusicReader(const DiscTrackInfo& disc, DiscMusic& music, BurnErrorCode& error)
        : m_tracks(disc.tracks), m_music(music), m_error(error), m_device(GetDriveDevice(disc.drive))
    {
    }

    LTaskResult Read(LTaskProgress& progress)
    {
        const int64_t start = m_tracks.front().start, end = m_tracks.back().start + m_tracks.back().length;
        if (!m_music.Create(end - start, m_error))
            return LTaskResult::Failed;
        if (!m_drive.open(m_device)) {
            m_error = kDriveNotResponding;
            return LTaskResult::Failed;
        }
        std::vector<uint8_t> part;
        for (int64_t block = start, count; block < end; block += count) {
            if (progress.IsCancelled())
                return LTaskResult::Cancelled;
            count = std::min<int64_t>(platform::kMostBlocksAtOnce, end - block);
            part.resize(count * platform::kAudioBlock);
            if (!ReadPart(block, part) || !m_music.Append(part, m_error))
                return LTaskResult::Failed;
            progress.SetProgress(double(block - start) / double(end - start));
        }
        std::vector<int64_t> starts;
        for (const platform::DiscTrack& track : m_tracks)
            starts.push_back(track.start - start);
        m_music.SetTracks(std::move(starts), end - start);
        return LTaskResult::Done;
    }

private:
    // What can't be read at once is tried again block by block.
    bool ReadPart(int64_t first, std::span<uint8_t> part)
    {
        if (readAudioBlocks(m_drive, first, part))
            return true;
        for (int64_t block = first; !part.empty(); block++, part = part.subspan(platform::kAudioBlock))
            if (!readAudioBlocks(m_drive, block, part.first(platform::kAudioBlock))) {
                const auto track = std::ranges::find_if(
                    m_tracks.rbegin(), m_tracks.rend(), [block](const auto& t) { return t.start <= block; });
                const LSoundTime time = (block - track->start) * 1000 / DiscMusic::kBlocksInSecond;
                m_error = BurnErrorCode(
                    kBlockUnreadable, LFormat("track %d at %s", track->number, LFormatTimeHMS(time)), m_drive.sense());
                return false;
            }
        return true;
    }

    const std::vector<platform::DiscTrack>& m_tracks;
    DiscMusic& m_music;
    BurnErrorCode& m_error;
    const std::string m_device;
    platform::ScsiDevice m_drive;
};

// Whether the disc in the drive isn't the one that was read: it is blank, or has other tracks.
bool HoldsOtherMusic(LTaskProgress& progress, const DiscTrackInfo& source)
{
    auto is_other = std::make_shared<bool>(false);
    AskDrive(progress, [is_other, device = GetDriveDevice(source.drive), tracks = source.tracks] {
        platform::DiscState disc;
        *is_other = askForDisc(device, disc) == platform::DriveAnswer::answered &&
                    !std::ranges::equal(disc.tracks, tracks,
                        [](const auto& a, const auto& b) { return a.start == b.start && a.length == b.length; });
    });
    return *is_other;
}

} // namespace

BurnErrorCode CopyMusicDisc(LPerson& person, BurnOrder& order, const DiscTrackInfo& info,
    const std::function<bool(const std::string& folder, uint64_t bytes)>& has_room)
{
    const uint64_t bytes = uint64_t(info.block_count) * platform::kAudioBlock;
    if (has_room && !has_room(LGetTempFolder(), bytes))
        return kCanceled;
    AudioCdBurnJob job;
    job.copied_texts = info.text_packs;
    const auto read = [&](LTaskProgress& progress) {
        const LTaskResult result = LRunThreaded(
            progress, [&](LTaskProgress& task) { return MusicReader(info, job.music, job.result).Read(task); });
        if (result == LTaskResult::Cancelled)
            job.result = kCanceled;
        if (result == LTaskResult::Done && order.settings.CDLoadEject)
            MoveTray(progress, info.drive, false);
        return result;
    };
    if (person.Watch({.title = "Reading Source Disc", .run = read, .tells_time_left = true}) != LTaskResult::Done)
        return job.result;

    if (const int target = FindDriveByName(order.image_path); target >= 0) {
        order.settings.CDDrive = target; // named on the command line
        order.image_path.clear();
    }
    order.is_music_copy = true;
    return WriteCopies(person, order, [&](bool choose) -> BurnErrorCode {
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
        const auto is_other = [&info](LTaskProgress& progress) { return HoldsOtherMusic(progress, info); };
        if (!WaitForOtherDisc(person, order, info.drive, is_other))
            return person.IsThere() ? kCanceled : kDiscNotEmpty;
        if (!ShowDisc(person, order))
            return kCanceled;
        return WriteCopy(person, order, job, "Burn Audio CD");
    });
}

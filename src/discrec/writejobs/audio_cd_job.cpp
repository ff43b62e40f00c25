#include "discrec/writejobs/audio_cd_job.h"

#include "discrec/writejobs/disc_burn.h"
#include "discrec/writejobs/disc_texts.h"
#include "discrec/writejobs/music_comparison.h"
#include "foundation/threads/threaded_task.h"
#include "platform/optical/disc_reader.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

namespace {

// Of a disc with what was written to it. Neither of them may answer any more, and then nobody waits for it.
struct Comparison {
    LTaskResult Fail(std::string_view about, platform::SenseData sense = {})
    {
        result = BurnErrorCode(kVerificationFailed, about, sense);
        return LTaskResult::Failed;
    }
    LTaskResult Run(LTaskProgress& progress);

    const DiscMusic music;
    const platform::DiscState disc;
    const std::string device;
    BurnErrorCode result = {};
};

LTaskResult Comparison::Run(LTaskProgress& progress)
{
    if (disc.tracks.size() != music.TrackCount())
        return Fail(LFormat(
            "The disc has %d tracks in place of %d. Do not rely on it.", disc.tracks.size(), music.TrackCount()));
    std::vector<int64_t> starts;
    for (const platform::DiscTrack& track : disc.tracks)
        starts.push_back(track.start);
    starts.front() = 0; // what is hidden before the first track belongs to it
    MusicComparison comparison(music, starts);

    platform::ScsiDevice drive;
    const bool is_ready = drive.open(device) && drive.waitUntilReady(60);
    const int64_t hidden = disc.tracks.front().start;
    std::vector<uint8_t> part;
    for (size_t track = 0; track < starts.size(); track++) {
        const int64_t length = music.TrackLength(track);
        for (int64_t block = 0, count; block < length; block += count) {
            if (progress.IsCancelled())
                return LTaskResult::Cancelled;
            count = std::min<int64_t>(platform::kMostBlocksAtOnce, length - block);
            part.resize(count * platform::kAudioBlock);
            const int64_t place = starts[track] + block;
            const bool is_read = is_ready && readAudioBlocks(drive, place, part);
            if (!is_read && place < hidden && (drive.sense().isRefused() || hidden <= DiscMusic::kFirstPause)) {
                count = hidden - place; // many drives read nothing before the first track
                continue;
            }
            const bool is_same = is_read && comparison.IsSame(place, part);
            if (const std::string error = music.DescribeReadError(); !error.empty())
                return Fail(LFormat("Not all of the disc was compared. %s.", error));
            if (!is_same)
                return Fail(LFormat("The disc does not hold what was written to it (in track %d). Do not rely on it.",
                                track + 1),
                    drive.sense());
            progress.SetProgress(double(music.TrackStart(track) + block) / double(music.BlockCount()));
        }
    }
    return LTaskResult::Done;
}

// One copy on its way to a disc.
class MusicBurn : DiscBurn {
public:
    MusicBurn(LTaskProgress& progress, AudioCdBurnJob& job) : DiscBurn(progress, job, kAudioCd), m_job(job) {}
    LTaskResult Prepare();
    LTaskResult Run();

private:
    int PauseBlocks() const;
    LTaskResult SendToDrive() override;
    void CheckTextsAndPauses();
    LTaskResult Verify() override;

    AudioCdBurnJob& m_job;
    std::vector<BurnErrorEntry> m_remarks;
};

LTaskResult MusicBurn::Prepare()
{
    m_result = kNoErrors;
    if (std::max(m_job.tracks.size(), m_job.music.TrackCount()) > kMostTracks)
        return Fail(kTooManyTracks);
    if (const LTaskResult result = FindDrive(); result != LTaskResult::Done)
        return result;
    const DecodeSettings wanted{.without_pause = m_settings.PauseBetweenTracks() == 0, .level = m_job.normalize_level};
    if (m_job.music.IsReady() && (m_job.IsCopy() || m_job.decoded_for == wanted))
        return LTaskResult::Done;

    // Decoding takes minutes: whoever has to change the disc hears of it before. Songs that lie on it are read first.
    std::string source;
    if (const LTaskResult result = FindSourceOnDisc(source); result != LTaskResult::Done)
        return result;
    if (platform::DiscState disc; source.empty())
        if (const LTaskResult result = CheckDisc(disc, 0); result != LTaskResult::Done)
            return result;
    m_job.decoded_for = wanted;
    return DecodeTracks(m_progress, m_job.tracks, wanted, m_job.music, m_result);
}

LTaskResult MusicBurn::Run()
{
    LTaskResult result = Prepare();
    if (result != LTaskResult::Done)
        return result;
    const int64_t pauses = int64_t(m_job.music.TrackCount() - 1) * PauseBlocks();
    result = WriteBlocks(m_job.music.BlockCount() + pauses);
    if (result == LTaskResult::Done)
        m_result.entries = std::move(m_remarks);
    return result;
}

int MusicBurn::PauseBlocks() const
{
    const bool holds_pauses = m_job.IsCopy() && m_settings.SAO; // those of its disc
    return holds_pauses ? 0 : DiscMusic::kBlocksInSecond * m_settings.PauseBetweenTracks();
}

LTaskResult MusicBurn::SendToDrive()
{
    std::vector<uint8_t> texts;
    if (m_settings.CDText)
        texts = m_job.IsCopy() ? m_job.copied_texts : MakeDiscTexts(m_job, m_remarks);
    platform::MusicDisc disc{.tracks = {}, .texts = std::move(texts), .inOneSession = m_settings.SAO};
    for (size_t track = 0; track < m_job.music.TrackCount(); track++)
        disc.tracks.push_back({.blocks = m_job.music.TrackLength(track),
            .pause = PauseBlocks(),
            .hidden = track == 0 ? m_job.music.HiddenBlocks() : 0,
            .hasEmphasis = m_job.IsCopy() && m_job.copied_emphasis[track]});

    m_stream = StartReading(m_job.music);
    platform::DiscWriter writer(m_device, [this] { return !m_settings.IsAt(m_device); });
    writer.writeMusic(std::move(disc), [this](std::span<uint8_t> out) { return ReadOn(out); },
        {.speed = m_speed,
            .underrunProtection = m_settings.UnderrunProtection,
            .finalise = true,
            .overburn = m_settings.Overburn});
    const LTaskResult result = WatchWriter(writer);
    if (result == LTaskResult::Done)
        CheckTextsAndPauses();
    const std::string error = m_job.music.DescribeReadError();
    return result == LTaskResult::Failed && !error.empty() ? Fail(kAudioUnreadable, error) : result;
}

// The disc isn't asked for its texts: some drives never read them, others not until it is put in anew. Tracks that are
// written one by one have pauses of the drive's own.
void MusicBurn::CheckTextsAndPauses()
{
    if (m_left_out_texts)
        m_remarks = {{kTextsMissing, m_settings.SAO ? "" : "Tracks that are written one by one have no texts", {}}};
    platform::DiscState disc;
    const LTaskResult asked = AskForDisc(disc);
    m_result = kNoErrors;
    if (asked != LTaskResult::Done)
        return;
    if (m_job.IsCopy() || disc.tracks.size() < 2)
        return;
    const int64_t pause = disc.tracks[1].start - disc.tracks[0].start - m_job.music.TrackLength(0);
    if (std::abs(pause - DiscMusic::kBlocksInSecond * m_settings.AudioPause) > DiscMusic::kBlocksInSecond / 2)
        m_remarks.push_back({kNoErrors,
            "There are pauses of 2 seconds between the tracks, because they were not written in one session.", {}});
}

LTaskResult MusicBurn::Verify()
{
    platform::DiscState disc;
    LTaskResult result = ReopenTray();
    if (result == LTaskResult::Done)
        result = AskForDisc(disc);
    if (result != LTaskResult::Done) {
        m_result.code = kVerificationFailed;
        return result;
    }
    m_progress.SetText("Comparing the disc with your songs...", 0);
    m_progress.SetText("", 1);
    const auto comparison = std::make_shared<Comparison>(Comparison{m_job.music, std::move(disc), m_device});
    result = LRunOrLeave(m_progress, [comparison](LTaskProgress& progress) { return comparison->Run(progress); });
    m_result = result == LTaskResult::Cancelled ? kVerificationFailed : comparison->result;
    return result;
}

} // namespace

LTaskResult PrepareMusic(LTaskProgress& progress, AudioCdBurnJob& job)
{
    return MusicBurn(progress, job).Prepare();
}

LTaskResult WriteAudioCd(LTaskProgress& progress, AudioCdBurnJob& job)
{
    return MusicBurn(progress, job).Run();
}

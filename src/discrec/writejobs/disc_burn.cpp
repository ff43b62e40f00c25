#include "discrec/writejobs/disc_burn.h"

#include "discrec/drives/drive_list.h"
#include "discrec/drives/drive_question.h"
#include "discrec/drives/media_types.h"
#include "discrec/writejobs/disc_music.h"
#include "discrec/writejobs/erase_job.h"
#include "discrec/writejobs/recorder_lock.h"
#include "foundation/system/unattended.h"
#include "platform/base/system_facts.h"
#include "platform/optical/disc_reader.h"
#include "platform/optical/drives.h"
#include "sound/sound_time.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <thread>
#include <utility>

LTaskResult DiscBurn::Fail(int code, std::string_view about, platform::SenseData sense)
{
    m_result = BurnErrorCode(code, about, sense);
    return LTaskResult::Failed;
}

LTaskResult DiscBurn::Cancel()
{
    m_result = kCanceled;
    return LTaskResult::Cancelled;
}

LTaskResult DiscBurn::FindDrive()
{
    m_device = GetDriveDevice(m_settings.CDDrive);
    return m_device.empty() ? Fail(kDriveNotResponding) : LTaskResult::Done;
}

LTaskResult DiscBurn::AskForDisc(platform::DiscState& disc)
{
    const auto answer = AskDrive(m_progress, [device = m_device] { return ReadDiscState(device); });
    if (!answer)
        return Cancel();
    disc = answer->state;
    if (answer->error == kNoErrors)
        return LTaskResult::Done;
    m_result = answer->error;
    return LTaskResult::Failed;
}

// Desktops give the drive to whoever is at the computer. What was encoded for hours waits while that is another user,
// or a lock screen that counts as one.
LTaskResult DiscBurn::WaitForRight(platform::DiscState& disc)
{
    constexpr const char* kWaiting = "Another user has the drive now. Waiting...";
    LTaskResult result;
    bool is_told = m_any_job.is_attended; // who called a script sees no progress
    while ((result = AskForDisc(disc)) == LTaskResult::Failed && m_result == kNoRightToDrive && m_any_job.had_drive) {
        m_progress.SetText(kWaiting, 0);
        if (!std::exchange(is_told, true))
            LTellUnattended(kWaiting, {});
        if (m_progress.Wait(500))
            return Cancel();
    }
    if (result == LTaskResult::Done)
        m_result = kNoErrors;
    return result;
}

// Bought films mostly need a disc with two layers, and people have those with one.
static std::string NameDualLayerDisc(int64_t block_count, DiskType disk_type)
{
    for (const DiscClass disc : {DiscClass::Dvd, DiscClass::BluRay}) {
        const DiscClassFacts& facts = GetDiscClassFacts(disc);
        const bool suits = disk_type == kDiscImage || disc == GetDiskTypeClass(disk_type);
        if (suits && block_count <= facts.dual_layer_blocks)
            return block_count > facts.blocks ? LFormat(". Use a dual-layer %s", facts.name) : "";
    }
    return {};
}

static std::string DescribeExcess(int64_t block_count, int64_t capacity, DiskType disk_type)
{
    if (disk_type == kAudioCd) {
        constexpr int64_t kSecond = DiscMusic::kBlocksInSecond;
        return LFormat("it holds %s, and %s are needed", LFormatTimeHMS(capacity / kSecond * 1000),
            LFormatTimeHMS((block_count + kSecond - 1) / kSecond * 1000));
    }
    // CDs are sold with 700 MB of the larger kind.
    const int64_t bytes = capacity * platform::kDataBlock, needed = block_count * platform::kDataBlock;
    const int64_t megabyte = bytes < 1'000'000'000 ? 1 << 20 : 1'000'000;
    return LFormat("it holds %d MB, and %d MB are needed%s", bytes / megabyte, (needed + megabyte - 1) / megabyte,
        NameDualLayerDisc(block_count, disk_type));
}

LTaskResult DiscBurn::CheckDisc(platform::DiscState& disc, int64_t block_count)
{
    m_progress.SetText("Looking at the disc...", 0);
    if (LTaskResult result = WaitForRight(disc); result != LTaskResult::Done)
        return result;
    const BurnErrorCode reason = FindReasonAgainstMedia(MediaTypeOf(disc.profile), m_disk_type);
    if (reason != kNoErrors)
        return Fail(reason.code, reason.message);
    if (!disc.isBlank && !(m_settings.EraseCDRW && disc.isErasable))
        return Fail(kDiscNotEmpty);
    // Nothing is erased for an image that would not fit anyway. Of the rewritable discs only CDs have room behind their
    // end: three minutes at most.
    constexpr int64_t kMostBehindEndOfCd = 3 * 60 * 75;
    const int64_t room_behind_end = MediaTypeOf(disc.profile) == MediaType::CdRw ? kMostBehindEndOfCd : 0;
    const bool may_hold_it =
        m_settings.Overburn && (!disc.isErasable || block_count <= disc.capacity + room_behind_end);
    if (block_count <= disc.capacity)
        return LTaskResult::Done;
    if (may_hold_it && !platform::canOverburn())
        return Fail(kDoesNotFit, "To write more than it promises to hold needs libburn 1.5.6 or newer");
    return may_hold_it ? LTaskResult::Done : Fail(kDoesNotFit, DescribeExcess(block_count, disc.capacity, m_disk_type));
}

LTaskResult DiscBurn::FindSourceOnDisc(std::string& source)
{
    if (m_any_job.sources.empty())
        return LTaskResult::Done;
    m_progress.SetText("Looking at the files...", 0);
    const LTaskResult result = FindFileOnDisc(m_progress, m_any_job.sources, m_device, source);
    return result == LTaskResult::Done ? result : Cancel();
}

LTaskResult DiscBurn::FindReasonNotToErase(std::string source_on_disc)
{
    if (source_on_disc.empty())
        if (const LTaskResult result = FindSourceOnDisc(source_on_disc); result != LTaskResult::Done)
            return result;
    if (!source_on_disc.empty())
        return Fail(kDiscAlreadyBurned, LFormat("%s %s", source_on_disc, kLiesOnDisc));
    DiscIdentity disc;
    if (!IdentifyRewritableDisc(m_progress, m_device, disc))
        return Cancel();
    if (std::ranges::find(m_any_job.kept, disc) != m_any_job.kept.end())
        return Fail(kDiscAlreadyBurned, "The copy before is still in the drive");
    if (!m_any_job.expected || disc == *m_any_job.expected)
        return LTaskResult::Done;
    m_any_job.unexpected = disc;
    return Fail(kDiscNotEmpty, "It is another one than before");
}

LTaskResult DiscBurn::PrepareDisc(int64_t block_count, std::string source_on_disc)
{
    platform::DiscState disc;
    LTaskResult result = CheckDisc(disc, block_count);
    m_speed = m_settings.SpeedFor(GetWritableClass(MediaTypeOf(disc.profile)));
    if (result != LTaskResult::Done || disc.isBlank)
        return result;
    result = FindReasonNotToErase(std::move(source_on_disc));
    if (result != LTaskResult::Done)
        return result;
    EraseJob erase{.device = m_device, .drive = m_settings, .everything = m_settings.FullErase};
    result = EraseDiscDR(m_progress, erase);
    m_result = erase.result;
    return result == LTaskResult::Done ? WaitForRight(disc) : result; // it may have taken an hour
}

LTaskResult DiscBurn::WriteBlocks(int64_t block_count, std::string source_on_disc)
{
    m_any_job.unexpected.reset();
    const RecorderLock lock(m_device);
    if (!lock.IsOurs())
        return Fail(kDriveNotOpened, kInUseByOther);
    LTaskResult result = PrepareDisc(block_count, std::move(source_on_disc));
    if (m_any_job.unexpected)
        return result; // the person may want it all the same
    const auto asleep_before = platform::timeAsleep();
    if (result == LTaskResult::Done) {
        *m_any_job.is_writing = true;
        result = SendToDrive();
        *m_any_job.is_writing = false;
    }
    if (result == LTaskResult::Done)
        IdentifyRewritableDisc(m_progress, m_device, m_any_job.written); // before the tray opens
    // A drive that loses its power forgets what it hadn't written yet. Rewritable discs take the rest all the same.
    const bool has_slept = platform::timeAsleep() - asleep_before > std::chrono::seconds(1);
    if (result == LTaskResult::Done && (m_settings.Verify || has_slept)) {
        result = Verify();
        if (result == LTaskResult::Failed) {
            ExplainFailedComparison();
        } else if (result == LTaskResult::Cancelled && has_slept) { // which nobody asked for, but the disc may need it
            m_result = BurnErrorCode(kVerificationFailed,
                "The computer slept while the disc was written, and the disc was not compared. Do not rely on it.");
            result = LTaskResult::Failed;
        }
    }
    if (m_settings.CDLoadEject)
        MoveTray(m_progress, m_settings.CDDrive, false);
    return result;
}

// Whoever sees the tray move may take the disc out, or put in the next one. And desktops give the drive to the person
// who sits in front of the computer, which may be another one by now.
void DiscBurn::ExplainFailedComparison()
{
    BurnErrorCode verdict = m_result;
    platform::DiscState disc;
    AskForDisc(disc);
    if (m_result == kNoDisc || IsOutOfReach(m_result))
        verdict = BurnErrorCode(kVerificationFailed,
            LFormat("Not all of the disc was compared. %s.", BurnErrorCode::GetCodeMessage(m_result.code)));
    else if (disc.isBlank)
        verdict = BurnErrorCode(kVerificationFailed,
            "The disc in the drive is empty. If it is the one that was just written, do not rely on it. If it is "
            "another one, nothing was compared.");
    m_result = verdict;
}

static void ShowWriting(LTaskProgress& progress, const platform::WriteState& state)
{
    static const char* const kPhases[] = {
        "Preparing the drive...", "Writing to the disc...", "Finishing the disc...", "Finishing the disc..."};
    progress.SetText(kPhases[state.phase], 0);
    if (state.phase == platform::WriteState::writing && state.speed)
        progress.SetTextF(1, "%.1f MB/s, drive buffer %d%% full", state.speed / 1000.0, state.bufferPercent);
    progress.SetProgress(state.fraction);
}

bool DiscBurn::ReadOn(std::span<uint8_t> out)
{
    while (!out.empty()) {
        if (m_part.empty() && (m_stream->Next(*m_stream, m_part) != LTaskResult::Done || m_part.empty()))
            return false;
        const size_t count = std::min(out.size(), m_part.size());
        memcpy(out.data(), m_part.data(), count);
        out = out.subspan(count);
        m_part = m_part.subspan(count);
    }
    return true;
}

LTaskResult DiscBurn::WatchWriter(platform::DiscWriter& writer)
{
    constexpr uint32_t kPollInterval = 100;
    for (platform::WriteState state; (state = writer.state()).phase != platform::WriteState::done;) {
        ShowWriting(m_progress, state);
        if (m_progress.Wait(kPollInterval)) {
            writer.cancel();
            m_stream->RequestStop();
            m_progress.SetText("Stopping the drive...", 0);
            std::this_thread::sleep_for(std::chrono::milliseconds(kPollInterval));
        }
    }
    const platform::WriteResult result = writer.result();
    m_part = {}; // the next stream has its own
    m_had_to_be_closed = result.hadToBeClosed;
    m_left_out_texts = result.leftOutTexts;
    if (result.how == platform::WriteResult::succeeded)
        return LTaskResult::Done;
    if (result.how == platform::WriteResult::cancelled || m_stream->IsCancelled()) // it got nothing more to write
        return Cancel();
    return Fail(CodeOfFailure(result, kDiscRemoved, kWriteFailed), result.reason, result.sense);
}

LTaskResult DiscBurn::ReopenTray()
{
    if (!m_settings.CDLoadEject || !m_any_job.is_attended)
        return LTaskResult::Done;
    const bool is_open = MoveTray(m_progress, m_settings.CDDrive, false);
    if (m_progress.IsCancelled())
        return Cancel(); // it may open all the same, and the disc isn't to blame for that
    if (!is_open)
        return LTaskResult::Done;
    // The tray of a laptop does not close by itself, whatever its drive answers.
    MoveTray(m_progress, m_settings.CDDrive, true);
    platform::DiscState disc;
    LTaskResult result;
    while ((result = AskForDisc(disc)) == LTaskResult::Failed && m_result == kNoDisc) {
        m_progress.SetText("Push the tray back in: the disc will be compared with your files.", 0);
        if (m_progress.Wait(500))
            return Cancel();
    }
    return result;
}

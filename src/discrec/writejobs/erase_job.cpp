#include "discrec/writejobs/erase_job.h"

#include "discrec/drives/drive_question.h"
#include "foundation/volume_notifications.h"

#include <chrono>
#include <thread>

static constexpr uint32_t kPollInterval = 100;

int CodeOfFailure(const platform::WriteResult& result, int without_disc, int otherwise)
{
    return result.how == platform::WriteResult::discInUse    ? kDiscInUse
           : result.how == platform::WriteResult::driveInUse ? kDriveNotOpened
           : result.how == platform::WriteResult::driveGone  ? kDriveNotResponding
           : result.sense.isNoDisc()                         ? without_disc
                                                             : otherwise;
}

bool IdentifyRewritableDisc(LTaskProgress& progress, const std::string& device, DiscIdentity& disc)
{
    const auto identity = AskDrive(progress, [device] {
        platform::DiscState state;
        const bool is_known = askForDisc(device, state) == platform::DriveAnswer::answered && state.isErasable;
        return is_known ? IdentifyDisc(device, state) : DiscIdentity();
    });
    disc = identity.value_or(disc);
    return identity.has_value();
}

LTaskResult EraseDiscDR(LTaskProgress& progress, EraseJob& job)
{
    job.result = kNoErrors;
    if (job.device.empty()) {
        job.result = kDriveNotResponding;
        return LTaskResult::Failed;
    }
    if (!AskDrive(progress, [] {}) || progress.IsCancelled()) {
        job.result = kCanceled;
        return LTaskResult::Cancelled;
    }

    LVolumeNotificationsEnabled = false;
    platform::DiscWriter writer(job.device, [&job] { return !job.drive.IsAt(job.device); });
    writer.erase(job.everything);
    using State = platform::WriteState;
    for (State state; (state = writer.state()).phase != State::done;) {
        const bool has_begun = state.phase != State::preparing;
        progress.SetText(has_begun ? "Erasing the disc. This cannot be stopped." : "Preparing the drive...", 0);
        if (state.fraction > 0)
            progress.SetProgress(state.fraction);
        if (progress.Wait(kPollInterval)) {
            if (writer.state().phase == State::preparing)
                writer.cancel();
            std::this_thread::sleep_for(std::chrono::milliseconds(kPollInterval));
        }
    }
    platform::WriteResult result = writer.result();
    LVolumeNotificationsEnabled = true;
    if (result.how == platform::WriteResult::succeeded)
        return LTaskResult::Done;
    if (result.how == platform::WriteResult::cancelled) {
        job.result = kCanceled;
        return LTaskResult::Cancelled;
    }
    job.result = BurnErrorCode(CodeOfFailure(result, kNoDisc, kEraseFailed), result.reason, result.sense);
    return LTaskResult::Failed;
}

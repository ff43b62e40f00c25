#include "discrec/writejobs/burn_order.h"

#include "discrec/driver/drive_list.h"
#include "discrec/driver/drive_question.h"

// Whoever stops only the comparison has a finished disc.
static void AcceptCancelledVerification(LTaskResult written, BurnErrorCode& result)
{
    if (written == LTaskResult::Cancelled && result == kVerificationFailed)
        result = BurnErrorCode(kNoErrors, "User canceled the Disc Verification. Disc burned successfully.");
}

bool BurnOrder::IsForImage() const
{
    return !image_path.empty() || settings.CDDrive == kImageFileDrive;
}

bool LookAtDisc(LPerson& person, BurnOrder& order)
{
    ThreadGetCapacity look;
    const LTaskResult result = person.Watch({.title = "Getting Disc details", .run = [&](LTaskProgress& progress) {
                                                 LoadDisc(progress, order.settings);
                                                 look.Ask(order.settings.CDDrive, {});
                                                 return LResultOfWait(progress.WaitForSignalForever(look.Finished()));
                                             }});
    if (result == LTaskResult::Done) {
        order.disc = look.Result();
        if (order.show_disc)
            order.show_disc(order);
    }
    return result == LTaskResult::Done;
}

bool ShowDisc(LPerson& person, BurnOrder& order)
{
    return !order.show_disc || order.IsForImage() || LookAtDisc(person, order);
}

bool WaitForOtherDisc(LPerson& person, const BurnOrder& order, int source_drive,
    const std::function<bool(LTaskProgress& progress)>& holds_other)
{
    const int drive = order.settings.CDDrive;
    while (drive == source_drive || person.IsThere()) {
        const auto look = [&](LTaskProgress& progress) {
            LoadDisc(progress, order.settings);
            const bool is_other = holds_other(progress);
            if (!is_other)
                MoveTray(progress, drive, false);
            return progress.IsCancelled() ? LTaskResult::Cancelled : is_other ? LTaskResult::Done : LTaskResult::Failed;
        };
        const LTaskResult result = person.Watch({.title = "Looking at the disc", .run = look});
        if (result != LTaskResult::Failed)
            return result == LTaskResult::Done;
        constexpr int kContinue = 0, kCancel = 1;
        if (person.Ask({.text = "Please insert the disc to write to. It must not be the copied one, nor a copy of it "
                                "unless you erase that first.",
                .caption = "Copy Disc",
                .buttons = {"Continue", "Cancel"},
                .if_nobody = kCancel}) != kContinue)
            return false;
    }
    return true;
}

BurnErrorCode WriteCopy(
    LPerson& person, const BurnOrder& order, DataBurnJob& job, const std::string& title, const char* stop_question)
{
    job.settings = order.settings;
    job.is_attended = person.IsThere();
    const bool is_disc = job.output_path.empty();
    const auto write = [&](LTaskProgress& progress) {
        if (is_disc)
            LoadDisc(progress, job.settings);
        return WriteDataDisc(progress, job);
    };
    const LTaskResult written = person.Watch({.title = title,
        .run = write,
        .tells_time_left = true,
        .stop_question = is_disc ? stop_question : kStopImageQuestion});
    AcceptCancelledVerification(written, job.result);
    return job.result;
}

BurnErrorCode WriteCopy(LPerson& person, const BurnOrder& order, AudioCdBurnJob& job, const std::string& title)
{
    job.settings = order.settings;
    job.is_attended = person.IsThere();
    // Whoever stops this one ruins nothing, and isn't asked.
    const LTaskResult prepared = person.Watch({.title = title,
        .run =
            [&job](LTaskProgress& progress) {
                LoadDisc(progress, job.settings);
                return PrepareMusic(progress, job);
            },
        .tells_time_left = true});
    if (prepared != LTaskResult::Done)
        return job.result;
    const LTaskResult written = person.Watch({.title = title,
        .run = [&job](LTaskProgress& progress) { return WriteAudioCd(progress, job); },
        .tells_time_left = true,
        .stop_question = "Do you want to abort the burn, if you do the disc will be unusable?"});
    AcceptCancelledVerification(written, job.result);
    return job.result;
}

BurnErrorCode WriteCopies(LPerson& person, BurnOrder& order, const std::function<BurnErrorCode(bool choose)>& write_one)
{
    bool choose = person.IsThere();
    for (int copy = 1;;) {
        const BurnErrorCode result = write_one(choose);
        if (result == kDiscNotEmpty && person.IsThere()) {
            // The person may allow erasing it, or put another one in.
            person.Ask({.text = "The inserted disc is not empty. Insert an empty disc, or a rewritable one and allow "
                                "erasing it in the settings.",
                .caption = "Orvelle Disc Burning",
                .kind = LQuestion::Kind::Warning});
            choose = true;
            continue;
        }
        if (!(result == kNoErrors) || order.IsForImage() || copy >= order.copies)
            return result;
        copy++;
        choose = false;
        constexpr int kContinue = 0, kNobody = -1;
        const int answer = person.Ask({.text = "Please insert a new disc to burn",
            .caption = LFormat("Ready to burn copy %d", copy),
            .buttons = {"Continue", "Cancel"},
            .if_nobody = kNobody});
        if (answer == kNobody)
            return BurnErrorCode(kDiscNotEmpty, LFormat("copy %d needs a new disc", copy));
        if (answer != kContinue)
            return result;
    }
}

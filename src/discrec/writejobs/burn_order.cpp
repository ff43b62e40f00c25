#include "discrec/writejobs/burn_order.h"

#include "discrec/drives/drive_list.h"
#include "discrec/drives/drive_question.h"
#include "discrec/writejobs/recorder_lock.h"

// Since the person has begun, somebody may have used the drive for another disc.
static bool AskToEraseOther(LPerson& person)
{
    constexpr int kErase = 0, kCancel = 1;
    return person.Ask({.text = "There is another disc in the drive than when you began. Do you want to erase it?",
               .caption = "Another Disc",
               .buttons = {"Erase", "Cancel"},
               .by_return = kCancel,
               .if_nobody = kCancel,
               .kind = LQuestion::Kind::Warning}) == kErase;
}

bool FindDriveAgain(BurnOrder& order)
{
    if (order.IsForImage())
        return true;
    LDriveChoice drive = order.settings;
    drive.FindChosenDrive();
    if (drive.CDDrive == kImageFileDrive)
        return false;
    static_cast<LDriveChoice&>(order.settings) = drive;
    return true;
}

static bool FindDriveFor(DiscBurnJob& job, BurnOrder& order)
{
    const bool is_there = FindDriveAgain(order);
    job.settings = order.settings;
    return is_there;
}

static BurnErrorCode Write(LPerson& person, BurnOrder& order, DiscBurnJob& job, const LLongTask& task)
{
    if (!FindDriveFor(job, order))
        return kDriveNotResponding;
    job.had_drive = order.disc.media != MediaType::NoDisc;
    job.kept = order.kept;
    job.sources.insert(job.sources.end(), order.in_use.begin(), order.in_use.end());
    job.expected = order.expected;
    LTaskResult written = person.Watch(task);
    while (job.unexpected && AskToEraseOther(person)) {
        if (!FindDriveFor(job, order))
            return kDriveNotResponding;
        job.expected = order.expected = job.unexpected;
        written = person.Watch(task);
    }
    if (job.unexpected)
        order.settings.EraseCDRW = false; // was meant for the disc before: Return, pressed again, keeps this one, too
    // Whoever stops only the comparison has a finished disc.
    if (written == LTaskResult::Cancelled && job.result == kVerificationFailed)
        static_cast<BurnErrorEntry&>(job.result) = {// what else was noticed stays
            kNoErrors, "User canceled the Disc Verification. Disc burned successfully.", {}};
    if (job.result == kNoErrors && job.written != DiscIdentity())
        order.kept.push_back(job.written);
    return job.result;
}

bool BurnOrder::IsForImage() const
{
    return !image_path.empty() || settings.CDDrive == kImageFileDrive;
}

bool LookAtDisc(LPerson& person, BurnOrder& order)
{
    ThreadGetCapacity look;
    const std::string device = GetDriveDevice(order.settings.CDDrive);
    const bool was_in_use = RecorderLock::IsHeldByOther(device);
    const LTaskResult result = person.Watch({.title = "Getting Disc details", .run = [&](LTaskProgress& progress) {
                                                 LoadDisc(progress, order.settings);
                                                 look.Ask(order.settings.CDDrive, {});
                                                 return LResultOfWait(progress.WaitForSignalForever(look.Finished()));
                                             }});
    if (result == LTaskResult::Done) {
        order.disc = look.Result();
        const bool is_of_other = was_in_use || RecorderLock::IsHeldByOther(device); // who has begun meanwhile
        order.expected = is_of_other ? DiscIdentity() : order.disc.identity;
        if (order.show_disc)
            order.show_disc(order);
    }
    return result == LTaskResult::Done;
}

bool ShowDisc(LPerson& person, BurnOrder& order)
{
    return order.IsForImage() || LookAtDisc(person, order);
}

static constexpr const char* kOnlyReads = "The chosen drive can only read discs. Burning needs a recorder.";

// Why no disc will do there, or nobody can tell which one it is; empty when the drive isn't the reason.
static std::string FindFaultOfDrive(LTaskProgress& progress, int drive)
{
    if (OnlyReads(drive))
        return LFormat("\n\n%s", kOnlyReads);
    const auto disc = AskDrive(progress, [device = GetDriveDevice(drive)] { return ReadDiscState(device); });
    return disc && IsOutOfReach(disc->error) ? LFormat("\n\n%s.", BurnErrorCode::GetCodeMessage(disc->error.code))
                                             : std::string();
}

bool WaitForOtherDisc(LPerson& person, const BurnOrder& order, int source_drive,
    const std::function<bool(LTaskProgress& progress)>& holds_other)
{
    const int drive = order.settings.CDDrive;
    while (drive == source_drive || person.IsThere()) {
        std::string fault;
        const auto look = [&](LTaskProgress& progress) {
            LoadDisc(progress, order.settings);
            const bool is_other = holds_other(progress);
            if (!is_other) {
                fault = FindFaultOfDrive(progress, drive);
                MoveTray(progress, drive, false);
            }
            return progress.IsCancelled() ? LTaskResult::Cancelled : is_other ? LTaskResult::Done : LTaskResult::Failed;
        };
        const LTaskResult result = person.Watch({.title = "Looking at the disc", .run = look});
        if (result != LTaskResult::Failed)
            return result == LTaskResult::Done;
        constexpr int kContinue = 0, kCancel = 1;
        const std::string text = "Please insert the disc to write to. It must be neither the copied one, nor a copy of "
                                 "it, nor one that the drive can't read." +
                                 fault;
        if (person.Ask(
                {.text = text, .caption = "Copy Disc", .buttons = {"Continue", "Cancel"}, .if_nobody = kCancel}) !=
            kContinue)
            return false;
    }
    return true;
}

bool TurnToCopyTarget(BurnOrder& order, std::optional<RecorderLock>& source)
{
    if (!order.copy_target)
        return true;
    order.copy_target->FindChosenDrive();
    if (order.copy_target->AbsentDrive)
        return false;
    static_cast<LDriveChoice&>(order.settings) = *order.copy_target;
    source.reset();
    return true;
}

BurnErrorCode WriteCopy(
    LPerson& person, BurnOrder& order, DataBurnJob& job, const std::string& title, const char* stop_question)
{
    job.is_attended = person.IsThere();
    const bool is_disc = job.output_path.empty();
    const auto write = [&](LTaskProgress& progress) {
        if (is_disc)
            LoadDisc(progress, job.settings);
        return WriteDataDisc(progress, job);
    };
    return Write(person, order, job,
        {.title = title,
            .run = write,
            .tells_time_left = true,
            .writes_disc = is_disc,
            .stop_question = is_disc ? stop_question : kStopImageQuestion,
            .would_ruin_now = [&job, is_disc] { return !is_disc || *job.is_writing; }});
}

BurnErrorCode WriteCopy(LPerson& person, BurnOrder& order, AudioCdBurnJob& job, const std::string& title)
{
    if (!FindDriveFor(job, order))
        return kDriveNotResponding;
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
    return Write(person, order, job,
        {.title = title,
            .run = [&job](LTaskProgress& progress) { return WriteAudioCd(progress, job); },
            .tells_time_left = true,
            .writes_disc = true,
            .stop_question = "Do you want to abort the burn, if you do the disc will be unusable?",
            .would_ruin_now = [&job] { return job.is_writing->load(); }});
}

static std::string DescribeCopy(int copy, int copies)
{
    return LFormat("copy %d of %d; the ones before it are complete", copy, copies);
}

// The good copies before a bad one would be made again otherwise, or thrown away with it.
static BurnErrorCode NameCopy(BurnErrorCode result, int copy, int copies)
{
    if (copy > 1 && result != kNoErrors && result != kCanceled) {
        const std::string note = DescribeCopy(copy, copies);
        if (result == kVerificationFailed && result.message.empty()) // its message is shown alone
            result.message = BurnErrorCode::GetCodeMessage(result.code);
        result.message = result.message.empty() ? note : LFormat("%s (%s)", result.message, note);
    }
    return result;
}

// The folder of temporary files may have been cleaned or unplugged.
static bool IsWorkLost(const BurnErrorCode& result)
{
    return result == kImageNotRead || result == kAudioUnreadable || result == kFileChanged;
}

static std::string DescribeFailedDisc(const BurnErrorCode& result, const ReadyWork& work, const std::string& note)
{
    // The message of the others is in the drive's own words.
    const bool helps_to_choose =
        result == kDoesNotFit || result == kWrongDisc || result == kWrongDrive || result == kDiscAlreadyBurned;
    std::string reason = BurnErrorCode::GetCodeMessage(result.code);
    if (result == kVerificationFailed && !result.message.empty())
        reason = result.message;
    else if (helps_to_choose && !result.message.empty())
        reason += " - " + result.message;
    if (reason.ends_with('.'))
        reason.pop_back();
    if (!note.empty())
        reason += " (" + note + ")";
    return LFormat("%s.\n\nBurn failed, would you like to insert a new disc and try again?%s", reason,
        work.can_be_image ? "\n\nIf you have none, press Retry and choose Image File: it can be burned later." : "");
}

static std::string DescribeFailedImage(const BurnErrorCode& result, const ReadyWork& work)
{
    return LFormat("%s - %s\n\nWould you like to choose where the image file goes and try again? %s",
        BurnErrorCode::GetCodeMessage(result.code), result.message, work.is_kept);
}

// Escape is soon pressed once too often, and hours of work are gone.
static bool GivesUp(LPerson& person, const ReadyWork& work)
{
    constexpr int kDiscard = 0, kCancel = 1;
    return person.Ask({.text = work.give_up,
               .caption = work.caption,
               .buttons = {"Discard", "Cancel"},
               .by_return = kCancel,
               .if_closed = kDiscard}) == kDiscard; // with the window: nobody can answer any more
}

// After a disc that could not be written or was stopped, or an image file whose disk has filled up meanwhile or was
// unplugged: for another one the work need not be done again.
static bool AskToWriteAgain(
    LPerson& person, bool was_for_image, const BurnErrorCode& result, const ReadyWork& work, const std::string& note)
{
    const bool is_for_place = result == kNoHardDriveSpace || result == kImageNotWritten;
    if (!person.IsThere() || result == kNoErrors)
        return false;
    if (result == kCanceled) // it was told that the disc would be lost, and nothing of the work
        return !GivesUp(person, work);
    if (was_for_image && !is_for_place)
        return false;
    constexpr int kRetry = 0;
    do {
        if (person.Ask(
                {.text = was_for_image ? DescribeFailedImage(result, work) : DescribeFailedDisc(result, work, note),
                    .caption = "Confirmation",
                    .buttons = {"Retry", "Cancel"}}) == kRetry)
            return true;
    } while (!GivesUp(person, work));
    return false;
}

// False when the person wants no more copies; no answer when nobody is there. fault: why the disc in the drive is none.
static std::optional<bool> AskForNextDisc(LPerson& person, const BurnOrder& order, int copy, const std::string& fault)
{
    constexpr int kContinue = 0, kNobody = -1;
    constexpr const char* kText = "Please insert a new disc to burn";
    for (;;) {
        const int answer = person.Ask({.text = fault.empty() ? kText : LFormat("%s\n\n%s.", kText, fault),
            .caption = LFormat("Ready to burn copy %d", copy),
            .buttons = {"Continue", "Cancel"},
            .if_nobody = kNobody});
        if (answer == kNobody)
            return {};
        if (answer == kContinue || !order.ready_work || GivesUp(person, *order.ready_work))
            return answer == kContinue;
    }
}

BurnErrorCode WriteCopies(LPerson& person, BurnOrder& order, const std::function<BurnErrorCode(bool choose)>& write_one)
{
    bool choose = person.IsThere();
    BurnErrorCode last_copy;
    for (int copy = 1;;) {
        FindDriveAgain(order); // before anybody looks at the disc for the next copy
        BurnErrorCode result = write_one(choose);
        const bool can_be_kept = order.ready_work && !IsWorkLost(result);
        // Drives that can't write don't know an empty disc, and no other one would help.
        const bool knows_no_empty_disc = result == kDiscNotEmpty || result == kNoDisc || result == kDiscUnreadable;
        const bool is_reader = knows_no_empty_disc && !order.IsForImage() && OnlyReads(order.settings.CDDrive);
        const bool can_choose_again = result == kDiscNotEmpty && person.IsThere(); // films may be encoded already
        if (is_reader && !can_choose_again)
            result = BurnErrorCode(kWrongDrive, "it can only read discs");
        if (can_choose_again) {
            // The person may allow erasing it, or put another one in.
            person.Ask({.text = is_reader ? kOnlyReads
                                          : "The inserted disc is not empty. Insert an empty disc, or a rewritable one "
                                            "and tick \"Erase a rewritable disc that is not empty\".",
                .caption = "Orvelle Disc Burning",
                .kind = LQuestion::Kind::Warning});
            choose = true;
            continue;
        }
        // Whoever presses Return once too often has put in no other disc.
        const bool is_old_disc = copy > 1 && result == kDiscAlreadyBurned;
        if (!is_old_disc) {
            if (result != kNoErrors || order.IsForImage() || order.copies <= 1) {
                const int copies = copy - 1 + order.copies;
                const std::string note = copy > 1 ? DescribeCopy(copy, copies) : "";
                if (!can_be_kept || !AskToWriteAgain(person, order.IsForImage(), result, *order.ready_work, note))
                    return NameCopy(result, copy, copies);
                order.image_path.clear();         // is asked for again
                order.disc = {};                  // the next one may have other speeds
                order.settings.EraseCDRW = false; // was meant for the disc before
                choose = true;
                continue;
            }
            last_copy = result;
            copy++;
            order.settings.Copies = --order.copies; // as whoever chooses again finds it
        }
        choose = false;
        order.expected.reset();
        const std::string fault =
            is_old_disc ? LFormat("%s - %s", BurnErrorCode::GetCodeMessage(result.code), result.message) : "";
        const std::optional<bool> goes_on = AskForNextDisc(person, order, copy, fault);
        if (!goes_on)
            return BurnErrorCode(kDiscNotEmpty, LFormat("copy %d needs a new disc", copy));
        if (!*goes_on)
            return last_copy;
    }
}

// What can be done with discs besides burning the compilation. Each answers how it ended; code 1 also when the person
// does not want to go on.

#include "app/burn_result_dialog.h"
#include "app/main_dialog.h"
#include "discrec/burnui/burn_settings_dialog.h"
#include "discrec/burnui/select_burner_dialog.h"
#include "discrec/driver/drive_list.h"
#include "discrec/driver/drive_question.h"
#include "discrec/filesystems/disc_image_reader.h"
#include "discrec/writejobs/data_disc_job.h"
#include "discrec/writejobs/disc_track_info.h"
#include "discrec/writejobs/erase_job.h"
#include "discrec/writejobs/save_image_job.h"
#include "foundation/files/file.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "platform/optical/disc_reader.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/percent_progress_dialog.h"
#include "windows/file_panels.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <system_error>
#include <unistd.h>

using namespace std::string_view_literals;

namespace {

// Bytes of user data in one block of a data disc. Image sizes and the pieces compared in
// HoldsOtherDisc are counted in it.
constexpr uint64_t kBlock = 2048;

uint64_t SizeOfImage(const DiscTrackInfo& info)
{
    // Widened before the multiplication: 2,295,104 blocks give 4,700,372,992 bytes, which 32 bits
    // cannot hold.
    return uint64_t(info.block_count) * kBlock;
}

// Gives 0 when the size cannot be read, so a missing file looks the same as an empty one.
uint64_t SizeOfFile(const std::string& path)
{
    std::error_code ignored;
    const auto size = std::filesystem::file_size(path, ignored);
    return ignored ? 0 : size;
}

void TellError(LPerson& person, const char* text)
{
    person.Ask({.text = text, .caption = "Orvelle Disc Burning", .kind = LQuestion::Kind::Error});
}

} // namespace

// Reads what is in the drive; a message tells what makes a disc unfit to be read.
static BurnErrorCode ExamineSource(
    LPerson& person, DiscTrackInfo& info, const char* blank_text, const char* protected_text)
{
    // The end of the data is looked for only once the track details have been read; otherwise the
    // first failure or cancellation is passed on as it is.
    const LTaskResult result = person.Watch({.title = "Getting Disc details", .run = [&info](LTaskProgress& progress) {
                                                 LoadDisc(progress, LDiskBurnSettings());
                                                 const LTaskResult read = ReadDiscTrackInfo(progress, info);
                                                 return read == LTaskResult::Done ? FindDataEnd(progress, info) : read;
                                             }});
    // Shows the message and hands back the code, so callers just return what they get and do not
    // tell the error a second time.
    const auto refuse = [&](int code, const char* text) {
        TellError(person, text);
        return BurnErrorCode(code);
    };
    if (result == LTaskResult::Failed)
        return refuse(info.result.code, BurnErrorCode::GetCodeMessage(info.result.code));
    // The person knows about a cancellation, so it is the one bad ending without a message.
    if (result == LTaskResult::Cancelled)
        return kCanceled;
    if (info.media == MediaType::NoDisc)
        return refuse(kNoDisc, "There is no disc in the selected drive");
    // A null text means that the caller accepts protected discs, as SaveBootSectors does.
    if (info.is_copy_protected && protected_text)
        return refuse(kCopyProtected, protected_text);
    if (info.is_blank)
        return refuse(kDiscUnreadable, blank_text);
    return kNoErrors;
}

// The drive that a tool reads from. It stays the chosen one.
bool MainDialog::ChooseDrive(const char* title)
{
    // Without a person the dialog is skipped and the drive from the saved settings is used.
    if (m_person->IsThere() && !SelectBurnerDialog::DoModal(ContentView(), title))
        return false;
    // Tools must read CDDrive after this call, not before: the settings are loaded afresh here,
    // and the displays that depend on the drive follow.
    m_burn_settings.Load();
    OnDriveChanged();
    StartCapacityThread();
    return true;
}

void MainDialog::OpenOrCloseDrive(bool close)
{
    LProgressDialog window(close ? "Load Disc Into Drive" : "Eject Disc From Drive");
    window.Run(ContentView(), [close, drive = m_burn_settings.CDDrive](LTaskProgress& progress) {
        // The outcome goes only to the progress window. The capacity is looked up again either
        // way, since the tray may have moved.
        return MoveTray(progress, drive, close) ? LTaskResult::Done : LTaskResult::Failed;
    });
    StartCapacityThread();
}

// Checks the drive, the disc and the target path in that order before anything is written. An
// empty path means that the person is asked for one.
BurnErrorCode MainDialog::CreateIsoFromDisc(const std::string& given_path)
{
    if (!ChooseDrive("Select the Drive to Read From") || !AskToOverwrite(given_path))
        return kCanceled;
    DiscTrackInfo info{.drive = m_burn_settings.CDDrive};
    BurnErrorCode result = ExamineSource(*m_person, info, "The source disc is blank so an ISO image cannot be created",
        "The disc in the drive is copyrighted, an ISO image cannot be created");
    if (!(result == kNoErrors))
        return result;

    // The image is made of plain data blocks, so a disc with even one audio track is turned down.
    if (info.HasAudioTrack()) {
        TellError(*m_person, BurnErrorCode::GetCodeMessage(kMixedDisc));
        return kMixedDisc;
    }

    DiscToFileJob job{.drive = info.drive, .path = given_path};
    if (job.path.empty()) {
        job.path = "newiso.iso";
        // With nobody there to name a file, the run ends as kImageNotCreated; kCanceled is kept
        // for a person who backs out.
        if (!m_person->IsThere() || !AskImageFilePath("Create ISO Image", job.path, SizeOfImage(info)))
            return m_person->IsThere() ? kCanceled : kImageNotCreated;
    }
    BeginDriveJob();
    LPercentProgressDialog window("Create ISO Image", {});
    // The lambda's value only steers the window. What the caller gets is the code that
    // SaveDiscImage leaves in the job.
    window.Run(ContentView(), [&job](LTaskProgress& progress) { return SaveDiscImage(progress, job); });
    OnDriveChanged();
    if (m_person->IsThere())
        ShowBurnResult(ContentView(), "The image file has been successfully created.", job.result, kDiscImage);
    return job.result;
}

// copied_from is the drive that the image was just read from when a disc is being copied, and
// empty when an existing image is burnt. It changes the texts, the proposed file name and whether
// a change of discs is awaited.
BurnErrorCode MainDialog::WriteIsoToDisc(std::string path, const char* title, std::optional<int> copied_from)
{
    if (path.empty()) {
        // The folder is both the place where the panel opens and its answer, and is saved only
        // after a file was picked.
        std::string folder = LSettings::GetString("Settings", "SaveAsDir", LGetDocumentsFolder());
        if (!m_person->IsThere() || !LBrowseForFile(ContentView(), path, "Select an ISO Image to burn", folder,
                                        "ISO Image (*.iso,*.img)"sv, "iso"))
            return m_person->IsThere() ? kCanceled : kImageNotRead;
        LSettings::SetString("Settings", "SaveAsDir", folder);
    }
    BurnOrder order = BeginBurning();
    // One order serves all copies: what WriteIsoOnce puts in it when choose is true still holds
    // for calls where choose is false. EndBurning must follow on every outcome, so nothing returns
    // in between.
    const BurnErrorCode result = WriteCopies(
        *m_person, order, [&](bool choose) { return WriteIsoOnce(order, choose, path, title, copied_from); });
    EndBurning(order);
    // An empty image_path means that a real disc was written. A copy that went to a file gets the
    // image message instead.
    if (m_person->IsThere())
        ShowBurnResult(ContentView(),
            copied_from && order.image_path.empty() ? "Copy has completed successfully. The disc is now ready for use."
                                                    : "The image file has been successfully written.",
            result, kDiscImage);
    return result;
}

BurnErrorCode MainDialog::WriteIsoOnce(
    BurnOrder& order, bool choose, const std::string& path, const char* title, std::optional<int> copied_from)
{
    if (choose) {
        if (!ChooseBurnSettings(order, {.disk_type = kDiscImage, .verb = "Burn Target", .disc_in_drive = m_disc.media}))
            return kCanceled;
        // This drive number stands for a file instead of a burner, so a path is needed too. A copy
        // is offered as "copy.iso" because its source has a random temporary name.
        if (order.settings.CDDrive == kImageFileDrive &&
            !ChooseImageTarget(
                order.image_path, copied_from ? "copy.iso" : LGetFileTitle(path) + "-copy.iso", SizeOfFile(path)))
            return kCanceled;
    }
    // Stands outside the block above so that it runs for each copy, also when no settings are
    // asked for. Writing to a file needs no other disc. Without a person, a failure here is
    // reported as kDiscNotEmpty.
    if (copied_from && order.image_path.empty() && !WaitForOtherDisc(order.settings, *copied_from, path))
        return m_person->IsThere() ? kCanceled : kDiscNotEmpty;
    DataBurnJob job(m_compilation->files, order.image_path, kDiscImage);
    // The data comes from this image, although the job is also handed the compilation's files.
    job.SetSourceImage(path);
    return WriteCopy(*m_person, order, job, title, "Are you sure you wish to cancel, any disc may be unusable?");
}

BurnErrorCode MainDialog::SaveBootSectors(const std::string& given_path)
{
    if (!ChooseDrive())
        return kCanceled;
    DiscTrackInfo info{.drive = m_burn_settings.CDDrive};
    BurnErrorCode result =
        ExamineSource(*m_person, info, "The source disc is blank so an ISO image cannot be created", nullptr);
    if (!(result == kNoErrors))
        return result;
    // With no path given, "boot.bin" is what the panel starts from; a given path is used without
    // asking.
    DiscToFileJob job{.drive = info.drive, .path = given_path.empty() ? "boot.bin" : given_path};
    // The size is in bytes, as SizeOfImage gives it for whole discs: 16384 is eight blocks of
    // 2048.
    if (given_path.empty() && !AskImageFilePath("Boot Sector File", job.path, 16384))
        return kCanceled;
    LProgressDialog window("Create Boot Sector File");
    window.Run(ContentView(), [&job](LTaskProgress& progress) { return ExtractBootSectors(progress, job); });
    if (m_person->IsThere())
        ShowBurnResult(
            ContentView(), "The image file has been successfully created.", job.result, m_compilation->disk_type);
    return job.result;
}

// Uses the drive already chosen and does not ask for one. confirm asks the person before erasing;
// leave_in_drive keeps the disc in even when the settings say to eject.
BurnErrorCode MainDialog::EraseDisc(bool confirm, bool leave_in_drive)
{
    DiscTrackInfo info{.drive = m_burn_settings.CDDrive};
    LProgressDialog look("Getting Disc details");
    look.Run(ContentView(), [&info](LTaskProgress& progress) { return ReadDiscTrackInfo(progress, info); });
    // The code in info decides, not the window's result. A cancellation goes back to the caller
    // without a message.
    if (!(info.result == kNoErrors)) {
        if (!(info.result == kCanceled))
            TellError(*m_person, BurnErrorCode::GetCodeMessage(info.result.code));
        return info.result;
    }
    // The media type is known only after the disc was read, so this cannot be tested earlier. It
    // stands before the question so that nobody confirms what cannot be done.
    if (!IsErasableMedia(info.media)) {
        m_person->Ask({.text = "Disc type must be rewritable in order to be erased.",
            .caption = "Invalid Disc Type",
            .kind = LQuestion::Kind::Error});
        return kNotRewritable;
    }
    // Cancel is the default button here, so a hasty Return does not erase the disc.
    if (confirm && m_person->IsThere() &&
        !LAskTwoButtonsSecondDefault(ContentView(),
            "Orvelle Disc Burning will now quick erase the loaded re-writable disc. Once this operation has started, "
            "the "
            "disc will become unreadable.  Do you wish to proceed?",
            "Erase Re-writable disc", "Erase", "Cancel"))
        return kCanceled;

    BeginDriveJob();
    EraseJob job{.drive = info.drive, .everything = m_burn_settings.FullErase};
    LPercentProgressDialog window("Erase Disc", {});
    window.Run(ContentView(), [&](LTaskProgress& progress) {
        const LTaskResult erased = EraseDiscDR(progress, job);
        // Ejects after a failed erase as well. The result was kept beforehand, so trouble with the
        // tray does not change it.
        if (!leave_in_drive && m_burn_settings.CDLoadEject)
            MoveTray(progress, info.drive, false);
        return erased;
    });
    OnDriveChanged();
    StartCapacityThread();
    // Success is not announced; only failures open the result window.
    if (m_person->IsThere() && !(job.result == kNoErrors))
        ShowBurnResult(ContentView(), "", job.result, m_compilation->disk_type);
    return job.result;
}

// Whether the disc in the drive isn't the one that the image was read from: it is blank, or could be read and is
// different. What can't be read may be the source with a fingerprint on it. Discs without an ISO 9660 file system begin
// alike: what tells them apart stands behind block 256.
static bool HoldsOtherDisc(LTaskProgress& progress, int drive, const std::string& image)
{
    // Compares up to 512 blocks, which is 1 MiB, in 32 pieces of 16 blocks or 32 KiB. The end must
    // stay well above 256, or two UDF discs could look the same. ISO 9660 volume descriptors begin
    // at block 16.
    constexpr int kAtOnce = 16, kEnd = 512, kDescriptors = 16;
    // The question holds copies of its inputs and a share of this flag, so it stays valid even if
    // it outlasts this call. It starts as false: whatever goes wrong later, the disc counts as the
    // source.
    auto is_other = std::make_shared<bool>(false);
    AskDrive(progress, [is_other, device = GetDriveDevice(drive), image] {
        platform::DiscState state;
        platform::ScsiDevice disc;
        LFile file;
        // Leaves the answer at false, so a disc that cannot be examined is never taken for a
        // different one.
        if (askForDisc(device, state) != platform::DriveAnswer::answered || !disc.open(device) || !file.Open(image))
            return;
        *is_other = state.isBlank;
        // A last track that begins after block 0 shows that something was written before it, as on
        // a disc with several sessions.
        const bool has_sessions = !state.tracks.empty() && state.tracks.back().start > 0;
        for (int block = 0; block < kEnd && !*is_other; block += kAtOnce) {
            std::vector<uint8_t> in_image(kAtOnce * kBlock);
            // Near the end of a short image the piece shrinks to what was read; an empty piece
            // ends the comparison with no difference found.
            in_image.resize(file.Read(in_image.data(), in_image.size()));
            if (in_image.empty())
                break;
            // Skips blocks 16 to 31 only; the loop goes on at 32. Comparing them would make such a
            // source look like another disc.
            if (has_sessions && block == kDescriptors)
                continue; // an image has those of the last session there
            // Has the size of the image's piece, so both sides compare equally long. A failed read
            // counts as no difference, and the next piece is tried.
            std::vector<uint8_t> on_disc(in_image.size());
            *is_other = readDataBlocks(disc, block, on_disc) && on_disc != in_image;
        }
    });
    return *is_other;
}

// With one drive, the source may still lie in it, or be put in again by mistake: it must never be written to.
bool MainDialog::WaitForOtherDisc(const LDiskBurnSettings& settings, int source_drive, const std::string& image)
{
    // With a different target drive the loop is never entered and writing may start at once.
    // Otherwise it repeats until another disc is found or somebody gives up.
    while (settings.CDDrive == source_drive) {
        LProgressDialog window("Looking at the disc");
        const LTaskResult result = window.Run(ContentView(), [&](LTaskProgress& progress) {
            LoadDisc(progress, settings);
            const bool is_other = HoldsOtherDisc(progress, source_drive, image);
            // Pushes out the source, or a disc that could not be told from it, so that the person
            // can change discs.
            if (!is_other)
                MoveTray(progress, source_drive, false);
            // Cancellation is looked at first, since a stopped check proves nothing. Failed here
            // means "not another disc yet" and leads to the question below.
            return progress.IsCancelled() ? LTaskResult::Cancelled : is_other ? LTaskResult::Done : LTaskResult::Failed;
        });
        if (result != LTaskResult::Failed)
            return result == LTaskResult::Done;
        // Without a person nobody can change the disc, so one look is all there is.
        if (!m_person->IsThere() ||
            !LAskTwoButtons(ContentView(), "Please insert the disc to write to.", "Copy Disc", "Continue", "Cancel"))
            return false;
    }
    return true;
}

// An empty file that no other user may read: what is on a disc may be meant for one person. Empty when there is none.
static std::string CreatePrivateImage(const std::string& folder)
{
    constexpr std::string_view kExtension = ".iso";
    std::string path = LMakePath(folder, "copyXXXXXX", kExtension);
    // mkostemps replaces the six X in place, which is why path must be writable, and creates the
    // file for its owner alone. The length 4 tells it to leave ".iso" at the end untouched.
    // O_CLOEXEC keeps the descriptor from programs started meanwhile.
    const int file = mkostemps(path.data(), int(kExtension.size()), O_CLOEXEC);
    if (file < 0)
        return {};
    // Only the descriptor is closed. The empty file stays and holds the name until SaveDiscImage
    // fills it.
    close(file);
    return path;
}

// Copies by way of a temporary image: the source is read completely first, then WriteIsoToDisc
// burns the file. This way one drive is enough, and several copies need only one reading.
BurnErrorCode MainDialog::CopyDisc()
{
    StopPlayback();
    if (!ChooseDrive("Select the Drive to Copy From"))
        return kCanceled;
    DiscTrackInfo info{.drive = m_burn_settings.CDDrive};
    BurnErrorCode result = ExamineSource(*m_person, info, "The source disc is blank so Orvelle cannot copy it",
        "The source disc is copyrighted and Orvelle cannot copy it");
    if (!(result == kNoErrors))
        return result;
    if (info.HasAudioTrack()) {
        TellNotYet("Copying discs with music");
        return kNotPossibleYet;
    }

    const std::string folder = LGetTempFolder();
    // The space is checked before the temporary file exists, so leaving here has nothing to
    // remove.
    if (m_person->IsThere() && CheckFreeSpace(false, SizeOfImage(info), folder) != Space::Enough)
        return kCanceled;
    // From here on the file exists unless the path is empty; every later way out has to pass the
    // unlink at the end.
    DiscToFileJob job{.drive = info.drive, .path = CreatePrivateImage(folder)};
    if (job.path.empty()) {
        result = BurnErrorCode(kImageNotCreated, LFormat("%s: %s", folder, strerror(errno)));
        if (m_person->IsThere())
            ShowBurnResult(ContentView(), "", result, kDiscImage);
        return result;
    }
    BeginDriveJob();
    LPercentProgressDialog window("Reading Source Disc", {});
    window.Run(ContentView(), [&](LTaskProgress& progress) {
        const LTaskResult saved = SaveDiscImage(progress, job);
        // Makes room for the target disc, but only after a complete read; after a failure the
        // source stays in.
        if (saved == LTaskResult::Done && m_burn_settings.CDLoadEject)
            MoveTray(progress, info.drive, false);
        return saved;
    });
    result = job.result;
    if (result == kNoErrors) {
        // A negative number means that no such drive was found. The name is cleared once used, so
        // a later copy does not go there unasked.
        if (const int target = FindDriveByName(m_image_target); target >= 0) {
            m_burn_settings.CDDrive = target; // named on the command line
            m_image_target.clear();
        }
        // The source drive is passed separately because CDDrive may by now be the target.
        // WaitForOtherDisc compares the two.
        result = WriteIsoToDisc(job.path, "Write Destination Copy", info.drive); // and tells how that went
    } else {
        OnDriveChanged();
        StartCapacityThread();
        if (m_person->IsThere())
            ShowBurnResult(ContentView(), "", result, kDiscImage);
    }
    // The image goes whether or not the burn succeeded, since it may hold private data and fill
    // the temporary folder.
    unlink(job.path.c_str());
    return result;
}

// Where an image file goes that is written instead of a disc, or of one.

#include "app/main_dialog.h"
#include "compilation/absent_disks.h"
#include "discrec/drives/drive_list.h"
#include "discrec/writejobs/image_check.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "foundation/threads/run_or_leave.h"
#include "platform/base/files.h"
#include "windows/content_view.h"
#include "windows/file_panels.h"
#include "windows/low_disk_space.h"

#include <optional>

void MainDialog::ChooseImageFile()
{
    if (m_compilation->disk_type == kAudioCd) {
        m_person->Ask({.text = "Orvelle Disc Burning does not support writing Audio CDs to an image file.",
            .caption = "Orvelle Disc Burning",
            .kind = LQuestion::Kind::Error});
        return;
    }
    m_burn_settings.CDDrive = kImageFileDrive;
    // Cleared along with choosing the image file, so that no absent drive is saved beside it.
    m_burn_settings.AbsentDrive.reset();
    m_burn_settings.Save();
    OnDriveChanged();
}

bool MainDialog::AcceptsAbsentDisk(const std::string& folder)
{
    constexpr bool kAlsoByHand = true;
    constexpr int kSave = 0, kAnother = 1;
    // The lambda holds its own copy of folder and so doesn't depend on this call's variables.
    const auto find = [folder](LTaskProgress&) { return AbsentDisks(kAlsoByHand).FindReasonAt(folder); };
    // No result from the search is treated like no reason: the folder is accepted without a
    // question.
    const std::string reason = LFindOrLeave(*m_person, "Looking at the folder", find).value_or("");
    // Return and an unattended run both choose the other folder, so saving there takes a
    // deliberate click.
    return reason.empty() ||
           m_person->Ask({.text = LFormat("%s: %s. What you save there now would lie on another disk, and be hidden as "
                                          "soon as that one is connected.",
                              folder, reason),
               .caption = "Disk Not Connected",
               .buttons = {"Save", "Another Folder"},
               .by_return = kAnother,
               .if_nobody = kAnother,
               .kind = LQuestion::Kind::Warning}) == kSave;
}

// Repeats the panel until a place passes every check or the person gives up. The checks run from
// the folder to the file: is its disk connected, is there room, and can this image be written at
// this path.
bool MainDialog::AskImageFilePath(const char* title, std::string& path, uint64_t needed_bytes)
{
    const std::string filter = LFormat("ISO Image (%s)", LGetFilePatterns(LFileKind::DiscImage));
    for (;;) {
        std::string folder = LSettings::GetString("Settings", "SaveAsDir", LGetDocumentsFolder());
        if (!LBrowseForSaveFile(ContentView(), path, title, folder, filter, "iso"))
            return false;
        LSettings::SetString("Settings", "SaveAsDir", folder);
        // Must come before CheckFreeSpace, which deletes unfinished files in the folder and would
        // measure the disk that stands in for the absent one.
        if (!AcceptsAbsentDisk(folder))
            continue;
        const Space space = CheckFreeSpace(true, needed_bytes, folder);
        if (space == Space::Cancelled)
            return false;
        if (space == Space::AnotherPlace)
            continue;
        const BurnErrorCode reason = FindReasonAgainstImage(*m_person, path, needed_bytes);
        if (reason == kNoErrors)
            return true;
        // A cancelled check ends the whole choice without a message, whereas any other reason is
        // shown and leads back to the panel.
        if (reason == kCanceled)
            return false;
        m_person->Ask({.text = reason.message, .caption = "Save Failed", .kind = LQuestion::Kind::Error});
    }
}

// A file that doesn't exist needs no question. For one that does, Return cancels, but with nobody
// to ask it is overwritten, so an unattended run goes on.
bool MainDialog::AskToOverwrite(const std::string& path)
{
    constexpr int kOverwrite = 0, kCancel = 1;
    return !LFileExists(path) ||
           m_person->Ask({.text = LFormat("The image file %s exists, do you want to overwrite it?", path),
               .caption = "Orvelle Disc Burning",
               .buttons = {"Overwrite", "Cancel"},
               .by_return = kCancel,
               .if_nobody = kOverwrite}) == kOverwrite;
}

// The command line may have named it.
bool MainDialog::ChooseImageTarget(std::string& path, const std::string& proposal, uint64_t needed_bytes)
{
    // A path that is given already skips the panel and the checks of AskImageFilePath; only
    // overwriting is asked about.
    if (!path.empty())
        return AskToOverwrite(path);
    // Set before the panel opens, so path doesn't tell whether somebody chose: callers must go by
    // the result.
    path = proposal;
    return AskImageFilePath("Select enter an ISO Image to create", path, needed_bytes);
}

MainDialog::Space MainDialog::CheckFreeSpace(bool offer_another_place, uint64_t needed_bytes, const std::string& folder)
{
    // Carries both findings out of one visit to the folder, so the person waits once for each
    // round.
    struct Room {
        bool is_writable = false;
        uint64_t bytes = 0;
    };
    for (;;) {
        const std::optional<Room> room =
            LFindOrLeave(*m_person, "Looking at the folder", [folder](LTaskProgress&) -> Room {
                // Comes first so that the space of the deleted files is counted in freeBytes; the
                // fields below are filled in the order they are written.
                platform::deleteUnfinished(folder);
                return {.is_writable = LCanWriteInFolder(folder), .bytes = platform::freeBytes(folder)};
            });
        // Without a result nothing is known about the folder, so this counts as a cancel and not
        // as a lack of space.
        if (!room)
            return Space::Cancelled;
        if (!room->is_writable) {
            m_person->Ask({.text = LFormat("Nothing can be written in the folder \"%s\".", folder),
                .caption = "Save Failed",
                .kind = LQuestion::Kind::Error});
            // Where another place can be offered, the caller's loop opens the panel again;
            // otherwise there is nowhere to go and the job ends.
            return offer_another_place ? Space::AnotherPlace : Space::Cancelled;
        }
        // Exactly enough is enough. With 4,000 bytes free and 4,700 needed the dialog opens; if
        // 5,000 are free after "try again", the next round returns here.
        if (room->bytes >= needed_bytes)
            return Space::Enough;
        const auto handle = offer_another_place ? LHandleLowDiskSpace : LHandleLowDiskSpaceNoRelocate;
        switch (handle(
            ContentView(), folder, "Save Failed", LDescribeLowDiskSpace(folder, needed_bytes, room->bytes))) {
        case LLowDiskSpaceAnswer::GiveUp:
            return Space::Cancelled;
        case LLowDiskSpaceAnswer::ChooseAnotherPlace:
            return Space::AnotherPlace;
        // The break leaves only the switch, so the loop examines the folder afresh, including
        // whether it can still be written.
        case LLowDiskSpaceAnswer::TryAgain:
        case LLowDiskSpaceAnswer::TryAgainAfterDeleting:
            break;
        }
    }
}

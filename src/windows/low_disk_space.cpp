/*
 * Asks the person what to do about a full disk, carries out the choice and tells the caller how to
 * go on. Both public handlers lead to Handle, which shows the question in a loop until a choice
 * gives an answer; refusing to empty the trash or opening the file manager brings the question
 * back. The helpers measure and empty the trash, delete temporary files and find the folder to
 * show.
 */
#include "windows/low_disk_space.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/work_folder.h"
#include "foundation/settings/usage_stats.h"
#include "foundation/system/open_url.h"
#include "foundation/threads/threaded_task.h"
#include "platform/base/files.h"
#include "windows/dialogs/choice_dialog.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"
#include "windows/trash.h"

using platform::View;

namespace {

enum Choice : int32_t {
    kEmptyTrash = 300,
    kAnotherPlace = 301,
    kExplore = 302,
    kTryAgain = 303,
    kDeleteTemporaryFiles = 304,
};

constexpr char kUsage[] = "LowDiskSpc";
// 30 days are 2,592,000 seconds; LDeleteOldFiles gets this as the age limit for the caches folder.
constexpr int64_t kOldAge = 30 * 24 * 60 * 60; // seconds

// Returns what DoModal gives, which Handle compares with the ids of Choice.
int32_t Ask(View* parent, std::string_view title, std::string_view message, bool offer_another_place)
{
    LChoiceDialog::Question question;
    question.title = "Low Disk Space";
    question.message = title;
    question.detail = message;
    question.choices = {
        {kEmptyTrash, "Empty recycle bin and try again",
            "Free up some space by emptying the recycle bin and try again"},
        {kDeleteTemporaryFiles, "Delete temporary files and try again",
            "Free up some space by deleting temporary files and try again"},
    };
    if (offer_another_place)
        question.choices.push_back({kAnotherPlace, "Choose a different location",
            "Choose another disk, such as a USB drive with sufficient free space"});
    question.choices.push_back(
        {kExplore, "Explore your hard drive", "Open the file manager to manually delete files and make more space"});
    question.choices.push_back({kTryAgain, "Try again", "Free up some space manually and try again"});
    question.defaultId = kTryAgain; // Return must not delete anything
    return LChoiceDialog(parent, std::move(question)).DoModal();
}

std::string FormatSize(uint64_t bytes)
{
    // Units are decimal: 250,000,000 bytes become "250.0 MB", and 1,500,000,000 bytes become "1.5
    // GB".
    return bytes < 1'000'000'000 ? LFormat("%.1f MB", bytes / 1e6) : LFormat("%.1f GB", bytes / 1e9);
}

// Nothing comes back from there, and the full disk may be another one.
bool AskToEmptyTrash(View* parent, const std::string& path)
{
    constexpr const char* kCaption = "Empty Trash";
    LTrashContent trash;
    // Every false from this function takes the person back to the choices in Handle.
    if (!LMeasureTrash(parent, path, trash))
        return false;
    if (trash.things == 0) {
        LMessageBox(parent, "There is nothing in the Trash.", kCaption).Run();
        return false;
    }
    // There are things in the trash at this point, so zero bytes means that none of them takes up
    // room on the disk of path.
    const std::string gain = trash.bytes == 0
                                 ? "It makes no room on the full disk, because it lies on another one."
                                 : LFormat("That makes %s free on the full disk.", FormatSize(trash.bytes));
    // Cancel is the default button, so Return doesn't empty the trash.
    return LAskTwoButtonsSecondDefault(parent,
        LFormat("Do you want to delete for good what is in the Trash (%d %s)? %s", trash.things,
            trash.things == 1 ? "item" : "items", gain),
        kCaption, "Empty Trash", "Cancel");
}

// On the full disk. In the home folder, when it lies there: what else is on that disk belongs to the system.
std::string FolderToMakeRoomIn(const std::string& path)
{
    std::string disk;
    // Climbs from path to its parents until one has a mount point. When a new folder inside
    // /Volumes/Disk doesn't exist yet, the next round asks about /Volumes/Disk itself. A path that
    // has run empty counts as the root.
    for (std::string there = path; disk.empty(); there = LGetFolderFromPath(there)) // not all of it may be there yet
        disk = platform::mountPoint(there.empty() ? "/" : there);
    const std::string home = LGetHomeFolder();
    // Equal mount points mean the same disk. Otherwise the top folder of the full disk is
    // returned.
    return platform::mountPoint(home) == disk ? home : disk;
}

void DeleteTemporaryFiles(View* parent)
{
    LProgressDialog window("Deleting Temporary Files");
    // Two steps share one progress window: first abandoned work on a thread, then old files in the
    // caches folder. The second runs whatever the first returns, and its result ends the task.
    window.Run(parent, [](LTaskProgress& progress) {
        LRunThreaded(progress, [](LTaskProgress&) { // films of many gigabytes
            LDeleteAbandonedWork();
            return LTaskResult::Done;
        });
        return LDeleteOldFiles(progress, LGetCachesFolder(), kOldAge);
    });
}

LLowDiskSpaceAnswer Handle(
    View* parent, const std::string& path, std::string_view title, std::string_view message, bool offer_another_place)
{
    for (;;) {
        // A break inside this switch leaves the switch but not the loop, so the question is asked
        // again. Leaving the loop takes a return.
        switch (Ask(parent, title, message, offer_another_place)) {
        case kEmptyTrash:
            if (!AskToEmptyTrash(parent, path))
                break;
            if (LEmptyTrash(parent))
                IncrementUsageStat(kUsage);
            SetLastFailure(kUsage, "EmptyRecycleBin");
            return LLowDiskSpaceAnswer::TryAgain;
        case kDeleteTemporaryFiles:
            DeleteTemporaryFiles(parent);
            IncrementUsageStat(kUsage);
            // This answer differs from TryAgain so that the caller can tell that files have been
            // deleted.
            return LLowDiskSpaceAnswer::TryAgainAfterDeleting;
        case kAnotherPlace:
            return LLowDiskSpaceAnswer::ChooseAnotherPlace;
        case kExplore:
            // The person makes room by hand there, while the question comes back at once to offer
            // another try.
            LShowInFileManager(FolderToMakeRoomIn(path));
            break;
        case kTryAgain:
            return LLowDiskSpaceAnswer::TryAgain;
        // Any result that isn't one of the ids above, such as that of a cancelled dialog, gives
        // up.
        default:
            SetLastFailure(kUsage, "NoFreeSpace");
            return LLowDiskSpaceAnswer::GiveUp;
        }
    }
}

} // namespace

LLowDiskSpaceAnswer LHandleLowDiskSpace(
    View* parent, const std::string& path, std::string_view title, std::string_view message)
{
    return Handle(parent, path, title, message, true);
}

LLowDiskSpaceAnswer LHandleLowDiskSpaceNoRelocate(
    View* parent, const std::string& path, std::string_view title, std::string_view message)
{
    return Handle(parent, path, title, message, false);
}

std::string LDescribeLowDiskSpace(const std::string& folder, uint64_t needed_bytes, uint64_t free_bytes)
{
    // With 1,500,000,000 bytes needed and 250,000,000 free, the text says that 1.5 GB are needed
    // and 250.0 MB are free.
    return LFormat("Save failed due to insufficient free space. %s are needed in \"%s\", and %s are free there.",
        FormatSize(needed_bytes), folder, FormatSize(free_bytes));
}

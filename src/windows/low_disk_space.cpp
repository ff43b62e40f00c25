#include "windows/low_disk_space.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/usage_stats.h"
#include "foundation/system/open_url.h"
#include "windows/dialogs/choice_dialog.h"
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
constexpr int64_t kOldAge = 30 * 24 * 60 * 60; // seconds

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

void DeleteTemporaryFiles(View* parent)
{
    LProgressDialog window("Deleting Temporary Files");
    window.Run(parent, [](LTaskProgress& progress) { return LDeleteOldFiles(progress, LGetCachesFolder(), kOldAge); });
}

LLowDiskSpaceAnswer Handle(
    View* parent, const std::string& path, std::string_view title, std::string_view message, bool offer_another_place)
{
    for (;;) {
        switch (Ask(parent, title, message, offer_another_place)) {
        case kEmptyTrash:
            if (LEmptyTrash(parent))
                IncrementUsageStat(kUsage);
            SetLastFailure(kUsage, "EmptyRecycleBin");
            return LLowDiskSpaceAnswer::TryAgain;
        case kDeleteTemporaryFiles:
            DeleteTemporaryFiles(parent);
            IncrementUsageStat(kUsage);
            return LLowDiskSpaceAnswer::TryAgainAfterDeleting;
        case kAnotherPlace:
            return LLowDiskSpaceAnswer::ChooseAnotherPlace;
        case kExplore:
            LRevealInFinder(LGetRootFolder(path));
            break;
        case kTryAgain:
            return LLowDiskSpaceAnswer::TryAgain;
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

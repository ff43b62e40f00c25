// Where an image file goes that is written instead of a disc, or of one.

#include "app/main_dialog.h"
#include "discrec/driver/drive_list.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "platform/base/files.h"
#include "windows/content_view.h"
#include "windows/file_panels.h"
#include "windows/low_disk_space.h"

using namespace std::string_view_literals;

void MainDialog::ChooseImageFile()
{
    if (m_disk_type == kAudioCd) {
        ShowErrorBox(
            "Orvelle Disc Burning does not support writing Audio CDs to an image file.", "Orvelle Disc Burning");
        return;
    }
    // The image file counts as a drive of its own, so choosing it is saved like a drive and
    // followed by OnDriveChanged.
    m_burn_settings.CDDrive = kImageFileDrive;
    m_burn_settings.Save();
    OnDriveChanged();
}

// Returns true only when a path was chosen and its folder can be written and has room for
// needed_bytes.
bool MainDialog::AskImageFilePath(const char* title, std::string& path, uint64_t needed_bytes)
{
    for (;;) {
        // Read anew in each round, so the panel starts in the folder stored by the round before.
        std::string folder = LSettings::GetString("Settings", "SaveAsDir", LGetDocumentsFolder());
        if (!LBrowseForSaveFile(ContentView(), path, title, folder, "ISO Image (*.iso,*.img)"sv, "iso"))
            return false;
        LSettings::SetString("Settings", "SaveAsDir", folder);
        const Space space = CheckFreeSpace(true, needed_bytes, folder);
        // Only AnotherPlace opens the panel again; Cancelled ends with false, also when the folder
        // can't be written.
        if (space != Space::AnotherPlace)
            return space == Space::Enough;
    }
}

// Passes when one of three things holds: no path is given, the file exists, or its folder can be
// written. The folder is tried last, so an existing target passes even where no new file could be
// made.
BurnErrorCode MainDialog::CheckImageTarget(const std::string& path)
{
    // What is there already may be a device, which is written in its place.
    if (path.empty() || LFileExists(path) || LCanWriteInFolder(LGetFolderFromPath(path)))
        return kNoErrors;
    return BurnErrorCode(kImageNotWritten, LFormat("%s: nothing can be written in this folder.", path));
}

MainDialog::Space MainDialog::CheckFreeSpace(bool offer_another_place, uint64_t needed_bytes, const std::string& folder)
{
    if (!LCanWriteInFolder(folder)) {
        ShowErrorBox(LFormat("Nothing can be written in the folder \"%s\".", folder), "Save Failed");
        return Space::Cancelled;
    }
    // Measures again after each answer, since the break below leaves only the switch. Free space
    // equal to needed_bytes is enough. If 3 GB are free and 4 GB needed, the person is asked until
    // 4 GB are free or another answer ends it.
    while (platform::freeBytes(folder) < needed_bytes) {
        switch (offer_another_place ? LHandleLowDiskSpace(ContentView(), folder)
                                    : LHandleLowDiskSpaceNoRelocate(ContentView(), folder)) {
        case LLowDiskSpaceAnswer::GiveUp:
            return Space::Cancelled;
        case LLowDiskSpaceAnswer::ChooseAnotherPlace:
            return Space::AnotherPlace;
        case LLowDiskSpaceAnswer::TryAgain:
        case LLowDiskSpaceAnswer::TryAgainAfterDeleting:
            break;
        }
    }
    return Space::Enough;
}

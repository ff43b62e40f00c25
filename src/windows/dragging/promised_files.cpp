#include "windows/dragging/promised_files.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/system/open_url.h"
#include "foundation/threads/run_or_leave.h"
#include "foundation/threads/threaded_task.h"
#include "platform/base/files.h"
#include "platform/base/system_facts.h"
#include "platform/ui/drag.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"
#include "windows/dragging/received_folders.h"
#include "windows/file_panels.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <unistd.h>
#include <utility>

namespace {

constexpr const char* kFolderSetting = "PasteboardPromisedFilesDestinationFolder";

// Of what has arrived: files by their paths below the folder.
using Sizes = std::map<std::string, uint64_t>;

Sizes LookInto(const std::string& folder)
{
    Sizes sizes;
    std::error_code error;
    for (std::filesystem::recursive_directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        std::error_code none; // a folder has no size
        sizes[entry->path()] = entry->is_regular_file(none) ? entry->file_size(none) : 0;
    }
    return sizes;
}

// False when the person has cancelled.
bool ChooseDestination(platform::View* parent, const std::string& folder, std::string& destination)
{
    constexpr int kCopy = 1, kCancel = 2;
    for (;;) {
        const int answer = LAskThreeButtons(parent,
            LFormat(
                "The source application will copy the files to this folder:\n\"%s\"\n\nThey stay there until Orvelle "
                "is closed, or for good once they are saved in a project.\n\nClick \"Copy\" to proceed. "
                "You may optionally choose to move them to a different folder. Click \"Move to folder\" to select "
                "the location for this.",
                folder),
            "Source Application Destination Folder", "Copy", "Cancel", "Move to folder...");
        if (answer == kCopy || answer == kCancel)
            return answer == kCopy;
        if (LBrowseForFolder(parent, destination, "Select Destination Folder", {},
                LSettings::GetString("Settings", kFolderSetting, folder))) {
            LSettings::SetString("Settings", kFolderSetting, destination);
            return true;
        }
        destination.clear();
    }
}

std::vector<std::string> FilesIn(const std::string& folder)
{
    std::vector<std::string> files;
    LFolderIterator entry;
    for (bool more = entry.Open(folder); more; more = entry.Next())
        files.push_back(entry.Path());
    return files;
}

void MoveFiles(LTaskProgress& progress, std::vector<std::string>& files, const std::string& destination)
{
    progress.SetText("Moving files...", 0);
    for (std::string& file : files) {
        std::string target = LMakePath(destination, LGetFileNameFromPath(file));
        if (access(target.c_str(), F_OK) == 0) {
            const std::string taken = target;
            target = LMakeUniquePath(destination, LGetFileTitle(file), LGetFileExtension(file));
            progress.ShowError(
                LFormat("\"%s\" already exists in the target folder. It will be renamed to \"%s\"", taken, target));
        }
        if (LMove(file, target))
            file = target;
        else
            progress.ShowError(LFormat("Failed to move \"%s\" to \"%s\"", file, target));
    }
}

// Shotwell names each photo by eight bytes.
size_t CountPromised(const platform::Drag& drag)
{
    const std::string photos = "shotwell/media-id-atom";
    return std::ranges::count(drag.types, photos) ? drag.data(photos).size() / 8 : 0;
}

// What another program has unpacked or fetched for a while. Thunderbird deletes a dragged attachment after five minutes
// and an opened one when it ends, as archive managers do with all; KDE keeps files of servers and phones until the
// logout, and Evolution its attachments until the next day.
bool IsPassing(const std::string& file)
{
    constexpr std::string_view kPlaces[] = {"/dnd_file/", "/dnd_file-", "/tmp/pid-", "/tmp/mozilla_", "/tmp/evolution-",
        "/.fr-", "/tmp/ark-", "/tmp/xa-", "/kioexec/krun/"};
    return std::ranges::any_of(kPlaces, [&file](std::string_view place) { return file.find(place) != file.npos; });
}

// Many are called "image.png", and a film may go on in the file beside it. So each of their folders gets one here.
std::vector<std::string> CopyPassing(LTaskProgress& progress, std::vector<std::string> files, const std::string& folder)
{
    std::map<std::string, std::string> own_folders;
    for (std::string& file : files) {
        if (!IsPassing(file) || progress.IsCancelled())
            continue;
        std::string& own_folder = own_folders[LGetFolderFromPath(file)];
        if (own_folder.empty()) {
            own_folder = LMakePath(folder, std::to_string(own_folders.size()));
            LCreateFolder(own_folder);
        }
        const std::string copy = LMakePath(own_folder, LGetFileNameFromPath(file));
        if (LCopyFile(file, copy))
            file = copy;
    }
    if (progress.IsCancelled()) // nobody else knows of what has come since then
        LDeleteFolder(folder);
    return files;
}

} // namespace

LPromise LAcceptPromisedFiles(const platform::Drag& drag)
{
    if (!drag.savePromisedFiles)
        return {};
    LPromise promise{.folder = LCreateReceivedFolder(),
        .process = drag.promisingProcess,
        .open_files_before = platform::countOpenFiles(drag.promisingProcess),
        .count = CountPromised(drag)};
    if (promise.folder.empty())
        return promise;
    promise.saving = drag.savePromisedFiles(promise.folder);
    if (promise.saving)
        return promise;
    LDeleteReceivedFolder(promise.folder);
    return {};
}

LTaskResult LWaitForPromisedFiles(LTaskProgress& progress, const LPromise& promise)
{
    constexpr uint32_t kBetweenLooks = 1000;
    constexpr int kQuietLooks = 2;
    constexpr int kQuietLooksAtWork = 60;  // it may as well be a file manager that shows the folder
    constexpr int kQuietLooksForMore = 20; // a photo may have to be developed first
    progress.SetText("Waiting for files to be copied...", 0);
    progress.SetIndeterminate();
    Sizes known;
    for (int quiet = 0, enough = 1; quiet < enough;) {
        if (progress.Wait(kBetweenLooks))
            return LTaskResult::Cancelled;
        if (*promise.saving == platform::Saving::failed) {
            progress.ShowError("The source application has stopped before all was copied. Nothing is added.");
            return LTaskResult::Failed;
        }
        // Asked before the look, which then sees the last that they have written.
        const bool is_at_work = platform::isWorkedIn(promise.folder) ||
                                platform::countOpenFiles(promise.process) > promise.open_files_before;
        const int enough_at_rest = known.size() < promise.count ? kQuietLooksForMore : kQuietLooks;
        const int enough_before = std::exchange(enough, is_at_work ? kQuietLooksAtWork : enough_at_rest);
        const bool is_open =
            std::ranges::any_of(known, [](const auto& file) { return platform::isOpenToWrite(file.first); });
        Sizes now = LookInto(promise.folder);
        const bool is_underway = *promise.saving == platform::Saving::underway;
        // One program may make room for the next, after a long rest too.
        const bool has_changed = now != known || enough != enough_before;
        quiet = is_underway || is_open || now.empty() || has_changed ? 0 : quiet + 1;
        if (now.size() > known.size())
            progress.SetText(LGetFileNameFromPath(now.rbegin()->first), 1);
        known = std::move(now);
    }
    if (known.size() < promise.count)
        progress.ShowErrorF("Only %d of %d files have arrived. Of several with the same name, the source application "
                            "copies one. Drag the others by themselves.",
            known.size(), promise.count);
    // A project that names them is on the disk at once. When the power goes then, they have to be there, too.
    return LRunOrLeave(progress, [folder = promise.folder](LTaskProgress&) {
        platform::flushVolume(folder);
        return LTaskResult::Done;
    });
}

LTaskResult LReceivePromisedFiles(platform::View* parent, const LPromise& promise, std::vector<std::string>& files)
{
    const std::string& folder = promise.folder;
    files.clear();
    std::string destination;
    if (!ChooseDestination(parent, folder, destination)) {
        LDeleteReceivedFolder(folder);
        return LTaskResult::Cancelled;
    }
    LProgressDialog window("Getting Files From Source Application");
    const LTaskResult result = window.Run(parent, [&](LTaskProgress& progress) {
        const LTaskResult waited = LWaitForPromisedFiles(progress, promise);
        files = FilesIn(folder);
        if (waited == LTaskResult::Done && !destination.empty() && destination != folder)
            MoveFiles(progress, files, destination);
        return waited;
    });
    if (result != LTaskResult::Done) {
        LDeleteReceivedFolder(folder);
        files.clear();
        return result;
    }
    LHaveReceivedFolder(folder);
    if (rmdir(folder.c_str()) == 0) // all has moved
        LDeleteReceivedFolder(folder);
    if (files.size() < promise.count) // the person knows by now
        return result;
    if (LAskTwoButtons(parent,
            "Copying of files finished successfully. Would you like to see them in the file manager?",
            "Successful Copy From Source Application", "Show in file manager", "Cancel"))
        LShowInFileManager(destination.empty() ? folder : destination);
    return result;
}

bool LKeepPassingFiles(LPerson& person, std::vector<std::string>& files)
{
    const std::string folder = std::ranges::any_of(files, IsPassing) ? LCreateReceivedFolder() : "";
    if (folder.empty())
        return true;
    const auto kept = LFindOrLeave(person, "Copying files",
        [files, folder](LTaskProgress& progress) { return CopyPassing(progress, files, folder); });
    if (!kept) {
        LDeleteReceivedFolder(folder);
        return false;
    }
    files = *kept;
    LHaveReceivedFolder(folder);
    return true;
}

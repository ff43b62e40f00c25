/*
 * Measures and empties the trash folders of the volumes, with the work on a thread and a progress
 * window in front. Both tasks go through the folders that the platform names and ask the progress
 * object whether the person has cancelled. Emptying deletes the files before the entries that
 * describe them, so that what couldn't be deleted keeps its entry.
 */
#include "windows/trash.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/threads/threaded_task.h"
#include "platform/base/volumes.h"
#include "windows/dialogs/progress_dialog.h"

#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace {

// Reads the whole list before returning, so callers can delete entries without disturbing an open
// iterator.
std::vector<std::string> NamesIn(const std::string& folder)
{
    std::vector<std::string> names;
    LFolderIterator iterator;
    for (bool more = iterator.Open(folder); more; more = iterator.Next())
        names.push_back(iterator.Name());
    return names;
}

// What was deleted lies in "files"; for each entry, "info" tells where it came from.
bool EmptyFolder(LTaskProgress& progress, const std::string& trash)
{
    const std::string files = LMakePath(trash, "files");
    const std::string info = LMakePath(trash, "info");
    for (const std::string& name : NamesIn(files)) {
        if (progress.IsCancelled())
            return false;
        const std::string path = LMakePath(files, name);
        // Fails for a folder, which is then deleted with its contents. A symbolic link is removed
        // itself, not what it points to.
        if (unlink(path.c_str()) != 0)
            LDeleteFolderForce(path);
    }
    // Read again after deleting, since this list decides which entries stay and whether the folder
    // counts as emptied.
    const std::vector<std::string> left = NamesIn(files);
    for (const std::string& name : NamesIn(info)) {
        // "a.txt.trashinfo" belongs to "a.txt". An entry whose file was already missing is deleted
        // too.
        const std::string entry = name.substr(0, name.rfind(".trashinfo"));
        if (std::find(left.begin(), left.end(), entry) == left.end())
            unlink(LMakePath(info, name).c_str());
    }
    unlink(LMakePath(trash, "directorysizes").c_str()); // others make it anew
    return left.empty();
}

LTaskResult EmptyAll(LTaskProgress& progress)
{
    bool all = true;
    // No short circuit: after a failure in one folder, the others are still emptied.
    for (const std::string& trash : platform::trashFolders())
        all &= EmptyFolder(progress, trash);
    return progress.IsCancelled() ? LTaskResult::Cancelled : all ? LTaskResult::Done : LTaskResult::Failed;
}

// Of a file with several names, the others may lie elsewhere and keep it.
uint64_t BytesBelow(LTaskProgress& progress, const std::string& path, dev_t volume)
{
    struct stat facts;
    if (progress.IsCancelled() || lstat(path.c_str(), &facts) != 0 || facts.st_dev != volume)
        return 0;
    if (!S_ISDIR(facts.st_mode))
        return facts.st_nlink == 1 ? facts.st_blocks * 512 : 0;
    // Blocks are counted in units of 512 bytes. A folder of 8 blocks with a file of 16 makes 12288
    // bytes; a file with a second name adds nothing. As lstat doesn't follow links, a link counts
    // with its own blocks.
    uint64_t bytes = facts.st_blocks * 512;
    for (const std::string& name : NamesIn(path))
        bytes += BytesBelow(progress, LMakePath(path, name), volume);
    return bytes;
}

} // namespace

bool LMeasureTrash(platform::View* parent, const std::string& path_on_volume, LTrashContent& content)
{
    struct stat facts = {};
    for (std::string place = path_on_volume; stat(place.c_str(), &facts) != 0 && !place.empty();)
        place = LGetFolderFromPath(place); // a file that isn't there yet
    const auto measure = [&content, volume = facts.st_dev](LTaskProgress& progress) {
        for (const std::string& trash : platform::trashFolders()) {
            const std::string files = LMakePath(trash, "files");
            for (const std::string& name : NamesIn(files)) {
                // Counts top entries on all volumes, whereas the bytes come from the one volume.
                // Both are added to what the caller passed in, and a cancelled run leaves partial
                // sums.
                content.things++;
                content.bytes += BytesBelow(progress, LMakePath(files, name), volume);
            }
        }
        return progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
    };
    LProgressDialog window("Looking into the Trash");
    return window.Run(parent, [&measure](LTaskProgress& progress) {
        progress.SetIndeterminate();
        return LRunThreaded(progress, measure);
    }) == LTaskResult::Done;
}

bool LEmptyTrash(platform::View* parent)
{
    LProgressDialog window("Emptying Trash");
    return window.Run(parent, [](LTaskProgress& progress) {
        progress.SetIndeterminate();
        progress.SetText("Waiting for the file manager to empty the Trash folder...", 0);
        return LRunThreaded(progress, EmptyAll);
    }) == LTaskResult::Done;
}

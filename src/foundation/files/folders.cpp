/*
 * Copies, moves, clears and deletes files and folder trees. The helpers that delete or change
 * permissions go from one open folder descriptor to the next and don't follow links below the top,
 * so that they stay within the tree. Each level is read into a list before anything is done with
 * its entries. The public functions strip slashes or resolve links where that matters, and hand
 * over to these helpers.
 */
#include "foundation/files/folders.h"

#include "foundation/files/paths.h"
#include "platform/base/descriptor.h"
#include "platform/base/files.h"

#include <cerrno>
#include <cstdio>
#include <ctime>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

using platform::Descriptor;

namespace {

struct Entry {
    std::string name;
    mode_t mode; // of a link itself, not of what it leads to
    time_t changed;

    bool IsFolder() const { return S_ISDIR(mode); }
};

// False when the folder can't be read to its end.
bool ReadEntries(int folder, std::vector<Entry>& entries)
{
    // Opened anew through ".", since closedir closes the descriptor that it was given, while the
    // caller's must stay open. If openat fails, fdopendir gets -1 and returns null.
    const std::unique_ptr<DIR, int (*)(DIR*)> open(
        fdopendir(openat(folder, ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC)), [](DIR* d) { return d ? closedir(d) : 0; });
    if (!open)
        return false;
    for (;;) {
        errno = 0; // as at the end of the folder
        const dirent* const entry = readdir(open.get());
        if (!entry)
            return errno == 0;
        const std::string name = entry->d_name;
        struct stat facts;
        // An entry that is gone before its facts are read is left out, and doesn't count as a
        // failure.
        if (name != "." && name != ".." && fstatat(folder, entry->d_name, &facts, AT_SYMLINK_NOFOLLOW) == 0)
            entries.push_back({name, facts.st_mode, facts.st_mtime});
    }
}

// What can be read of them.
std::vector<Entry> EntriesOf(int folder)
{
    std::vector<Entry> entries;
    ReadEntries(folder, entries);
    return entries;
}

// A link that stands where a folder was a moment ago isn't followed either.
Descriptor OpenFolderIn(int parent, const std::string& name)
{
    return Descriptor(openat(parent, name.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
}

// Adds what the owner needs to the old permissions: a file with 0444 gets 0644, a folder with 0555
// gets 0755. The mask cuts off the bits for the type.
bool AllowUser(int parent, const std::string& name, mode_t old_mode)
{
    const mode_t more = S_ISDIR(old_mode) ? S_IRWXU : S_IRUSR | S_IWUSR;
    return fchmodat(parent, name.c_str(), (old_mode & 07777) | more, AT_SYMLINK_NOFOLLOW) == 0;
}

bool DeleteTree(int parent, const std::string& name, bool force)
{
    // Must come before the folder is opened: listing it needs the right to read, and deleting in
    // it the right to write. S_IFDIR brings no old permissions, so the folder gets 0700.
    if (force)
        AllowUser(parent, name, S_IFDIR);
    if (const Descriptor folder = OpenFolderIn(parent, name)) {
        for (const Entry& entry : EntriesOf(folder.number())) {
            if (entry.IsFolder())
                DeleteTree(folder.number(), entry.name, force);
            else
                unlinkat(folder.number(), entry.name.c_str(), 0);
        }
    }
    // Failures above need no count: whatever is left in the folder makes this fail, too.
    return unlinkat(parent, name.c_str(), AT_REMOVEDIR) == 0;
}

// With a slash at its end, a link would mean the folder that it leads to.
std::string WithoutSlashAtEnd(const std::string& path)
{
    // "photos//" becomes "photos". Of slashes alone nothing is left, as npos + 1 is 0.
    return path.substr(0, path.find_last_not_of('/') + 1);
}

bool IsLink(const std::string& path)
{
    struct stat facts;
    return lstat(path.c_str(), &facts) == 0 && S_ISLNK(facts.st_mode);
}

bool DeleteNamedFolder(const std::string& path, bool force)
{
    const std::string name = WithoutSlashAtEnd(path);
    // Empty for "/" also, so that the root is never deleted.
    if (name.empty())
        return false;
    // Of a link only the link goes; the folder that it leads to stays as it is.
    return IsLink(name) ? unlink(name.c_str()) == 0 : DeleteTree(AT_FDCWD, name, force);
}

bool MakeWritable(int parent, const std::string& name, mode_t mode)
{
    // Permissions are those of the target, which may lie outside the tree.
    if (S_ISLNK(mode))
        return true;
    // The folder comes before its entries, which can't be listed until it may be read.
    bool all = AllowUser(parent, name, mode);
    if (S_ISDIR(mode)) {
        const Descriptor folder = OpenFolderIn(parent, name);
        for (const Entry& entry : EntriesOf(folder.number()))
            all &= MakeWritable(folder.number(), entry.name, entry.mode);
    }
    return all;
}

bool CopyEntries(const std::string& source, const std::string& target)
{
    const Descriptor folder(open(source.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    std::vector<Entry> entries;
    bool all = folder && ReadEntries(folder.number(), entries);
    // With &= the rest is still copied after a failure, and the result is false all the same. So
    // it is when the source couldn't be read to its end.
    for (const Entry& entry : entries) {
        const std::string from = LMakePath(source, entry.name);
        const std::string to = LMakePath(target, entry.name);
        // A link in the target that has the name of a folder is refused, since the copy would land
        // wherever it leads.
        if (!entry.IsFolder())
            all &= platform::copyAll(from, to, LFileExists(to)); // only what replaces another must be safe at once
        else
            all &= !IsLink(to) && platform::createFolders(to) && CopyEntries(from, to);
    }
    return all;
}

// Deletes what was last changed at the limit or before, and then the folders that are empty. Files
// that can't be deleted are passed over: Done means that the walk came to its end, not that all is
// gone.
LTaskResult DeleteOldEntries(LTaskProgress& progress, int folder, time_t limit)
{
    progress.SetText("Please wait...", 0);
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    const std::vector<Entry> entries = EntriesOf(folder);
    // With 4 entries each has 0.25, and a folder in second place gets its part from 0.25 on. In an
    // empty folder this is infinite, but the loop that uses it doesn't run.
    const double share = 1.0 / entries.size();
    double done = 0;
    for (const Entry& entry : entries) {
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        if (entry.IsFolder()) {
            LSubTaskProgress part(progress, done, share);
            const Descriptor below = OpenFolderIn(folder, entry.name);
            // A folder that is locked elsewhere is in use and stays with all that is in it.
            // Otherwise the lock is held here while the folder is cleared and removed.
            const bool is_used = below && !platform::takeLock(below.number(), LOCK_EX | LOCK_NB);
            if (below && !is_used && DeleteOldEntries(part, below.number(), limit) == LTaskResult::Cancelled)
                return LTaskResult::Cancelled;
            if (!is_used)
                unlinkat(folder, entry.name.c_str(), AT_REMOVEDIR); // stays while something is in it
        } else if (entry.changed <= limit && !S_ISSOCK(entry.mode)) { // a socket stays as old as its listener
            unlinkat(folder, entry.name.c_str(), 0);
        }
        done += share;
        progress.SetProgress(done);
    }
    return LTaskResult::Done;
}

} // namespace

// True for folders, too. Links are followed, so one that leads nowhere counts as missing.
bool LFileExists(const std::string& path)
{
    return access(path.c_str(), F_OK) == 0;
}

bool LIsFolder(const std::string& path)
{
    struct stat facts;
    return stat(path.c_str(), &facts) == 0 && S_ISDIR(facts.st_mode);
}

bool LCanWriteInFolder(const std::string& path)
{
    // Only a real file shows it: permissions may allow what a disk mounted read-only refuses.
    // mkostemp writes the final name into this string, and unlink needs it.
    std::string probe = LMakePath(path, ".orvelle-XXXXXX");
    Descriptor file(mkostemp(probe.data(), O_CLOEXEC));
    if (!file)
        return false;
    file.reset(); // where Windows keeps the files, no open one can be deleted
    return unlink(probe.c_str()) == 0;
}

uint64_t LGetVolumeFreeSpace(const std::string& path)
{
    return platform::freeBytes(path);
}

std::string LGetMountPoint(const std::string& path)
{
    const std::string found = platform::mountPoint(path);
    // An absolute path lies at least below the root; for a relative one the result stays empty.
    return found.empty() && path.starts_with('/') ? "/" : found;
}

bool LCopyFile(const std::string& source, const std::string& target)
{
    return platform::copyAll(source, target);
}

bool LCopyFolder(const std::string& source, const std::string& target)
{
    std::error_code error;
    const std::string from = std::filesystem::canonical(source, error);
    // The target needn't exist yet, hence "weakly". This call may clear the error of the one
    // before, but then the source path is empty, and LIsFolder turns it down.
    const std::string to = std::filesystem::weakly_canonical(target, error);
    // A copy inside its own source would meet itself among the entries. The source itself as the
    // target counts as inside, too.
    const bool is_inside = LMakePath(to, "").starts_with(LMakePath(from, ""));
    if (error || !LIsFolder(from) || is_inside || !platform::createFolders(to))
        return false;
    const Descriptor volume = OpenFolderIn(AT_FDCWD, to); // learns what the disk fails to write from now on
    return volume && CopyEntries(from, to) && syncfs(volume.number()) == 0;
}

bool LMove(const std::string& source, const std::string& target)
{
    // Works only within one file system. Between two, the rest of the function copies, and deletes
    // the source once the copy has succeeded.
    if (rename(source.c_str(), target.c_str()) == 0)
        return true;
    if (!LIsFolder(source)) {
        if (!LCopyFile(source, target))
            return false;
        unlink(source.c_str());
        return true;
    }
    // The copy grows beside the target under a name of its own, so that the target's name never
    // stands for half a folder. If it fails, the part is deleted and the source stays.
    const std::string part = LMakeUniquePath(LGetFolderFromPath(target), LGetFileNameFromPath(target), ".part");
    if (!LCopyFolder(source, part) || rename(part.c_str(), target.c_str()) != 0) {
        LDeleteFolder(part);
        return false;
    }
    LDeleteFolder(source);
    return true;
}

bool LCreateFolder(const std::string& path)
{
    // False as well when anything has this path already.
    return !LFileExists(path) && platform::createFolders(path);
}

bool LMakeTreeWritable(const std::string& path)
{
    std::error_code error;
    // Links are resolved first, because MakeWritable passes over them. If that fails, the path is
    // empty and stat fails.
    const std::string real = std::filesystem::canonical(path, error);
    struct stat facts;
    return stat(real.c_str(), &facts) == 0 && MakeWritable(AT_FDCWD, real, facts.st_mode);
}

bool LDeleteFolder(const std::string& path)
{
    return DeleteNamedFolder(path, false);
}

bool LDeleteFolderForce(const std::string& path)
{
    return DeleteNamedFolder(path, true);
}

// Deletes the files and links that lie directly in the folder, then the folder. A folder within it
// stays and makes the result false, though the files are gone by then.
bool LDeleteFolderFiles(const std::string& path)
{
    const std::string name = WithoutSlashAtEnd(path);
    const Descriptor folder = OpenFolderIn(AT_FDCWD, name);
    if (!folder)
        return false;
    for (const Entry& entry : EntriesOf(folder.number())) {
        if (!entry.IsFolder())
            unlinkat(folder.number(), entry.name.c_str(), 0);
    }
    return rmdir(name.c_str()) == 0;
}

LTaskResult LDeleteOldFiles(LTaskProgress& progress, const std::string& folder, int64_t age_in_seconds)
{
    const Descriptor open_folder(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (!open_folder)
        return LTaskResult::Failed;
    // With an age of 3600, whatever was last changed an hour ago or earlier goes.
    return DeleteOldEntries(progress, open_folder.number(), time(nullptr) - age_in_seconds);
}

LTaskResult LDeleteOldFilesAndFolder(LTaskProgress& progress, const std::string& folder, int64_t age_in_seconds)
{
    const LTaskResult result = LDeleteOldFiles(progress, folder, age_in_seconds);
    if (result != LTaskResult::Done)
        return result;
    // Fails while something is left in the folder, as a newer file or a folder in use.
    return rmdir(folder.c_str()) == 0 ? LTaskResult::Done : LTaskResult::Failed;
}

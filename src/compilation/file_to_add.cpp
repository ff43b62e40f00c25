#include "compilation/file_to_add.h"

#include "compilation/absent_disks.h"
#include "discrec/filesystems/source_file.h"
#include "foundation/files/file.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/file_state.h"
#include "foundation/files/folder_iterator.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/natural_order.h"
#include "foundation/threads/run_or_leave.h"
#include "foundation/threads/time_limit.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"
#include "platform/optical/drives.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <future>
#include <map>
#include <sys/stat.h>
#include <unistd.h>

bool WantsCreationTime()
{
    return LSettings::GetString("Settings", "FileModifiedDate", "1").starts_with("0");
}

// Programs that keep a folder in step with a cloud leave a file of one byte where they haven't fetched the whole one.
static bool IsOnlyInCloud(const FileToAdd& file)
{
    return file.size == 1 && (file.path.ends_with(".nextcloud") || file.path.ends_with(".owncloud"));
}

// All but what depends on its folder.
static FileToAdd ExamineAlone(const std::string& path, bool with_creation_time)
{
    FileToAdd item{.path = path};
    struct stat status;
    if (stat(path.c_str(), &status) != 0) {
        if (errno != ENOENT && errno != ELOOP)
            item.error = errno;
        return item;
    }
    item.listed.changed = status.st_mtime;
    item.touched = std::max(status.st_mtime, status.st_ctime);
    item.is_folder = S_ISDIR(status.st_mode);
    item.size = item.is_folder ? 0 : status.st_size;
    item.has_content = item.is_folder || S_ISREG(status.st_mode);
    item.time = with_creation_time ? platform::birthTime(path) : status.st_mtime;
    item.drive = platform::opticalDriveOf(platform::deviceOf(path, status.st_dev));
    item.device = status.st_dev;
    item.inode = status.st_ino;
    if (item.has_content && access(path.c_str(), item.is_folder ? R_OK | X_OK : R_OK) != 0)
        item.error = errno;
    if (item.has_content && !item.is_folder && item.size == 0 && platform::hidesSize(path))
        item.withheld = kHidesSize;
    else if (IsOnlyInCloud(item))
        item.withheld = "it is only in the cloud. Let the cloud's program download it first";
    return item;
}

FileToAdd ExamineFile(const std::string& path, bool with_creation_time)
{
    FileToAdd item = ExamineAlone(path, with_creation_time);
    item.listed.folder = LFindFolderMark(LGetFolderFromPath(path));
    item.listed.id = LFindFileId(path, item.listed.folder);
    return item;
}

namespace {

// Whether this is a link to a folder that it lies in.
bool LeadsBack(const std::string& folder)
{
    std::error_code failed;
    if (!std::filesystem::is_symlink(folder, failed))
        return false;
    const std::filesystem::path path = folder;
    for (std::filesystem::path above = path.parent_path();; above = above.parent_path()) {
        if (std::filesystem::equivalent(path, above, failed))
            return true;
        if (above == above.parent_path())
            return false;
    }
}

// In the order of the paths; none after a cancel.
std::vector<FileToAdd> Examine(LTaskProgress& task, const std::vector<std::string>& paths)
{
    constexpr size_t kFilesForOne = 16, kMostThreads = 8;
    constexpr uint32_t kQuick = 5; // milliseconds
    const bool with_creation_time = WantsCreationTime();
    std::vector<FileToAdd> files(paths.size());
    std::atomic<size_t> next = 0;
    for (const LTimeLimit time(kQuick); next < paths.size() && time.Remaining() > 0; next++)
        files[next] = ExamineAlone(paths[next], with_creation_time);

    const auto examine_rest = [&] {
        for (size_t i; (i = next++) < paths.size() && !task.IsCancelled();)
            files[i] = ExamineAlone(paths[i], with_creation_time);
    };
    const size_t left = paths.size() - next; // none as usual: they are at hand
    std::vector<std::future<void>> others;
    for (size_t i = 1; i < std::min(left / kFilesForOne, kMostThreads); i++)
        others.push_back(std::async(examine_rest));
    examine_rest();
    others.clear(); // waits for them

    std::map<std::string, LFolderMark> folders; // many files lie in one, and a share takes its time for each question
    for (size_t i = 0; i < files.size() && !task.IsCancelled(); i++) {
        const auto [folder, is_new] = folders.try_emplace(LGetFolderFromPath(paths[i]));
        if (is_new)
            folder->second = LFindFolderMark(folder->first);
        files[i].listed.folder = folder->second;
        files[i].listed.id = LFindFileId(paths[i], folder->second);
    }
    if (task.IsCancelled())
        files.clear();
    return files;
}

// Since the folder's names were read: deleted, or called otherwise by now, and then missed on the disc.
bool HasGone(const FileToAdd& file)
{
    struct stat status;
    return !file.has_content && !file.error && lstat(file.path.c_str(), &status) != 0 && errno == ENOENT;
}

// What editors keep beside a text that isn't saved, as ".notes.txt.kate-swp" and ".notes.txt.swp". When the editor has
// crashed, the text is nowhere else.
bool IsSwapFileInUse(const std::string& path)
{
    const std::string extension = LGetFileExtension(path);
    return (extension == ".kate-swp" || (extension.starts_with(".sw") && extension.size() == 4)) &&
           LGetFileNameFromPath(path).starts_with(".") && platform::isOpenToWrite(path);
}

// Mail programs, browsers and editors tell by a link to nothing who runs them, such as "lock -> 127.0.1.1:+4711".
bool IsLinkOfRunningProgram(const std::string& path)
{
    const std::string name = LGetFileNameFromPath(path);
    std::error_code failed;
    return (name == "lock" || name.starts_with("Singleton") || name.starts_with(".#")) &&
           std::filesystem::is_symlink(path, failed) && !std::filesystem::is_regular_file(path, failed) &&
           !std::filesystem::is_directory(path, failed);
}

// What programs keep beside a document while it is open. Closed during the burn, it would be missed on the disc.
bool IsLockOfDocument(const std::string& path)
{
    constexpr uintmax_t kLargest = 165; // of "~$letter.docx", but not of "~$1000 laptops.pdf"
    const std::string name = LGetFileNameFromPath(path);
    std::error_code none;
    return (name.starts_with(".~lock.") && name.ends_with("#")) ||
           (name.starts_with("~$") && std::filesystem::file_size(path, none) <= kLargest) || IsSwapFileInUse(path) ||
           IsLinkOfRunningProgram(path);
}

// On every computer, /etc/mtab leads to what the system tells about itself: no disc can hold that.
bool IsLinkToSystem(const FileToAdd& file)
{
    std::error_code failed;
    return file.withheld == kHidesSize && std::filesystem::is_symlink(file.path, failed) &&
           std::filesystem::canonical(file.path, failed).native().starts_with("/proc/");
}

void LookInto(LTaskProgress& task, FileToAdd& folder, const AbsentDisks& absent)
{
    if (!folder.is_folder || folder.error || task.IsCancelled())
        return;
    task.SetText(LGetFileNameFromPath(folder.path), 1);
    std::vector<std::string> paths;
    LFolderIterator entry;
    for (bool more = entry.Open(folder.path); more; more = entry.Next())
        if (!IsLockOfDocument(entry.Path()))
            paths.push_back(entry.Path());
    folder.content_error = entry.Error();
    folder.absent_disk = absent.FindReason(folder);
    SortNaturally(paths);
    folder.content = Examine(task, paths);
    std::erase_if(folder.content,
        [](const FileToAdd& file) { return IsLinkToSystem(file) || (file.is_folder && LeadsBack(file.path)); });
    for (FileToAdd& file : folder.content) {
        if (HasGone(file))
            file.error = ENOENT;
        LookInto(task, file, absent);
    }
}

} // namespace

std::vector<FileToAdd> ExamineFiles(LPerson& person, const std::vector<std::string>& paths)
{
    return LFindOrLeave(person, "Looking at the files", [paths](LTaskProgress& task) {
        return Examine(task, paths);
    }).value_or(std::vector<FileToAdd>());
}

std::vector<FileToAdd> ExamineFiles(LTaskProgress& progress, const std::vector<std::string>& paths, bool with_content)
{
    return LFindOrLeave(progress, [paths, with_content](LTaskProgress& task) {
        std::vector<FileToAdd> files = Examine(task, paths);
        if (!with_content)
            return files;
        const AbsentDisks absent;
        for (FileToAdd& file : files) {
            LookInto(task, file, absent);
            if (file.absent_disk.empty())
                file.absent_disk = absent.FindReasonAbove(file);
        }
        return files;
    }).value_or(std::vector<FileToAdd>());
}

bool ComesWithItsFolder(const std::string& path)
{
    const FileToAdd file = ExamineFile(path, false);
    return file.has_content && !IsLinkToSystem(file) && !LeadsBack(path);
}

std::string FindReasonNotToRead(const FileToAdd& item)
{
    if (!item.withheld.empty())
        return item.withheld;
    if (item.has_content && !item.error)
        return {};
    return strerror(item.error ? item.error : ENOENT);
}

bool IsNeverEditedSince(const FileToAdd& item, const LListedFile& listed)
{
    const bool seems_edited = item.listed.changed >= listed.since && listed.folder.MayBe(item.listed.folder) &&
                              !LMayComeFromCamera(item.path);
    if (!item.drive.empty() || listed.is_gone)
        return true;
    const FileState state(item.path);
    return !state.FindRenamed(listed).empty() || (!seems_edited && state.IsNeverEditedSince(listed));
}

std::string FindDeadLink(const FileToAdd& item)
{
    std::error_code failed;
    if (item.has_content || item.error || std::filesystem::exists(item.path, failed))
        return {};
    return std::filesystem::read_symlink(item.path, failed).string();
}

std::string FindWholePath(const std::string& path)
{
    std::error_code failed;
    const std::filesystem::path whole = std::filesystem::absolute(path, failed);
    const std::filesystem::path name = whole.filename();
    return name.empty() || name == "." || name == ".." ? std::filesystem::canonical(whole, failed) : whole;
}

std::optional<std::vector<std::string>> ReadPathList(const std::string& list)
{
    LBufferedFile file;
    if (!file.Open(list))
        return std::nullopt;
    std::vector<std::string> paths;
    for (std::string line; file.ReadLine(line);) {
        if (line.find('\0') != line.npos) // from "find -print0", or in UTF-16: only a first path would be seen
            return std::nullopt;
        if (!line.empty())
            paths.push_back(line);
    }
    if (file.Error()) // a folder, or a share that is gone: half a list makes half a disc
        return std::nullopt;
    return paths;
}

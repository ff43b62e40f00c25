#include "compilation/file_to_add.h"

#include "discrec/filesystems/source_file.h"
#include "foundation/files/file.h"
#include "foundation/files/file_state.h"
#include "foundation/files/folder_iterator.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/threads/run_or_leave.h"
#include "foundation/threads/threaded_task.h"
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
#include <memory>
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

FileToAdd ExamineFile(const std::string& path, bool with_creation_time)
{
    FileToAdd item{.path = path};
    struct stat status;
    if (stat(path.c_str(), &status) != 0) {
        if (errno != ENOENT && errno != ELOOP)
            item.error = errno;
        return item;
    }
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

// It is left to its threads when a folder doesn't answer, so all that it uses is its own.
class Examination {
public:
    explicit Examination(std::vector<std::string> paths) : m_paths(std::move(paths)), m_files(m_paths.size()) {}

    LTaskResult Run(LTaskProgress& task)
    {
        constexpr size_t kFilesForOne = 16, kMostThreads = 8;
        constexpr uint32_t kQuick = 5; // milliseconds
        for (const LTimeLimit time(kQuick); m_next < m_paths.size() && time.Remaining() > 0; m_next++)
            m_files[m_next] = ExamineFile(m_paths[m_next], m_with_creation_time);

        const size_t left = m_paths.size() - m_next; // none as usual: they are at hand
        std::vector<std::future<void>> others;       // they have ended when it goes
        for (size_t i = 1; i < std::min(left / kFilesForOne, kMostThreads); i++)
            others.push_back(std::async([this, &task] { ExamineRest(task); }));
        ExamineRest(task);
        return task.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
    }

    // Once it has run.
    std::vector<FileToAdd>& Files() { return m_files; }

private:
    void ExamineRest(LTaskProgress& task)
    {
        for (size_t i; (i = m_next++) < m_paths.size() && !task.IsCancelled();)
            m_files[i] = ExamineFile(m_paths[i], m_with_creation_time);
    }

    const std::vector<std::string> m_paths;
    const bool m_with_creation_time = WantsCreationTime();
    std::vector<FileToAdd> m_files;
    std::atomic<size_t> m_next = 0;
};

// Since the folder's names were read: deleted, or called otherwise by now, and then missed on the disc.
bool HasGone(const FileToAdd& file)
{
    struct stat status;
    return !file.has_content && !file.error && lstat(file.path.c_str(), &status) != 0 && errno == ENOENT;
}

void LookInto(LTaskProgress& task, FileToAdd& folder)
{
    if (!folder.is_folder || folder.error || task.IsCancelled())
        return;
    task.SetText(LGetFileNameFromPath(folder.path), 1);
    std::vector<std::string> paths;
    LFolderIterator entry;
    for (bool more = entry.Open(folder.path); more; more = entry.Next())
        paths.push_back(entry.Path());
    folder.content_error = entry.Error();
    std::ranges::sort(paths);
    Examination inside(std::move(paths));
    inside.Run(task);
    folder.content = std::move(inside.Files());
    std::erase_if(folder.content, [](const FileToAdd& file) { return file.is_folder && LeadsBack(file.path); });
    for (FileToAdd& file : folder.content) {
        if (HasGone(file))
            file.error = ENOENT;
        LookInto(task, file);
    }
}

} // namespace

std::vector<FileToAdd> ExamineFiles(LPerson& person, const std::vector<std::string>& paths)
{
    const auto examination = std::make_shared<Examination>(paths);
    const LTaskResult result = LRunOrLeave(
        person, "Looking at the files", [examination](LTaskProgress& task) { return examination->Run(task); });
    return result == LTaskResult::Done ? std::move(examination->Files()) : std::vector<FileToAdd>();
}

std::vector<FileToAdd> ExamineFiles(LTaskProgress& progress, const std::vector<std::string>& paths, bool with_content)
{
    const auto examination = std::make_shared<Examination>(paths);
    const LTaskResult result = LRunOrLeave(progress, [examination, with_content](LTaskProgress& task) {
        examination->Run(task);
        if (with_content)
            for (FileToAdd& file : examination->Files())
                LookInto(task, file);
        return task.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
    });
    return result == LTaskResult::Done ? std::move(examination->Files()) : std::vector<FileToAdd>();
}

bool ComesWithItsFolder(const std::string& path)
{
    return ExamineFile(path, false).has_content && !LeadsBack(path);
}

std::string FindReasonNotToRead(const FileToAdd& item)
{
    if (!item.withheld.empty())
        return item.withheld;
    if (item.has_content && !item.error)
        return {};
    return strerror(item.error ? item.error : ENOENT);
}

bool IsNeverEdited(const FileToAdd& item)
{
    return !item.drive.empty() || LIsOlderThanProgram(item.path);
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

#include "compilation/file_to_add.h"

#include "foundation/files/file.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/format.h"
#include "foundation/threads/threaded_task.h"
#include "foundation/threads/time_limit.h"
#include "platform/base/files.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <filesystem>
#include <functional>
#include <future>
#include <sys/stat.h>

bool WantsCreationTime()
{
    return LSettings::GetString("Settings", "FileModifiedDate", "1").starts_with("0");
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
    return item;
}

std::vector<FileToAdd> ExamineFiles(LTaskProgress& progress, const std::vector<std::string>& paths)
{
    constexpr size_t kFilesForOne = 16, kMostThreads = 8;
    constexpr uint32_t kQuick = 5; // milliseconds
    const bool with_creation_time = WantsCreationTime();
    std::vector<FileToAdd> files(paths.size());
    std::atomic<size_t> next = 0;
    for (const LTimeLimit time(kQuick); next < paths.size() && time.Remaining() > 0; next++)
        files[next] = ExamineFile(paths[next], with_creation_time);
    const size_t left = paths.size() - next;
    if (left == 0)
        return files; // as usual: they are at hand

    const auto examine = [&](LTaskProgress& task) {
        for (size_t i; (i = next++) < paths.size() && !task.IsCancelled();)
            files[i] = ExamineFile(paths[i], with_creation_time);
    };
    const LTaskResult result = LRunThreaded(progress, [&](LTaskProgress& task) {
        std::vector<std::future<void>> others; // they have ended when it goes
        for (size_t i = 1; i < std::min(left / kFilesForOne, kMostThreads); i++)
            others.push_back(std::async(examine, std::ref(task)));
        examine(task);
        return task.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
    });
    return result == LTaskResult::Done ? files : std::vector<FileToAdd>();
}

std::string FindDeadLink(const FileToAdd& item)
{
    std::error_code failed;
    if (item.has_content || item.error || std::filesystem::exists(item.path, failed))
        return {};
    return std::filesystem::read_symlink(item.path, failed).string();
}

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
    for (std::string line; file.ReadLine(line);)
        if (!line.empty())
            paths.push_back(line);
    return paths;
}

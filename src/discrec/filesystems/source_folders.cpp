#include "discrec/filesystems/source_folders.h"

#include "foundation/files/paths.h"

#include <algorithm>
#include <fcntl.h>
#include <filesystem>
#include <set>
#include <sys/stat.h>

std::vector<std::string> FindOuterFolders(const std::vector<ImageItem>& items)
{
    constexpr size_t kMost = 200;
    std::set<std::string> found;
    for (const ImageItem& item : items)
        if (item.path.starts_with("/"))
            found.insert(item.is_folder ? item.path : LGetFolderFromPath(item.path));
    std::vector<std::string> folders(found.begin(), found.end());
    std::ranges::stable_sort(folders, {}, [](const std::string& path) { return std::ranges::count(path, '/'); });
    folders.resize(std::min(folders.size(), kMost));
    return folders;
}

SourceFolders::SourceFolders(const std::vector<std::string>& paths)
{
    for (const std::string& path : paths)
        m_folders[path].reset(open(path.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
}

static bool IsAt(const std::string& path, const struct stat& folder)
{
    struct stat found;
    return stat(path.c_str(), &found) == 0 && found.st_ino == folder.st_ino && found.st_dev == folder.st_dev;
}

std::string SourceFolders::FindPlace(const std::string& path) const
{
    for (std::string folder = LGetFolderFromPath(path); folder.size() > 1; folder = LGetFolderFromPath(folder)) {
        const auto kept = m_folders.find(folder);
        struct stat old;
        if (kept == m_folders.end() || fstat(kept->second.number(), &old) != 0)
            continue;
        if (IsAt(folder, old))
            return {};
        // That of a stick which was plugged in again is nowhere: another one has its place, with the same files.
        std::error_code unknown;
        const std::string now = std::filesystem::read_symlink(platform::pathOfOpenFile(kept->second.number()), unknown);
        return IsAt(now, old) ? now + path.substr(folder.size()) : std::string();
    }
    return {};
}

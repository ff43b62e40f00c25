#include "discrec/filesystems/source_folders.h"

#include "foundation/files/paths.h"
#include "platform/base/files.h"

#include <algorithm>
#include <fcntl.h>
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

std::string SourceFolders::FindPlace(const std::string& path) const
{
    for (std::string folder = LGetFolderFromPath(path); folder.size() > 1; folder = LGetFolderFromPath(folder)) {
        const auto kept = m_folders.find(folder);
        if (kept == m_folders.end())
            continue;
        struct stat old, now;
        const bool has_moved =
            fstat(kept->second.number(), &old) == 0 &&
            (stat(folder.c_str(), &now) != 0 || now.st_ino != old.st_ino || now.st_dev != old.st_dev);
        return has_moved ? platform::pathOfOpenFile(kept->second.number()) + path.substr(folder.size()) : std::string();
    }
    return {};
}

/*
 * Keeps folders open by handle, which still leads to them after a rename or move, and finds files
 * through them. FindOuterFolders picks the folders and the constructor opens them. FindPlace then
 * exchanges only the front of a path, while FindFile looks a file up by its inode number in a
 * listing kept for later calls. That listing changes without a lock, so threads can't share one
 * object.
 */
#include "discrec/filesystems/source_folders.h"

#include "foundation/files/paths.h"

#include <algorithm>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <memory>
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
    // The stable sort keeps the set's order by name among folders of equal depth. It has to come
    // before the cut, which could otherwise drop "/z" and keep "/a/b/c".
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
        // Once "/a/b" has become "/x/b", "/a/b/c/d.jpg" gives "/x/b/c/d.jpg". Linux puts "
        // (deleted)" behind the path of a deleted folder, so the result counts only when the same
        // folder is found there.
        const std::string now = std::filesystem::read_symlink(platform::pathOfOpenFile(kept->second.number()), unknown);
        return IsAt(now, old) ? now + path.substr(folder.size()) : std::string();
    }
    return {};
}

void SourceFolders::ListFiles()
{
    constexpr size_t kMost = 200'000;
    m_files.clear();
    std::vector<std::string> folders;
    for (const auto& [path, folder] : m_folders)
        if (folder)
            folders.push_back(platform::pathOfOpenFile(folder.number()));
    // Inner folders can turn up twice, by their own handle and below an outer one.
    std::set<uint64_t> seen;
    for (size_t i = 0; i < folders.size() && m_files.size() < kMost; i++) {
        const std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir(folders[i].c_str()), closedir);
        struct stat status;
        if (!folder || fstat(dirfd(folder.get()), &status) != 0 || !seen.insert(status.st_ino).second)
            continue;
        while (const dirent* const entry = readdir(folder.get())) {
            const std::string name = entry->d_name;
            if (entry->d_type == DT_DIR && name != "." && name != "..")
                folders.push_back(folders[i] + "/" + name);
            else if (entry->d_type != DT_DIR)
                m_files.emplace(entry->d_ino, folders[i] + "/" + name);
        }
    }
}

std::string SourceFolders::FindFile(const ImageItem& file)
{
    using namespace std::chrono_literals;
    // A new file may get the inode number of a deleted one, and the listing may be old, so size
    // and time are compared as they are now.
    const auto find = [&]() -> std::string {
        const auto found = m_files.find(file.inode);
        struct stat now;
        const bool is_there = found != m_files.end() && stat(found->second.c_str(), &now) == 0 &&
                              now.st_ino == file.inode && uint64_t(now.st_size) == file.size &&
                              file.listed.HasTime(now.st_mtime, true);
        return is_there ? found->second : std::string();
    };
    std::string place = find();
    // Who deletes thousands of them on a slow share isn't to wait for each.
    if (const auto now = std::chrono::steady_clock::now(); place.empty() && now - m_listed_at > 5s) {
        ListFiles();
        // Read again after the listing: one that took 10 seconds would otherwise be repeated at
        // the very next miss.
        m_listed_at = std::chrono::steady_clock::now();
        place = find();
    }
    return place;
}

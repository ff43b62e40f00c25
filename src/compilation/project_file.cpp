/*
 * Tells folders apart by what the file system keeps when they are renamed, so that a project can
 * find its files again. A ProjectFile stores the identities of the folders above it when it is
 * made, with the time and size of the file. Its later questions look at the disk again and compare
 * with that.
 */
#include "compilation/project_file.h"

#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "foundation/texts/tokens.h"

#include <algorithm>
#include <chrono>
#include <fcntl.h>
#include <map>
#include <sys/stat.h>
#include <system_error>

// The number alone goes to the next new folder once this one is deleted.
static std::string IdentifyFolder(const std::string& path)
{
    struct statx folder;
    // A folder that can't be asked, or whose birth time is zero, gets an empty identity, which
    // matches nothing in FindRenamedFolders.
    if (statx(AT_FDCWD, path.c_str(), 0, STATX_INO | STATX_BTIME, &folder) != 0 || folder.stx_btime.tv_sec == 0)
        return {};
    return LFormat("%d %d.%09d", folder.stx_ino, folder.stx_btime.tv_sec, folder.stx_btime.tv_nsec);
}

static std::vector<std::string> FoldersAbove(const std::string& path)
{
    std::vector<std::string> folders;
    for (std::string folder = LGetFolderFromPath(path); folder.size() > 1; folder = LGetFolderFromPath(folder))
        folders.push_back(folder);
    return folders;
}

std::string IdentifyFoldersAbove(const std::string& path)
{
    std::string identities;
    // The comma stands even after an empty identity, as in "a,,c,": FindRenamedFolders tells by
    // position to which folder one belongs.
    for (const std::string& folder : FoldersAbove(path))
        identities += IdentifyFolder(folder) + ",";
    return identities;
}

std::vector<RenamedFolder> FindRenamedFolders(
    const std::string& old_path, const std::string& identities, const std::string& path)
{
    std::map<std::string, std::string> now;
    for (const std::string& folder : FoldersAbove(path))
        now[IdentifyFolder(folder)] = folder;
    std::vector<RenamedFolder> renamed;
    std::string old_folder = old_path;
    for (const std::string& identity : LSplitCsvLine(identities)) {
        old_folder = LGetFolderFromPath(old_folder);
        const auto folder = now.find(identity);
        // Through a link, or in a snapshot of the disk, it is the same one at both places.
        if (!identity.empty() && folder != now.end() && IdentifyFolder(old_folder) != identity)
            renamed.push_back({old_folder, folder->second});
    }
    return renamed;
}

ProjectFile::ProjectFile(const std::string& path) : m_path(path), m_folders(IdentifyFoldersAbove(path))
{
    std::error_code none;
    // An error isn't passed on: a project may be named here whose file can't be looked at.
    m_time = std::filesystem::last_write_time(path, none);
    m_size = std::filesystem::file_size(path, none);
}

bool ProjectFile::WasReplaced() const
{
    constexpr std::chrono::seconds kRounding(2); // of the times on memory sticks
    std::error_code gone;
    const auto time = std::filesystem::last_write_time(m_path, gone);
    const uintmax_t size = std::filesystem::file_size(m_path, gone);
    // With the same size, 1.5 seconds of difference count as unchanged, 3 as replaced. Another
    // size counts at any time.
    return !gone && (size != m_size || std::chrono::abs(time - m_time) > kRounding);
}

bool ProjectFile::HasMoved() const
{
    std::error_code none;
    // With the same folders above it, the file itself was deleted or renamed, and that isn't a
    // move.
    return std::filesystem::exists(LGetFolderFromPath(m_path), none) && !std::filesystem::exists(m_path, none) &&
           IdentifyFoldersAbove(m_path) != m_folders;
}

std::vector<RenamedFolder> ProjectFile::FindRenamedFolders(const std::string& path) const
{
    std::vector<RenamedFolder> renamed;
    std::vector<RenamedFolder> folders = ::FindRenamedFolders(m_path, m_folders, path);
    std::ranges::reverse(folders); // what lies in a renamed folder has moved with it
    for (RenamedFolder& folder : folders) {
        std::error_code hidden;
        if (std::filesystem::exists(folder.old_path, hidden) || hidden)
            continue; // the files of the next "New Folder" may be meant
        // If /a/b became /x/y, /a to /x comes first, and /a/b turns into /x/b, which is then
        // renamed to /x/y. Had b kept its name, both paths would be /x/b, and nothing is added.
        for (const RenamedFolder& above : renamed)
            folder.old_path = LReplaceFolder(folder.old_path, above.old_path, above.path);
        if (folder.old_path != folder.path)
            renamed.push_back(folder);
    }
    return renamed;
}

std::string FollowLinkToProject(const std::string& path)
{
    std::error_code failed;
    if (!std::filesystem::is_symlink(path, failed))
        return path;
    // Fails for a link that leads nowhere; the link's own path is the answer then.
    const std::filesystem::path project = std::filesystem::canonical(path, failed);
    return failed ? path : project.string();
}

/*
 * Finds out whether a file or folder lies where a disk should be mounted and isn't. The
 * constructor notes the folders from /etc/fstab that have no disk, and the searches compare device
 * and inode with these, for the item itself or for the folders above it.
 */
#include "compilation/absent_disks.h"

#include "foundation/files/file.h"
#include "foundation/texts/format.h"
#include "platform/base/volumes.h"

#include <filesystem>
#include <sys/stat.h>

std::vector<std::string> FindFoldersWithoutDisk(bool also_by_hand)
{
    std::string table;
    LReadTextFile("/etc/fstab", table);
    return platform::foldersWithoutDisk(table, also_by_hand);
}

AbsentDisks::AbsentDisks(bool also_by_hand)
{
    struct stat status;
    // A folder that can't be examined is not noted, so nothing is reported for it.
    for (const std::string& folder : FindFoldersWithoutDisk(also_by_hand))
        if (stat(folder.c_str(), &status) == 0)
            m_folders.emplace(std::pair(status.st_dev, status.st_ino), folder);
}

std::string AbsentDisks::FindReason(uint64_t device, uint64_t inode) const
{
    const auto found = m_folders.find({device, inode});
    return found == m_folders.end() ? "" : LFormat("the disk that belongs in %s is not connected", found->second);
}

std::string AbsentDisks::FindReason(const FileToAdd& folder) const
{
    return FindReason(folder.device, folder.inode);
}

std::string AbsentDisks::FindReasonAbove(const FileToAdd& item) const
{
    if (m_folders.empty()) // as usual: a share takes its time for each question
        return {};
    std::error_code failed;
    // Links are resolved first, so that the real parents are searched. On failure the path is
    // empty, and the loop doesn't run.
    std::filesystem::path folder = std::filesystem::canonical(item.path, failed);
    struct stat status;
    // For "/mnt/a" this looks at "/mnt", then at "/", and ends there.
    while (folder.has_relative_path()) {
        folder = folder.parent_path();
        if (stat(folder.c_str(), &status) != 0 || status.st_dev != item.device) // another disk is mounted in between
            return {};
        if (std::string reason = FindReason(status.st_dev, status.st_ino); !reason.empty())
            return reason;
    }
    return {};
}

std::string AbsentDisks::FindReasonAt(const std::string& path) const
{
    const FileToAdd item = ExamineFile(path);
    const std::string reason = FindReason(item);
    return reason.empty() ? FindReasonAbove(item) : reason;
}

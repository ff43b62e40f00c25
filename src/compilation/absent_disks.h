#pragma once

#include "compilation/file_to_add.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

// The folders on which the system mounts disks, and on which none is now. Those whose disks are only mounted by hand
// are often unused.
std::vector<std::string> FindFoldersWithoutDisk(bool also_by_hand);

// While a disk isn't connected, the folder on which it is mounted is there all the same: empty, or with what was put
// there meanwhile. A disc of it looks complete.
class AbsentDisks {
public:
    explicit AbsentDisks(bool also_by_hand = false);

    // Why the folder may not hold what belongs there; empty when nothing is known to be missing.
    std::string FindReason(const FileToAdd& folder) const;
    // The same for what lies in such a folder.
    std::string FindReasonAbove(const FileToAdd& item) const;
    std::string FindReasonAt(const std::string& path) const; // both

private:
    std::string FindReason(uint64_t device, uint64_t inode) const;

    std::map<std::pair<uint64_t, uint64_t>, std::string> m_folders; // by device and inode: links lead there, too
};

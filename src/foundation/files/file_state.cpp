#include "foundation/files/file_state.h"

#include <linux/magic.h>
#include <sys/vfs.h>

// Some Windows shares tell a later time with each file that is saved in the folder.
static bool IsOnWindowsShare(const std::string& path)
{
    struct statfs volume;
    return statfs(path.c_str(), &volume) == 0 &&
           (uint32_t(volume.f_type) == SMB2_SUPER_MAGIC || uint32_t(volume.f_type) == CIFS_SUPER_MAGIC);
}

time_t LFindTimeOfMaking(const std::string& folder)
{
    struct statx status = {};
    statx(AT_FDCWD, folder.c_str(), 0, STATX_BTIME, &status);
    // Memory sticks with exFAT are "made" each time they are plugged in.
    const bool is_known = !(status.stx_attributes & STATX_ATTR_MOUNT_ROOT) && !IsOnWindowsShare(folder);
    return is_known ? status.stx_btime.tv_sec : 0;
}

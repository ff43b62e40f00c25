#include "foundation/files/file_state.h"

#include "platform/base/files.h"
#include "platform/base/volumes.h"

LFolderMark LFindFolderMark(const std::string& folder)
{
    struct statx status = {};
    statx(AT_FDCWD, folder.c_str(), 0, STATX_BTIME, &status);
    // Memory sticks with exFAT are "made" each time they are plugged in, and the folders of some Windows shares with
    // each file that is saved there.
    const bool is_known = !(status.stx_attributes & STATX_ATTR_MOUNT_ROOT) && !platform::isWindowsShare(folder);
    const bool is_on_disk = status.stx_dev_major != 0; // no share, which would take its time
    return {.made = is_known ? status.stx_btime.tv_sec : 0, .stick = is_on_disk ? platform::numberOfStick(folder) : 0};
}

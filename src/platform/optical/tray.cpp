#include "platform/optical/tray.h"

#include "platform/base/child_process.h"
#include "platform/base/files.h"
#include "platform/optical/scsi.h"

#include <array>
#include <chrono>
#include <mntent.h>
#include <sys/mount.h>
#include <thread>
#include <unistd.h>

namespace platform {

static constexpr int kTraySeconds = 30;
static constexpr uint8_t kOpen = 2, kClose = 3;

std::string discMountPoint(const std::string& device)
{
    std::string mounted_at;
    if (FILE* table = setmntent("/proc/self/mounts", "r")) {
        char text[4096];
        mntent entry;
        while (getmntent_r(table, &entry, text, sizeof text))
            if (device == entry.mnt_fsname)
                mounted_at = entry.mnt_dir;
        endmntent(table);
    }
    return mounted_at;
}

// Only the desktop's service may do that for a user.
static bool callDesktop(const char* action, const std::string& device)
{
    const Arguments call = {"udisksctl", action, "--no-user-interaction", "--block-device", device};
    return run(call, {}, Output::discard).how == Ended::ran;
}

void flushDisc(const std::string& device)
{
    if (const std::string mounted_at = discMountPoint(device); !mounted_at.empty())
        flushVolume(mounted_at);
}

void mountDisc(const std::string& device)
{
    constexpr int kAttempts = 5; // the service learns of a new disc when the system has looked at it
    constexpr std::chrono::seconds kBetween{1};
    for (int attempt = 0; attempt < kAttempts && discMountPoint(device).empty(); attempt++) {
        if (attempt > 0)
            std::this_thread::sleep_for(kBetween);
        if (!callDesktop("mount", device))
            return;
    }
}

bool unmountDisc(const std::string& device)
{
    std::string mounted_at = discMountPoint(device);
    if (mounted_at.empty())
        return true;
    if (geteuid() == 0 && umount2(mounted_at.c_str(), 0) == 0)
        return true;
    callDesktop("unmount", device);
    return discMountPoint(device).empty();
}

// The system locks it whenever a disc is put in, to hear of the drive's button.
static void unlockDoor(const std::string& device)
{
    constexpr std::array<uint8_t, 6> kUnlock{0x1e};
    ScsiDevice drive;
    if (drive.openToControl(device) && !drive.execute(kUnlock) && drive.sense().isMediumChanged())
        drive.execute(kUnlock);
}

static bool startStop(const std::string& device, uint8_t action)
{
    ScsiDevice drive;
    if (!unmountDisc(device) || !drive.openAlone(device))
        return false;
    if (action == kOpen)
        unlockDoor(device);
    const std::array<uint8_t, 6> command{0x1b, 0, 0, 0, action};
    if (drive.execute(command, kTraySeconds))
        return true;
    return drive.sense().isMediumChanged() && drive.execute(command, kTraySeconds);
}

bool openTray(const std::string& device)
{
    return startStop(device, kOpen);
}

// The tray of a mounted disc is closed already. Its files may be those to burn: once it is unmounted they count as
// missing, and nothing tells that they lie on the disc that is to be erased.
bool closeTray(const std::string& device)
{
    return !discMountPoint(device).empty() || startStop(device, kClose);
}

} // namespace platform

#pragma once

#include "platform/base/loop.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace platform {

// A mounted disk, partition or disc.
struct Volume {
    std::string device; // "sr0"
    std::string path;   // where it is mounted
    std::string fileSystem;

    bool isOptical() const; // a disc, or the image of one
    bool isRemovable() const;
    bool operator==(const Volume&) const = default;
};

std::vector<Volume> volumes();
std::vector<Volume> parseMountTable(const std::string& text); // in the form of /proc/self/mountinfo

// The folders of a table like /etc/fstab on which nothing is mounted now; also those that are only mounted by hand
// ("noauto"), or not.
std::vector<std::string> foldersWithoutDisk(const std::string& table, bool also_by_hand);

// GNOME, Xfce and others show the songs of a music CD in a folder of their own, which lies on no disc. The name of the
// drive that reads them, "sr0"; empty for all other files.
std::string driveOfMusicCd(const std::string& path);

// GNOME and others show FTP servers as folders, too. These may let a few files be read at once, and refuse the others.
bool isOnFtpServer(const std::string& path);

// GNOME and others show clouds in this way.
bool isOnWebDavServer(const std::string& path);

// Whether it shows the files of another folder, as encrypted homes, vaults of the desktop and systems that run from a
// stick do. It looks like a share then, and is none.
bool showsOtherFolder(const std::string& path);

// The device that a file lies on: what stat has told, but for such songs the drive.
uint64_t deviceOf(const std::string& path, uint64_t told);

// The number that a memory stick with FAT got when it was formatted; 0 for everything else.
uint32_t numberOfStick(const std::string& folder);

// Called on the main thread after a volume has come or gone.
Token watchVolumes(std::function<void()> changed);

// The folders in which the user's deleted files wait: one for all, and one on each other volume that has some. With
// ORVELLE_HOME set, only those below that folder.
std::vector<std::string> trashFolders(const std::vector<Volume>& volumes = platform::volumes());

} // namespace platform

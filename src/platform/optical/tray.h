#pragma once

#include <string>

namespace platform {

// Each takes the disc out of use first where it is mounted. False when the drive refuses: a laptop's tray cannot close
// itself, and a program that uses the disc keeps it.
bool openTray(const std::string& device);
bool closeTray(const std::string& device);

// False when a program still uses the disc. True when it was not mounted.
bool unmountDisc(const std::string& device);

// Where the desktop has mounted the disc; empty when it has not.
std::string discMountPoint(const std::string& device);

} // namespace platform

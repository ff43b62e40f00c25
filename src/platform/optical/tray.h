#pragma once

#include <string>

namespace platform {

// Takes the disc out of use first where it is mounted. False when the drive refuses, or a program uses the disc.
bool openTray(const std::string& device);

// A mounted disc stays so. False when the drive refuses: a laptop's tray cannot close itself.
bool closeTray(const std::string& device);

// False when a program still uses the disc. True when it was not mounted.
bool unmountDisc(const std::string& device);

// For its files to be found: some desktops mount no disc by themselves, and the others take seconds for a new one.
// Nothing happens to one without files.
void mountDisc(const std::string& device);

// Where the desktop has mounted the disc; empty when it has not.
std::string discMountPoint(const std::string& device);

// Files that were just put onto a disc, as onto a memory stick, may still wait in the system's memory. Whoever reads
// the disc itself finds them only after this.
void flushDisc(const std::string& device);

} // namespace platform

#pragma once

#include "platform/base/loop.h"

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

// Called on the main thread after a volume has come or gone.
Token watchVolumes(std::function<void()> changed);

// The folders in which the user's deleted files wait: one for all, and one on each other volume that has some. With
// ORVELLE_HOME set, only those below that folder.
std::vector<std::string> trashFolders(const std::vector<Volume>& volumes = platform::volumes());

} // namespace platform

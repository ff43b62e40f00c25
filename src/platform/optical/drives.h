#pragma once

#include <string>
#include <vector>

namespace platform {

struct OpticalDrive {
    std::string device; // "/dev/sr0"
    std::string vendor;
    std::string product;
};

// Always in the same order while none is plugged in or out.
std::vector<OpticalDrive> opticalDrives();

// The drive whose disc holds this file; empty when it lies elsewhere.
std::string opticalDriveOf(const std::string& path);

} // namespace platform

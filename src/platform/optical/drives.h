#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace platform {

struct OpticalDrive {
    int number = 0;     // stays its own while others are plugged in and out
    std::string device; // "/dev/sr0"
    std::string vendor;
    std::string product;
    std::string serial; // empty when it tells none
    std::string place;  // where it is plugged in; empty when that isn't known
    bool onlyReads = false;
};

// Always in the same order while none is plugged in or out.
std::vector<OpticalDrive> opticalDrives();

struct DriveAbilities {
    bool writesDvd = false;
    bool writesBluRay = false;
};

DriveAbilities askDriveAbilities(const std::string& device);

// The drive whose disc holds this file; empty when it lies elsewhere.
std::string opticalDriveOf(const std::string& path);
std::string opticalDriveOf(uint64_t device); // the number of the file's device, see deviceOf

} // namespace platform

#pragma once

#include <chrono>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct SystemVersion {
    int major = 0;
    int minor = 0;
    int bugfix = 0;
};

// The distribution's; all 0 where it has no version numbers.
SystemVersion systemVersion();

std::string processorName();

// Tells computers apart that share a disk. A number of its own, as the system's is nobody else's business.
uint32_t computerNumber();
std::vector<std::string> graphicsCardNames();

// Since the computer was started.
std::chrono::duration<double> timeAsleep();

// Whether any user runs a program of this name.
bool isProcessRunning(std::string_view name);

// Whether a program was started for this folder or has gone there, as those do that unpack archives.
bool isWorkedIn(const std::string& folder);

// How many files on disks a process has open; 0 when that isn't ours to know.
size_t countOpenFiles(int process);

} // namespace platform

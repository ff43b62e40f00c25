#pragma once

#include <cstdint>

// How much memory there is, in bytes; 0 when the system doesn't tell.
namespace platform {

uint64_t installedMemory();
uint64_t freeMemory();      // not used for anything, not even as a cache
uint64_t availableMemory(); // what programs can still get without swapping, within the limit of our control group

uint64_t processSize(); // of our address space
uint64_t dataLimit();   // what this process may allocate at most; ~0 without a limit

} // namespace platform

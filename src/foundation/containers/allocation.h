#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

// For sizes that files and pictures from outside ask for. False for more than 1,000,000 bytes that would take more than
// half of the memory that is left.
bool LHasMemoryFor(uint64_t byte_count);

// Null when there is no memory for it. The content is not set.
std::unique_ptr<uint8_t[]> LTryNewByteArray(size_t count);
std::unique_ptr<float[]> LTryNewFloatArray(size_t count);
using LPointerArray = std::unique_ptr<void*[]>;
LPointerArray LTryNewPointerArray(size_t count);

uint64_t LGetAvailableMemory();    // what this process may still take
uint64_t LGetFreePhysicalMemory(); // free, or free again when needed
uint64_t LGetFreePagesMemory();    // free now, not even used as a cache
uint64_t LGetPhysicalMemorySize();

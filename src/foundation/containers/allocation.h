#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

// Large requests of files and pictures from outside: refused (null) above 1,000,000 bytes when they would take more
// than half of the memory that is left. The content is not set.
std::unique_ptr<uint8_t[]> LTryNewByteArray(size_t count);
std::unique_ptr<float[]> LTryNewFloatArray(size_t count);

uint64_t LGetAvailableMemory();    // what this process may still take
uint64_t LGetFreePhysicalMemory(); // free, or free again when needed
uint64_t LGetPhysicalMemorySize();

#pragma once

#include "platform/base/descriptor.h"

#include <cstdint>
#include <string>

// A lock of this name between all of the user's programs, and between threads that have an object each. It is free
// again when its holder unlocks it, goes, or dies.
class LSemaphoreLock {
public:
    explicit LSemaphoreLock(const std::string& name);

    void Lock(); // waits as long as it takes
    bool TryLockFor(uint32_t milliseconds);
    void Unlock();

private:
    platform::Descriptor m_file; // none when the user has no folder to write to: nothing is locked then
};

#pragma once

#include <string>
#include <sys/file.h>

// flock that is tried again and again until the time is up. operation: LOCK_SH or LOCK_EX.
bool LLockFile(int descriptor, int operation, uint32_t milliseconds);

bool LIsFileLocked(const std::string& path); // by another process

// The lock file beside a temporary file: tells other instances that the file is still used.
class LTempFileLock {
public:
    LTempFileLock() = default;
    ~LTempFileLock() { Release(); }
    LTempFileLock(const LTempFileLock&) = delete;
    LTempFileLock& operator=(const LTempFileLock&) = delete;

    // False only when another process holds it.
    bool Acquire(const std::string& path);
    void Release();

private:
    int m_descriptor = -1;
    std::string m_path;
};

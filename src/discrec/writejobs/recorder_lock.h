#pragma once

#include "platform/base/descriptor.h"

#include <string>

// Held while a disc is written, until its tray has opened, and while one is copied. Another start of the program, such
// as a script at night, may wait for the drive meanwhile: what it finds there then is no disc that it was to erase.
class RecorderLock {
public:
    explicit RecorderLock(const std::string& device);
    ~RecorderLock();
    bool IsOurs() const { return m_is_ours; }             // else another start of the program has the drive
    static bool IsHeldByOther(const std::string& device); // start of the program

private:
    const std::string m_device;
    platform::Descriptor m_file;
    bool m_is_ours = true;
};

inline constexpr const char* kInUseByOther = "Another start of the program is just writing or copying it";

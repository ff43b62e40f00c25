#pragma once

#include <filesystem>
#include <string>

// Whether this process has the file open, under the name that it has now.
inline bool IsOpenHere(const std::string& path)
{
    std::error_code none;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd"))
        if (std::filesystem::read_symlink(entry, none) == path)
            return true;
    return false;
}

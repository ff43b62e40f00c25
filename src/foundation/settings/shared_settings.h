#pragma once

#include <string>
#include <string_view>

// Settings in a file that the maker's programs share. Safe when several of them write at once.
class LSharedSettings {
public:
    static std::string GetFilePath();
    static std::string GetString(std::string_view section, std::string_view key, std::string_view otherwise = {});
    static bool SetString(std::string_view section, std::string_view key, std::string_view value);
};

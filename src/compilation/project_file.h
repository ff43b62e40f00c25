#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

// Where a compilation is kept, and how the file was when it was last read or written here.
class ProjectFile {
public:
    ProjectFile() = default; // none
    explicit ProjectFile(const std::string& path);

    const std::string& Path() const { return m_path; }
    bool WasReplaced() const; // by somebody else, since then

private:
    std::string m_path;
    std::filesystem::file_time_type m_time;
    uintmax_t m_size = 0;
};

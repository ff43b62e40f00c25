#include "compilation/project_file.h"

#include <chrono>
#include <system_error>

ProjectFile::ProjectFile(const std::string& path) : m_path(path)
{
    std::error_code none;
    m_time = std::filesystem::last_write_time(path, none);
    m_size = std::filesystem::file_size(path, none);
}

bool ProjectFile::WasReplaced() const
{
    constexpr std::chrono::seconds kRounding(2); // of the times on memory sticks
    std::error_code gone;
    const auto time = std::filesystem::last_write_time(m_path, gone);
    const uintmax_t size = std::filesystem::file_size(m_path, gone);
    return !gone && (size != m_size || std::chrono::abs(time - m_time) > kRounding);
}

#include "foundation/files/kept_file.h"

#include <cstring>
#include <filesystem>

LKeptFile::LKeptFile(const std::string& path)
    : m_path(path)
    , m_before(path)
    , m_file(std::make_shared<platform::Descriptor>(open(path.c_str(), O_PATH | O_CLOEXEC)))
{
}

const char* LKeptFile::FindChange() const
{
    FileState now(m_path);
    if (now.error == ENOENT) {
        std::error_code unknown;
        const std::string place = std::filesystem::read_symlink(Place(), unknown);
        const FileState moved(place.ends_with(" (deleted)") ? Place() : place); // nowhere when its stick was pulled out
        now = moved.error ? now : moved;
    }
    if (now.error)
        return strerror(now.error);
    return now == m_before ? nullptr : "It changed while it was read";
}

/*
 * Follows a file by an O_PATH descriptor, opened at the start together with a note of its state.
 * FindState looks under the old path first and, if nothing is there, through the descriptor.
 * FindChange compares the result with the first state, and FindChangeOrWriter asks HasWriter only
 * when nothing has changed.
 */
#include "foundation/files/kept_file.h"

#include "foundation/files/work_folder.h"
#include "platform/base/files.h"

#include <cstring>
#include <filesystem>

LKeptFile::LKeptFile(const std::string& path)
    : m_path(path)
    , m_before(path)
    , m_file(std::make_shared<platform::Descriptor>(open(path.c_str(), O_PATH | O_CLOEXEC)))
{
}

FileState LKeptFile::FindState() const
{
    const FileState now(m_path);
    if (now.error != ENOENT)
        return now;
    std::error_code unknown;
    // Linux ends the link's text with " (deleted)" once the name is gone. That is no path, so the
    // link itself is asked then.
    const std::string place = std::filesystem::read_symlink(Place(), unknown);
    FileState moved(place.ends_with(" (deleted)") ? Place() : place); // nowhere when its stick was pulled out
    if (moved.status.st_nlink == 0)                                   // memory sticks count deleting as a change
        moved.status.st_mtim = m_before.status.st_mtim;
    return moved.error ? now : moved;
}

const char* LKeptFile::FindChange() const
{
    const FileState now = FindState();
    if (now.error)
        return strerror(now.error);
    return now == m_before ? nullptr : "It changed while it was read";
}

bool LKeptFile::HasWriter() const
{
    constexpr time_t kBetweenParts = 10; // of a slow conversion
    // Written 4 seconds before it was kept, a file counts as new; at 10 seconds it no longer does.
    const bool is_new = m_since - m_before.status.st_mtime < kBetweenParts && !LIsInWorkFolder(m_path);
    return is_new && platform::isOpenToWrite(m_path);
}

const char* LKeptFile::FindChangeOrWriter() const
{
    const char* const change = FindChange();
    return change || !HasWriter() ? change : kHasWriter;
}

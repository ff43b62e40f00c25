/*
 * Walks over a folder one name at a time: Open finds the first name, Next each further one, and
 * Name and Path tell where the walk stands. Accept decides which names are passed on, and a
 * derived class can narrow it. A single file given to OpenPath is a walk of one name with no
 * folder open, so that the next step ends it.
 */
#include "foundation/files/folder_iterator.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"

#include <cerrno>

bool LFolderIterator::Open(const std::string& folder, std::string_view pattern)
{
    m_open.reset(opendir(folder.c_str()));
    m_error = m_open ? 0 : errno;
    m_folder = folder;
    m_pattern = LStrToLower(pattern);
    return m_open && Next();
}

bool LFolderIterator::OpenPath(const std::string& path)
{
    // A missing path goes to Open as well, which fails and keeps the reason for Error. A single
    // file doesn't have to pass Accept.
    if (LIsFolder(path) || !LFileExists(path))
        return Open(path);
    m_open = nullptr;
    m_folder = LGetFolderFromPath(path);
    m_name = LGetFileNameFromPath(path);
    return true;
}

bool LFolderIterator::Next()
{
    while (m_open) {
        errno = 0; // as at the end of the folder
        if (const dirent* entry = readdir(m_open.get())) {
            m_name = entry->d_name;
            if (m_name != "." && m_name != ".." && Accept(m_name))
                return true;
        } else {
            // Stays 0 at the plain end of the folder. With the folder closed, the loop ends, and
            // later calls return false at once.
            m_error = errno;
            m_open = nullptr;
        }
    }
    return false;
}

std::string LFolderIterator::Path() const
{
    return LMakePath(m_folder, m_name);
}

bool LFolderIterator::Accept(const std::string& name) const
{
    return LWildcardMatch(m_pattern, LStrToLower(name));
}

bool LFolderWildcardIterator::Accept(const std::string& name) const
{
    return !name.starts_with("__MACOSX") && LFolderIterator::Accept(name);
}

/*
 * Creates the folder with mkdtemp, which writes the unique name into m_path, and removes it
 * without throwing.
 */
#include "support/temporary_folder.h"

#include <cstdlib>
#include <filesystem>
#include <system_error>

TemporaryFolder::TemporaryFolder() : m_path((std::filesystem::temp_directory_path() / "orvelle-test-XXXXXX").string())
{
    if (!mkdtemp(m_path.data()))
        std::abort();
}

TemporaryFolder::~TemporaryFolder()
{
    std::error_code ignored;
    std::filesystem::remove_all(m_path, ignored);
}

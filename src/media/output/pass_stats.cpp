#include "media/output/pass_stats.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"

#include <cstdlib>

PassStats::~PassStats()
{
    if (!m_folder.empty())
        LDeleteFolder(m_folder);
}

std::string PassStats::GetPath()
{
    if (m_folder.empty()) {
        std::string folder = LMakePath(LGetTempFolder(), "passes-XXXXXX");
        if (!mkdtemp(folder.data()))
            return {};
        m_folder = folder;
    }
    return LMakePath(m_folder, "stats");
}

#include "media/output/pass_stats.h"

#include "foundation/files/paths.h"

std::string PassStats::GetPath()
{
    if (!m_folder)
        m_folder = LWorkFolder::Create();
    return m_folder ? LMakePath(m_folder.Path(), "stats") : "";
}

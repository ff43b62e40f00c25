#include "windows/help.h"

#include "foundation/settings/usage_stats.h"
#include "platform/base/folders.h"
#include "platform/base/open_with_desktop.h"

#include <filesystem>
#include <system_error>

bool ShowHelpPage(const std::string& page)
{
    IncrementUsageStat("HelpOpens");
    const std::string path = platform::resourceFolder() + "/help/" + page + ".html";
    std::error_code error;
    return std::filesystem::exists(path, error) && platform::openWithDesktop(path);
}

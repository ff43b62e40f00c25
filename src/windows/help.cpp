#include "windows/help.h"

#include "foundation/settings/settings.h"
#include "platform/base/folders.h"
#include "platform/base/open_with_desktop.h"
#include "windows/dialogs/message_box.h"

#include <filesystem>
#include <system_error>

static std::function<std::string(const std::string& page)>& OnlineHelp()
{
    static std::function<std::string(const std::string& page)> find_address;
    return find_address;
}

void LSetOnlineHelp(std::function<std::string(const std::string& page)> find_address)
{
    OnlineHelp() = std::move(find_address);
}

void ShowHelpPage(platform::View* owner, const std::string& page)
{
    LSettings::SetInt("Software", "HelpOpens", LSettings::GetInt("Software", "HelpOpens") + 1);

    std::string path = platform::resourceFolder() + "/help/" + page + ".html";
    std::error_code error;
    if (!std::filesystem::exists(path, error))
        path = OnlineHelp() ? OnlineHelp()(page) : "";
    if (path.empty())
        LMessageBox(owner, "There is no help for this yet.", "Help").Run();
    else if (!platform::openWithDesktop(path))
        LMessageBox(owner, "No program could be started to show " + path, "Help").Run();
}

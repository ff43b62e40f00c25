#include "windows/help.h"

#include "foundation/settings/settings.h"
#include "foundation/system/open_url.h"
#include "foundation/texts/format.h"
#include "platform/base/folders.h"
#include "platform/ui/application.h"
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

void LTellOpeningFailed(const std::string& address)
{
    const platform::Application& application = platform::Application::shared();
    const platform::Window* const modal = application.modalWindow();
    const platform::Window* const window = modal ? modal : application.keyWindow();
    LMessageBox(window ? window->contentView() : nullptr, LFormat("No program was found to open this:\n\n%s", address),
        "Could Not Open")
        .Run();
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
    else
        LOpenURL(path);
}

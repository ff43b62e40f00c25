#include "services/push_notification_client.h"

#include "controls/info_bar.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/network/http.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "services/companion_program.h"
#include "services/consent.h"
#include "services/web_pages.h"
#include "windows/window.h"

#include <ctime>
#include <utility>

namespace {

enum : int32_t { kFirstButton = 811, kSecondButton = 812, kClose = 813 };

constexpr const char* kSection = "PushNotifications";
constexpr int kLowPriority = 4;
constexpr uint32_t kOneMinute = 60'000;

// The file to read; empty when there is none. A failed attempt isn't repeated before the week is over, either.
std::string FetchFile(LTaskProgress& progress)
{
    constexpr int64_t kOneWeek = 604'800;
    const std::string path = LMakePath(LGetAppDataFolder(), "notifications-en.txt");
    const int64_t polled = LSettings::GetInt(kSection, "Polled");
    if (polled > 0 && polled + kOneWeek >= time(nullptr))
        return LFileExists(path) ? path : "";
    const LTaskResult result = LHttpsDownloadFile(progress,
        LFormat("https://%s/components/notifications/orvelle.txt", LServiceHosts().componentServer), path, false);
    if (result != LTaskResult::Cancelled)
        LSettings::SetInt(kSection, "Polled", time(nullptr));
    return result == LTaskResult::Done ? path : "";
}

} // namespace

void LPushNotificationClient::Reader::Run()
{
    if (Wait(delay) || !LHasConsent()) // it may have been taken back meanwhile
        return;
    if (const std::string path = FetchFile(*this); !path.empty())
        notifications = LReadPushNotifications(path);
}

void LPushNotificationClient::Start(LWindow& owner, LInfoBar& info_bar, uint32_t delay)
{
    if (!LHasConsent() || LServiceHosts().componentServer.empty() || LSettings::GetInt("Settings", "Runs") < 2)
        return;
    m_owner = &owner;
    m_info_bar = &info_bar;
    m_reader.delay = delay;
    if (m_reader.Start(kLowPriority))
        m_next_step = platform::watchReadable(m_reader.Finished().Descriptor(), [this] { ShowNext(); });
}

void LPushNotificationClient::Stop()
{
    m_next_step.reset();
    m_shown = {};
    m_owner = nullptr;
    m_reader.RequestStop();
}

// Again every minute, because dates come and the person may be busy.
void LPushNotificationClient::ShowNext()
{
    m_next_step.reset();
    if (m_reader.notifications.empty() || !LHasConsent())
        return;
    if (!m_info_bar->IsShown() && m_owner->IsActive()) {
        for (const LPushNotificationData& next : m_reader.notifications) {
            if (!next.Matches())
                continue;
            m_shown = next;
            m_info_bar->ShowMessage(
                next.body, {next.button1.label, kFirstButton}, {next.button2.label, kSecondButton}, {}, kClose);
            return;
        }
    }
    m_next_step = platform::timer(kOneMinute, [this] { ShowNext(); });
}

bool LPushNotificationClient::OnCommand(int32_t command)
{
    if (command < kFirstButton || command > kClose)
        return false;
    const LPushNotificationData shown = std::exchange(m_shown, {});
    if (shown.id.empty())
        return true;
    if (command == kClose)
        MarkNotificationViewed(shown);
    else
        Press(shown, command == kFirstButton ? shown.button1 : shown.button2);
    return true;
}

void LPushNotificationClient::Press(const LPushNotificationData& shown, const LPushNotificationData::Button& button)
{
    switch (button.action) {
    case LPushNotificationData::Action::None:
        break;
    case LPushNotificationData::Action::WebPage:
        OpenWebAddress(button.address);
        MarkNotificationViewed(shown);
        break;
    case LPushNotificationData::Action::Install:
        if (RunRelatedProgram(m_owner->ContentView(), *button.program))
            MarkNotificationViewed(shown);
        break;
    case LPushNotificationData::Action::Later:
        RemindLaterNotification(shown);
    }
}

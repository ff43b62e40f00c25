#include "platform/ui/power.h"
#include "platform/ui/object.h"
#include "windows/window.h"

namespace {

// One window hears of the computer's sleep: the first that called one of the two operations below.
struct SleepNotice {
    LWindow* window = nullptr;
    int32_t command = 0;
    platform::Token watch;
};

SleepNotice& TheSleepNotice()
{
    static auto& notice = *new SleepNotice;
    return notice;
}

} // namespace

void LWindow::PreventSystemSleep()
{
    RegisterPowerNotifications();
    static auto& awake = *new platform::Token;
    if (!awake)
        awake = platform::preventIdleSleep("Orvelle is running");
}

void LWindow::SetSleepCommand(int32_t command)
{
    TheSleepNotice().command = command;
    RegisterPowerNotifications();
}

void LWindow::RegisterPowerNotifications()
{
    SleepNotice& notice = TheSleepNotice();
    if (notice.window)
        return;
    notice.window = this;
    notice.watch = platform::watchSleep([] {
        const SleepNotice& notice = TheSleepNotice();
        if (notice.window && notice.command)
            notice.window->OnCommand(notice.command, 0);
    });
}

void LWindow::ForgetPowerNotifications()
{
    if (TheSleepNotice().window != this)
        return;
    // It may be this very notice that ends the window.
    platform::keepUntilEventDone(TheSleepNotice().watch);
    TheSleepNotice() = {};
}

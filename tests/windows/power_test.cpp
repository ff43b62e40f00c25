/*
 * Plays the login manager and checks which window is told of a coming sleep, and when the delay
 * lock is held and let go.
 */
#include "support/desktop.h"
#include "support/login_manager.h"
#include "windows/test_window.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <memory>

namespace {

using testing::ElementsAre;

TEST(Power, OneWindowHearsThatTheComputerSleeps)
{
    LoginManager manager;
    const auto waits = [&] { return std::ranges::count(manager.Inhibited(), "sleep delay") > 0; };
    const auto sleep = [&] {
        // Sleep is announced only once the delay lock is held; its release shows that the program
        // has finished reacting.
        EXPECT_TRUE(desktop::waitUntil(waits));
        manager.PrepareForSleep(true);
        EXPECT_TRUE(desktop::waitUntil([&] { return !waits(); }));
        manager.PrepareForSleep(false);
    };
    auto first = std::make_unique<TestWindow>();
    TestWindow second;
    first->SetSleepCommand(50);
    second.SetSleepCommand(51);
    sleep();
    // The first window to register is the one told, but a later call replaces the command: 51, not
    // 50.
    EXPECT_THAT(first->commands, ElementsAre(51));
    EXPECT_THAT(second.commands, ElementsAre());

    // The command ends its own window; from then on nobody is told.
    first->on["command"] = [&] { first.reset(); };
    sleep();
    EXPECT_FALSE(first);
    EXPECT_TRUE(desktop::waitUntil([&] { return manager.Inhibited().empty(); }));
    second.PreventSystemSleep();
    TestWindow third;
    third.SetSleepCommand(52);
    sleep();
    // PreventSystemSleep() had already registered the second window, so it receives the command
    // that the third one set.
    EXPECT_TRUE(desktop::waitUntil([&] { return second.commands == std::vector{52}; }));
    EXPECT_THAT(manager.Inhibited(), testing::Contains("idle block"));
}

} // namespace

#include "support/desktop.h"
#include "support/login_manager.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>
#include <memory>

namespace {

using testing::ElementsAre;

TEST(Power, OneWindowHearsThatTheComputerSleeps)
{
    LoginManager manager;
    const auto sleep = [&] {
        EXPECT_TRUE(desktop::waitUntil([&] { return manager.Inhibited() == std::vector<std::string>{"sleep delay"}; }));
        manager.PrepareForSleep(true);
        EXPECT_TRUE(desktop::waitUntil([&] { return manager.Inhibited().empty(); }));
        manager.PrepareForSleep(false);
    };
    auto first = std::make_unique<TestWindow>();
    TestWindow second;
    first->SetSleepCommand(50);
    second.SetSleepCommand(51);
    sleep();
    EXPECT_THAT(first->commands, ElementsAre(51));
    EXPECT_THAT(second.commands, ElementsAre());

    // The command ends its own window; from then on nobody is told.
    first->on["command"] = [&] { first.reset(); };
    sleep();
    EXPECT_FALSE(first);
    EXPECT_TRUE(desktop::waitUntil([&] { return manager.Inhibited().empty(); }));
    second.SetSleepCommand(52);
    sleep();
    EXPECT_THAT(second.commands, ElementsAre(52));
}

} // namespace

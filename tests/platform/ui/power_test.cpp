#include "platform/ui/power.h"

#include "support/desktop.h"
#include "support/login_manager.h"
#include "support/screen_saver.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using platform::Token;
using testing::ElementsAre;

TEST(Power, HoldsSleepUpAsLongAsItIsAskedTo)
{
    LoginManager manager;
    const auto becomes = [&](const std::vector<std::string>& expected) {
        return desktop::waitUntil([&] { return manager.Inhibited() == expected; });
    };
    Token awake = platform::preventSleep("Burning a disc");
    EXPECT_TRUE(becomes({"idle block", "sleep block"}));
    awake = nullptr;
    EXPECT_TRUE(becomes({}));

    std::vector<std::string> while_told;
    const Token watch = platform::watchSleep([&] { while_told = manager.Inhibited(); });
    EXPECT_TRUE(becomes({"sleep delay"}));
    manager.PrepareForSleep(true);
    EXPECT_TRUE(becomes({})) << "the computer may sleep now";
    EXPECT_THAT(while_told, ElementsAre("sleep delay")) << "it waits until everybody has been told";
    manager.PrepareForSleep(false);
    EXPECT_TRUE(becomes({"sleep delay"}));
}

TEST(Power, KeepsTheScreenOnWhileNobodyTouchesTheComputer)
{
    const ScreenSaver desktop;
    const LoginManager manager;
    const auto becomes = [&](const std::vector<std::string>& reasons, const std::vector<std::string>& inhibited) {
        return desktop::waitUntil([&] { return desktop.Inhibited() == reasons && manager.Inhibited() == inhibited; });
    };
    Token awake = platform::preventIdleSleep("Playing a film");
    EXPECT_TRUE(becomes({"Playing a film"}, {"idle block"}));
    awake = nullptr;
    EXPECT_TRUE(becomes({}, {}));

    awake = platform::preventIdleSleep("Playing another one");
    awake = nullptr; // before the desktop has answered
    awake = platform::preventIdleSleep("And a third");
    EXPECT_TRUE(becomes({"And a third"}, {"idle block"}));
}

} // namespace

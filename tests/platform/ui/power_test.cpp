#include "platform/ui/power.h"

#include "support/desktop.h"
#include "support/login_manager.h"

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
    Token awake = platform::preventIdleSleep("Burning a disc");
    EXPECT_TRUE(becomes({"idle block"}));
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

} // namespace

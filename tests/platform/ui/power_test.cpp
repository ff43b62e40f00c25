/*
 * Takes and drops the tokens that keep the computer awake, and compares what the login manager and
 * the desktop session then list as inhibited. A token holds its entries as long as it lives, and
 * assigning null gives them back. Requests are answered with a delay, so the tests wait for a list
 * to become the expected one.
 */
#include "platform/ui/power.h"

#include "support/desktop.h"
#include "support/desktop_session.h"
#include "support/login_manager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using platform::Token;
using testing::ElementsAre;

TEST(Power, HoldsSleepAndShutdownUpAsLongAsItIsAskedTo)
{
    LoginManager manager;
    const auto becomes = [&](const std::vector<std::string>& expected) {
        return desktop::waitUntil([&] { return manager.Inhibited() == expected; });
    };
    Token awake = platform::preventSleep("Burning a disc");
    EXPECT_TRUE(becomes({"idle block", "sleep block", "shutdown block"}));
    awake = nullptr;
    EXPECT_TRUE(becomes({}));

    std::vector<std::string> while_told;
    // The list is copied during the call, to show that the delay was still held while the watcher
    // was being told.
    const Token watch = platform::watchSleep([&] { while_told = manager.Inhibited(); });
    EXPECT_TRUE(becomes({"sleep delay"}));
    manager.PrepareForSleep(true);
    EXPECT_TRUE(becomes({})) << "the computer may sleep now";
    EXPECT_THAT(while_told, ElementsAre("sleep delay")) << "it waits until everybody has been told";
    // After waking up the delay is taken again, ready for the next sleep.
    manager.PrepareForSleep(false);
    EXPECT_TRUE(becomes({"sleep delay"}));
}

// The desktop itself would send the computer to sleep or end the session, whatever the login manager was told.
TEST(Power, TheDesktopHearsOfADiscThatIsBeingWritten)
{
    // This variable doesn't hide the namespace of the same name: in front of :: the compiler looks
    // for namespaces and types only.
    const DesktopSession desktop;
    const auto becomes = [&](const std::vector<std::string>& expected) {
        return desktop::waitUntil([&] { return desktop.Inhibited() == expected; });
    };
    Token awake = platform::preventSleep("Burning a disc");
    EXPECT_TRUE(becomes({"screen: Burning a disc", "power: Burning a disc", "session 5: Burning a disc"}));
    // Taken before the other token is dropped, so the two overlap. Dropping one must leave the
    // entry of the other alone.
    Token unsaved = platform::preventLogout("A project isn't saved");
    awake = nullptr;
    EXPECT_TRUE(becomes({"session 1: A project isn't saved"}));
    unsaved = nullptr;
    EXPECT_TRUE(becomes({}));
}

TEST(Power, KeepsTheScreenOnWhileNobodyTouchesTheComputer)
{
    const DesktopSession desktop;
    const LoginManager manager;
    const auto becomes = [&](const std::vector<std::string>& at_desktop, const std::vector<std::string>& at_manager) {
        return desktop::waitUntil(
            [&] { return desktop.Inhibited() == at_desktop && manager.Inhibited() == at_manager; });
    };
    Token awake = platform::preventIdleSleep("Playing a film");
    EXPECT_TRUE(becomes({"screen: Playing a film", "power: Playing a film"}, {"idle block"}));
    awake = nullptr;
    EXPECT_TRUE(becomes({}, {}));

    awake = platform::preventIdleSleep("Playing another one");
    // The answer to the request arrives when its token is gone already. The entry has to be given
    // back then, or "Playing another one" would stay in the lists for good.
    awake = nullptr; // before the desktop has answered
    awake = platform::preventIdleSleep("And a third");
    EXPECT_TRUE(becomes({"screen: And a third", "power: And a third"}, {"idle block"}));
    awake = nullptr;
    EXPECT_TRUE(becomes({}, {}));
}

} // namespace

#include "recorder.h"
#include "support/desktop.h"
#include "support/desktop_portal.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace {

bool followsTheDesktop()
{
    DesktopPortal portal(true);
    const auto window = openWindow();
    const auto becomes = [&](bool dark) {
        return desktop::waitUntil([&] { return (desktop::colorAt(*window, {5, 5}).red < 128) == dark; });
    };
    const bool starts_dark = becomes(true);
    portal.Prefer(false);
    return starts_dark && becomes(false);
}

// In a process of its own, as the program asks when it starts.
TEST(ColorScheme, FollowsTheDesktop)
{
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    EXPECT_EXIT(std::_Exit(followsTheDesktop() ? 0 : 1), testing::ExitedWithCode(0), "");
}

} // namespace

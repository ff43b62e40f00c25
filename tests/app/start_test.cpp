#include "app/program.h"
#include "support/desktop.h"
#include "support/desktop_session.h"

#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

// From a menu, on Wayland without an X server, nobody sees what the program prints.
TEST(Start, TheDesktopTellsWhatTheProgramNeeds)
{
    const DesktopSession desktop;
    std::future<Outcome> program =
        std::async(std::launch::async, [] { return Orvelle("", "WAYLAND_DISPLAY=wayland-0"); });
    EXPECT_TRUE(desktop::waitUntil([&] { return !desktop.Notified().empty(); }));
    EXPECT_THAT(desktop.Notified(), testing::ElementsAre(testing::HasSubstr("XWayland")));
    EXPECT_EQ(program.get().status, 1);
}

/*
 * Checks that a time display turns milliseconds into spoken and drawn text, centred in its
 * control, with a left edge that stays put as the digits change.
 */
#include "../test_window.h"
#include "controls/time_display.h"
#include "support/desktop.h"
#include "windows/paint_control_view.h"

#include <gmock/gmock.h>

namespace {

TEST(TimeDisplay, ShowsTenthsOfSecondsInTheMiddle)
{
    TestWindow window;
    window.Open();
    window.CreatePaintControl(1);
    window.SetItemRect(1, 20, 20, 300, 60);
    LTimeDisplayControl display;
    display.Attach(&window, 1);
    const auto& view = *window.GetItem(1);
    // 3723456 is 3600000 + 120000 + 3000 + 456, so 1:02:03 and 456 milliseconds, which are cut to
    // .4.
    display.SetMaximum(3723456);
    display.SetTime(3723456);
    EXPECT_THAT(desktop::spokenItems(view), testing::ElementsAre("1:02:03.4"));
    const platform::Rect longest = desktop::inkOf(*window.GetItem(1));
    EXPECT_NEAR(longest.x + longest.width / 2, view.frame().width / 2, 2);
    display.SetTime(3600000);
    EXPECT_EQ(desktop::inkOf(*window.GetItem(1)).x, longest.x);
    display.SetTime(-1);
    EXPECT_THAT(desktop::spokenItems(view), testing::ElementsAre("0:00:00.0"));
}

} // namespace

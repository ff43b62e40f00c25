/*
 * Shows the same tip with a short and then a longer text, and asks the X server each time for the
 * outline of its window.
 */
#include "controls/tooltip.h"
#include "support/desktop.h"
#include "windows/test_window.h"
#include "x_server.h"

#include <gtest/gtest.h>

namespace {

// Here nothing shows through windows, so tips are cut out along their edges.
TEST(Tips, AreSeenWholeWhenTheirTextGrows)
{
    TestWindow window;
    window.Open();
    BubbleTip tip;
    for (const char* text : {"1", "10,000"}) {
        window.ShowToolTipAt(tip, text, 100, 60);
        const platform::Size size = tip.tip->frame().size();
        const auto windows = platform::Application::shared().windows();
        // The tip's window is taken to be the first Panel among the application's windows.
        const auto panel = std::find_if(windows.begin(), windows.end(),
            [](const platform::Window* one) { return dynamic_cast<const platform::Panel*>(one); });
        ASSERT_NE(panel, windows.end());
        // The outline must start at the corner and be as large as the tip's frame; one kept from
        // "1" would cut off "10,000".
        EXPECT_TRUE(comesToSay("xwininfo -shape -id " + idOf(**panel),
            "shape extents:  " + std::to_string(int(size.width)) + "x" + std::to_string(int(size.height)) + "+0+0"));
    }
}

} // namespace

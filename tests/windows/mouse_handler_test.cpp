/*
 * Checks which clicks a mouse handler hears, moving one handler through several situations. Each
 * click goes to the same place in a window, and the number of recorded points tells whether it was
 * heard. Having the main menu widens what the handler hears to controls and to the window's panel,
 * while a modal session silences it.
 */
#include "windows/mouse_handler.h"

#include "support/desktop.h"
#include "windows/menus/main_menu.h"
#include "windows/pointer.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>

namespace {

class Clicks : public LMouseHandler {
public:
    std::vector<LPixelPoint> points;
    void OnLButtonDown(int32_t x, int32_t y) override { points.push_back({x, y}); }
};

TEST(MouseHandler, HearsTheWholeWindowWithTheMenuBar)
{
    TestWindow window;
    window.Open();
    window.CreatePushButtonAt(7, "Press", 0, 0, 80, 30);
    Clicks clicks;
    const auto click = [&clicks](LWindow& where) {
        clicks.points.clear();
        // In the first window this point lies on the button, which covers 80 by 30 from the
        // corner.
        desktop::click(*where.GetNativeWindow(), {20, 15});
        return clicks.points.size();
    };

    clicks.AttachToWindow(&window);
    EXPECT_EQ(click(window), 0u) << "a button keeps its clicks from what lies behind it";
    LSetMainMenu(window);
    // Attaching again replaces the earlier attachment, so one click is still heard once.
    clicks.AttachToWindow(&window);
    EXPECT_EQ(click(window), 1u);
    // The handler is given screen pixels, not a place within the window.
    EXPECT_EQ(clicks.points.front(), LGetMouseScreenPixel());

    TestWindow other;
    other.CreateNativeWindow(100, 100, platform::kTitled, true, window.ContentView()); // a panel: the window stays main
    other.ShowModeless(&window, LWindow::ShowAt::CentredOnParent, true);
    desktop::handleEvents();
    other.GetNativeWindow()->makeKey();
    EXPECT_EQ(click(other), 1u);
    const auto modal = platform::Application::shared().beginModal(*other.GetNativeWindow());
    EXPECT_EQ(click(other), 0u) << "a modal window has the mouse for itself";
    EXPECT_EQ(click(window), 0u);
    platform::Application::shared().endModal(modal);

    clicks.Detach();
    // Even the window with the main menu, made key again, is no longer heard after detaching.
    window.GetNativeWindow()->makeKey();
    EXPECT_EQ(click(window), 0u);
}

} // namespace

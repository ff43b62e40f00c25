/*
 * Opens real windows on an X server and compares what the window library reports with what outside
 * programs see. Most tests open a TestWindow, act on it through its own methods or through wmctrl
 * and xdotool, and then poll, because the window manager does its part some time after a call has
 * returned. HasAppeared stands between showing a window and judging it. The expected widths of
 * maximized and full-screen windows assume a screen 1280 pixels wide.
 */
#include "foundation/settings/settings.h"
#include "platform/ui/button.h"
#include "support/desktop.h"
#include "windows/dialogs/tool_window.h"
#include "windows/mouse_handler.h"
#include "windows/resizable.h"
#include "windows/screens.h"
#include "windows/test_window.h"
#include "windows/window_delegate.h"
#include "x_server.h"

#include <gmock/gmock.h>
#include <memory>

namespace {

using desktop::waitUntil;
using ShowAt = LWindow::ShowAt;

// Two views must agree: first the window manager's WM_STATE property, then the native window's own
// answer. The second is waited for only when the first has come true.
bool HasAppeared(const LWindow& window)
{
    return comesToSay("xprop -id " + idOf(*window.GetNativeWindow()) + " WM_STATE", "Normal") &&
           waitUntil([&] { return window.GetNativeWindow()->isOnScreen(); });
}

constexpr unsigned kAll = platform::kTitled | platform::kClosable | platform::kMiniaturizable | platform::kResizable;

// ASSERT_TRUE needs a function that returns void. When it fails it leaves only this function, and
// the calling test goes on.
void Open(TestWindow& window)
{
    window.CreateNativeWindow(400, 300, kAll, false, nullptr);
    window.ShowModeless(nullptr, ShowAt::CentredOnScreen, true);
    ASSERT_TRUE(HasAppeared(window));
}

// Each would delay the first real one over a slow network.
TEST(LibraryWindow, NoneOpensForAButtonThatIsStillBeingMade)
{
    // xwininfo lists hidden windows as well, each on a line with its hexadecimal id, so a window
    // that is made but never shown still changes the count.
    const std::string count = "xwininfo -root -tree | grep -c ' 0x'";
    const std::string before = ask(count);
    const auto button = std::make_shared<platform::Button>(platform::Rect{10, 10, 100, 25});
    button->setKind(platform::ButtonKind::Flat);
    EXPECT_EQ(ask(count), before);
}

// Four rounds save and restore the same placement, so an error of a few pixels in either direction
// would show as a drift from one start to the next.
TEST(LibraryWindow, StaysWhereItWasFromStartToStart)
{
    LRectangle before;
    for (int start = 0; start < 4; ++start) {
        TestWindow window;
        window.CreateNativeWindow(600, 500, kAll, false, nullptr);
        // The window was made 600 by 500, so the 500 by 400 expected below can't be left over from
        // its creation.
        window.RestorePlacement("Main", {500, 400}, {300, 200}, false);
        window.ShowModeless(nullptr, ShowAt::Unchanged, true);
        ASSERT_TRUE(HasAppeared(window));
        EXPECT_EQ(window.GetClientSize(), (LPixelSize{500, 400}));
        // The first round has no earlier rectangle to compare with.
        if (start > 0)
            EXPECT_EQ(window.GetWindowRect(), before) << "start " << start;
        before = window.GetWindowRect();
        window.SaveWindowState("Main");
    }
    // Marks the saved placement as maximized by hand. Width and X still come from the last round
    // and must survive a save made while the window is maximized.
    LSettings::SetString("Main", "Maximized", "1");
    const std::string width = LSettings::GetString("Main", "Width"), left = LSettings::GetString("Main", "X");
    TestWindow window;
    window.CreateNativeWindow(600, 500, kAll, false, nullptr);
    window.RestorePlacement("Main", {500, 400}, {300, 200}, false);
    window.ShowModeless(nullptr, ShowAt::Unchanged, true);
    EXPECT_TRUE(comesToSay("xprop -id " + idOf(*window.GetNativeWindow()) + " _NET_WM_STATE", "MAXIMIZED"));
    EXPECT_TRUE(waitUntil([&] { return window.GetNativeWindow()->isZoomed(); }));
    // Emptied first, so that the "1" found afterwards can only have been written by
    // SaveWindowState.
    LSettings::SetString("Main", "Maximized", "");
    window.SaveWindowState("Main");
    EXPECT_EQ(LSettings::GetString("Main", "Maximized"), "1");
    EXPECT_EQ(LSettings::GetString("Main", "Width"), width) << "what it goes back to";
    EXPECT_EQ(LSettings::GetString("Main", "X"), left);

    TestWindow again;
    // Made as wide as it will be when maximized. The size it goes back to must therefore come from
    // the settings, not from its creation.
    again.CreateNativeWindow(1280, 1024, kAll, false, nullptr);
    again.RestorePlacement("Main", {500, 400}, {300, 200}, false);
    again.ShowModeless(nullptr, ShowAt::Unchanged, true);
    EXPECT_TRUE(waitUntil([&] { return again.GetClientSize().width == 1280; }));
    const std::string in_title_bar =
        "wmctrl -i -r " + idOf(*again.GetNativeWindow()) + " -b toggle,maximized_vert,maximized_horz";
    // Each turn leaves the maximized state and enters it again, so a place that is lost or shifted
    // on the way shows in the same turn or the next.
    for (int turn = 0; turn < 3; turn++) {
        ask(in_title_bar);
        EXPECT_TRUE(waitUntil([&] { return again.GetClientSize() == LPixelSize{500, 400}; })) << turn;
        EXPECT_TRUE(waitUntil([&] { return again.GetWindowRect() == before; })) << again.GetWindowRect().left;
        ask(in_title_bar);
        EXPECT_TRUE(waitUntil([&] { return again.GetClientSize().width == 1280; })) << turn;
    }
}

TEST(LibraryWindow, ComesBackWithItsToolWindow)
{
    TestWindow window;
    Open(window);
    LToolWindow tool;
    tool.DoModal(window.ContentView(), {.title = "Tool", .width = 200, .height = 100});
    ASSERT_TRUE(HasAppeared(tool));
    ask("xdotool windowminimize " + idOf(*window.GetNativeWindow()));
    // Without this wait the window might be activated before it was minimized, and the test would
    // pass without anything having come back.
    ASSERT_TRUE(comesToSay("xprop -id " + idOf(*window.GetNativeWindow()) + " WM_STATE", "Iconic"));
    ask("wmctrl -i -a " + idOf(*window.GetNativeWindow())); // as a task bar does
    EXPECT_TRUE(HasAppeared(window));
    EXPECT_TRUE(HasAppeared(tool));
}

TEST(LibraryWindow, TakesItsPlaceHoweverLateItIsShown)
{
    TestWindow window;
    window.CreateNativeWindow(400, 300, kAll, false, nullptr);
    window.SetWindowRect(60, 70, 500, 400, false);
    // Handling those notices must not replace the place that was asked for above.
    for (int i = 0; i < 10; ++i) // the server tells of the window as it was made
        platform::runOnce(10);
    window.ShowModeless(nullptr, ShowAt::Unchanged, true);
    ASSERT_TRUE(HasAppeared(window));
    // SetWindowRect takes a width and a height, the rectangle holds edges: 60 + 500 = 560 and 70 +
    // 400 = 470.
    EXPECT_EQ(window.GetWindowRect(), (LRectangle{60, 70, 560, 470}));

    // Hidden and shown again, it is where the user has put it.
    ask("wmctrl -i -r " + idOf(*window.GetNativeWindow()) + " -e 0,300,200,-1,-1");
    // The frame may shift the window from the 300 asked for, so anything beyond 250 counts as
    // having left 60. The exact place is read only after that.
    EXPECT_TRUE(waitUntil([&] { return window.GetPosition().x > 250; }));
    const LRectangle moved = window.GetWindowRect();
    window.Show(false);
    desktop::handleEvents();
    window.Show(true);
    ASSERT_TRUE(HasAppeared(window));
    EXPECT_EQ(window.GetWindowRect(), moved);
}

TEST(LibraryWindow, AModalDialogStandsInTheMiddleOfItsParent)
{
    TestWindow parent;
    Open(parent);
    TestWindow dialog;
    dialog.CreateDialogWindow(200, 100, parent.ContentView());
    // RunModal doesn't return before the dialog has ended, so the checks are set up beforehand and
    // posted to run while it is open.
    dialog.on["ready"] = [&] {
        platform::post([&] {
            ASSERT_TRUE(HasAppeared(dialog));
            const LRectangle outer = parent.GetWindowRect();
            const LRectangle inner = dialog.GetWindowRect();
            // The frames of the two kinds differ a little.
            EXPECT_NEAR((inner.left + inner.right) / 2, (outer.left + outer.right) / 2, 4);
            EXPECT_NEAR((inner.top + inner.bottom) / 2, (outer.top + outer.bottom) / 2, 4);
            // The parent can't be closed meanwhile.
            ask("wmctrl -i -c " + idOf(*parent.GetNativeWindow()));
            // ask has already handled the events that followed the request, so a request that had
            // reached the parent would be counted by now.
            EXPECT_EQ(parent.Count("cancel"), 0);
            ask("wmctrl -i -c " + idOf(*dialog.GetNativeWindow()));
        });
    };
    // The close request posted above ends the dialog, which gives false and a single "cancel".
    EXPECT_FALSE(dialog.RunModal(&parent, ShowAt::CentredOnParent));
    EXPECT_EQ(dialog.Count("cancel"), 1);
    EXPECT_TRUE(waitUntil([&] { return parent.IsActive(); }));
}

TEST(LibraryWindow, RefusesToClose)
{
    TestWindow window;
    Open(window);
    window.accepts = false;
    ask("wmctrl -i -c " + idOf(*window.GetNativeWindow()));
    // The window is alive before the request arrives too, so IsAlive proves something only once
    // the "cancel" has been counted.
    EXPECT_TRUE(waitUntil([&] { return window.Count("cancel") == 1; }));
    EXPECT_TRUE(window.IsAlive());
    window.accepts = true;
    ask("wmctrl -i -c " + idOf(*window.GetNativeWindow()));
    EXPECT_TRUE(waitUntil([&] { return !window.IsAlive(); }));
}

TEST(LibraryWindow, HearsThatItIsMinimised)
{
    TestWindow window;
    Open(window);
    window.GetNativeWindow()->miniaturize();
    EXPECT_TRUE(waitUntil([&] { return window.Count("minimize") == 1; }));
    EXPECT_TRUE(waitUntil([&] { return !LIsViewWindowOnScreen(window.ContentView()); }));
    window.Show(true);
    EXPECT_TRUE(waitUntil([&] { return window.Count("restore") == 1; }));
    EXPECT_TRUE(HasAppeared(window));
}

TEST(LibraryWindow, LeavesFullScreenBeforeItClosesHidesOrMoves)
{
    // Waits for the flag and the width together, so that no test goes on while the window is still
    // changing its size.
    const auto enter = [](TestWindow& window) {
        Open(window);
        window.GetNativeWindow()->toggleFullScreen();
        return waitUntil([&] { return window.IsFullScreen() && window.GetClientSize().width == 1280; });
    };
    {
        TestWindow window;
        ASSERT_TRUE(enter(window));
        ask("wmctrl -i -c " + idOf(*window.GetNativeWindow()));
        EXPECT_TRUE(waitUntil([&] { return !window.IsAlive(); }));
        EXPECT_EQ(window.Count("cancel"), 1);
    }
    {
        TestWindow window;
        ASSERT_TRUE(enter(window));
        window.Show(false);
        EXPECT_TRUE(waitUntil([&] { return !window.IsVisible(); }));
        EXPECT_FALSE(window.IsFullScreen());
    }
    {
        TestWindow window;
        ASSERT_TRUE(enter(window));
        // The size set during full screen must be the one the window has after leaving it.
        window.SetWindowSize(500, 350);
        EXPECT_TRUE(waitUntil([&] {
            return window.GetClientSize() == LPixelSize{500, 350};
        })) << window.GetClientSize().width
            << " " << window.IsFullScreen();
    }
    // The object may go at once; its native window follows.
    auto window = std::make_unique<TestWindow>();
    ASSERT_TRUE(enter(*window));
    // A weak pointer watches the native window without keeping it alive, and expires when the last
    // owner lets go.
    const std::weak_ptr<platform::Window> native = window->GetNativeWindow()->shared<platform::Window>();
    window.reset();
    EXPECT_TRUE(waitUntil([&] { return native.expired(); }));
}

TEST(LibraryWindow, IsLaidOutAfterFullScreenWhenItFillsTheScreen)
{
    class Layout : public LResizable {
    public:
        LPixelSize size;
        bool OnResize(int32_t width, int32_t height) override
        {
            size = {width, height};
            return true;
        }
    };
    Layout layout;
    TestWindow window;
    Open(window);
    layout.window = &window;
    window.SetResizableHandler(&layout);
    const LRectangle area = LGetWindowScreenWorkArea(window.ContentView());
    // The frame fills the work area, so the client area is smaller by the frame. Full screen gives
    // the client area that whole size: the outer size stays the same, and only the client size
    // tells that a new layout is due.
    window.SetWindowRect(area.left, area.top, area.Width(), area.Height(), false);
    const LPixelSize client = window.GetClientSize();
    window.GetNativeWindow()->toggleFullScreen();
    EXPECT_TRUE(waitUntil([&] { return layout.size == LPixelSize{area.Width(), area.Height()}; }));
    window.GetNativeWindow()->toggleFullScreen();
    EXPECT_TRUE(waitUntil([&] { return layout.size == client; })) << layout.size.height;
    // Takes the handler away while both objects still exist; window is destroyed before layout.
    window.SetResizableHandler(nullptr);
}

TEST(LibraryWindow, HearsWhetherTheProgramIsInFront)
{
    TestWindow window;
    Open(window);
    EXPECT_TRUE(waitUntil([] { return platform::Application::shared().isActive(); }));
    // Opening the window may have sent commands already. The comparisons below are with the whole
    // list, so a leftover or a repeated command would fail them.
    window.commands.clear();
    window.Manager()->handleAppActivation(60);
    window.Manager()->handleAppDeactivation(61);
    // Hiding the only window of this test takes the program out of the front, which must send 61;
    // showing it again must add 60.
    window.Show(false);
    EXPECT_TRUE(waitUntil([&] { return window.commands == std::vector{61}; }));
    window.Show(true);
    EXPECT_TRUE(waitUntil([&] { return window.commands == std::vector{61, 60}; }));
}

TEST(LibraryWindow, AMouseHandlerHearsOfAPointerThatIsAlreadyThere)
{
    class Mouse : public LMouseHandler {
    public:
        int entered = 0;
        void OnMouseEnter() override { ++entered; }
    };
    TestWindow window;
    Open(window);
    const LRectangle rect = window.GetWindowRect();
    // The pointer is moved and its events are handled before a handler exists. Attach itself must
    // therefore report the entry, and at once, as nothing waits before the check.
    ask("xdotool mousemove " + std::to_string(rect.left + 100) + " " + std::to_string(rect.top + 100));
    Mouse mouse;
    mouse.Attach(window.ContentView());
    EXPECT_EQ(mouse.entered, 1);
}

} // namespace

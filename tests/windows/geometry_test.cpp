/*
 * Checks where windows stand and how large they are on two screens of different scale: conversion
 * between points and pixels, placing, limits, and what is saved and restored. Window rectangles
 * are set as position and size but read back as edges, in pixels that run on from the first screen
 * to the second. An x of 2880 or more therefore means the second screen, where a point is one
 * pixel instead of two.
 */
#include "foundation/settings/settings.h"
#include "platform/ui/view.h"
#include "support/desktop.h"
#include "windows/content_view.h"
#include "windows/resizable.h"
#include "windows/screens.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>

// The tests have two screens side by side: 2880 x 1800 pixels of scale 2 and 1920 x 1080 of scale 1.
namespace {

using ShowAt = LWindow::ShowAt;

TEST(Geometry, CountsScreensTogetherAndOneByOne)
{
    TestWindow window;
    // Index 0 stands for all screens together: 2880 + 1920 = 4800 wide and as high as the higher
    // one. Single screens count from 1, and an index beyond them gives an empty rectangle.
    EXPECT_EQ(LGetScreenRect(0), (LRectangle{0, 0, 4800, 1800}));
    EXPECT_EQ(LGetScreenRect(1), (LRectangle{0, 0, 2880, 1800}));
    EXPECT_EQ(LGetScreenRect(2), (LRectangle{2880, 0, 4800, 1080}));
    for (int index : {-1, 3})
        EXPECT_EQ(LGetScreenRect(index), LRectangle());
}

TEST(Geometry, MeasuresInThePixelsOfItsScreen)
{
    TestWindow window;
    window.Open(400, 300);
    EXPECT_EQ(window.GetScaleFactor(), 2);
    EXPECT_EQ(window.GetClientSize(), (LPixelSize{400, 300}));
    // The view is measured in points: 400 x 300 pixels at scale 2 are 200 x 150.
    EXPECT_EQ(window.ContentView()->frame().size(), (platform::Size{200, 150}));
    EXPECT_EQ(window.CharacterSize().heightPixels, 34);
    EXPECT_EQ(window.CharacterSize().heightPoints, 17);

    // 3000 lies beyond 2880, so the window moves to the second screen and its scale drops to 1.
    window.SetWindowRect(3000, 100, 500, 400, false);
    EXPECT_EQ(window.GetPosition(), (LPixelPoint{3000, 100}));
    EXPECT_EQ(window.GetWindowRect(), (LRectangle{3000, 100, 3500, 500}));
    EXPECT_EQ(window.GetScaleFactor(), 1);
    EXPECT_EQ(window.CharacterSize().heightPixels, 17);
    EXPECT_EQ(LGetWindowScreenRect(window.ContentView()), LGetScreenRect(2));

    // One that lies outside comes in.
    window.SetWindowRect(4700, -50, 500, 400, true);
    // The right edge may reach 4800 at most, so x becomes 4800 - 500 = 4300, and y rises from -50
    // to 0.
    EXPECT_EQ(window.GetPosition(), (LPixelPoint{4300, 0}));
}

TEST(Geometry, ConvertsBetweenViewsAndTheScreen)
{
    TestWindow window;
    window.Open(400, 300);
    // One place on each screen, so that a forgotten scale shows on the first.
    for (const LPixelPoint at : {LPixelPoint{200, 100}, LPixelPoint{3100, 150}}) {
        window.SetWindowRect(at.x, at.y, 600, 400, false);
        const auto view = std::make_shared<platform::View>(platform::Rect{30, 20, 50, 50});
        window.ContentView()->addSubview(view);
        const LPixelPoint origin = window.ClientToScreen(window.ContentView(), {0, 0});
        const int32_t scale = int32_t(window.GetScaleFactor());
        // The view's frame is in points: 30, 20 lies 60, 40 pixels from the origin at scale 2 and
        // 30, 20 at scale 1.
        EXPECT_EQ(window.GetViewPosition(view.get()), (LPixelPoint{origin.x + 30 * scale, origin.y + 20 * scale}));
        const LPixelPoint on_screen = window.ClientToScreen(view.get(), {7, 9});
        EXPECT_EQ(window.ScreenToClient(view.get(), on_screen), (LPixelPoint{7, 9}));
    }
}

TEST(Geometry, ChildrenAreCentredOnTheirParentWithinTheScreen)
{
    TestWindow parent;
    parent.Open(600, 600);
    struct Case {
        LPixelPoint parent;
        LPixelPoint child;
    };
    // Centred, the first child stands at 400 + (600 - 200) / 2 = 600 and 300 + (600 - 100) / 2 =
    // 550. The second would start at x = 0 exactly. The third would start at 2700 and end at 2900,
    // past the first screen, so it moves back to 2880 - 200 = 2680.
    for (const Case& c :
        std::vector<Case>{{{400, 300}, {600, 550}}, {{-200, 300}, {0, 550}}, {{2500, 300}, {2680, 550}}}) {
        SCOPED_TRACE(c.parent.x);
        parent.SetWindowRect(c.parent.x, c.parent.y, 600, 600, false);
        TestWindow child;
        child.CreateNativeWindow(200, 100, platform::kBorderless, false, parent.ContentView());
        child.ShowModeless(&parent, ShowAt::CentredOnParent, true);
        EXPECT_EQ(child.GetPosition(), c.child);
    }
}

TEST(Geometry, APlaceChosenAtTheStartStays)
{
    TestWindow window;
    // Sets the place from within the window's own start; being shown centred must not override it.
    window.on["init"] = [&] { window.SetWindowRect(10, 20, 300, 200, false); };
    window.CreateDialogWindow(300, 200, nullptr);
    window.ShowModeless(nullptr, ShowAt::CentredOnScreen, true);
    EXPECT_EQ(window.GetPosition(), (LPixelPoint{10, 20}));
}

TEST(Geometry, TheLeastSizeFitsOnTheScreen)
{
    TestWindow window;
    window.CreateResizableWindow(300, 200, nullptr);
    // Wider than any screen: the width stops at the screen's 2880 pixels, while the least height
    // of 500 still overrules the 300 asked for next.
    window.SetMinClientSize(9000, 500);
    window.SetWindowRect(0, 0, 400, 300, false);
    EXPECT_EQ(window.GetWindowRect().right, 2880);
    EXPECT_GE(window.GetWindowRect().bottom, 500);
}

TEST(Geometry, ComesBackAsItWas)
{
    // Every window here goes through the same steps, so differences come only from what is stored
    // under "Test".
    const auto open = [](TestWindow& window) {
        window.CreateResizableWindow(300, 200, nullptr);
        window.RestorePlacement("Test", {800, 600}, {100, 100}, false);
        window.ShowModeless(nullptr, ShowAt::Unchanged, true);
    };
    {
        TestWindow first;
        open(first);
        EXPECT_EQ(first.GetPosition(), (LPixelPoint{200, 200}));
        EXPECT_EQ(first.GetClientSize(), (LPixelSize{800, 600}));
        first.SetWindowRect(500, 300, 700, 500, false);
        first.SaveWindowState("Test");
    }
    // Each round saves again what it restored, so even a small error, such as a frame counted
    // twice, would add up and show.
    for (int start = 0; start < 3; ++start) {
        TestWindow again;
        open(again);
        EXPECT_EQ(again.GetWindowRect(), (LRectangle{500, 300, 1200, 800})) << "start " << start;
        again.SaveWindowState("Test");
    }
    // The stored x of 3000 must lead to the second screen whether or not the window was maximized.
    for (const char* zoomed : {"0", "1"}) {
        LSettings::SetString("Test", "Maximized", zoomed);
        LSettings::SetInt("Test", "X", 3000);
        TestWindow on_second_screen;
        open(on_second_screen);
        EXPECT_EQ(LGetWindowScreenRect(on_second_screen.ContentView()), LGetScreenRect(2)) << zoomed;
    }
    LSettings::SetString("Test", "Maximized", "0");
    // A smaller screen than last time.
    LSettings::SetInt("Test", "X", 9000);
    // x = 9000 lies on neither screen and 9000 is higher than both. The window comes back to the
    // first screen, against its right edge and over its full height.
    LSettings::SetInt("Test", "Height", 9000);
    TestWindow limited;
    open(limited);
    EXPECT_EQ(limited.GetWindowRect().right, 2880);
    EXPECT_EQ(limited.GetWindowRect().top, 0);
    EXPECT_EQ(limited.GetWindowRect().bottom, 1800);
}

TEST(Geometry, TellsWhichEdgeMoved)
{
    // Position and size, so the right and bottom edges lie at 300. In the first case 80 + 220 is
    // still 300, so only the left edge moved; with 100 + 220 = 320 it is the right one.
    const platform::Rect before = {100, 100, 200, 200};
    struct Case {
        platform::Rect after;
        LWindowEdge edge;
    };
    for (const Case& c : std::vector<Case>{
             {{80, 100, 220, 200}, LWindowEdge::Left}, {{100, 100, 220, 200}, LWindowEdge::Right},
             {{100, 80, 200, 220}, LWindowEdge::Top}, {{80, 80, 220, 220}, LWindowEdge::TopLeft},
             {{100, 80, 220, 220}, LWindowEdge::TopRight}, {{100, 100, 200, 220}, LWindowEdge::Bottom},
             {{80, 100, 220, 220}, LWindowEdge::BottomLeft}, {{100, 100, 220, 220}, LWindowEdge::BottomRight},
             {{90, 110, 200, 200}, LWindowEdge::Bottom}, // moved, not resized
         })
        EXPECT_EQ(LMovedEdge(before, c.after), c.edge) << int(c.edge);
}

class Layout : public LResizable {
public:
    std::vector<LPixelSize> sizes;
    // Starts as true, so a false afterwards proves that OnResize ran and found the window still
    // resizing.
    bool idle = true;
    bool OnResize(int32_t width, int32_t height) override
    {
        sizes.push_back({width, height});
        idle = window->IsResizeIdle();
        return true;
    }
};

TEST(Geometry, LaysOutEachNewSize)
{
    TestWindow window;
    Layout layout;
    window.CreateResizableWindow(400, 300, nullptr);
    // Must be set before the window is shown, because OnResize asks the window through this
    // pointer.
    layout.window = &window;
    window.SetResizableHandler(&layout);
    window.ShowModeless(nullptr, ShowAt::CentredOnScreen, true);
    ASSERT_FALSE(layout.sizes.empty());
    EXPECT_EQ(layout.sizes.back(), (LPixelSize{400, 300}));
    EXPECT_FALSE(layout.idle);
    EXPECT_TRUE(window.IsResizeIdle());
    window.SetWindowSize(500, 350);
    EXPECT_EQ(layout.sizes.back(), (LPixelSize{500, 350}));
    // The layout is declared after the window and destroyed before it, so the window must let go
    // of it first.
    window.SetResizableHandler(nullptr);
}

} // namespace

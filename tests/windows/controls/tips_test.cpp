/*
 * Checks where bubble tips and tool tips appear, what hides them again and what text they carry.
 * The tests share a window with two text inputs, ids 1 and 2, and one bubble, and read the results
 * from the native tip windows. A window that has just moved or opened needs its events handled
 * before a tip is judged.
 */
#include "../test_window.h"
#include "controls/tooltip.h"
#include "controls/track_bar.h"
#include "platform/ui/window.h"
#include "support/desktop.h"
#include "windows/content_view.h"
#include "windows/screens.h"

#include <gtest/gtest.h>

namespace {

class Tips : public testing::Test {
protected:
    Tips()
    {
        window.Open(600, 400);
        window.CreateTextInputAt(1, {}, 20, 20, 200);
        window.CreateTextInputAt(2, {}, 20, 60, 200);
        desktop::handleEvents();
    }

    // Goes from the control to its window and on to the screen, because a tip is a window of its
    // own with a frame in screen coordinates.
    platform::Rect OnScreen(int32_t id) const
    {
        const platform::View& view = *window.GetItem(id);
        const platform::Point origin = view.window()->toScreen(view.toWindow(platform::Point{}));
        return {origin.x, origin.y, view.frame().width, view.frame().height};
    }

    void MoveTo(int32_t x, int32_t y) { window.SetWindowRect(x, y, 600, 400, false); }

    TestWindow window;
    BubbleTip bubble;
};

TEST_F(Tips, BubblesStandWhereTheScreenHasRoom)
{
    const LRectangle screen = LGetWindowScreenRect(window.ContentView());
    const auto show = [this] {
        desktop::handleEvents();
        window.ShowBubbleTip(bubble, 1, "Please input a number between 1 and 99");
        EXPECT_TRUE(bubble.tip->isShown());
        return bubble.tip->frame();
    };
    MoveTo(600, 400);
    platform::Rect tip = show();
    platform::Rect control = OnScreen(1);
    EXPECT_EQ(tip.y, control.bottom());
    EXPECT_EQ(tip.x + tip.width / 2, control.x + control.width / 2);

    // The control starts at least 20 below the window's top, so 70 pixels or fewer remain to the
    // screen's bottom, too few for a tip underneath.
    MoveTo(600, screen.bottom - 90);
    tip = show();
    EXPECT_EQ(tip.bottom(), OnScreen(1).y) << "above it";

    // The control is now 20 pixels wide at the window's left edge, and the window goes to x 0. A
    // tip centred above or below it would reach past the screen's edge, so it has to stand beside
    // it.
    window.SetItemRect(1, 0, 40, 20, 400);
    MoveTo(0, 400);
    tip = show();
    control = OnScreen(1);
    EXPECT_EQ(tip.x, control.right()) << "to the right of it";
    EXPECT_EQ(tip.y + tip.height / 2, control.y + control.height / 2);
}

TEST_F(Tips, GoByThemselves)
{
    const auto show = [this] {
        window.ShowBubbleTip(bubble, 1, "Tip");
        return bubble.tip->isShown();
    };
    ASSERT_TRUE(show());
    desktop::click(*window.GetNativeWindow(), {250, 150});
    EXPECT_FALSE(bubble.tip->isShown()) << "a click anywhere";

    ASSERT_TRUE(show());
    TestWindow other;
    other.Open();
    desktop::handleEvents();
    EXPECT_FALSE(bubble.tip->isShown()) << "another window has the keyboard";
    other.Destroy();
    desktop::handleEvents();

    ASSERT_TRUE(show());
    // An id without a control takes down the tip that was showing for another.
    window.ShowBubbleTip(bubble, 3, "No such control");
    EXPECT_FALSE(bubble.tip->isShown());

    ASSERT_TRUE(show());
    bubble = {}; // before a click that would have hidden it
    desktop::click(*window.GetNativeWindow(), {250, 150});

    window.Show(false);
    EXPECT_FALSE(show());
    window.Show(true);
    ASSERT_TRUE(show());
    window.Destroy();
    EXPECT_FALSE(bubble.tip->isShown());
    window.ShowBubbleTip(bubble, 1, "Tip");
    EXPECT_FALSE(bubble.tip->isShown());
}

TEST_F(Tips, OutOfRangeNumbersHaveOneUntilTheUserTypesElsewhere)
{
    window.CreateUpDownAt(10, {}, 20, 100, 60);
    window.UpDownSetRange(10, 1, 99, 1);
    // This tip isn't shown through the bubble, so it is found by counting the application's
    // panels.
    const auto is_shown = [this] {
        int panels = 0;
        for (const platform::Window* const native : platform::Application::shared().windows())
            panels += dynamic_cast<const platform::Panel*>(native) != nullptr;
        return panels == 1;
    };
    // Keys go to id 11, the field that belongs to the up-down 10. The range starts at 1, so 0 is
    // too small, yet no tip comes until the focus leaves, and the raw value stays 0.
    window.SetFocus(11);
    desktop::type(*window.GetNativeWindow(), "0");
    EXPECT_FALSE(is_shown());
    window.SetFocus(1);
    EXPECT_TRUE(is_shown());
    EXPECT_EQ(window.UpDownGetRawValue(10), 0);
    desktop::type(*window.GetNativeWindow(), "a");
    EXPECT_FALSE(is_shown());
}

TEST_F(Tips, TrackBarsShowTheirPositionWhileTheyMove)
{
    const auto shown_panels = [] {
        const auto windows = platform::Application::shared().windows();
        return std::count_if(windows.begin(), windows.end(),
            [](const platform::Window* native) { return dynamic_cast<const platform::Panel*>(native); });
    };
    window.CreateTrackBar(10);
    window.SetItemRect(10, 40, 200, 300, 40);
    for (const bool shows : {false, true}) {
        window.FindItem<LTrackBar>(10)->setShowsValueTip(shows);
        // Points, at two pixels each: 100, 110 is pixel 200, 220, inside the track bar's 40 to 340
        // by 200 to 240.
        desktop::press(*window.GetNativeWindow(), {100, 110});
        EXPECT_EQ(shown_panels(), shows);
        desktop::release(*window.GetNativeWindow(), {100, 110});
        EXPECT_EQ(shown_panels(), 0);
    }
}

TEST_F(Tips, StandAtAPointOfAControl)
{
    MoveTo(600, 400);
    desktop::handleEvents();
    window.SetBubbleTipText(bubble, "Tip");
    const platform::Rect control = OnScreen(1);
    bubble.tip->setTooltipPlace(LTooltip::Place::Above);
    bubble.tip->moveToPoint({30, 10}, *window.GetItem(1));
    const platform::Rect small = bubble.tip->frame();
    EXPECT_EQ(small.x + small.width / 2, control.x + 30);
    EXPECT_EQ(small.bottom(), control.y + 10);
    bubble.tip->setFontSizePts(40);
    // Moved again so that the frame is one made for the larger font. The bound is loose: a small
    // tip 30 high asks for more than 2 * 30 - 20 = 40.
    bubble.tip->moveToPoint({30, 10}, *window.GetItem(1));
    EXPECT_GT(bubble.tip->frame().height, 2 * small.height - 20);
}

TEST_F(Tips, ToolTipsNameTheShortcut)
{
    const LAccelerator shortcuts[] = {{LKey('B' | platform::kCtrl), 40}, {LKey('S' | platform::kCtrl), 1}};
    const LToolTipText texts[] = {{1, "Save"}, {2, "Disc name"}, {3, "Nobody"}};
    // Shortcuts are matched by command: Ctrl+S has command 1 and joins the text of control 1,
    // while 40 fits none. The text for id 3 has no control and is passed over.
    window.SetItemToolTips(texts, shortcuts);
    EXPECT_EQ(window.GetItem(1)->toolTip(), "Save (Ctrl+S)");
    EXPECT_EQ(window.GetItem(2)->toolTip(), "Disc name");

    BubbleTip plain;
    window.ShowToolTipAt(plain, "Here", 100, 60);
    ASSERT_TRUE(plain.tip->isShown());
    const platform::Point expected = window.GetNativeWindow()->toScreen({50, 30});
    EXPECT_EQ(plain.tip->frame().origin(), expected);
    window.HideToolTip(plain);
    EXPECT_FALSE(plain.tip->isShown());
}

} // namespace

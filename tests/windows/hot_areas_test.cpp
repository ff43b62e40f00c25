/*
 * Checks areas that turn pictures into buttons, with a hand as cursor and commands for clicking
 * and hovering, and then the rectangle around the pointer. Simulated mouse events go to the native
 * window, and the commands that reach the test window are compared.
 */
#include "windows/hot_areas.h"

#include "platform/graphics/cursor.h"
#include "support/desktop.h"
#include "windows/pointer.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>

namespace {

using platform::Cursor;
using platform::CursorShape;
using testing::ElementsAre;

TEST(HotAreas, MakePicturesClickable)
{
    TestWindow window;
    window.Open();
    desktop::handleEvents();
    platform::Window& native = *window.GetNativeWindow();
    window.CreateImageAt(1, 20, 20, 40, 40);
    // Overlaps the first picture between x = 40 and 60, so the click at 50, 30 hits both.
    window.CreateImageAt(2, 40, 20, 40, 40);
    const double scale = window.GetScaleFactor();
    // Pictures are placed in pixels, but the simulated mouse moves in points.
    const auto at = [scale](double x, double y) { return platform::Point{x / scale, y / scale}; };
    window.commands.clear();
    {
        LHotAreaMouseHandler areas;
        areas.Attach(&window);
        // 11 is sent on a click and 111 when the pointer enters; the second area has no command
        // for entering.
        areas.AddArea(1, 11, 111);
        areas.AddArea(2, 12);

        desktop::moveTo(native, at(25, 25));
        desktop::moveTo(native, at(30, 30));
        EXPECT_EQ(Cursor::current(), Cursor(CursorShape::PointingHand));
        EXPECT_THAT(std::exchange(window.commands, {}), ElementsAre(111)) << "once for each visit";
        desktop::click(native, at(50, 30));
        EXPECT_THAT(std::exchange(window.commands, {}), ElementsAre(12)) << "the later one lies above";
        desktop::click(native, at(100, 100));
        EXPECT_EQ(Cursor::current(), Cursor());
        EXPECT_THAT(window.commands, ElementsAre());

        // Brings the hand back, so that the end of the scope has something to undo.
        desktop::moveTo(native, at(25, 25));
    }
    EXPECT_EQ(Cursor::current(), Cursor()) << "the hand goes with its areas";
}

TEST(Pointer, CoversARectangleBesideWhichTipsStand)
{
    TestWindow window;
    window.Open();
    desktop::moveTo(*window.GetNativeWindow(), {30, 40});
    const LPixelPoint pixel = LGetMouseScreenPixel();
    EXPECT_EQ(LGetCursorRect(nullptr), (LRectangle{pixel.x, pixel.y, pixel.x + 11, pixel.y + 17}));
    // A view that is in no window gives an empty rectangle, whereas null gives the pointer's place
    // on the screen.
    EXPECT_EQ(LGetCursorRect(std::make_shared<platform::View>().get()), LRectangle());
}

} // namespace

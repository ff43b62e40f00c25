/*
 * Checks that mouse clicks on the rows of a list reach its window as the commands set for them.
 * Clicks go to the native window, and the commands that the test window collected are compared.
 */
#include "windows/list_clicks.h"

#include "support/desktop.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

constexpr LVColDynamicGlobal kColumns[] = {{"Name", 12}, {nullptr}};

TEST(ListClicks, BecomeCommands)
{
    TestWindow window;
    window.Open();
    window.CreateListViewAt(5, {}, 10, 10, 300, 200);
    window.ListSetColumns(5, kColumns, "List");
    desktop::handleEvents();
    platform::Window& native = *window.GetNativeWindow();
    const double scale = native.scale();
    // Positions are meant in pixels and divided by the scale. The list covers 10 to 310 across, so
    // x = 350 misses it.
    const platform::Point header{15 / scale, 15 / scale};
    const platform::Point rows{100 / scale, 150 / scale};

    LListClicks clicks(5, &window);
    clicks.setClickCommand(71);
    clicks.setDoubleClickCommand(72);
    clicks.setRightClickCommand(73);
    window.commands.clear();
    desktop::click(native, header);
    desktop::click(native, {350 / scale, 15 / scale}); // beside the list
    EXPECT_THAT(window.commands, ElementsAre());
    desktop::doubleClick(native, rows);
    // A double click sends the click command first.
    EXPECT_THAT(window.commands, ElementsAre(71, 72));
    window.commands.clear();
    desktop::click(native, rows, desktop::Button::Right);
    EXPECT_THAT(window.commands, ElementsAre(73));

    window.commands.clear();
    window.GetItem(5)->setEnabled(false);
    desktop::click(native, rows);
    window.GetItem(5)->setEnabled(true);
    // The list is enabled again by now, so the silence that follows is due to this call.
    clicks.invalidate();
    desktop::click(native, rows);
    EXPECT_THAT(window.commands, ElementsAre());
}

} // namespace

/*
 * Drives a grid view in a real window by calls, mouse, keyboard and the interface for assistive
 * programs. The Grid fixture makes one empty grid that sends kSelected when its selection changes;
 * Fill gives it 13 items, which stand in rows of four. The window gathers the commands, and
 * TakeCommands reads and clears them, so each check sees what came since the last one. Cells are
 * in pixels of the scrolled content while the mouse works in window points, and At converts
 * between the two. MultipleGrid runs the same grid with multiple selection.
 */
#include "../test_window.h"
#include "controls/grid_view.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/window.h"
#include "support/desktop.h"
#include "windows/mouse_capture.h"
#include "windows/paint_control_view.h"

#include <chrono>
#include <cstdlib>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

constexpr int32_t kGrid = 50;
constexpr int32_t kSelected = 5000;

// A grid of menu templates, 460 x 300 points: four columns, and more rows than can be seen.
struct Grid : testing::Test {
    explicit Grid(LGridViewStyle style = {})
    {
        // Pixels multiplies by this member, so it must be set before the first size is worked out.
        scale = platform::mainScreen().scale;
        // The window is 20 points larger than the grid in both directions, which leaves 10 on each
        // side of it.
        window.Open(int(480 * scale), int(320 * scale));
        window.CreateGridView(kGrid, style);
        window.SetItemRect(kGrid, Pixels(10), Pixels(10), Pixels(460), Pixels(300));
        window.GridAttach(kGrid);
        window.GridSetSelectionCommand(kGrid, kSelected);
        desktop::handleEvents();
    }

    int32_t Pixels(double points) const { return LRoundPixels(points * scale); }

    void Fill()
    {
        // The entry with a null name ends the list.
        const LGridImage images[] = {{"", 366}, {"", 99999}, {"", 412}, {nullptr, 0}};
        window.GridSetImages(kGrid, images, Pixels(96), Pixels(72));
        // Four cells of 106 points take 424 of the 460 and a fifth would not fit, which gives the
        // four columns the tests count on.
        window.GridSetCellSize(kGrid, Pixels(106), 0);
        // The first item gets picture 2 and the others picture 0: asking for the data of item 0
        // gives null until there is one, and from then on the address of the window.
        for (const char* const name : {"Classic", "Autumn leaves", "Blue", "Holiday at the northern sea, with sound",
                 "Cinema", "Children", "Wedding", "Winter", "Plain", "Stars", "Sunset", "Travel", "Zebra"})
            window.GridAddItem(kGrid, name, window.GridGetItemData(kGrid, 0) ? 0 : 2, &window);
        desktop::handleEvents();
    }

    // The view is looked up by its id at each call, so this stays right after a test has replaced
    // the grid.
    platform::View& View() { return *window.GetControlView(kGrid); }
    LGridView& Control() { return *LGridView::FromView(&View()); }

    // Takes the middle of the cell, turns pixels into points and then view into window
    // coordinates. The answer holds for the present scroll position, so it must be asked for again
    // after scrolling.
    platform::Point At(int32_t index)
    {
        const LRectangle& cell = Control().Item(index)->cell;
        return View().toWindow(
            platform::Point{(cell.left + cell.right) / 2 / scale, (cell.top + cell.bottom) / 2 / scale});
    }
    void Click(int32_t index, uint32_t modifiers = 0)
    {
        desktop::click(*window.GetNativeWindow(), At(index), desktop::Button::Left, modifiers);
    }
    // Lists the marked items in rising order. GridGetSelection, in contrast, answers with a single
    // index.
    std::vector<int32_t> Selected()
    {
        std::vector<int32_t> selected;
        for (int32_t i = 0; i < Control().ItemCount(); ++i) {
            if (Control().Item(i)->selected)
                selected.push_back(i);
        }
        return selected;
    }
    std::vector<int32_t> TakeCommands() { return std::exchange(window.commands, {}); }
    void Press(uint16_t key) { desktop::pressKey(*window.GetNativeWindow(), key); }

    TestWindow window;
    double scale;
};

struct MultipleGrid : Grid {
    MultipleGrid() : Grid({.multipleSelection = true}) { Fill(); }
};

// With PICTURES naming a folder, the test leaves pictures there to look at.
TEST_F(Grid, ShowsItemsInColumnsAndRows)
{
    Fill();
    const LRectangle& first = Control().Item(0)->cell;
    EXPECT_EQ(Control().Item(3)->cell.top, first.top);
    EXPECT_EQ(Control().Item(4)->cell.left, first.left);
    // The second row begins exactly where the first one ends; the cells have no gap between them.
    EXPECT_EQ(Control().Item(4)->cell.top, first.bottom);
    EXPECT_LE(Control().Item(3)->cell.right, Control().VisibleSize().width);
    if (const char* const folder = std::getenv("PICTURES")) {
        Click(1);
        const std::string name = std::string(folder) + "/grid@" + std::to_string(scale).substr(0, 3);
        desktop::savePicture(*window.GetNativeWindow(), name + ".png");
        desktop::setDark(true);
        desktop::savePicture(*window.GetNativeWindow(), name + "-dark.png");
        // The dark look would otherwise stay on for the tests that follow.
        desktop::setDark(false);
    }
}

TEST_F(Grid, CountsItemsThroughItsGroups)
{
    int one = 1;
    EXPECT_EQ(window.GridAddItem(kGrid, "B", 0, &one), 0);
    // There is no group 7 yet, so the item is refused and takes up no index.
    EXPECT_EQ(window.GridAddItem(kGrid, "lost", 0, nullptr, 7), -1);
    Control().AddGroup(7, "More");
    // Indexes run through the groups in turn: B in the first group is 0 and this item in the
    // second is 1.
    EXPECT_EQ(window.GridAddImageItem(kGrid, std::string(300, 'x'), LGuiIcon(366), nullptr, 40, 30, 7), 1);
    window.GridSelect(kGrid, 1);
    // The new item goes to the end of the first group, behind B, and pushes the selected one from
    // 1 to 2.
    EXPECT_EQ(window.GridAddItem(kGrid, "A", 0, nullptr), 1);
    EXPECT_EQ(window.GridGetSelection(kGrid), 2) << "moves with its item";
    // Of the 300 characters put in, 259 come back.
    EXPECT_EQ(window.GridGetSelectedText(kGrid), std::string(259, 'x'));
    EXPECT_EQ(window.GridGetItemData(kGrid, 0), &one);
    EXPECT_EQ(window.GridGetItemData(kGrid, 3), nullptr);
    EXPECT_EQ(window.GridGetItemData(kGrid, -1), nullptr);

    window.GridDeleteAll(kGrid);
    EXPECT_EQ(window.GridGetSelection(kGrid), -1);
    EXPECT_EQ(window.GridGetSelectedText(kGrid), "");
    // Deleting the items leaves the groups, so group 7 still takes one and counting begins at 0
    // again.
    EXPECT_EQ(window.GridAddItem(kGrid, "C", 0, nullptr, 7), 0);
}

TEST_F(Grid, TellsWhatTheProgramSelects)
{
    Fill();
    window.commands.clear();
    // The text is compared without regard to case.
    window.GridSelectText(kGrid, "CLASSIC");
    EXPECT_EQ(window.GridGetSelection(kGrid), 0);
    EXPECT_THAT(TakeCommands(), ElementsAre(kSelected));
    // None of these four changes anything: the text must match as a whole, item 0 is selected
    // already, 13 lies one past the last item, and -2 is no index. Only -1 clears the selection.
    window.GridSelectText(kGrid, "Classical");
    window.GridSelect(kGrid, 0);
    window.GridSelect(kGrid, 13);
    window.GridSelect(kGrid, -2);
    EXPECT_EQ(window.GridGetSelection(kGrid), 0);
    EXPECT_THAT(TakeCommands(), ElementsAre());
    window.GridSelect(kGrid, -1);
    EXPECT_EQ(window.GridGetSelection(kGrid), -1);
    EXPECT_THAT(TakeCommands(), ElementsAre(kSelected));
}

TEST_F(Grid, IsWorkedWithTheMouse)
{
    Fill();
    window.commands.clear();
    Click(2);
    // The second click finds the item selected, so one command comes for both.
    Click(2);
    EXPECT_THAT(TakeCommands(), ElementsAre(kSelected));
    Click(1, platform::kCtrl); // only one at a time
    EXPECT_THAT(Selected(), ElementsAre(1));

    desktop::turnWheel(*window.GetNativeWindow(), At(1), -3);
    EXPECT_GT(Control().GetOriginY(), 0);
    window.GridEnsureVisible(kGrid, 0);
    EXPECT_LE(Control().GetOriginY(), Control().Item(0)->cell.top);
    window.GridEnsureVisible(kGrid, 12);
    EXPECT_GE(Control().GetOriginY() + Control().VisibleSize().height, Control().Item(12)->cell.bottom);
    Click(12); // where it is now
    EXPECT_EQ(window.GridGetSelection(kGrid), 12);
}

TEST_F(Grid, IsWorkedWithTheKeyboard)
{
    Fill();
    // The focus is taken away first, so that Tab has to bring it to the grid.
    window.SetFocusView(nullptr);
    Press(platform::kKeyTab);
    EXPECT_EQ(window.GetNativeWindow()->firstResponder(), &View());
    // With nothing selected, the first arrow goes to item 0. Left from 4 wraps to 3 in the row
    // above, while Up from 3 and Right from 12 have nowhere to go and stay. A page is two rows
    // here, which makes 0 + 2 * 4 = 8.
    const std::pair<uint16_t, int32_t> steps[] = {{platform::kKeyDown, 0}, {platform::kKeyRight, 1},
        {platform::kKeyDown, 5}, {platform::kKeyLeft, 4}, {platform::kKeyLeft, 3}, {platform::kKeyUp, 3},
        {platform::kKeyEnd, 12}, {platform::kKeyRight, 12}, {platform::kKeyUp, 8}, {platform::kKeyHome, 0},
        {platform::kKeyPageDown, 8}, {platform::kKeyPageUp, 0}};
    for (const auto& [key, selection] : steps) {
        Press(key);
        EXPECT_EQ(window.GridGetSelection(kGrid), selection) << key;
    }
    EXPECT_EQ(Control().GetOriginY(), Control().Item(0)->cell.top);

    // Letters typed in quick succession are one search: "c" alone would also fit Classic, but "ci"
    // fits Cinema.
    desktop::type(*window.GetNativeWindow(), "ci");
    EXPECT_EQ(window.GridGetSelectedText(kGrid), "Cinema");
    // After this pause the letters typed so far no longer count. The next "c" starts a new search
    // behind Cinema, at 4, and finds Children at 5.
    const auto forgotten = std::chrono::steady_clock::now() + std::chrono::milliseconds(1100);
    desktop::waitUntil([forgotten] { return std::chrono::steady_clock::now() > forgotten; });
    desktop::type(*window.GetNativeWindow(), "c"); // the next one with this letter
    EXPECT_EQ(window.GridGetSelectedText(kGrid), "Children");
}

TEST_F(Grid, TellsAssistivePrograms)
{
    window.GridAddItem(kGrid, "Classic", 0, nullptr);
    window.GridAddItem(kGrid, "Blue", 0, nullptr);
    EXPECT_THAT(desktop::spokenItems(View()), ElementsAre("Classic", "Blue"));
    desktop::pressSpokenItem(View(), "Blue");
    EXPECT_THAT(desktop::spokenItems(View()), ElementsAre("Classic", "Blue, selected"));
}

TEST_F(Grid, MayBeEndedByItsOwnCommand)
{
    // The round that ends just the grid must come first, as the window does not come back after
    // the other.
    for (const bool with_window : {false, true}) {
        Fill();
        window.on["command"] = [&] { with_window ? window.Destroy() : window.GridDestroy(kGrid); };
        Click(1);
        // Calls for a grid that is gone answer -1 or do nothing, whether the window still stands
        // or not.
        EXPECT_EQ(window.GridGetSelection(kGrid), -1);
        EXPECT_EQ(window.GridAddItem(kGrid, "x", 0, nullptr), -1);
        window.GridDeleteAll(kGrid);
        if (!with_window) {
            window.GridDestroy(kGrid);
            window.CreateGridViewAt(kGrid + 1, 0, 0, 100, 100);
            // GridDestroy leaves the view in the window, so it must be taken out before a new one
            // can have the same id.
            window.GetItem(kGrid)->removeFromSuperview();
            window.CreateGridView(kGrid);
            window.SetItemRect(kGrid, Pixels(10), Pixels(10), Pixels(460), Pixels(300));
            window.GridAttach(kGrid);
            window.GridSetSelectionCommand(kGrid, kSelected);
        }
    }
}

TEST_F(Grid, LooksTheSameOnAScreenOfAnotherScale)
{
    const std::vector<platform::Screen> screens = platform::screens();
    if (screens.size() < 2)
        GTEST_SKIP() << "needs two screens";
    Fill();
    const platform::Point before = At(5);
    const platform::Rect other = screens[1].pixelFrame;
    window.SetWindowRect(int32_t(other.x) + 50, 50, window.GetClientSize().width, window.GetClientSize().height, false);
    desktop::handleEvents();
    ASSERT_NE(window.GetScaleFactor(), scale);
    // Pixels and At work with this member, so it has to follow the window to the new screen before
    // cells are compared.
    scale = window.GetScaleFactor();
    // Positions in points should stay the same; the few points allowed make up for rounding to
    // whole pixels.
    EXPECT_NEAR(At(5).x, before.x, 2);
    EXPECT_NEAR(At(5).y, before.y, 4);
}

TEST_F(MultipleGrid, SelectsWithModifiers)
{
    Click(1);
    Click(3, platform::kCtrl);
    EXPECT_THAT(Selected(), ElementsAre(1, 3));
    EXPECT_EQ(window.GridGetSelection(kGrid), 3);
    // Ctrl on a selected item takes it out again, and the current item goes back to one that is
    // still selected.
    Click(3, platform::kCtrl);
    EXPECT_THAT(Selected(), ElementsAre(1));
    EXPECT_EQ(window.GridGetSelection(kGrid), 1);
    // Shift selects by index from the current item on, not by a rectangle: from 1 to 5 this
    // includes 2, 3 and 4.
    Click(5, platform::kShift);
    EXPECT_THAT(Selected(), ElementsAre(1, 2, 3, 4, 5));
    Click(1);
    EXPECT_THAT(Selected(), ElementsAre(1));
}

TEST_F(MultipleGrid, SelectsWhatADraggedRectangleTouches)
{
    window.GridEnsureVisible(kGrid, 12);
    desktop::handleEvents();
    window.commands.clear();
    platform::Window& native = *window.GetNativeWindow();
    // Item 12 stands alone in its row, so two columns further right there is nothing under the
    // pointer and the press starts a rectangle.
    const platform::Point empty{At(12).x + 2 * 110, At(12).y}; // beside the last one
    desktop::press(native, empty);
    desktop::moveTo(native, At(12));
    EXPECT_THAT(Selected(), ElementsAre(12));
    // While the rectangle is drawn the selection changes without a word; the one command comes
    // with the release.
    EXPECT_THAT(window.commands, ElementsAre());
    desktop::moveTo(native, {At(12).x, -20}); // scrolls up to the first row
    EXPECT_TRUE(desktop::waitUntil([this] { return Control().GetOriginY() == 0; }));
    desktop::release(native, {At(12).x, -20});
    // The rectangle covers the first three columns of the content, also where it has scrolled out
    // of sight. Items 3, 7 and 11 in the fourth column stay out.
    EXPECT_THAT(Selected(), ElementsAre(0, 1, 2, 4, 5, 6, 8, 9, 10, 12));
    EXPECT_THAT(TakeCommands(), ElementsAre(kSelected));

    // The items may go meanwhile.
    window.GridEnsureVisible(kGrid, 12);
    desktop::handleEvents();
    desktop::press(native, empty);
    window.GridDeleteAll(kGrid);
    desktop::release(native, empty);
    // The release has to give the mouse back even though the items it was dragged over are gone.
    EXPECT_EQ(LMouseCapture::sharedMouseCapture().getCapture(), nullptr);
}

} // namespace

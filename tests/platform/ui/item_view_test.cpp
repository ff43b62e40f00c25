/*
 * Works an ItemView, as a list and as a tree, with pointer and keys and checks what it tells its
 * subclass. Rows writes each hook it gets into one log and has switches for the answers it gives.
 * The fixture's open() fills a list and gives it the keyboard, and helpers turn rows into points
 * in the window. heard() hands over the log and empties it, so each check sees only what has
 * happened since the last one. Trees builds a small tree of folders on the same fixture, starting
 * out closed.
 */
#include "platform/ui/item_view.h"

#include "platform/ui/keyboard.h"
#include "recorder.h"
#include "support/desktop.h"

#include <chrono>
#include <gmock/gmock.h>

namespace {

using platform::Item;
using platform::ItemView;
using platform::Point;
using testing::ElementsAre;
using testing::IsEmpty;

class Rows : public ItemView {
public:
    explicit Rows(const Options& options) : ItemView({10, 10, 280, 180}, options) {}

    Recorder::Log log;
    bool drags = true;
    bool edits = true;
    // Sorts from within the hook, so that rows change places while the view is still busy with
    // ending the editing.
    bool sortsWhatIsEdited = false;
    // When false, the double click counts as not used, and the view begins to edit instead.
    bool usesDoubleClicks = true;
    std::chrono::milliseconds doubleClickTakes{0};

    // Writes the selected rows in the order the view gives them, as in "selected b d". With
    // nothing selected only the bare word "selected" remains.
    void didChangeSelection() override
    {
        std::string selected = "selected";
        for (const auto& item : selectedItems())
            selected += " " + item->text();
        log.push_back(selected);
    }
    bool didDoubleClick(Item& item) override
    {
        log.push_back("double click " + item.text());
        using Clock = std::chrono::steady_clock;
        // Keeps events running for that long, as a dialog opened from the hook would. With the
        // usual zero the end has come at once and the loop is not entered.
        for (const auto end = Clock::now() + doubleClickTakes; Clock::now() < end;)
            platform::runOnce(10);
        return usesDoubleClicks;
    }
    void didCheck(Item& item) override { log.push_back((item.isChecked() ? "checked " : "unchecked ") + item.text()); }
    void didResizeColumns() override { log.push_back("resized"); }
    // Kept in screen coordinates; the test turns it back with fromScreen() before comparing.
    Point menuPlace;
    bool didAskForMenu() override
    {
        menuPlace = menuLocation();
        return true;
    }
    bool willEdit(Item&, int) override { return edits; }
    void didEdit(Item& item, int column, const std::string& text) override
    {
        // Logged before the base method is called, while the item still has its old text. Without
        // that call the new text would not be taken over.
        log.push_back("edited " + item.text(column) + " to " + text);
        ItemView::didEdit(item, column, text);
        if (sortsWhatIsEdited)
            sort();
    }
    bool canDrag() const override { return drags; }
    void didBeginDrag() override { log.push_back("drag"); }
    void didEndDrag(Point) override { log.push_back("end of drag"); }
    // Only logs. The view moves nothing by itself, so the rows keep their order after a drop and
    // later steps can count on it.
    void didDropBefore(Item& item, int row) override
    {
        log.push_back("dropped " + item.text() + " before " + std::to_string(row));
    }
    void didDropOn(Item& item, Item& target) override
    {
        log.push_back("dropped " + item.text() + " on " + target.text());
    }
};

class ItemViews : public testing::Test {
protected:
    // Rows a 10, b 9, c 8 ... as many as there are letters.
    void open(const ItemView::Options& options, const std::string& letters = "abc")
    {
        window = openWindow();
        rows = std::make_shared<Rows>(options);
        window->contentView()->addSubview(rows);
        if (!options.isTree)
            rows->setColumns({{.title = "Name"}, {.title = "Number"}});
        for (size_t i = 0; i < letters.size(); ++i)
            rows->insert(nullptr, int(i), {std::string(1, letters[i]), std::to_string(10 - i)});
        window->makeFirstResponder(rows.get());
        desktop::handleEvents();
    }

    Item& row(int index) { return *rows->items()[index]; }

    // A point in window coordinates, 30 to the right of the cell's edge, so that it meets the text
    // and not a check box in front of it. Ask again after scrolling or sorting, since it holds
    // only for the present layout.
    Point at(const Item& item, int column = 0)
    {
        const platform::Rect cell = rows->toWindow(rows->cellRect(item, column));
        return {cell.x + 30, cell.y + cell.height / 2};
    }

    void click(int index, uint32_t modifiers = 0)
    {
        desktop::click(*window, at(row(index)), desktop::Button::Left, modifiers);
    }

    std::string texts(int column = 0)
    {
        std::string all;
        for (const auto& item : rows->items())
            all += item->text(column) + " ";
        return all;
    }

    // Also called without a check, just to throw away what the preparing steps have logged.
    Recorder::Log heard() { return std::exchange(rows->log, {}); }

    std::shared_ptr<platform::Window> window;
    std::shared_ptr<Rows> rows;
};

TEST_F(ItemViews, RowsKnowTheirPlaceUntilTheyAreRemoved)
{
    open({}, "abcdef");
    const std::shared_ptr<Item> b = rows->items()[1];
    const std::shared_ptr<Item> e = rows->items()[4];
    EXPECT_EQ(e->row(), 4);
    rows->remove(row(0));
    EXPECT_EQ(e->row(), 3);
    rows->insert(nullptr, 0, {"x"});
    rows->insert(nullptr, 0, {"y"});
    // e was at 4, moved up to 3 when a went, and down to 5 with the two new rows at the top. In
    // the same way b went from 1 to 0 to 2.
    EXPECT_EQ(e->row(), 5);
    EXPECT_EQ(b->row(), 2);
    rows->remove(*b);
    // The test's own pointer keeps the removed item alive. It has no place any more but can still
    // be read, and its number is 10 - 1.
    EXPECT_EQ(b->row(), -1);
    EXPECT_EQ(b->text(1), "9");
    EXPECT_EQ(e->row(), 4);
    rows->removeAll();
    EXPECT_EQ(e->row(), -1);
}

TEST_F(ItemViews, TellOfSelectingButNotOfRowsThatComeAndGo)
{
    open({}, "abcd");
    click(1);
    EXPECT_THAT(heard(), ElementsAre("selected b"));
    rows->select(row(1));
    EXPECT_THAT(heard(), IsEmpty()) << "nothing has changed";
    click(3, platform::kCtrl);
    EXPECT_THAT(heard(), ElementsAre("selected b d"));
    // The arrow key starts from d, which was clicked last, and replaces the whole selection with
    // the row above it.
    desktop::pressKey(*window, platform::kKeyUp);
    EXPECT_THAT(heard(), ElementsAre("selected c"));
    rows->selectAll();
    EXPECT_THAT(heard(), ElementsAre("selected a b c d"));
    // Removing a selected row, adding one and sorting all change what is selected or where it
    // lies, but none of it is the user's choice, so nothing is told. Three of the four are left,
    // and the new row does not join them.
    rows->remove(row(0));
    rows->insert(nullptr, 1, {"new"});
    rows->sort();
    EXPECT_THAT(heard(), IsEmpty());
    EXPECT_EQ(rows->selectedCount(), 3);
    EXPECT_EQ(rows->firstSelected()->text(), "b");
    rows->deselectAll();
    EXPECT_THAT(heard(), ElementsAre("selected"));
}

TEST_F(ItemViews, SelectAtOnceWithinABatch)
{
    open({});
    // Rows added inside a batch need not be laid out before it ends. Selecting one must catch up
    // on that at once, as scrolling to row 400 needs its place.
    rows->beginUpdates();
    for (int i = 3; i < 500; ++i)
        rows->insert(nullptr, i, {std::to_string(i)});
    desktop::handleEvents();
    rows->select(row(400));
    EXPECT_THAT(heard(), ElementsAre("selected 400"));
    EXPECT_TRUE(rows->bounds().contains(rows->cellRect(row(400), 0))) << "it was scrolled there";
    rows->endUpdates();
    // Clicks where cellRect() says the row lies. Had the layout and the scrolling gone apart, this
    // would select another row and be logged.
    click(400);
    EXPECT_THAT(heard(), IsEmpty());
    EXPECT_EQ(rows->firstSelected(), &row(400));
}

TEST_F(ItemViews, KeepARowSelectedWhenAskedTo)
{
    open({.alwaysSelected = true});
    EXPECT_EQ(rows->firstSelected(), &row(0));
    // Three ways to end up with nothing selected: a click on the empty space, a call by the
    // program and a Ctrl click on the selected row. None of them may work.
    desktop::click(*window, {150, 170}); // below the rows
    rows->deselectAll();
    click(0, platform::kCtrl);
    EXPECT_EQ(rows->firstSelected(), &row(0));
    // The selection goes over to the row that takes the place of the removed one, again without
    // telling.
    rows->remove(row(0));
    EXPECT_EQ(rows->firstSelected(), &row(0));
    EXPECT_THAT(heard(), IsEmpty());
}

TEST_F(ItemViews, SortByAClickOnAHeaderAndCountNumbers)
{
    open({.sortsByHeader = true});
    click(0);
    heard();
    // The view begins at y 10 with its headers, so y 20 lies in them; x is taken from a cell of
    // the second column.
    const Point header = {at(row(0), 1).x, 20};
    desktop::click(*window, header);
    // Sorted as numbers. As texts, 10 would come before 8.
    EXPECT_EQ(texts(1), "8 9 10 ");
    // After the sorting a lies in row 2. It is selected already, so this click changes no
    // selection.
    click(2); // else the next one would make it a double click
    heard();
    desktop::click(*window, header);
    EXPECT_EQ(texts(1), "10 9 8 ");
    EXPECT_EQ(rows->firstSelected()->text(), "a");
    EXPECT_THAT(heard(), IsEmpty());
}

TEST_F(ItemViews, MoveARowWithTheMouse)
{
    open({}, "abcde");
    // Moves in two steps, by way of the middle, and leaves the button down, so that each case can
    // end the drag in its own way.
    const auto drag = [&](Point from, Point to) {
        desktop::press(*window, from);
        desktop::moveTo(*window, {from.x, (from.y + to.y) / 2});
        desktop::moveTo(*window, to);
    };
    drag(at(row(0)), at(row(3)));
    desktop::release(*window, at(row(3)));
    EXPECT_THAT(heard(), ElementsAre("selected a", "drag", "dropped a before 3", "end of drag"));

    drag(at(row(1)), {150, 170});
    desktop::release(*window, {150, 170});
    // Below the last row the drop goes to the end, which is written as the number of rows, here 5.
    EXPECT_THAT(heard(), ElementsAre("selected b", "drag", "dropped b before 5", "end of drag"));

    drag(at(row(1)), at(row(2)));
    desktop::release(*window, at(row(2)));
    EXPECT_THAT(heard(), ElementsAre("drag", "end of drag")) << "it lies before that row already";

    drag(at(row(1)), at(row(4)));
    // Escape ends the drag without a drop and without didEndDrag(); the release that follows tells
    // nothing either.
    desktop::pressKey(*window, platform::kKeyEscape);
    desktop::release(*window, at(row(4)));
    EXPECT_THAT(heard(), ElementsAre("drag")) << "given up";

    // The view ends at x 290, so this lies just to the right of it.
    drag(at(row(1)), {295, 100});
    desktop::release(*window, {295, 100});
    EXPECT_THAT(heard(), ElementsAre("drag", "end of drag")) << "outside";

    for (int i = 5; i < 20; ++i)
        rows->insert(nullptr, i, {std::to_string(i)});
    // At y 195 the pointer is just below the view, which ends at 190. With rows hidden further
    // down this must not mean the end of the list, although it does once the last row is in view.
    drag(at(row(1)), {150, 195});
    desktop::release(*window, {150, 195});
    EXPECT_THAT(heard(), ElementsAre("drag", testing::Not("dropped b before 20"), "end of drag")) << "more are below";
    rows->scrollTo(row(19));
    drag(at(row(18)), {150, 195});
    desktop::release(*window, {150, 195});
    EXPECT_THAT(heard(), ElementsAre("selected 18", "drag", "dropped 18 before 20", "end of drag"))
        << "the list is full, so its end is below it";
    rows->select(row(1));
    heard();

    // Without dragging, the same movement selects the rows it passes, here 1, 2 and 3.
    rows->drags = false;
    drag(at(row(1)), at(row(3)));
    desktop::release(*window, at(row(3)));
    EXPECT_EQ(rows->selectedCount(), 3);
}

TEST_F(ItemViews, AreUsedWithoutAMouse)
{
    open({.isEditable = true}, "abcd");
    const auto press = [this](uint16_t key, uint32_t modifiers = 0) { desktop::pressKey(*window, key, modifiers); };
    press(platform::kKeyDown);
    EXPECT_THAT(heard(), ElementsAre("selected a")) << "not the second one";
    press(platform::kKeyUp, platform::kAlt);
    EXPECT_THAT(heard(), IsEmpty());
    press(platform::kKeyDown, platform::kAlt);
    // One step down means before row 2, since row 1 is the one to be passed. At the top, the step
    // up just before has nowhere to go.
    EXPECT_THAT(heard(), ElementsAre("dropped a before 2"));
    press(platform::kKeyDown);
    press(platform::kKeyDown, platform::kShift);
    heard();
    press(platform::kKeyUp, platform::kAlt);
    // b and c are selected, but there is only one call, with the first of them. A subclass has to
    // move the others along itself.
    EXPECT_THAT(heard(), ElementsAre("dropped b before 0")) << "with all that are selected";

    rows->deselectAll();
    press(platform::kFunctionKeys[1]);
    desktop::type(*window, "new");
    press(platform::kKeyReturn);
    EXPECT_THAT(heard(), testing::Contains("edited c to new")) << "where the keyboard stands";
}

TEST_F(ItemViews, EditTextsInPlace)
{
    open({.isEditable = true});
    click(0);
    heard();
    desktop::pressKey(*window, 120); // F2
    desktop::type(*window, "new");
    desktop::pressKey(*window, platform::kKeyReturn);
    EXPECT_THAT(heard(), ElementsAre("edited a to new"));
    EXPECT_EQ(window->firstResponder(), rows.get());

    // Escape throws away what was typed: no hook is called and the text stays "new".
    rows->edit(row(0), 0);
    desktop::type(*window, "other");
    desktop::pressKey(*window, platform::kKeyEscape);
    EXPECT_THAT(heard(), IsEmpty());
    EXPECT_EQ(texts(), "new b c ");

    rows->edit(row(0), 0);
    desktop::type(*window, "x");
    // Tab ends the first cell and goes on to the next column of the same row. Both edits are told
    // one by one, the second when the click elsewhere ends it and before the new selection.
    desktop::pressKey(*window, platform::kKeyTab);
    desktop::type(*window, "77");
    click(2);
    EXPECT_THAT(heard(), ElementsAre("edited new to x", "edited 10 to 77", "selected c"));

    // The single byte FC is not valid UTF-8, so the text cannot pass through the editor unchanged.
    // Return without typing must therefore not write it back.
    rows->insert(nullptr, 3, {"M\xFCller", "7"}); // from an old archive
    rows->edit(row(3), 0);
    desktop::pressKey(*window, platform::kKeyReturn);
    EXPECT_EQ(row(3).text(), "M\xFCller") << "nothing was typed";
    heard();

    // With the second column closed to editing, Tab goes from the first row to the first column of
    // the next one and selects that row as well.
    rows->setColumnEditable(1, false);
    rows->edit(row(0), 0);
    desktop::pressKey(*window, platform::kKeyTab);
    desktop::type(*window, "y");
    window->makeFirstResponder(nullptr);
    EXPECT_THAT(heard(), ElementsAre("selected x", "selected b", "edited b to y"));

    // Now willEdit() says no, and edit() must leave the keyboard where it is.
    rows->edits = false;
    rows->edit(row(0), 0);
    EXPECT_EQ(dynamic_cast<platform::TextEditing*>(window->firstResponder()), nullptr);
}

TEST_F(ItemViews, EditTheFirstColumnThatCanBeEditedByAKey)
{
    open({.isEditable = true});
    rows->setColumnEditable(0, false);
    click(0);
    heard();
    desktop::pressKey(*window, 120); // F2
    desktop::type(*window, "77");
    desktop::pressKey(*window, platform::kKeyReturn);
    EXPECT_THAT(heard(), ElementsAre("edited 10 to 77"));
}

TEST_F(ItemViews, EditOnASecondClickAndOnADoubleClickThatDoesNothingElse)
{
    open({.isEditable = true});
    const auto is_editing = [&] { return dynamic_cast<platform::TextEditing*>(window->firstResponder()); };
    desktop::doubleClick(*window, at(row(1)));
    EXPECT_THAT(heard(), ElementsAre("selected b", "double click b"));
    // Waits long enough for an editing that the first of the two clicks might have set off late.
    platform::runOnce(600);
    EXPECT_FALSE(is_editing());
    // A single click on a row that is selected already begins editing, but only after a while, as
    // it could still become a double click. Hence the wait.
    click(1);
    EXPECT_TRUE(desktop::waitUntil(is_editing));

    window->makeFirstResponder(nullptr);
    rows->usesDoubleClicks = false;
    desktop::doubleClick(*window, at(row(2)));
    EXPECT_TRUE(is_editing());
}

TEST_F(ItemViews, BeginNoEditingWhileADoubleClickShowsAWindow)
{
    open({.isEditable = true});
    // Selected beforehand, so that the first click of the pair is one that would begin editing
    // after a while. That time runs out within the second that the hook takes, and nothing may
    // come of it.
    rows->select(row(1));
    heard();
    rows->doubleClickTakes = std::chrono::seconds(1);
    desktop::doubleClick(*window, at(row(1)));
    EXPECT_THAT(heard(), ElementsAre("double click b"));
    EXPECT_EQ(dynamic_cast<platform::TextEditing*>(window->firstResponder()), nullptr);
}

TEST_F(ItemViews, ForgetAnEditedRowThatIsRemoved)
{
    open({.isEditable = true});
    // Holds on to the item, so that its text can be read after it has left the view.
    const std::shared_ptr<Item> edited = rows->items()[1];
    rows->edit(*edited, 0);
    desktop::type(*window, "new");
    rows->remove(*edited);
    EXPECT_EQ(window->firstResponder(), rows.get());
    // Removing the row gives up the editing without didEdit(). The text field goes, too, and the
    // keyboard returns to the view.
    EXPECT_EQ(edited->text(), "b");
    EXPECT_TRUE(rows->subviews().empty());
}

TEST_F(ItemViews, CheckBoxesTakeClicksAndTheSpaceBar)
{
    open({});
    rows->setCheckBoxes(true);
    const platform::Rect cell = rows->toWindow(rows->cellRect(row(1), 0));
    // At 10 from the edge of the cell this hits the box, where at() would hit the text. Only the
    // check is told; the row is not selected by it.
    desktop::click(*window, {cell.x + 10, cell.y + cell.height / 2});
    EXPECT_THAT(heard(), ElementsAre("checked b"));
    click(1);
    heard();
    desktop::pressKey(*window, platform::kKeySpace);
    EXPECT_THAT(heard(), ElementsAre("unchecked b"));
    // Set by the program, so didCheck() is not called.
    rows->setChecked(row(2), true);
    EXPECT_TRUE(row(2).isChecked());
    EXPECT_THAT(heard(), IsEmpty());
}

TEST_F(ItemViews, FindNamesByTypingAndLeaveOtherKeysToTheWindow)
{
    open({}, "abc");
    desktop::type(*window, "c");
    EXPECT_THAT(heard(), ElementsAre("selected c"));
    Recorder::Log keys;
    const auto behind = std::make_shared<Recorder>("window", keys, platform::Rect{0, 0, 300, 200});
    window->contentView()->addSubview(behind);
    // Moves the view into the recorder, which then gets the keys the view does not use. The
    // keyboard has to be given to the view once more after the move.
    behind->addSubview(rows);
    window->makeFirstResponder(rows.get());
    for (const uint16_t key : {platform::kKeyDelete, platform::kKeyForwardDelete, platform::kKeyReturn})
        desktop::pressKey(*window, key);
    EXPECT_THAT(keys, ElementsAre("window key 51", "window key 117", "window key 36"));
}

TEST_F(ItemViews, TellWhenAColumnWasDraggedWider)
{
    open({});
    const platform::Rect second = rows->toWindow(rows->cellRect(row(0), 1));
    desktop::press(*window, {second.x, 20});
    desktop::moveTo(*window, {second.x + 10, 20});
    desktop::moveTo(*window, {second.x + 25, 20});
    EXPECT_THAT(heard(), IsEmpty());
    desktop::release(*window, {second.x + 25, 20});
    EXPECT_THAT(heard(), ElementsAre("resized"));
    // Moved by 25 to the right, so a column without a given width starts out at 100. The hook
    // waits for the release; the moves before it tell nothing.
    EXPECT_EQ(rows->columns()[0].width, 125);

    rows->setColumns({{.title = "Name", .width = 120, .minimumWidth = 90}, {.title = "Number"}});
    // The border lies at the view's left edge, 10, plus the width of 120. Moving it to 110 would
    // make the column 100 wide, and moving it to 50 would make it 40, less than the minimum of 90.
    desktop::press(*window, {10 + 120, 20});
    desktop::moveTo(*window, {10 + 100, 20});
    desktop::moveTo(*window, {10 + 40, 20});
    desktop::release(*window, {10 + 40, 20});
    EXPECT_EQ(rows->columns()[0].width, 90) << "it stops there";
}

TEST_F(ItemViews, SayWhereTheirMenuBelongs)
{
    open({});
    rows->select(row(1));
    const Point below_row = {at(row(1)).x, at(row(1)).y + rows->cellRect(row(1), 0).height / 2};
    // Puts the pointer away from the selected row, so that a menu opened by key can't land below
    // that row by chance.
    desktop::moveTo(*window, {200, 150});
    desktop::pressKey(*window, platform::kKeyF10, platform::kShift);
    EXPECT_NEAR(window->fromScreen(rows->menuPlace).y, below_row.y, 1);
    desktop::click(*window, at(row(2)), desktop::Button::Right);
    EXPECT_NE(window->fromScreen(rows->menuPlace).y, below_row.y) << "it is the pointer's place";
}

// Adds track 10 before Track 2 and music before films, so the order in the view comes from
// insertSorted(). The plain pointers do not own the items: use them only as long as the item is in
// the tree.
class Trees : public ItemViews {
protected:
    // disc (music (Track 2, track 10), films)
    Trees()
    {
        open({.isTree = true, .isEditable = true}, "");
        disc = &rows->insert(nullptr, 0, {"disc"});
        music = &rows->insertSorted(disc, {"music"});
        tenth = &rows->insertSorted(music, {"track 10"});
        second = &rows->insertSorted(music, {"Track 2"});
        films = &rows->insertSorted(disc, {"films"});
    }

    Item* disc;
    Item* music;
    Item* tenth;
    Item* second;
    Item* films;
};

TEST_F(Trees, AreSortedAsPeopleCount)
{
    EXPECT_EQ(films->row(), 0);
    EXPECT_EQ(second->row(), 0);
    // A new text does not move its row, and insert() puts z where it is told. The next
    // insertSorted() puts all of the folder in order again: a, track 10, Track 11, z.
    rows->setText(*second, 0, "Track 11");
    rows->insert(music, 0, {"z"});
    rows->insertSorted(music, {"a"});
    EXPECT_EQ(tenth->row(), 1);
    EXPECT_EQ(second->row(), 2);
    rows->setText(*second, 0, "1");
    rows->sort();
    EXPECT_EQ(second->row(), 0);
}

TEST_F(Trees, CountAlsoWhatIsClosed)
{
    EXPECT_EQ(rows->itemCount(), 5);
    EXPECT_EQ(rows->shownRow(*music), -1);
    EXPECT_EQ(rows->shownItem(1), nullptr);
    rows->expand(*disc);
    rows->expand(*music);
    // Open, the tree shows disc, films, music, Track 2 and track 10 as rows 0 to 4. What lies in a
    // closed folder has no row and gives -1.
    EXPECT_EQ(rows->shownRow(*tenth), 4);
    EXPECT_EQ(rows->shownItem(3), second);
    EXPECT_EQ(rows->shownItem(5), nullptr);
    rows->remove(*music);
    // The two tracks go with their folder, so three of the five items are gone.
    EXPECT_EQ(rows->itemCount(), 2);
    EXPECT_EQ(rows->shownItem(1), films);
}

// Whoever presses Delete then means the folder, not the file in it that was clicked before.
TEST_F(Trees, SelectTheFolderThatIsClosedRoundWhatIsSelected)
{
    // Selecting opens the folders round the track, so music has a place that can be asked for. The
    // click 8 to the left of its name hits the arrow that opens and closes it.
    rows->select(*tenth);
    const platform::Rect name = rows->cellRect(*music, 0);
    desktop::click(*window, rows->toWindow(Point{name.x - 8, name.y + name.height / 2}));
    EXPECT_FALSE(rows->isShown(*tenth));
    EXPECT_EQ(rows->firstSelected(), music);

    // The same again with nothing selected: closing a folder must not make a selection where there
    // was none.
    rows->select(*tenth);
    rows->deselectAll();
    desktop::click(*window, rows->toWindow(Point{name.x - 8, name.y + name.height / 2}));
    EXPECT_EQ(rows->firstSelected(), nullptr);
}

TEST_F(Trees, LetTheClickThatEndsATypedNameHitWhatLiesThere)
{
    rows->sortsWhatIsEdited = true;
    rows->expand(*disc);
    rows->insertSorted(disc, {"songs"});
    rows->edit(*films, 0);
    desktop::type(*window, "year");
    desktop::enter(*window, at(*music));
    // The first click ends the editing, and the hook then sorts. Carried out at once, films, now
    // called year, would go from row 0 to row 2, and music would slip away from under the pointer
    // between the two clicks. So the new order waits, here until the view gives up the keyboard.
    desktop::doubleClick(*window, at(*music));
    EXPECT_EQ(rows->firstSelected(), music);
    EXPECT_TRUE(rows->isShown(*tenth)) << "it was opened";
    EXPECT_EQ(films->row(), 0) << "the next click there is for music, too";
    window->makeFirstResponder(nullptr);
    EXPECT_EQ(films->row(), 2);
    EXPECT_EQ(rows->firstSelected(), music);
}

TEST_F(Trees, KeepTheTextFieldOnItsRow)
{
    rows->expand(*disc);
    rows->edit(*music, 0);
    const auto distance = [&] {
        const double row = rows->cellRect(*music, 0).y; // lays out what is owed
        // The text field is the last of the view's subviews. Its distance from the row tells
        // whether it moves along, wherever the row itself goes.
        return rows->subviews().back()->frame().y - row;
    };
    const double before = distance();
    // Sorting puts year behind music, which moves up by a row; the item added later comes before
    // music and pushes it down again.
    rows->setText(*films, 0, "year");
    rows->sort();
    desktop::handleEvents();
    EXPECT_EQ(distance(), before);
    rows->insertSorted(disc, {"added meanwhile"});
    desktop::handleEvents();
    EXPECT_EQ(distance(), before);
}

TEST_F(Trees, OpenTheFoldersRoundWhatIsSelected)
{
    rows->select(*tenth);
    EXPECT_THAT(heard(), ElementsAre("selected track 10"));
    EXPECT_TRUE(rows->isShown(*tenth));
    // A track has nothing to close, so the key goes to the folder it lies in.
    desktop::pressKey(*window, platform::kKeyLeft);
    EXPECT_THAT(heard(), ElementsAre("selected music"));
}

TEST_F(Trees, ScrollToTheEndOfLongNames)
{
    // In a closed folder the long name must not make the rows wider than the view, which is 280
    // wide. It must not do so either when the folder is open but the twenty numbers push the name
    // out of sight. Only scrolling to it makes the rows wide.
    const Item& last = rows->insertSorted(music, {std::string(100, 'z')});
    EXPECT_LT(rows->cellRect(*disc, 0).width, 281);
    for (int i = 0; i < 20; ++i)
        rows->insertSorted(music, {std::to_string(i)});
    rows->expand(*disc);
    rows->expand(*music);
    EXPECT_LT(rows->cellRect(*disc, 0).width, 281);
    rows->scrollTo(last);
    EXPECT_GT(rows->cellRect(*disc, 0).width, 500);
}

// Its scroll bar covers the only row that wants it.
TEST_F(Trees, ComeToRestWithALongNameAtTheirLowerEdge)
{
    rows->insertSorted(disc, {std::string(100, 'z')});
    rows->expand(*disc);
    // Tries twenty heights, from 40 to 116, so that the long name lies at the lower edge in some
    // of them. There the scroll bar could hide the row, go away for want of a long row and come
    // back without end. The loop counts events until none is left, and a thousand means that it
    // never rests.
    for (double height = 40; height < 120; height += 4) {
        rows->setFrame({10, 10, 280, height});
        int events = 0;
        while (events < 1000 && platform::runOnce(0))
            events++;
        EXPECT_LT(events, 1000) << height;
    }
}

TEST_F(Trees, ShowAnotherPictureForOpenFolders)
{
    // One colour on 16 by 16 pixels of four bytes each, which makes 64 bytes a row.
    const auto plain = [](uint32_t color) {
        std::vector<uint32_t> pixels(16 * 16, color);
        return platform::Picture::fromPixels({reinterpret_cast<std::byte*>(pixels.data()), 16, 16, 64});
    };
    const int closed = rows->addImage(plain(0xFFFF0000));
    // The open picture is tied to the number of the closed one, so an item is given just that one
    // number and the view picks by its state.
    rows->setOpenImage(closed, plain(0xFF0000FF));
    rows->setImage(*disc, closed);
    const platform::Rect cell = rows->toWindow(rows->cellRect(*disc, 0));
    const Point icon = {cell.x + 10, cell.y + 12};
    EXPECT_EQ(desktop::colorAt(*window, icon), (desktop::Color{255, 0, 0}));
    rows->expand(*disc);
    EXPECT_EQ(desktop::colorAt(*window, icon), (desktop::Color{0, 0, 255}));
}

TEST_F(Trees, DropAnItemOnAnother)
{
    rows->select(*tenth);
    heard();
    desktop::press(*window, at(*tenth));
    desktop::moveTo(*window, at(*second));
    desktop::moveTo(*window, at(*films));
    desktop::release(*window, at(*films));
    EXPECT_THAT(heard(), ElementsAre("drag", "dropped track 10 on films", "end of drag"));

    // This is 210 to the right of the cell's edge, past the end of the short name. A drag in a
    // tree begins on the name only, not on the empty space beside it.
    const Point beside_name = {at(*tenth).x + 180, at(*tenth).y};
    desktop::press(*window, beside_name);
    desktop::moveTo(*window, at(*second));
    desktop::release(*window, at(*films));
    EXPECT_THAT(heard(), testing::Not(testing::Contains("drag")));

    // A closed folder opens when the pointer waits over it, and stays below it, also at the edge of the rows.
    const Item& inner = rows->insert(films, 0, {"inner"});
    for (int i = 1; i < 30; i++)
        rows->insert(nullptr, i, {std::to_string(i)});
    // Goes to the end first, so that films comes back into view from the edge, where opening it
    // could easily make the rows scroll.
    rows->scrollTo(*rows->items().back());
    rows->scrollTo(*films);
    const double place = at(*films).y;
    desktop::press(*window, at(*tenth));
    desktop::moveTo(*window, at(*second));
    desktop::moveTo(*window, at(*films));
    EXPECT_TRUE(desktop::waitUntil([&] { return rows->isShown(inner); }));
    EXPECT_EQ(at(*films).y, place);
    // Ends the drag by program while the button is still down, so that the release after it
    // belongs to no drag.
    rows->endDrag();
    desktop::release(*window, at(*films));
}

} // namespace

/*
 * Tests lists and trees in a real window, through calls as well as mouse and keys. The Lists
 * fixture opens the window, MakeList puts a list with three columns into it, and Trees adds a tree
 * with five items. Commands gathered by the window are read and cleared with Commands, so setup
 * must be cleared away before a check. Moving, renaming and cell editing go through handler
 * objects that are attached to a window and a control id: Mover for lists, Genres for extended
 * columns, and the Trees fixture for itself. Many checks compare Names, the row texts in one
 * string.
 */
#include "../test_window.h"
#include "controls/list_handlers.h"
#include "controls/list_iterators.h"
#include "foundation/settings/settings.h"
#include "painting/gui_color.h"
#include "painting/gui_image.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/view.h"
#include "support/desktop.h"

#include <gmock/gmock.h>
#include <optional>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr int32_t kList = 102;
constexpr int32_t kTree = 101;
constexpr int32_t kText = 7;
constexpr int32_t kSelected = 5012;
constexpr int32_t kMenu = 5011;
constexpr int32_t kDoubleClicked = 1003;
constexpr int32_t kChecked = 1004;
constexpr int32_t kNoList = 99;

// The entry with a null name ends the table, so the columns are 0 to 2.
constexpr LVColDynamicGlobal kColumns[] = {{"Name", 12}, {"Path", 10, {}, true}, {"Length", 8}, {nullptr}};

class Lists : public testing::Test {
protected:
    Lists()
    {
        window.Open(400, 300);
        // Fixed place and size, so that the points given in the tests meet the same spots in each
        // run.
        window.GetNativeWindow()->setFrame({100, 100, 400, 330});
    }

    // Rows are named a, b, c and so on by their index. The commands sent during setup are thrown
    // away at the end, and a test hears just its own.
    void MakeList(const LListFlags& flags = {}, int rows = 0)
    {
        window.CreateListViewAt(kList, flags, 10, 10, 380, 200);
        window.ListSetColumns(kList, kColumns, "List");
        for (int i = 0; i < rows; ++i)
            window.ListAddRow(kList, std::string(1, char('a' + i)));
        desktop::handleEvents();
        Commands();
    }

    platform::Window& Native() { return *window.GetNativeWindow(); }

    // In points, as the mouse counts.
    platform::Point At(int32_t row, int32_t column = 0)
    {
        const LRectangle cell = window.ListGetCellRect(kList, row, column);
        const double scale = window.GetScaleFactor();
        // 20 points into the cell lies right of the check box, which a test reaches by going 10
        // points back.
        return {cell.left / scale + 20, (cell.top + cell.bottom) / 2 / scale};
    }

    void Drag(platform::Point from, platform::Point to)
    {
        desktop::press(Native(), from);
        // The stop halfway makes this a movement in several steps, as a hand would do it, and not
        // a jump to the target.
        desktop::moveTo(Native(), {to.x, (from.y + to.y) / 2});
        desktop::moveTo(Native(), to);
        desktop::release(Native(), to);
    }

    // Reads the first column from top to bottom, so "bca" stands for three rows in that order.
    std::string Names()
    {
        std::string names;
        for (LVIterator row(&window, kList); row.IsValid(); row.Next())
            names += window.ListGetRowText(kList, row.GetRow());
        return names;
    }

    std::vector<int32_t> Commands() { return std::exchange(window.commands, {}); }

    TestWindow window;
};

TEST_F(Lists, HoldTextsAndDataInTheirRows)
{
    window.CreateListView(kList, {});
    // A list takes rows only once it has columns; until then adding one answers -1.
    EXPECT_EQ(window.ListAddRow(kList, "too early"), -1) << "there are no columns yet";
    window.ListSetColumns(kList, kColumns);
    int data = 0;
    EXPECT_EQ(window.ListAddRow(kList, "b", 0, &data), 0);
    // Inserting at 0 moves "b" and its data to row 1, where they are looked for below.
    EXPECT_EQ(window.ListInsertRow(kList, 0, "a"), 0);
    EXPECT_EQ(window.ListAddRowTexts(kList, {"c", "path", "1:23"}), 2);
    // Without a single text there is no row to make.
    EXPECT_EQ(window.ListAddRowTexts(kList, {}), -1);
    EXPECT_EQ(window.ListGetRowData(kList, 1), &data);
    EXPECT_EQ(window.ListGetItemText(kList, 2, 1), "path");
    window.ListSetItemText(kList, 0, 2, "4:56");
    EXPECT_EQ(window.ListGetItemText(kList, 0, 2), "4:56");
    window.ListDeleteRow(kList, 0);
    EXPECT_EQ(Names(), "bc");
    // Detaching takes the rows along and leaves the list as it was before it had columns.
    window.ListDetachManager(kList);
    EXPECT_EQ(window.ListGetRowCount(kList), 0);
    EXPECT_EQ(window.ListAddRow(kList, "too late"), -1);
}

TEST_F(Lists, AnswerForRowsAndListsThatAreNotThere)
{
    MakeList({}, 2);
    window.CreateTreeView(kTree, {});
    // Rows before the first and after the last, an id that belongs to a tree, and an id that
    // belongs to nothing.
    for (const auto& [list, row] :
        std::vector<std::pair<int32_t, int32_t>>{{kList, -1}, {kList, 2}, {kTree, 0}, {kNoList, 0}, {kNoList, -1}}) {
        SCOPED_TRACE(testing::Message() << "list " << list << ", row " << row);
        // These must do nothing for such a pair; the questions after them must give an empty
        // answer instead of failing.
        window.ListSetItemText(list, row, 0, "x");
        window.ListSetRowData(list, row, this);
        window.ListSetRowCheck(list, row, true);
        window.ListDeleteRow(list, row);
        window.ListSelectRow(list, row);
        EXPECT_EQ(window.ListGetItemText(list, row, 0), "");
        EXPECT_EQ(window.ListGetRowData(list, row), nullptr);
        EXPECT_FALSE(window.ListGetRowCheck(list, row));
        EXPECT_EQ(window.ListGetCellRect(list, row, 0), LRectangle());
        EXPECT_EQ(window.ListGetSelectedRow(list), -1);
        EXPECT_EQ(window.ListGetSelectedCount(list), 0);
    }
    EXPECT_EQ(window.ListInsertRow(kList, -1, "x"), -1);
    EXPECT_EQ(window.ListInsertRow(kList, 3, "x"), -1);
    EXPECT_EQ(window.ListAddRow(kNoList, "x"), -1);
    EXPECT_EQ(window.ListGetItemText(kList, 0, 17), "");
    window.ListSetItemText(kList, 0, 17, "x");
    window.ListSetItemText(kList, 0, -1, "x");
    // None of the calls above may have touched the two rows that do exist.
    EXPECT_EQ(Names(), "ab");
}

TEST_F(Lists, SendTheirCommands)
{
    MakeList({}, 4);
    window.ListEnableCheckBoxes(kList);
    window.ListSetSelectionCommand(kList, kSelected);
    window.ListSetDoubleClickCommand(kList, kDoubleClicked);
    window.ListSetCheckCommand(kList, kChecked);
    window.ListSetRightClickCommand(kList, kMenu);
    // The first click of the two selects the row, so that command comes before the one for the
    // double click.
    desktop::doubleClick(Native(), At(0));
    EXPECT_THAT(Commands(), ElementsAre(kSelected, kDoubleClicked));
    desktop::click(Native(), At(2), desktop::Button::Right);
    EXPECT_THAT(Commands(), ElementsAre(kSelected, kMenu)) << "the menu is for the row under the pointer";
    EXPECT_EQ(window.ListGetSelectedRow(kList), 2);
    desktop::click(Native(), At(2), desktop::Button::Right);
    EXPECT_THAT(Commands(), ElementsAre(kSelected, kMenu)) << "whoever clicks on it chooses it, too";
    desktop::click(Native(), At(2));
    EXPECT_THAT(Commands(), ElementsAre(kSelected));
    // Space works on the selected row, which is still 2 from the clicks before.
    desktop::pressKey(Native(), platform::kKeySpace);
    EXPECT_THAT(Commands(), ElementsAre(kChecked));
    EXPECT_TRUE(window.ListGetRowCheck(kList, 2));
    window.ListSelectAll(kList);
    window.ListDeleteRow(kList, 0);
    window.ListAddRow(kList, "e");
    // Selecting four rows sends one command, and neither the deletion nor the new row adds
    // another. Three of the four remain selected, as "e" comes in unselected.
    EXPECT_THAT(Commands(), ElementsAre(kSelected));
    EXPECT_EQ(window.ListGetSelectedCount(kList), 3);
    window.ListSelectRow(kList, -1);
    EXPECT_THAT(Commands(), ElementsAre(kSelected));
    EXPECT_EQ(window.ListGetSelectedRow(kList), -1);
}

// For each way to set off a notice, the answer to it deletes the rows in one round and destroys
// the window in the next. The list must get through the rest of its own work after that.
TEST_F(Lists, WhateverTheySendMayEndTheirRowsOrTheWindow)
{
    struct Ender : LListViewDragHandler, LListViewLabelEditHandler {
        std::function<void()> end;
        void OnListRowMoved(int32_t, int32_t) override { end(); }
        void OnListRowRenamed(int32_t, const std::string&) override { end(); }
    } ender;
    // Ends with the edit field still open; the cases differ in how they close it.
    const auto rename = [&] {
        window.ListSelectRow(kList, 1);
        window.ListEditSelectedCell(kList, 0);
        desktop::type(Native(), "x");
    };
    for (const auto& [what, act] : std::vector<std::pair<const char*, std::function<void()>>>{
             {"select by click", [&] { desktop::click(Native(), At(1)); }},
             {"select by key", [&] { desktop::pressKey(Native(), platform::kKeyDown); }},
             {"select by name", [&] { desktop::pressKey(Native(), *platform::keyOfCharacter(u'c')); }},
             {"right click", [&] { desktop::click(Native(), At(1), desktop::Button::Right); }},
             {"select what is selected",
                 [&] {
                     // The row must be selected beforehand without a command, or the list would
                     // end before the click that is being tested.
                     window.ListSetSelectionCommand(kList, kNoCommand);
                     window.ListSelectRow(kList, 1);
                     window.ListSetSelectionCommand(kList, kSelected);
                     desktop::click(Native(), At(1), desktop::Button::Right);
                 }},
             {"double click", [&] { desktop::doubleClick(Native(), At(1)); }},
             {"check",
                 [&] {
                     // At points 20 points into the cell; 10 less meets the check box.
                     desktop::click(Native(), {At(1).x - 10, At(1).y});
                 }},
             {"drop", [&] { Drag(At(0), At(2)); }},
             {"rename",
                 [&] {
                     rename();
                     desktop::pressKey(Native(), platform::kKeyReturn);
                 }},
             {"rename and go on",
                 [&] {
                     rename();
                     desktop::pressKey(Native(), platform::kKeyTab);
                 }},
             {"rename and click elsewhere",
                 [&] {
                     rename();
                     desktop::click(Native(), At(2));
                 }},
         }) {
        SCOPED_TRACE(what);
        for (const bool whole_window : {false, true}) {
            ender.end = [&, whole_window] { whole_window ? window.Destroy() : window.ListDeleteAllRows(kList); };
            // After a round that destroyed the window there is no list, so both are made again.
            // The other rounds go on with the list they have.
            if (!window.FindListView(kList)) {
                window.Open(800, 600);
                window.CreateListViewAt(kList, {.editable = true}, 10, 10, 380, 200);
            }
            // Columns and rows are set up afresh, whatever the last round left.
            window.ListDetachManager(kList);
            window.ListSetColumns(kList, kColumns);
            window.ListEnableCheckBoxes(kList);
            for (const char* name : {"a", "b", "c"})
                window.ListAddRow(kList, name);
            // Both bases have an Attach of their own, so the call has to name the one it means.
            ender.LListViewDragHandler::Attach(&window, kList);
            ender.LListViewLabelEditHandler::Attach(&window, kList);
            window.SetFocus(kList);
            desktop::handleEvents();
            // Other cases select a row on their way, as rename does; with this command set they
            // would end the list too early.
            if (std::string_view(what).starts_with("select"))
                window.ListSetSelectionCommand(kList, kSelected);
            window.ListSetRightClickCommand(kList, kMenu);
            window.ListSetDoubleClickCommand(kList, kDoubleClicked);
            window.ListSetCheckCommand(kList, kChecked);
            window.on["command"] = ender.end;
            act();
            EXPECT_EQ(window.IsAlive(), !whole_window);
            // Zero holds for both rounds, since a list that is gone counts no rows.
            EXPECT_EQ(window.ListGetRowCount(kList), 0);
            // The handler must be gone before the next round sets up its list, or a command from
            // the setup would end it.
            window.on.clear();
        }
    }
}

TEST_F(Lists, IterateWhileRowsAreDeleted)
{
    MakeList({}, 5);
    // The loop has no step in its head, because DeleteRow already moves on to the row that
    // follows. A further Next would skip one.
    for (LVIterator row(&window, kList); row.IsValid();)
        if (window.ListGetRowText(kList, row.GetRow()) == "b")
            row.Next();
        else
            row.DeleteRow();
    EXPECT_EQ(Names(), "b");
    for (LVIterator row(&window, kList); row.IsValid();)
        row.DeleteRow();
    EXPECT_EQ(window.ListGetRowCount(kList), 0);
    EXPECT_FALSE(LVSelectedIterator(&window, kList).IsValid());

    for (const char* name : {"a", "b", "c", "d"})
        window.ListAddRow(kList, name);
    window.ListSelectAll(kList);
    std::vector<int32_t> rows;
    // The iterator keeps the rows selected at its start, so deselecting does not stop it. Of a, b,
    // c, d it gives 0 for a; b is then deleted and answers -1 in its turn; c and d have moved up
    // and give 1 and 2.
    for (LVSelectedIterator row(&window, kList); row.IsValid(); row.Next()) {
        rows.push_back(row.GetRow());
        if (row.GetRow() == 0)
            window.ListDeleteRow(kList, 1); // the next one to come
        window.ListDeselectAll(kList);
    }
    EXPECT_THAT(rows, ElementsAre(0, -1, 1, 2));
}

TEST_F(Lists, KeepTheWidthsOfTheirColumns)
{
    MakeList({}, 1);
    const LRectangle before = window.ListGetCellRect(kList, 0, 0);
    // The right border of the first column, in points. With the list beginning at 10, a height of
    // 20 lies in its header.
    const platform::Point edge = {before.right / window.GetScaleFactor(), 20};
    desktop::press(Native(), edge);
    desktop::moveTo(Native(), {edge.x + 10, 20});
    desktop::moveTo(Native(), {edge.x + 30, 20});
    desktop::release(Native(), {edge.x + 30, 20});
    const LRectangle after = window.ListGetCellRect(kList, 0, 0);
    // The mouse moved 30 points and cells are in pixels, so 60 is the width gained at a scale of
    // 2.
    EXPECT_EQ(after.right, before.right + 60);
    EXPECT_NE(LSettings::GetString("List", "ColumnWidth1"), "");

    // Setting the columns under the same name reads the stored widths back. It also empties the
    // list, hence the new row.
    window.ListSetColumns(kList, kColumns, "List");
    window.ListAddRow(kList, "a");
    EXPECT_EQ(window.ListGetCellRect(kList, 0, 0), after);
    // Other tests make their list under the same name and would start with this width.
    LSettings::DeleteValue("List", "ColumnWidth1");
}

TEST_F(Lists, FitAColumnIntoWhatTheOthersLeave)
{
    MakeList({}, 1);
    const auto width = [&](int32_t column) {
        const LRectangle cell = window.ListGetCellRect(kList, 0, column);
        return cell.right - cell.left;
    };
    // Column 0 becomes the one that gives way. Were the widths 400, 200 and 160, hiding the last
    // would make them 560, 200 and 0, and showing it again would bring back the same sum.
    window.ListResizeColumns(kList, 0, 30);
    const int32_t path = width(1);
    const int32_t all = width(0) + path + width(2);
    EXPECT_GT(all, 750);
    window.ListShowColumn(kList, 2, false);
    EXPECT_EQ(width(2), 0);
    EXPECT_EQ(width(0) + width(1), all);
    EXPECT_EQ(width(1), path);
    window.ListShowColumn(kList, 2, true);
    EXPECT_EQ(width(0) + width(1) + width(2), all);
}

// Does with the list what the main window does.
class Mover : public LListViewDragHandler, public LListViewLabelEditHandler {
public:
    explicit Mover(LWindow& window) : m_window(window)
    {
        LListViewDragHandler::Attach(&window, kList);
        LListViewLabelEditHandler::Attach(&window, kList);
    }

    // Takes the selected row out and puts it in before the target. The target is counted with the
    // row still in place, so a move downwards goes one less: in abcde, row 0 dropped on 3 is
    // inserted at 2 and gives bcade. One call moves one row.
    void OnListRowMoved(int32_t list, int32_t target) override
    {
        const int32_t row = m_window.ListGetSelectedRow(list);
        const std::string text = m_window.ListGetRowText(list, row);
        m_window.ListDeleteRow(list, row);
        m_window.ListInsertRow(list, row < target ? target - 1 : target, text);
    }
    bool CanEditListRowName(int32_t) override { return can_edit; }
    // The handler writes the text itself. The brackets show that its version ends up in the row
    // and not the plain one that was typed.
    void OnListRowRenamed(int32_t list, const std::string& text) override
    {
        m_window.ListSetRowText(list, m_window.ListGetSelectedRow(list), "(" + text + ")");
    }

    bool can_edit = true;

private:
    LWindow& m_window;
};

TEST_F(Lists, LetTheirHandlersMoveAndRenameRows)
{
    MakeList({.editable = true}, 5);
    // Optional, so that the handler can be destroyed halfway while the list goes on.
    std::optional<Mover> mover(std::in_place, window);
    Drag(At(0), At(3));
    EXPECT_EQ(Names(), "bcade");
    Drag(At(4), At(0));
    EXPECT_EQ(Names(), "ebcad");
    // Selects b at 1 and, with Ctrl, a at 3. Dropping them on row 0 puts both before e and keeps
    // their order.
    desktop::click(Native(), At(1));
    desktop::press(Native(), At(3), desktop::Button::Left, platform::kCtrl);
    desktop::moveTo(Native(), At(2));
    desktop::moveTo(Native(), At(0));
    desktop::release(Native(), At(0));
    EXPECT_EQ(Names(), "baecd") << "all that are selected";
    EXPECT_EQ(window.ListGetSelectedCount(kList), 2);
    // The press on a row that is already selected must not reduce the selection to it, as both are
    // to move again.
    Drag(At(0), At(3));
    EXPECT_EQ(Names(), "ebacd") << "they are still";
    desktop::click(Native(), At(4));
    // The row pressed here is not selected, so it alone moves, before d. The next drag ends where
    // it began and changes nothing.
    Drag(At(2), At(4));
    Drag(At(3), At(3));
    EXPECT_EQ(Names(), "ebcad");

    desktop::click(Native(), At(1));
    window.ListEditSelectedCell(kList, 0);
    desktop::type(Native(), "x");
    // While the field is open the arrow belongs to the editing, and the selection stays where it
    // is.
    desktop::pressKey(Native(), platform::kKeyDown);
    EXPECT_EQ(window.ListGetSelectedRow(kList), 1) << "a screen reader named the next row, and letters went here";
    desktop::pressKey(Native(), platform::kKeyReturn);
    EXPECT_EQ(Names(), "e(x)cad");
    window.ListEditSelectedCell(kList, 0);
    desktop::type(Native(), "x");
    // The handler would store the name in the selected row. A change of the selection therefore
    // has to drop the edit, so that Return has nothing left to store.
    window.ListSelectRow(kList, 3); // as an assistive program does
    desktop::pressKey(Native(), platform::kKeyReturn);
    EXPECT_EQ(Names(), "e(x)cad") << "another row got the name";
    // With the handler refusing, no field opens, and the keys that follow must not change a text.
    mover->can_edit = false;
    window.ListEditSelectedCell(kList, 0);
    desktop::type(Native(), "y");
    desktop::pressKey(Native(), platform::kKeyReturn);
    EXPECT_EQ(Names(), "e(x)cad");

    mover.reset(); // the list goes on without it
    Drag(At(0), At(3));
    EXPECT_EQ(Names(), "e(x)cad");
    window.ListSelectRow(kList, 1);
    window.ListEditSelectedCell(kList, 0);
    // Without a handler the list puts the typed text into the row by itself, so there are no
    // brackets this time.
    desktop::type(Native(), "y");
    window.CommitText();
    EXPECT_EQ(Names(), "eycad");
}

TEST_F(Lists, HandlersMayOutliveThemAndMissThem)
{
    std::optional<TestWindow> other(std::in_place);
    other->Open();
    other->CreateListView(kList, {});
    Mover mover(*other);
    other->Destroy();
    // The window is gone while the handler is still attached to its list. Ending a drag and
    // detaching must then work without touching either.
    other.reset();
    mover.ResetDraggingSession();
    mover.Detach();
    // Attaching to an id without a list must be possible too, and so must detaching from it.
    mover.LListViewDragHandler::Attach(&window, kNoList);
    mover.Detach();
}

// Answers the list and writes down each notice in the order it comes, as what, row, column and
// text: typing in row 0, column 1 gives "text 0,1 xy". An empty text leaves the blank at the end.
class Genres : public LListViewExtColumnHandler {
public:
    std::vector<std::string> heard;

    std::vector<std::string> GetDropDownTexts(int32_t, int32_t, int32_t) override { return {"Jazz", "Rock"}; }
    void OnDropDownPicked(int32_t, int32_t row, int32_t column, int32_t index) override
    {
        Note("picked", row, column, std::to_string(index));
    }
    void OnCellEditBegan(int32_t, int32_t row, int32_t column) override { Note("began", row, column, ""); }
    void OnCellText(int32_t, int32_t row, int32_t column, const std::string& text) override
    {
        Note("text", row, column, text);
    }
    void OnCellEditEnded(int32_t, int32_t row, int32_t column, const std::string& text) override
    {
        Note("ended", row, column, text);
    }

private:
    void Note(const std::string& what, int32_t row, int32_t column, const std::string& text)
    {
        heard.push_back(what + " " + std::to_string(row) + "," + std::to_string(column) + " " + text);
    }
};

TEST_F(Lists, ExtendedColumnsTellWhatIsTypedAndOfferChoices)
{
    Genres genres;
    window.CreateListViewAt(kList, {.editable = true}, 10, 10, 380, 200);
    // The table of extended columns ends with -1. It is a temporary that lasts only for this call,
    // whereas genres has to outlive the use of the list.
    window.ListSetExtColumns(
        kList, kColumns, &genres, std::vector<LVExtCol>{{1}, {2, LVExtCol::kDropDown}, {-1}}.data());
    window.ListAddRowTexts(kList, {"a", "b", "c"});
    window.ListSelectRow(kList, 0);
    window.ListEditSelectedCell(kList, 1);
    desktop::type(Native(), "xy");
    desktop::pressKey(Native(), platform::kKeyReturn);
    // The first text is the one found in the cell, told when the editing begins; after it comes
    // one for each letter.
    EXPECT_THAT(genres.heard, ElementsAre("began 0,1 ", "text 0,1 b", "text 0,1 x", "text 0,1 xy", "ended 0,1 xy"));
    genres.heard.clear();

    // The menu runs until something is chosen.
    const platform::Token choose = platform::timer(50, [&] {
        // The first Down goes to Jazz, the second to Rock, which is index 1. The timer must be
        // running before the cell is edited, as that call does not return while the menu is open.
        desktop::pressKey(Native(), platform::kKeyDown);
        desktop::pressKey(Native(), platform::kKeyDown);
        desktop::pressKey(Native(), platform::kKeyReturn);
    });
    window.ListEditSelectedCell(kList, 2);
    EXPECT_EQ(window.ListGetItemText(kList, 0, 2), "Rock");
    // The choice is told by its index first; the end of the editing follows with the text now in
    // the cell.
    EXPECT_THAT(genres.heard, ElementsAre("began 0,2 ", "text 0,2 c", "picked 0,2 1", "ended 0,2 Rock"));
}

TEST_F(Lists, ShowTextOnAFixedColourInADarkOrLightOneToSuit)
{
    MakeList();
    window.ListSetDefaultText(kList, "Nothing here yet");
    window.ListSetBackgroundImage(kList, 370);
    window.ListSetBackgroundColor(kList, {{0xF8, 0xF3, 0xF0}});
    // The list has no rows, so at this point the colour itself must show, in spite of the picture
    // and the default text.
    EXPECT_EQ(desktop::colorAt(Native(), {20, 190}), (desktop::Color{0xF8, 0xF3, 0xF0}));
}

// The fixture is also the handler for its tree, but it hears nothing until a test calls
// AttachHandlers.
class Trees : public Lists, private LTreeViewDragHandler, private LTreeViewLabelEditHandler {
protected:
    // disc (music (1, 2), films)
    Trees()
    {
        window.CreateTreeView(kTree, {.editable = true});
        window.SetItemRect(kTree, 20, 20, 600, 500);
        disc = window.TreeAddItemFirst(kTree, "disc", 0, nullptr, nullptr);
        // The item carries the address of its own member as data, a value the test can recognise
        // later.
        music = window.TreeAddItemLast(kTree, "music", 1, &music, disc);
        // "2" goes in before "1", and "music" before "films", each as the last. The tests find
        // them the other way round, since the tree orders siblings by text.
        second = window.TreeAddItemLast(kTree, "2", 1, nullptr, music);
        first = window.TreeAddItemLast(kTree, "1", 1, nullptr, music);
        films = window.TreeAddItemLast(kTree, "films", 1, nullptr, disc);
        desktop::handleEvents();
    }

    void AttachHandlers()
    {
        LTreeViewDragHandler::Attach(&window, kTree);
        LTreeViewLabelEditHandler::Attach(&window, kTree);
    }

    void OnTreeItemDropped(int32_t, LTreeItem target) override { dropped_on = target; }
    // Joins the old and the new text, so a test can see that both reached the handler.
    void OnTreeItemRenamed(int32_t tree, LTreeItem item, const std::string& text) override
    {
        window.TreeSetItemText(tree, item, window.TreeGetItemText(tree, item) + "->" + text);
    }

    LTreeItem disc;
    LTreeItem music;
    LTreeItem first;
    LTreeItem second;
    LTreeItem films;
    LTreeItem dropped_on = nullptr;
};

TEST_F(Trees, AreWalkedFromItemToItem)
{
    EXPECT_EQ(window.TreeGetRoot(kTree), disc);
    EXPECT_EQ(window.TreeGetFirstChild(kTree, disc), films);
    EXPECT_EQ(window.TreeGetNextSibling(kTree, films), music);
    EXPECT_EQ(window.TreeGetNextSibling(kTree, music), nullptr);
    EXPECT_EQ(window.TreeGetNextSibling(kTree, first), second);
    EXPECT_EQ(window.TreeGetParent(kTree, second), music);
    EXPECT_EQ(window.TreeGetParent(kTree, disc), nullptr);
    EXPECT_TRUE(window.TreeItemHasChildren(kTree, music));
    EXPECT_FALSE(window.TreeItemHasChildren(kTree, films));
    EXPECT_EQ(window.TreeGetItemData(kTree, music), &music);
    // A null item and a tree that does not exist both give an empty text.
    EXPECT_EQ(window.TreeGetItemText(kTree, nullptr), "");
    EXPECT_EQ(window.TreeGetItemText(kNoList, music), "");
}

TEST_F(Trees, CountWhatIsInClosedFoldersToo)
{
    EXPECT_EQ(window.TreeGetCount(kTree), 5);
    // An index is a row on the screen. The item counts, but it has none while the root is closed.
    EXPECT_EQ(window.TreeGetItemIndex(kTree, films), -1);
    // Selecting an item opens the folders above it. The rows are then disc, films, music, 1 and 2,
    // which puts this one at 3.
    window.TreeSelectItem(kTree, first);
    EXPECT_EQ(window.TreeGetItemIndex(kTree, first), 3);
    EXPECT_EQ(window.TreeGetItem(kTree, 1), films);
    EXPECT_EQ(window.TreeGetItem(kTree, -1), nullptr);
    EXPECT_EQ(window.TreeGetItem(kTree, 5), nullptr);
    // Its two children go along with it, leaving 2 of 5, and the selection is lost as it was on
    // one of them.
    EXPECT_TRUE(window.TreeDeleteItem(kTree, music));
    EXPECT_EQ(window.TreeGetCount(kTree), 2);
    EXPECT_EQ(window.TreeGetSelectedItem(kTree), nullptr);
    EXPECT_EQ(window.TreeGetItemIndex(kTree, films), 1) << "the root stays open";
    EXPECT_FALSE(window.TreeDeleteItem(kTree, nullptr));
    window.TreeDeleteAll(kTree);
    EXPECT_EQ(window.TreeGetRoot(kTree), nullptr);
}

TEST_F(Trees, KeepThePlacesOfPicturesThatAreMissing)
{
    window.TreeSetImages(kTree, std::vector<int32_t>{300, 123456, 300});
    // The picture in the middle is missing but keeps its place, so the three take 0 to 2 and the
    // next one gets 3.
    EXPECT_EQ(window.TreeSetIcon(kTree, LGuiIcon(300)), 3);
    EXPECT_EQ(window.TreeSetIcon(kNoList, LGuiIcon(300)), -1);
}

TEST_F(Trees, LetTheirHandlersMoveAndRenameItems)
{
    AttachHandlers();
    window.TreeSetSelectionCommand(kTree, kSelected);
    window.TreeSetRightClickCommand(kTree, kMenu);
    // Opens the folders as well; without that the items below would have no row to edit or drag.
    window.TreeSelectItem(kTree, first);
    window.TreeEditItem(kTree, first);
    desktop::type(Native(), "one");
    desktop::pressKey(Native(), platform::kKeyReturn);
    EXPECT_EQ(window.TreeGetItemText(kTree, first), "1->one");
    EXPECT_THAT(Commands(), testing::Contains(kSelected));

    // Rows are 24 points high; the tree begins at 10, 10.
    const auto row = [&](LTreeItem item) {
        // Half a row is added to meet the middle: for films, at index 1, that is 11 + 24 * 1.5 =
        // 47.
        return platform::Point{60, 11 + 24 * (window.TreeGetItemIndex(kTree, item) + 0.5)};
    };
    Drag(row(second), row(films));
    EXPECT_EQ(dropped_on, films);
    // The press that starts the drag selects the item, so the handler gets the target and can ask
    // the tree for what was dragged.
    EXPECT_EQ(window.TreeGetSelectedItem(kTree), second);
    Commands();
    desktop::click(Native(), row(music), desktop::Button::Right);
    // The item under the pointer is selected before the menu is asked for; the menu key below
    // works on the selection as it is and sends one command.
    EXPECT_THAT(Commands(), ElementsAre(kSelected, kMenu));
    desktop::pressKey(Native(), platform::kKeyMenu);
    EXPECT_THAT(Commands(), ElementsAre(kMenu));
}

} // namespace

/*
 * Checks the positions and sizes that the layout classes work out, without opening a real window.
 * A test builds a tree of tables, groups and controls, has it measured and placed, and compares
 * the result with what a recording owner was told. The owner also supplies the size of a
 * character, by default 7 by 16 pixels. That size matters to the expected numbers, because margins
 * and the levels at which groups rearrange themselves follow from the width in characters. The
 * last test drops fixed numbers and checks general rules on random grids.
 */
#include "windows/layout/layout_groups.h"

#include <gtest/gtest.h>
#include <map>
#include <random>

namespace {

struct Rect {
    int x = 0, y = 0, width = 0, height = 0;
    bool operator==(const Rect&) const = default;
};

// GoogleTest finds this operator by argument-dependent lookup and prints a failed rectangle as
// "0,10 100x10" instead of as raw bytes.
std::ostream& operator<<(std::ostream& out, const Rect& rect)
{
    return out << rect.x << "," << rect.y << " " << rect.width << "x" << rect.height;
}

// A layout owner that records what it is told. Both maps keep the latest value for an id and are
// not emptied between calls of Place, so a test that places twice still sees items that only the
// first call touched.
class Window : public LGUILayoutOwner {
public:
    explicit Window(float character_width = 7, float character_height = 16)
        : m_character_width(character_width), m_character_height(character_height)
    {
    }
    float CharacterWidth() const override { return m_character_width; }
    float CharacterHeight() const override { return m_character_height; }
    void SetItemRect(int32_t id, int x, int y, int width, int height) override { placed[id] = {x, y, width, height}; }
    void ShowItem(int32_t id, bool show) override { shown[id] = show; }
    // An id that was never shown or hidden counts as hidden. It is looked up first because at()
    // throws for a missing key.
    bool IsItemVisible(int32_t id) const override { return shown.contains(id) && shown.at(id); }

    std::map<int32_t, Rect> placed;
    std::map<int32_t, bool> shown;

private:
    float m_character_width;
    float m_character_height;
};

TEST(Layout, SpareWidthGoesToTheColumnThatStretches)
{
    Window window;
    LGUILayoutTable table(window);
    table.Add<LGUILayoutControl>(1, LGUILayoutSize{.width = 50, .height = 10, .hStretch = 100});
    table.Add<LGUILayoutControl>(2, LGUILayoutSize{.width = 70, .height = 10});
    table.Measure();
    EXPECT_EQ(table.width, 120);

    // 220 - 120 leaves 100 pixels to spare. All of them go to the first column, which grows from
    // 50 to 150 and pushes the second to x = 150.
    table.Place(window, 0, 0, 220, 10);
    EXPECT_EQ(window.placed[1], (Rect{0, 0, 150, 10}));
    EXPECT_EQ(window.placed[2], (Rect{150, 0, 70, 10}));
}

TEST(Layout, AnItemTakesNoMoreThanItCanUse)
{
    struct Case {
        LLayoutAlign align;
        int x;
    };
    // The cell stretches to 200 but the control stops at 80, so 120 pixels are left over: none,
    // half or all of them stand before it, depending on the alignment.
    for (const Case& c : {Case{LLayoutAlign::Start, 0}, {LLayoutAlign::Centre, 60}, {LLayoutAlign::End, 120}}) {
        Window window;
        LGUILayoutTable table(window);
        table.Add<LGUILayoutControl>(
            1, LGUILayoutSize{.width = 10, .height = 10, .hStretch = 100, .hAlign = c.align, .maxWidth = 80});
        table.Place(window, 0, 0, 200, 10);
        EXPECT_EQ(window.placed[1], (Rect{c.x, 0, 80, 10}));
    }
}

TEST(Layout, ASpanningItemWidensItsLastColumn)
{
    Window window;
    LGUILayoutTable table(window);
    table.Add<LGUILayoutControl>(1, LGUILayoutSize{.width = 40, .height = 10});
    table.Add<LGUILayoutControl>(2, LGUILayoutSize{.width = 30, .height = 10});
    table.BeginRow();
    // The columns above offer 40 + 30 = 70, so 30 are missing for this item. They go to the last
    // column it covers, which makes the columns 40 and 60.
    table.Add<LGUILayoutControl>(3, LGUILayoutSize{.width = 100, .height = 10, .colSpan = 2});
    table.Place(window, 0, 0, 100, 20);
    EXPECT_EQ(window.placed[3], (Rect{0, 10, 100, 10}));
    table.BeginRow();
    // Both items stretch, but the table already needs all 100 pixels, so nothing is shared out.
    // The x of item 5 therefore shows where the second column begins: at 40, which proves that the
    // first was not widened.
    table.Add<LGUILayoutControl>(4, LGUILayoutSize{.width = 1, .height = 10, .hStretch = 1});
    table.Add<LGUILayoutControl>(5, LGUILayoutSize{.width = 1, .height = 10, .hStretch = 1});
    table.Place(window, 0, 0, 100, 30);
    EXPECT_EQ(window.placed[5].x, 40);
}

TEST(Layout, AnOptionalGroupStacksInANarrowWindow)
{
    // Side by side the controls need 200 pixels and fit both widths. What decides is the width in
    // characters: 700 / 7 = 100 keeps them in a row, 420 / 7 = 60 stacks them.
    for (auto [width, stacked] : {std::pair{700, false}, {420, true}}) {
        Window window;
        LGUILayoutTable table(window);
        auto& group = table.Add<LGUILayoutOptionalGroup>(window, 0.6);
        group.Add<LGUILayoutControl>(1, LGUILayoutSize{.width = 100, .height = 20});
        group.Add<LGUILayoutControl>(2, LGUILayoutSize{.width = 100, .height = 20});
        table.Place(window, 0, 0, width, 100);
        EXPECT_EQ(window.placed[2].y > window.placed[1].y, stacked) << width;
    }
}

TEST(Layout, FallsToTheNextLevelUntilItFits)
{
    Window window;
    LGUILayoutTable table(window);
    for (double limit : {1.0, 0.5}) {
        table.BeginRow();
        auto& group = table.Add<LGUILayoutOptionalGroup>(window, limit);
        int size = limit == 1.0 ? 500 : 300;
        for (int id : {1, 2})
            group.Add<LGUILayoutControl>(id + int(limit * 10), LGUILayoutSize{.width = size, .height = 20});
    }
    // 110 characters wide: begins at level 1.25, where the first group needs 1000 pixels.
    table.Place(window, 0, 0, 770, 100);
    // Stacked, the first group needs 500 instead of 1000 pixels. The second still stands side by
    // side with 600 of the 770, so there is no reason to fall as far as its limit.
    EXPECT_LT(window.placed[11].y, window.placed[12].y);
    EXPECT_EQ(window.placed[6].y, window.placed[7].y);
}

TEST(Layout, DialogButtons)
{
    Window window;
    LGUILayoutTable table(window);
    table.AddDialogButtons({.help = true});
    table.Measure();
    // From left to right: margin 14, help 20, free space 195, Cancel 84, gap 9, OK 84, margin 14,
    // which makes 420. A button is 12 characters wide, 12 * 7 = 84.
    EXPECT_EQ(table.width, 420);

    table.Place(window, 0, 0, 420, table.height);
    // The ids are four-character constants, so the two blanks in 'ok  ' belong to the id.
    EXPECT_EQ(window.placed['ahlp'], (Rect{14, 15, 20, 20}));
    EXPECT_EQ(window.placed['not!'], (Rect{14 + 20 + 195, 15, 84, 20}));
    EXPECT_EQ(window.placed['ok  '], (Rect{420 - 14 - 84, 15, 84, 20}));

    // Too narrow for 12 characters a button: they share what there is.
    Window narrow_window;
    LGUILayoutTable narrow(narrow_window);
    narrow.AddDialogButtons({.cancel = false});
    narrow.Place(narrow_window, 0, 0, 200, narrow.height);
    EXPECT_EQ(narrow_window.placed['ok  '].x, 14);
    // A single button gets all that lies between the margins: 200 - 2 * 14 = 172.
    EXPECT_EQ(narrow_window.placed['ok  '].width, 172);
}

TEST(Layout, GapsStandBetweenItems)
{
    for (const auto& [horizontal, vertical, width] :
        {std::tuple{true, false, 30 + 2 * 9}, {false, true, 30}, {false, false, 30}}) {
        Window window;
        LGUILayoutTable table(window);
        // The slot at index 3 stays null and ends the list, so the item behind it must not reach
        // the table.
        std::vector<std::unique_ptr<LGUILayoutItem>> items(5);
        for (int id : {0, 1, 2})
            items[id] = std::make_unique<LGUILayoutControl>(id, LGUILayoutSize{.width = 10, .height = 10});
        items[4] = std::make_unique<LGUILayoutControl>(4, LGUILayoutSize{.width = 10}); // behind the end
        table.AddItemsWithGaps(std::move(items), horizontal, vertical);
        table.Measure();
        EXPECT_EQ(table.width, width);
        // A gap takes a cell of its own, which makes 3 items + 2 gaps = 5 cells. This also holds
        // for gaps that are only vertical, although they add nothing to the width of 30.
        EXPECT_EQ(table.CountCellsOfWidestRow(), horizontal || vertical ? 5u : 3u);
        EXPECT_EQ(table.FindItem(4), nullptr);
    }
}

TEST(Layout, ALabelStandsOnTheBaseLineOfItsControl)
{
    Window window;
    LGUILayoutTable table(window);
    table.AddControlPair(1, {.width = 50, .height = 30}, 2, {.width = 40, .height = 30});
    table.BeginRow();
    table.AddTwoControls(3, {.width = 50, .height = 30}, 4, {.width = 40, .height = 30});
    table.Place(window, 0, 0, 99, 60);
    EXPECT_EQ(window.placed[1], (Rect{0, 0, 50, 30}));
    // The second item of a pair asked for a height of 30 but gets 20 and stands 1 pixel lower than
    // its row. Its x is 50 + a gap of 9. Item 4, added by AddTwoControls, keeps its full height at
    // the top of its row.
    EXPECT_EQ(window.placed[2], (Rect{59, 1, 40, 20}));
    EXPECT_EQ(window.placed[4], (Rect{59, 30, 40, 30}));
}

TEST(Layout, GroupBoxFramesItsRows)
{
    Window window(10, 10);
    LGUILayoutTable table(window);
    auto& box = table.AddGroupBox(9);
    box.Add<LGUILayoutControl>(1, LGUILayoutSize{.width = 50, .height = 10, .hStretch = 100, .vStretch = 100});
    box.EndPendingRow();
    table.Place(window, 0, 0, 200, 100);
    EXPECT_EQ(window.placed[9], (Rect{0, 0, 200, 100}));
    // With characters of 10 by 10 the frame takes 18 pixels on the left and right, 13 at the top
    // and 8 at the bottom. The control stretches both ways and fills the remaining 164 by 79.
    EXPECT_EQ(window.placed[1], (Rect{18, 13, 200 - 36, 100 - 13 - 8}));

    table.Show(window, false);
    // Showing and hiding a table reaches through the box to its contents, so both ids are
    // recorded.
    EXPECT_EQ(window.shown, (std::map<int32_t, bool>{{1, false}, {9, false}}));
}

TEST(Layout, LeavesOutWhatIsNotVisible)
{
    Window window;
    LGUILayoutTable table(window);
    table.Add<LGUILayoutControl>(1, LGUILayoutSize{.width = 50, .height = 10});
    // This item would make the table 140 wide and 30 high. Being invisible, it must count for
    // neither: 50 + 20 = 70, and item 3 moves up to x = 50.
    table.Add<LGUILayoutControl>(2, LGUILayoutSize{.width = 70, .height = 30}).visible = false;
    table.Add<LGUILayoutControl>(3, LGUILayoutSize{.width = 20, .height = 10});
    table.Place(window, 0, 0, 70, 10);
    EXPECT_EQ(table.width, 70);
    EXPECT_EQ(table.height, 10);
    EXPECT_EQ(window.placed[3].x, 50);
    EXPECT_FALSE(window.placed.contains(2));
    table.Show(window, true);
    EXPECT_FALSE(window.shown.contains(2)) << "its owner shows and hides it";
}

// A list with a column of notes that a narrow window has no room for.
TEST(Layout, HidesColumnsInANarrowWindow)
{
    Window window;
    LGUILayoutRootTable table(window, LGUILayoutRootTable::Mode::FullDetail);
    // The tens of an id are its row and the units its column, so 11 and 21 are the notes.
    for (int32_t row : {10, 20}) {
        table.BeginRow();
        for (int32_t column : {0, 1, 2})
            table.Add<LGUILayoutControl>(row + column, LGUILayoutSize{.width = 100, .height = 20});
    }
    table.ColumnAttributes(1).levelThreshold = 1.0;
    // Three columns of 100 just fit into 300. One pixel less makes the table fall to a level at
    // which the notes are left out, and the last column moves from 200 to 100. The third case
    // checks that the notes come back.
    for (const auto& [width, has_notes] : {std::pair{300, true}, {299, false}, {300, true}}) {
        SCOPED_TRACE(width);
        table.Place(window, 0, 0, width, 40);
        EXPECT_EQ(window.placed[22].x, has_notes ? 200 : 100);
        // Only the items of the column with a threshold are shown or hidden here; the other two
        // columns get no call at all.
        EXPECT_EQ(window.shown, (std::map<int32_t, bool>{{11, has_notes}, {21, has_notes}}));
    }

    // Here the caller hides a column itself. The next Place passes this on to the owner, and the
    // notes move to x = 0.
    table.ColumnAttributes(0) = {.shown = false, .changed = true};
    table.Place(window, 0, 0, 300, 40);
    EXPECT_EQ(window.placed[21].x, 0);
    EXPECT_EQ(window.shown, (std::map<int32_t, bool>{{10, false}, {11, true}, {20, false}, {21, true}}));
    // Showing the whole table must not bring back a column that is switched off.
    table.Show(window, true);
    EXPECT_FALSE(window.shown[20]);
}

TEST(Layout, FindsItemsByTheirIds)
{
    Window window;
    LGUILayoutTable table(window);
    auto& box = table.AddGroupBox(9);
    box.Add<LGUILayoutControl>(1, LGUILayoutSize());
    box.EndPendingRow();
    table.BeginRow();
    auto& later = table.Add<LGUILayoutLabel>(1, LGUILayoutSize());
    // Both arrangements carry the id 2, which is why it is collected twice below.
    table.AddAlternativeControl(2, {.width = 100}, {.width = 50}, 0.6);

    std::vector<int32_t> ids;
    table.CollectIds(ids);
    // Ids come in the order of the tree: the box before its contents, then the next row. Ids that
    // occur twice are not merged.
    EXPECT_EQ(ids, (std::vector<int32_t>{9, 1, 1, 2, 2}));
    std::vector<LGUILayoutItem*> found;
    table.FindAllById(1, found);
    ASSERT_EQ(found.size(), 2u);
    EXPECT_EQ(found[1], &later);
    EXPECT_EQ(table.FindItem(1), found[0]);
    EXPECT_EQ(table.FindItem(3), nullptr);

    // At a level equal to the limit the second arrangement already serves, and FindItem returns
    // the item of the one in use.
    for (const auto& [level, width] : {std::pair{2.0, 100}, {0.6, 50}}) {
        table.MeasureAtLevel(level);
        EXPECT_EQ(table.FindItem(2)->width, width) << "the arrangement that serves at " << level;
    }

    EXPECT_FALSE(table.IsVisible(window));
    // Id 1 is in both rows, so hiding the first row afterwards hides it again. The table still
    // counts as visible because of id 2 in the second row.
    table.Rows()[1].Show(window, true);
    table.Rows()[0].Show(window, false);
    EXPECT_TRUE(table.IsVisible(window));
    EXPECT_FALSE(table.Rows()[0].IsAnyVisible(window));
}

TEST(Layout, ACloneStandsForItself)
{
    Window window;
    auto table = std::make_unique<LGUILayoutTable>(window);
    auto& group = table->Add<LGUILayoutOptionalGroup>(window, 0.6);
    group.Add<LGUILayoutControl>(1, LGUILayoutSize{.width = 100, .height = 20});
    auto& labels = table->Add<LGUILayoutVerticalGroup>(window);
    labels.Add<LGUILayoutLabel>(2, LGUILayoutSize{.width = 30, .height = 20});
    table->AddAlternativeControl(3, {.width = 100}, {.width = 50}, 0.6);
    table->ColumnAttributes(1).shown = false;
    table->Measure();
    // The hidden column with the label does not count: 100 for the group + 100 for the
    // alternative.
    EXPECT_EQ(table->width, 200);

    const auto clone = table->Clone();
    // The original goes first, so whatever follows fails if the clone still leans on it.
    table.reset();
    EXPECT_EQ(clone->FindItem(3), nullptr) << "an alternative is cloned without its arrangements";
    clone->Measure();
    // The 30 of the label are missing here too, so the clone has kept the hidden column. Its empty
    // alternative adds nothing.
    EXPECT_EQ(clone->width, 100);
    auto& clones_group =
        dynamic_cast<LGUILayoutOptionalGroup&>(*dynamic_cast<LGUILayoutTable&>(*clone).Rows()[0].items[0]);
    // An item added to the cloned group must be laid out by the clone. 100 + 70 would just fit
    // side by side into 170, so it is the low number of characters that stacks them.
    clones_group.Add<LGUILayoutControl>(4, LGUILayoutSize{.width = 70, .height = 20});
    clone->Place(window, 0, 0, 170, 100);
    EXPECT_EQ(window.placed[4].x, window.placed[1].x) << "stacked in 24 characters";
    EXPECT_GT(window.placed[4].y, window.placed[1].y);
    EXPECT_EQ(clones_group.GetLastPlacedHeight(), 20);
}

TEST(Layout, AnAlternativeMayBeTheWholeLayout)
{
    Window window;
    LGUILayoutAlternative layout(0.6);
    // With no arrangement set yet, this must place nothing; the count of 1 further down would show
    // it.
    layout.Place(window, 0, 0, 300, 20);
    layout.SetFirst(std::make_unique<LGUILayoutControl>(1, LGUILayoutSize{.width = 300}));
    layout.SetSecond(std::make_unique<LGUILayoutControl>(2, LGUILayoutSize{.width = 100}));
    // A second arrangement is there already and stays: the last Place adds item 2, not 3.
    layout.SetSecond(std::make_unique<LGUILayoutControl>(3, LGUILayoutSize{.width = 100}));
    layout.Place(window, 0, 0, 700, 20);
    EXPECT_EQ(window.placed.size(), 1u);
    EXPECT_TRUE(window.placed.contains(1));
    // Item 1 would fit into 300 pixels, but 300 / 7 is only about 42 characters, so the second
    // arrangement serves. The count of 2 includes item 1 from the call before.
    layout.Place(window, 0, 0, 300, 20);
    EXPECT_EQ(window.placed.size(), 2u);
    EXPECT_TRUE(window.placed.contains(2));
}

TEST(Layout, MayBeBegunAnewInTheMiddleOfARow)
{
    Window window;
    LGUILayoutTable table(window);
    table.Add<LGUILayoutControl>(1, LGUILayoutSize{.width = 50, .height = 10});
    table.Measure();
    // Item 1 stands in a row that is still open. If the row or its measured column of 50 outlived
    // this, item 2 would not begin at 0.
    table.Reset();
    table.SetWidth(100);
    // A null item takes no cell, so the next one is still the first of its row.
    table.AddItem(nullptr);
    table.Add<LGUILayoutControl>(2, LGUILayoutSize{.width = 50, .height = 10});
    table.SetWidth(100); // not measured since
    table.Place(window, 0, 0, 100, 10);
    EXPECT_EQ(window.placed[2], (Rect{0, 0, 50, 10}));
}

// Whatever the grid: nothing overlaps, and nothing is smaller than it needs to be when there is room for all.
TEST(Layout, RandomGridsNeverOverlap)
{
    // With a fixed seed each run tests the same grids. The remainder is used below because the
    // standard fixes the output of mt19937 but not that of its distributions.
    std::mt19937 random(1);
    // Returns 0 to limit, both included; the loops below therefore make 1 to 5 rows of 1 to 5
    // cells.
    auto upto = [&](int limit) { return int(random() % (limit + 1)); };
    for (int round = 0; round < 500; round++) {
        SCOPED_TRACE(round);
        Window window;
        LGUILayoutTable table(window);
        std::map<int32_t, LGUILayoutSize> sizes;
        int id = 0;
        for (int row = upto(4); row >= 0; row--) {
            table.BeginRow();
            for (int cell = upto(4); cell >= 0; cell--) {
                LGUILayoutSize size{.width = upto(90),
                    .height = upto(40),
                    .hStretch = upto(2) * 50,
                    .vStretch = upto(2) * 50,
                    .hAlign = LLayoutAlign(upto(2)),
                    .vAlign = LLayoutAlign(upto(2)),
                    .colSpan = 1 + upto(2)};
                sizes[++id] = size;
                table.Add<LGUILayoutControl>(id, size).visible = upto(7) > 0;
            }
        }
        // In about half of the rounds one column is switched off as well, which may cut through
        // items that span several columns.
        table.ColumnAttributes(upto(4)).shown = upto(1);
        // The needed size must be known before a window can be chosen that is at least as large.
        table.Measure();
        int width = table.width + upto(300), height = table.height + upto(300);
        table.Place(window, 0, 0, width, height);

        for (const auto& [a, rect] : window.placed) {
            EXPECT_GE(rect.width, sizes[a].width);
            EXPECT_GE(rect.height, sizes[a].height);
            EXPECT_LE(rect.x + rect.width, width);
            EXPECT_LE(rect.y + rect.height, height);
            for (const auto& [b, other] : window.placed) {
                // The ids are compared so that each pair is tested once and no item with itself.
                // An empty rectangle covers nothing and cannot overlap.
                if (a >= b || !rect.width || !rect.height || !other.width || !other.height)
                    continue;
                // Two rectangles are apart if one ends before the other begins in at least one
                // direction. Touching is allowed: 0 to 50 and 50 to 80 pass.
                EXPECT_TRUE(rect.x + rect.width <= other.x || other.x + other.width <= rect.x ||
                            rect.y + rect.height <= other.y || other.y + other.height <= rect.y)
                    << rect << " and " << other;
            }
        }
    }
}

} // namespace

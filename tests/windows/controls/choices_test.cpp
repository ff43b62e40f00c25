/*
 * Tries the controls that hold a choice or a position: pull-downs, combo boxes, track bars,
 * progress bars, tabs and links. The program sets them through the window by number, a person
 * through the mouse and keys, and the tests compare the state and the commands after each. A
 * choice made by the program sends nothing, except in a tab view. Numbers of controls that don't
 * exist and positions outside a list are tried too, and must leave things as they are.
 */
#include "../test_window.h"
#include "controls/tab_view.h"
#include "controls/track_bar.h"
#include "painting/gui_image.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/progress_bar.h"
#include "platform/ui/window.h"
#include "support/desktop.h"
#include "windows/command_routing.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr const char* kTitles[] = {"One", "Two", "Three"};

class Choices : public testing::Test {
protected:
    Choices()
    {
        window.Open();
        desktop::handleEvents();
        window.commands.clear();
    }

    // Empties the list as it returns it, so each check sees only what was sent since the one
    // before.
    std::vector<int32_t> Commands() { return std::exchange(window.commands, {}); }
    void Press(uint16_t key) { desktop::pressKey(*window.GetNativeWindow(), key); }

    TestWindow window;
};

TEST_F(Choices, PullDownsSendWhatIsChosen)
{
    int data = 0;
    window.CreatePullDownAt(1, 10, 10, 100, 20);
    EXPECT_EQ(window.PullDownGetSelection(1), -1);
    window.PullDownSelect(1, 0);
    EXPECT_EQ(window.PullDownGetItemData(1, 0), nullptr);
    window.PullDownAddItems(1, kTitles);
    // The three titles have 0 to 2, so the new item gets 3, and that is what is returned.
    EXPECT_EQ(window.PullDownAddItemWithData(1, "48x", &data), 3);
    window.PullDownSelect(1, 0);
    EXPECT_THAT(Commands(), IsEmpty()) << "the program has chosen";

    setCommandId(*window.GetItem(1), 50, LCommandKeyMenuOpen);
    setCommandId(*window.GetItem(1), 51, LCommandKeyMenuClose);
    desktop::click(*window.GetItem(1));
    EXPECT_THAT(Commands(), ElementsAre(50));
    Press(platform::kKeyDown);   // the open list has the keyboard
    Press(platform::kKeyReturn); // the open list has the keyboard
    EXPECT_EQ(window.PullDownGetSelection(1), 1);
    EXPECT_EQ(window.PullDownGetSelectedText(1), "Two");
    // Closing the list sends 51 and the choice sends 1; which of them comes first is left open.
    EXPECT_THAT(Commands(), testing::UnorderedElementsAre(51, 1));

    window.SetFocus(1);
    Press(platform::kKeyDown);
    EXPECT_EQ(window.PullDownGetSelection(1), 2);
    EXPECT_THAT(Commands(), ElementsAre(1));
    desktop::turnWheel(*window.GetNativeWindow(), {50, 20}, -1);
    EXPECT_EQ(window.PullDownGetSelection(1), 2) << "scrolling must not change it";

    window.PullDownSelectText(1, "48x");
    EXPECT_EQ(window.PullDownGetSelectedInt(1), 48);
    EXPECT_EQ(window.PullDownFindData(1, &data), 3);
    EXPECT_EQ(window.PullDownFindData(1, this), -1);
    // The items are 0 to 3, so these are the nearest positions outside on either side; the
    // selection stays at 3.
    for (const int32_t index : {-1, 4}) {
        window.PullDownSelect(1, index);
        EXPECT_EQ(window.PullDownGetSelection(1), 3);
        EXPECT_EQ(window.PullDownGetItemText(1, index), "");
        EXPECT_EQ(window.PullDownGetItemData(1, index), nullptr);
    }
    window.PullDownClear(1);
    EXPECT_EQ(window.PullDownGetCount(1), 0);
    // A missing pull-down counts -1 items, which tells it from an empty one with 0.
    EXPECT_EQ(window.PullDownGetCount(2), -1);
    EXPECT_EQ(window.PullDownAddItem(2, "x"), -1);
}

TEST_F(Choices, ComboBoxesCountTheirItemsWithoutSeparators)
{
    int data = 0;
    window.CreateComboBoxAt(1, 10, 10, 100);
    // The line of dashes is a separator and has no number: x is 0, y is 1, and z, added later,
    // gets 2.
    window.ComboAddItems(1, std::vector{"x", "------------------------------", "y"});
    EXPECT_EQ(window.ComboGetCount(1), 2);
    EXPECT_EQ(window.ComboFindText(1, "y"), 1);
    EXPECT_EQ(window.ComboGetText(1), "");
    window.ComboSelect(1, 1);
    EXPECT_EQ(window.ComboGetText(1), "y");
    window.ComboSetText(1, "x");
    EXPECT_EQ(window.ComboGetSelection(1), 0);
    // This text is no item, so nothing is selected, but it stays and its leading digits can be
    // read as a number.
    window.ComboSetText(1, "128 kbps");
    EXPECT_EQ(window.ComboGetSelection(1), -1);
    EXPECT_EQ(window.ComboGetInt(1), 128);
    EXPECT_EQ(window.ComboAddItemWithData(1, "z", {}, {}, &data), 2);
    EXPECT_EQ(window.ComboGetItemData(1, 2), &data);
    EXPECT_EQ(window.ComboGetItemData(1, 3), nullptr);
    window.ComboSelect(1, 3);
    EXPECT_EQ(window.ComboGetText(1), "128 kbps");
    EXPECT_THAT(Commands(), IsEmpty());
}

TEST_F(Choices, ComboBoxesKeepWhatIsTyped)
{
    window.CreateComboBoxAt(1, 10, 10, 100);
    window.UpDownSetCommand(1, 10);
    window.ComboSetCommand(1, 11);
    // Each typed letter sends 10, so abc sends it three times, and committing sends 11 once. The
    // second round types the same text over the first: the commands come again, but the list must
    // not get a second abc.
    for (int i = 0; i < 2; ++i) {
        window.SetFocus(1);
        window.SelectAllItemText(1);
        desktop::type(*window.GetNativeWindow(), "abc");
        EXPECT_THAT(Commands(), ElementsAre(10, 10, 10));
        window.CommitText();
        EXPECT_THAT(Commands(), ElementsAre(11));
        EXPECT_EQ(window.ComboGetCount(1), 1) << "added once";
    }
    window.ComboPasteText(1, "def");
    EXPECT_EQ(window.ComboGetText(1), "abcdef");
    // Selects bcde, the four letters at 1 to 4 in abcdef, and the pasted dash takes their place.
    window.ComboSelectText(1, 1, 4);
    window.ComboPasteText(1, "-");
    EXPECT_EQ(window.ComboGetText(1), "a-f");
}

TEST_F(Choices, NumericComboBoxesTakeTheNumberThatIsTyped)
{
    window.CreateComboBoxAt(1, 10, 10, 200);
    window.ComboSetExtended(1, true);
    window.ComboSetNumeric(1);
    window.ComboAddItems(1, std::vector{"High Quality", "4000", "2520"});
    // 400 and 25 are how 4000 and 2520 begin, and must not be completed to them. Letters are
    // dropped, so x7y leaves 7.
    for (const auto& [typed, number] : {std::pair("400", "400"), {"25", "25"}, {"x7y", "7"}}) {
        window.SetFocus(1);
        window.SelectAllItemText(1);
        desktop::type(*window.GetNativeWindow(), typed);
        window.CommitText();
        EXPECT_EQ(window.ComboGetText(1), number);
    }
    const int32_t count = window.ComboGetCount(1);
    for (int i = 0; i < 3; i++) {
        window.SetFocus(1);
        window.CommitText();
    }
    EXPECT_EQ(window.ComboGetCount(1), count) << "the keyboard has only passed through";

    // A name is chosen from the list; what is typed then takes its place.
    window.SetFocus(1);
    window.ComboSelect(1, 1);
    Press(platform::kKeyUp);
    EXPECT_EQ(window.ComboGetText(1), "High Quality");
    // A letter is refused and so must not wipe out the chosen name; the first digit replaces all
    // of it.
    desktop::type(*window.GetNativeWindow(), "x");
    EXPECT_EQ(window.ComboGetText(1), "High Quality");
    desktop::type(*window.GetNativeWindow(), "750");
    EXPECT_EQ(window.ComboGetText(1), "750");
}

TEST_F(Choices, TrackBarsStandOnWholePositions)
{
    window.CreateTrackBar(1);
    window.SetItemRect(1, 20, 20, 300, 50);
    window.TrackBarSetRange(1, 10, 20);
    window.TrackBarSetPos(1, 15);
    EXPECT_EQ(window.TrackBarGetPos(1), 15);
    EXPECT_EQ(window.TrackBarGetPos(2), 0);

    const LRectangle place = window.GetItemRect(1);
    // With no width there is no track to measure on, so the position has to be kept as a number:
    // 12 must still be there when the bar is wide again.
    window.SetItemRect(1, place.left, place.top, 0, place.Height()); // hidden for a while
    window.TrackBarSetPos(1, 12);
    window.SetItemRect(1, place.left, place.top, place.Width(), place.Height());
    EXPECT_EQ(window.TrackBarGetPos(1), 12);
    window.TrackBarSetPos(1, 15);
    EXPECT_THAT(Commands(), IsEmpty());
    window.TrackBarSetCommand(1, 30);
    setCommandId(*window.GetItem(1), 31, LCommandKeyTrackStart);
    setCommandId(*window.GetItem(1), 32, LCommandKeyTrackEnd);
    // At a scale of 2 the bar reaches from 10 to 160 points, so this is close to its right end and
    // gives 20, the top of the range. The commands for start and end enclose the one for the
    // change.
    desktop::click(*window.GetNativeWindow(), {155, 20}); // the far end
    EXPECT_EQ(window.TrackBarGetPos(1), 20);
    EXPECT_THAT(Commands(), ElementsAre(31, 30, 32));
    window.SetFocus(1);
    Press(platform::kKeyLeft);
    EXPECT_EQ(window.TrackBarGetPos(1), 19);

    window.SetItemRect(1, 20, 20, 50, 200);
    window.TrackBarSetRange(1, 0, 100);
    window.TrackBarSetPos(1, 30);
    // A bar taller than wide stands upright, and its view counts from the bottom: 30 from the top
    // of 0 to 100 is 70 there. TrackBarGetPos turns it round again.
    EXPECT_EQ(window.FindItem<LTrackBar>(1)->value(), 70);
    EXPECT_EQ(window.TrackBarGetPos(1), 30);
    desktop::click(*window.GetNativeWindow(), {20, 12});
    EXPECT_EQ(window.TrackBarGetPos(1), 0) << "the first position is at the top";

    const LTrackBar& bar = *window.FindItem<LTrackBar>(1);
    const platform::Rect usual = bar.knob();
    window.TrackBarSetKnobThickness(1, 80);
    // The thickness is given in pixels and the knob measured in points. It runs along the track,
    // so here it is the height; 0 brings back the usual size.
    EXPECT_EQ(bar.knob().height * window.GetScaleFactor(), 80);
    EXPECT_EQ(bar.knob().width, usual.width);
    window.TrackBarSetKnobThickness(1, 0);
    EXPECT_EQ(bar.knob(), usual);
}

TEST_F(Choices, ProgressBarsShowAFraction)
{
    window.CreateProgressBarAt(1, 10, 10, 100);
    const auto* const bar = window.FindItem<platform::ProgressBar>(1);
    window.ProgressSetPos(1, 0.5);
    EXPECT_EQ(bar->value(), 50);
    window.ProgressSetIndeterminate(1);
    EXPECT_TRUE(bar->isIndeterminate());
    window.ProgressClearIndeterminate(1);
    EXPECT_FALSE(bar->isIndeterminate());
    EXPECT_EQ(bar->value(), 50);
}

TEST_F(Choices, TabsTellWhichOneIsShown)
{
    window.CreateTabViewAt(1, 10, 10, 180, 100);
    window.TabRemoveAll(1);
    window.TabSelect(1, 0);
    EXPECT_EQ(window.TabGetCurrent(1), 0);
    window.TabInsertTabs(1, kTitles);
    EXPECT_EQ(window.TabGetCount(1), 3);
    EXPECT_EQ(window.TabGetCurrent(1), 0);
    EXPECT_EQ(window.TabGetLabel(1, 2), "Three");
    EXPECT_EQ(window.TabGetLabel(1, 3), "");
    EXPECT_EQ(window.TabGetLabel(1, -1), "");
    window.TabSetCommand(1, 40);
    // Too high a number goes to the last of the three tabs, while -1 changes nothing. This is the
    // view that sends its command even when the program selects.
    window.TabSelect(1, 5);
    EXPECT_EQ(window.TabGetCurrent(1), 2);
    EXPECT_THAT(Commands(), ElementsAre(40));
    window.TabSelect(1, -1);
    EXPECT_EQ(window.TabGetCurrent(1), 2);

    int32_t selected_before = -1;
    window.FindItem<LTabView>(1)->setSelectingCmd(41);
    // 41 is sent before the change, so the old tab 2 is still current when it arrives; 40 follows
    // once the new one is shown.
    window.on["command"] = [&] {
        if (window.commands.back() == 41)
            selected_before = window.TabGetCurrent(1);
    };
    desktop::click(*window.GetNativeWindow(), {30, 26}); // the first one
    EXPECT_EQ(window.TabGetCurrent(1), 0);
    EXPECT_EQ(selected_before, 2);
    EXPECT_THAT(Commands(), ElementsAre(41, 40));

    window.SetFocus(1);
    Press(platform::kKeyRight);
    EXPECT_EQ(window.TabGetCurrent(1), 1);

    window.TabRemove(1, 7);
    window.TabRemove(1, 0);
    EXPECT_EQ(window.TabGetLabel(1, 0), "Two");
    window.TabRemoveAll(1);
    EXPECT_EQ(window.TabGetCount(1), 0);
}

TEST_F(Choices, LinksSendTheirIdUnlessTheyHaveAnAddress)
{
    window.CreateHyperLink(1, "More");
    window.SetItemRect(1, 20, 20, 200, 42);
    desktop::click(*window.GetItem(1));
    EXPECT_THAT(Commands(), ElementsAre(1));
    // With an address the link no longer sends its number; clearing the address brings that back.
    window.HyperLinkSetURL(1, "orvelle-test:nothing");
    desktop::click(*window.GetItem(1));
    EXPECT_THAT(Commands(), IsEmpty());
    window.HyperLinkClearURL(1);
    window.SetFocus(1);
    Press(platform::kKeySpace);
    EXPECT_THAT(Commands(), ElementsAre(1));
}

} // namespace

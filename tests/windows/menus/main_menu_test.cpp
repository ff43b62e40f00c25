/*
 * Checks the main menu: how tables fill it, which commands its items and shortcuts send, how it is
 * used from the keyboard and when it rests. The fixture opens a window, gives it the menu and then
 * loads the table. Keys go to the native window like those of a person, and the results are read
 * from the list of commands that the window received. The menu is reached through global
 * functions, so a test that disables it has to enable it again.
 */
#include "windows/menus/main_menu.h"

#include "support/desktop.h"
#include "windows/key_handler.h"
#include "windows/modal_menus.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>

namespace {

using platform::kAlt;
using platform::kCtrl;
using platform::kShift;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;

// A row of -1 with a title opens a submenu, and one without a title closes the innermost open one.
// "Inner" therefore lies within "Edit".
constexpr LMenuRow kRows[] = {
    {-1, "File"},
    {20, "Save"},
    {21, "Save As..."},
    {22, "Remove"},
    {23, "Add"},
    {24, "Rename"},
    {25, "Help"},
    {-1},
    {-1, "Edit"},
    {121, "a"},
    {122, "b"},
    {123, "c"},
    {-1, "Inner"},
    {30, "Inside"},
    {-1},
    {-1},
};
const LAccelerator kShortcuts[] = {
    {'S' | kCtrl, 20},
    {'S' | kCtrl | kShift, 21},
    {LSpecialKey(platform::kKeyDelete), 22},
    {'A' | kAlt, 23},
    {LFunctionKey(2), 24},
    {'/' | kCtrl | kShift, 25},
    {'I' | kCtrl, 30},
};

class MainMenu : public testing::Test {
protected:
    TestWindow window;

    void SetUp() override
    {
        window.Open();
        LSetMainMenu(window);
        LLoadMainMenuFromTable(kRows, kShortcuts);
        desktop::handleEvents();
        // Opening the window may have sent commands already; the tests count from here.
        window.commands.clear();
    }

    std::vector<std::string> Titles()
    {
        std::vector<std::string> titles;
        for (const auto& item : LGetMainMenu()->items())
            titles.push_back(item->title);
        return titles;
    }

    // Returns the commands of this key alone, because the list is cleared first. Whatever came
    // before, such as the command of an opening menu, is gone.
    std::vector<int32_t> Press(uint16_t key, uint32_t modifiers = 0)
    {
        window.commands.clear();
        desktop::pressKey(*window.GetNativeWindow(), key, modifiers);
        return window.commands;
    }
};

// Codes of the keys as pressKey takes them; the table of shortcuts names letters by their
// character instead.
constexpr uint16_t kKeyA = 0, kKeyS = 1, kKeyI = 34, kKeySlash = 44, kKeyF2 = 120, kKeyF10 = 109;

TEST_F(MainMenu, EveryShortcutSendsItsCommand)
{
    EXPECT_THAT(Press(kKeyS, kCtrl), ElementsAre(20));
    EXPECT_THAT(Press(kKeyS, kCtrl | kShift), ElementsAre(21));
    // The shortcut is made from kKeyDelete, but the key with that code must not trigger it. Only
    // the forward delete key does.
    EXPECT_THAT(Press(platform::kKeyDelete), ElementsAre()) << "Backspace";
    EXPECT_THAT(Press(platform::kKeyForwardDelete), ElementsAre(22));
    EXPECT_THAT(Press(kKeyA, kAlt), ElementsAre(23));
    EXPECT_THAT(Press(kKeyF2), ElementsAre(24));
    EXPECT_THAT(Press(kKeySlash, kCtrl | kShift), ElementsAre(25));
    EXPECT_THAT(Press(kKeyI, kCtrl), ElementsAre(30));
    EXPECT_THAT(Press(kKeyS), ElementsAre());

    LMainMenuEnableItem(20, false);
    EXPECT_FALSE(LMainMenuIsItemEnabled(20));
    EXPECT_THAT(Press(kKeyS, kCtrl), ElementsAre());
    // Item 30 itself stays enabled; its shortcut falls silent because the submenu around it is
    // disabled.
    LMainMenuEnableSubmenu("Inner", false);
    EXPECT_THAT(Press(kKeyI, kCtrl), ElementsAre());

    const LAccelerator other[] = {{'I' | kCtrl, 20}};
    LMainMenuEnableItem(20, true);
    LMainMenuSetItemShortcut(20, other);
    EXPECT_THAT(Press(kKeyI, kCtrl), ElementsAre(20));
    EXPECT_THAT(Press(kKeyS, kCtrl), ElementsAre());
}

TEST_F(MainMenu, AKeyOfTheWindowItselfIsNoShortcut)
{
    class Keys : public LKeyHandler {
    public:
        int32_t taken = 0;
        // Returning true takes the key away from the menu. The count goes up only for Ctrl+S, so
        // other keys pass through.
        bool OnKeyDown(LKey key) override { return key.key == ('S' | kCtrl) && ++taken; }
    } keys;
    keys.Attach(&window);
    EXPECT_THAT(Press(kKeyS, kCtrl), ElementsAre());
    EXPECT_EQ(keys.taken, 1);
    EXPECT_THAT(Press(kKeyI, kCtrl), ElementsAre(30));
}

TEST_F(MainMenu, AShortcutEndsEditingFirst)
{
    window.CreateTextInputAt(7, {}, 10, 10, 100);
    window.SetFocus(7);
    ASSERT_TRUE(window.IsFocusEditable());
    // Checked while the command arrives, since a handler may read the text of the input. Looking
    // after the key press would not show the order.
    window.on["command"] = [this] { EXPECT_FALSE(window.IsFocusEditable()); };
    EXPECT_THAT(Press(kKeyS, kCtrl), Contains(20));
}

TEST_F(MainMenu, OpensFromTheKeyboard)
{
    window.CreateTextInputAt(7, {}, 10, 10, 100);
    window.SetFocus(7);
    Press(kKeyF10);
    Press(platform::kKeyEscape);
    desktop::type(*window.GetNativeWindow(), "x");
    EXPECT_EQ(window.GetItemText(7), "x") << "the focus stays where it was";

    Press(kKeyF10);
    Press(platform::kKeyRight);
    // Right leads to "Edit" with its first item chosen, so Down moves on from 121 to 122. Nothing
    // is sent before Return.
    EXPECT_THAT(Press(platform::kKeyDown), ElementsAre());
    Press(platform::kKeyReturn);
    EXPECT_THAT(window.commands, Contains(122));
}

TEST_F(MainMenu, MayBeFilledWhenItOpens)
{
    LGetMainMenu()->getSubmenu("File")->setMenuOpeningCommand(500);
    // The item is inserted while the menu opens, and Down must already find it as the first one.
    window.on["command"] = [this] {
        if (window.commands.back() == 500)
            LMainMenuInsertItemBefore(501, 20, "First");
    };
    Press(kKeyF10);
    Press(platform::kKeyDown);
    Press(platform::kKeyReturn);
    EXPECT_THAT(window.commands, ElementsAre(501));
}

TEST_F(MainMenu, StaysOpenWhileItsItemsChange)
{
    Press(kKeyF10);
    // These changes are made while the menu is open. They must not close it, or the two keys below
    // would choose nothing.
    LMainMenuEnableSubmenu("Edit", false);
    LMainMenuSetItemTitle(20, "Store");
    Press(platform::kKeyDown);
    Press(platform::kKeyReturn);
    EXPECT_THAT(window.commands, ElementsAre(20));
}

// With a wrong disc in the drive that happens all the time. Return chose from the menu that was to be left.
TEST_F(MainMenu, ArrowsLeadToTheNextMenuAfterAnItemWasSetToWhatItIs)
{
    Press(kKeyF10);
    Press(platform::kKeyDown);
    // "Inner" is enabled already, so this changes nothing and must not disturb the open menu.
    LMainMenuEnableSubmenu("Inner", true);
    desktop::handleEvents();
    Press(platform::kKeyRight);
    Press(platform::kKeyReturn);
    EXPECT_THAT(window.commands, ElementsAre(121));
}

TEST_F(MainMenu, RestsDuringModalRuns)
{
    LDisableMenusForModal();
    LDisableMenusForModal();
    // Calls are counted: after two calls to disable, one to enable is not enough.
    LEnableMenusAfterModal();
    EXPECT_THAT(Press(kKeyS, kCtrl), ElementsAre());
    LEnableMenusAfterModal();
    LEnableMenusAfterModal(); // one too many
    EXPECT_THAT(Press(kKeyS, kCtrl), ElementsAre(20));
    // Had the extra call above been counted below zero, this one would not disable the menu.
    LDisableMenusForModal();
    EXPECT_TRUE(LMenusAreDisabled());
    LEnableMenusAfterModal();
}

TEST_F(MainMenu, ATableReplacesMenusOfTheSameTitle)
{
    // The first 8 rows are "File" up to the row that closes it. The old "File" is removed and the
    // new one is added at the end, behind "Edit".
    LLoadMainMenuFromTable(std::span(kRows).first(8), {});
    EXPECT_THAT(Titles(), ElementsAre("Edit", "File"));
    // Rows outside a submenu go straight into the menu bar. The one that closes has nothing to
    // close and leaves no item.
    const LMenuRow loose[] = {{0}, {-1}, {40, "Item"}};
    LLoadMainMenuFromTable(loose, {});
    EXPECT_THAT(Titles(), ElementsAre("Edit", "File", "", "Item"));
    LMainMenuRemoveSubmenu("Edit");
    EXPECT_THAT(Titles(), ElementsAre("File", "", "Item"));
}

TEST_F(MainMenu, ChecksOneOfARange)
{
    const auto checked = [] {
        std::vector<int32_t> commands;
        for (const int32_t command : {121, 122, 123})
            if (LGetMainMenu()->findFirstItem(command)->isChecked)
                commands.push_back(command);
        return commands;
    };
    LMainMenuCheckItem(121, true);
    LMainMenuCheckRadioItem(121, 123, 122);
    EXPECT_THAT(checked(), ElementsAre(122));
    // With the ends of the range reversed nothing is unchecked, but the chosen item is still
    // checked, so 122 and 123 both are.
    LMainMenuCheckRadioItem(123, 121, 123);
    EXPECT_THAT(checked(), ElementsAre(122, 123));

    // A reversed range is empty and disables nothing. In the right order both ends are included,
    // and 123 lies outside.
    LMainMenuEnableItemRange(123, 121, false);
    EXPECT_TRUE(LMainMenuIsItemEnabled(122));
    LMainMenuEnableItemRange(121, 122, false);
    EXPECT_FALSE(LMainMenuIsItemEnabled(122));
    EXPECT_TRUE(LMainMenuIsItemEnabled(123));
}

TEST_F(MainMenu, TakesRoomAboveTheContentAndEndsWithTheWindow)
{
    // The content keeps its size, so the menu's height is added to the window.
    EXPECT_EQ(window.GetClientSize(), (LPixelSize{400, 300}));
    EXPECT_GT(window.GetNativeWindow()->contentOffset().y, 10);
    window.Destroy();
    desktop::handleEvents();
    EXPECT_EQ(LGetMainMenu(), nullptr);
    // The menu has gone with its window; this call and the next have to cope without one.
    LMainMenuEnableItem(20, false);
    LLoadMainMenuFromTable(kRows, kShortcuts);
}

} // namespace

/*
 * Checks menus as trees of items and as popups. The first tests build trees, change them by
 * command or by position and compare the whole tree as one string from Describe, so an item that
 * is misplaced, missing or wrongly titled shows up at once. The popup tests share a fixture whose
 * window records the commands it receives. A popup call returns only when its menu has closed, so
 * whatever closes the menu is posted to the event loop before the call and runs inside it.
 */
#include "windows/menus/menu.h"

#include "foundation/system/unattended.h"
#include "painting/gui_image.h"
#include "support/desktop.h"
#include "windows/paint_control_view.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>

namespace {

using platform::kCtrl;
using platform::kShift;
using testing::ElementsAre;

// "New[5] -- File{Open[7]}"
std::string Describe(const platform::Menu& menu)
{
    // Recurses into submenus. The text is empty only before the first item, so the space separates
    // items and never leads. A submenu's entry shows its title and children but not its tag, so
    // these strings say nothing about the command of such an entry.
    std::string text;
    for (const auto& item : menu.items()) {
        text += text.empty() ? "" : " ";
        if (item->isSeparator)
            text += "--";
        else if (item->submenu)
            text += item->title + "{" + Describe(*item->submenu) + "}";
        else
            text += item->title + "[" + std::to_string(item->tag) + "]";
    }
    return text;
}

TEST(Menus, FindItemsByCommandAnywhereInTheTree)
{
    const auto menu = std::make_shared<LNativeMenu>("&Top");
    const auto inner = std::make_shared<LNativeMenu>("Inner");
    inner->addItem(5, "Again");
    inner->addItem(6, "Six");
    // A single ampersand is dropped from the title, a doubled one stands for itself, and the tab
    // with what follows it is cut off, which leaves "In & out".
    menu->addSubmenu("&In && out\tCtrl+I", inner);
    menu->addItem(5, "Five");
    // A negative command is stored as -1, and looking up -1 finds nothing, so such an item cannot
    // be reached by command.
    menu->addItem(-7, "Nothing");
    EXPECT_EQ(Describe(*menu), "In & out{Again[5] Six[6]} Five[5] Nothing[-1]");
    EXPECT_EQ(menu->findItems(-1).size(), 0u);

    // Enabling and titling by command reach both items with command 5, the one inside the submenu
    // and the one beside it.
    menu->enableItem(5, false);
    menu->setItemTitle(5, "Both");
    menu->checkItem(5, true); // the first one only
    EXPECT_EQ(Describe(*menu), "In & out{Both[5] Six[6]} Both[5] Nothing[-1]");
    for (const platform::MenuItem* item : menu->findItems(5))
        EXPECT_FALSE(item->isEnabled);
    // The submenu stands before the top item "Five", so the search meets the inner item first and
    // checks only that one.
    EXPECT_TRUE(inner->items()[0]->isChecked);
    EXPECT_FALSE(menu->items()[1]->isChecked);

    // The new command comes first and the command to look for second: 1 goes in before item 6, and
    // 2 after the first item 5, both inside the submenu although the call is made on the top menu.
    // An unknown neighbour such as 99 adds nothing and gives false.
    EXPECT_TRUE(menu->insertItemBefore(1, 6, "Before"));
    EXPECT_TRUE(menu->insertItemAfter(2, 5, "After"));
    EXPECT_FALSE(menu->insertItemAfter(3, 99, "Nowhere"));
    menu->insertSeparatorBefore(6);
    EXPECT_EQ(Describe(*inner), "Both[5] After[2] Before[1] -- Six[6]");

    // One call removes both items with command 5, so the second call finds none and returns false.
    EXPECT_TRUE(menu->removeItem(5));
    EXPECT_FALSE(menu->removeItem(5));
    EXPECT_EQ(Describe(*menu), "In & out{After[2] Before[1] -- Six[6]} Nothing[-1]");
}

TEST(Menus, ShowWhatTheirItemsAreGiven)
{
    const auto menu = std::make_shared<LNativeMenu>("Top");
    menu->addSubmenu("Inner", std::make_shared<LNativeMenu>("Inner"));
    menu->getSubmenuAt(0)->addItem(5, "Five");
    // Here the command comes before the position. Inserting at 0 moves the submenu to index 1, so
    // index 0 now holds a plain item, which has no submenu to return. An index past the end gives
    // null as well.
    menu->insertItemAt(5, 0, "Also five");
    EXPECT_EQ(Describe(*menu), "Also five[5] Inner{Five[5]}");
    EXPECT_EQ(menu->getSubmenuAt(0), nullptr);
    EXPECT_EQ(menu->getSubmenuAt(9), nullptr);
    menu->setItemTitleAt(1, "&Renamed");
    EXPECT_EQ(menu->getItemTitleAt(1), "Renamed");
    EXPECT_EQ(menu->getItemTitleAt(2), "");
    // Item 0 has command 5 itself and the submenu at 1 contains it too; the lower index is the
    // answer. A command that is not found gives -1.
    EXPECT_EQ(menu->getSubmenuIndex(5), 0);
    // The search includes the menu it starts from and ignores the ampersand. It goes by the
    // changed title "Renamed", though the submenu was created as "Inner", and a plain item such as
    // "Five" is no match.
    EXPECT_EQ(LMenu(menu).FindSubmenu("&Top"), menu.get());
    EXPECT_EQ(LMenu(menu).FindSubmenu("Renamed"), menu->getSubmenuAt(1));
    EXPECT_EQ(LMenu(menu).FindSubmenu("Five"), nullptr);
    EXPECT_EQ(menu->getSubmenuIndex(-1), -1);

    LGuiImage on, off;
    // Both images must be loaded, or the picture comparisons below would prove nothing.
    ASSERT_TRUE(on.LoadResource(386) && off.LoadResource(372));
    menu->showItem(5, false);
    menu->setItemToolTip(5, "A & B");
    // The shortcut is a character combined with modifier bits. Its text is built in a fixed way,
    // modifiers before the key.
    menu->setItemShortcut(5, 'F' | kCtrl | kShift);
    menu->setItemImages(5, on, off);
    for (const platform::MenuItem* item : menu->findItems(5)) {
        EXPECT_TRUE(item->isHidden);
        EXPECT_EQ(item->toolTip, "A & B");
        EXPECT_EQ(item->shortcut, "Ctrl+Shift+F");
        // The first image passed is for the checked state and the second for the unchecked one,
        // and both items with command 5 get them.
        EXPECT_EQ(item->checkedPicture, on.GetImage());
        EXPECT_EQ(item->picture, off.GetImage());
    }
    menu->clearMenu();
    EXPECT_EQ(Describe(*menu), "");
}

TEST(Menus, ASubmenuSitsInOnePlace)
{
    const auto first = std::make_shared<LNativeMenu>("First");
    const auto second = std::make_shared<LNativeMenu>("Second");
    const auto shared = std::make_shared<LNativeMenu>("Shared");
    shared->addItem(1, "One");
    first->addSubmenu("A", shared);
    second->addItem(9, "Nine");
    // The shared menu already hangs in the first menu, so the second gets a copy. Item 9 takes
    // over the submenu's own title in place of "Nine", and the change made through the second menu
    // below does not reach the original.
    second->setSubmenu(9, shared);
    EXPECT_EQ(Describe(*second), "Shared{One[1]}");
    second->setItemTitle(1, "Changed");
    EXPECT_EQ(Describe(*first), "A{One[1]}");

    EXPECT_EQ(first->getSubmenu("&A"), shared.get());
    first->removeSubmenu("A");
    EXPECT_EQ(Describe(*first), "");
    // Removing the entry also clears the submenu's link to its parent, while the test still owns
    // the submenu itself.
    EXPECT_EQ(shared->supermenu(), nullptr);
}

TEST(Menus, ComeFromTables)
{
    const LAccelerator shortcuts[] = {{'N' | kCtrl, 1}, {u'Ä' | kCtrl, 2}};
    // A row of -1 with a title opens a submenu and -1 without one closes the innermost. A 0 alone
    // is a separator, but 0 with a title is skipped. Any other negative number is an item with the
    // positive command whose picture is left out: -5 becomes item 5.
    const LMenuRow rows[] = {
        {-1, "&File"},
        {1, "&New...", 386},
        {0},
        {0},
        {2, "Ä"},
        {-5, "Five", 386},
        {0, "No row"},
        {-1, "More"},
        {3, "Three", 386},
        {-1},
        {4, "Four"},
        {-1},
        {0},
        {-1},
        {6, "Six"}, // below no submenu: an end has nothing to end
        {-1, "Open end"},
        {7, "Seven"},
    };
    LMenu menu;
    // "Open end" has no closing row; the end of the table closes it.
    menu.AddItemsFromTable(rows, shortcuts);
    EXPECT_EQ(Describe(*menu.Menu()),
        "File{New...[1] -- -- Ä[2] Five[5] More{Three[3]} Four[4]} -- Six[6] Open end{Seven[7]}");
    EXPECT_EQ(menu.Menu()->findFirstItem(1)->shortcut, "Ctrl+N");
    EXPECT_EQ(menu.Menu()->findFirstItem(2)->shortcut, "Ctrl+Ä");
    EXPECT_TRUE(menu.Menu()->findFirstItem(1)->picture.isEmpty()) << "a shortcut stands in its place";
    EXPECT_FALSE(menu.Menu()->findFirstItem(3)->picture.isEmpty());
    EXPECT_TRUE(menu.Menu()->findFirstItem(5)->picture.isEmpty());
}

// Each test gets an open window and a menu of three items, of which the middle one is disabled so
// that the arrow keys have something to skip.
class ContextMenu : public testing::Test {
protected:
    TestWindow window;
    LMenu menu;

    void SetUp() override
    {
        window.Open();
        // Events of the opening are handled before the record is cleared, so that none of their
        // commands is taken for one from the menu.
        desktop::handleEvents();
        window.commands.clear();
        menu.AddItem(10, "Ten");
        menu.AddItem(11, "Eleven");
        menu.AddItem(12, "Twelve");
        menu.EnableItem(11, false);
    }

    // The person does this once the menu is open.
    void Then(std::vector<uint16_t> keys)
    {
        // The keys are captured by copy, because the argument is gone by the time the event loop
        // runs this.
        platform::post([this, keys] {
            for (const uint16_t key : keys)
                desktop::pressKey(*window.GetNativeWindow(), key);
        });
    }
};

TEST_F(ContextMenu, RunsTheChosenCommandBeforeItReturns)
{
    // The first Down selects Ten, the second passes over the disabled Eleven to Twelve, and Return
    // chooses 12.
    Then({platform::kKeyDown, platform::kKeyDown, platform::kKeyReturn});
    window.PopupMenuAtCursor(menu);
    EXPECT_THAT(window.commands, testing::Contains(12));

    window.commands.clear();
    Then({platform::kKeyDown, platform::kKeyEscape});
    window.PopupMenuAtPixel(menu, {50, 50});
    EXPECT_THAT(window.commands, ElementsAre());

    // No key is posted here, so the call returns only because an unattended program opens no menu
    // that waits. The setting outlives the test unless it is put back.
    LSetUnattended(true);
    window.PopupMenuAtCursor(menu); // nobody could close it
    LSetUnattended(false);
}

TEST_F(ContextMenu, MayEndItsWindow)
{
    auto owner = std::make_unique<TestWindow>();
    owner->Open();
    desktop::handleEvents();
    // The handler deletes the window while its own popup call is still on the stack, so that call
    // may not touch the window after sending the command.
    owner->on["command"] = [&owner] { owner.reset(); };
    platform::post([&] {
        desktop::pressKey(*owner->GetNativeWindow(), platform::kKeyDown);
        desktop::pressKey(*owner->GetNativeWindow(), platform::kKeyReturn);
    });
    owner->PopupMenuAtCursor(menu);
    EXPECT_EQ(owner, nullptr);

    // The window may also go while the menu is open.
    owner = std::make_unique<TestWindow>();
    owner->Open();
    desktop::handleEvents();
    // No key follows here: the loss of the window alone has to end the menu, or the call below
    // would never return.
    platform::post([&owner] { owner.reset(); });
    owner->PopupMenuAtCursor(menu);
    EXPECT_EQ(owner, nullptr);
}

TEST_F(ContextMenu, AnItemDisabledMeanwhileIsNotChosen)
{
    // The item is disabled after the menu has opened, so its state has to be read when the choice
    // is made and not only at opening. The test rules out command 10 and leaves open what else the
    // keys may choose.
    platform::post([this] {
        menu.EnableItem(10, false);
        desktop::pressKey(*window.GetNativeWindow(), platform::kKeyDown);
        desktop::pressKey(*window.GetNativeWindow(), platform::kKeyReturn);
    });
    window.PopupMenuAtCursor(menu);
    EXPECT_THAT(window.commands, testing::Not(testing::Contains(10)));
}

TEST_F(ContextMenu, OfAPaintedControlSendsTheCommandToIt)
{
    class Control : public LPaintControl {
    public:
        int32_t chosen = 0;
        void Paint(LPaintContext&) override {}
        void OnPopupCommand(int32_t command, int32_t) override { chosen = command; }
    };
    // The view and the control are tied together by the number 5, so the view has to be in the
    // window before the control is attached.
    window.ContentView()->addSubview(std::make_shared<LPaintControlView>(platform::Rect{10, 10, 50, 50}, 5));
    Control control;
    control.Attach(&window, 5);
    Then({platform::kKeyDown, platform::kKeyReturn});
    menu.PopupAt(control, {5, 5});
    // The command goes to the control instead of the window, not to both.
    EXPECT_EQ(control.chosen, 10);
    EXPECT_THAT(window.commands, testing::Not(testing::Contains(10)));
}

} // namespace

/*
 * Keeps the program's main menu, shows it as a menu bar and runs its keyboard shortcuts.
 * LSetMainMenu gives the menu to the window's content view, while Current keeps a weak reference
 * that the other functions look up on each call. Changes go through Menu, which falls back to an
 * empty menu, so callers needn't check for a menu bar. Keys arrive in HandleKey, which searches
 * the items and sends the command of the one found to its window.
 */
#include "windows/menus/main_menu.h"

#include "platform/ui/application.h"
#include "windows/content_view.h"
#include "windows/modal_menus.h"
#include "windows/window.h"

#include <optional>

using platform::Event;
using platform::MenuItem;

namespace {

class MainMenu : public LNativeMenu {
public:
    using LNativeMenu::LNativeMenu;

    // Must come before setEnabled and open, which use m_bar without a check. The bar starts out
    // disabled when menus are disabled at that moment.
    void showIn(platform::Window& window)
    {
        m_bar.emplace(*this, window);
        setEnabled(!LMenusAreDisabled());
    }
    void setEnabled(bool enabled) { m_bar->setEnabled(enabled); }
    void open() { m_bar->open(); }

    void itemsDidChange() override
    {
        // Items can change before showIn has made the bar; there is nothing to update then.
        if (m_bar)
            m_bar->update();
    }

private:
    std::optional<platform::MenuBar> m_bar;
};

const platform::Key kMainMenuKey; // the content view holds it

std::weak_ptr<MainMenu>& Current()
{
    // Left allocated on purpose, so that it can still be used while other static objects are
    // destroyed at exit.
    static auto& menu = *new std::weak_ptr<MainMenu>;
    return menu;
}

struct Shortcut {
    const MenuItem* item = nullptr;
    LWindow* window = nullptr;
    bool isEnabled = false;
};

// The item for a key; an enabled one if there are several.
Shortcut FindShortcut(const LNativeMenu& menu, uint32_t key)
{
    // Holds the last disabled match while the search goes on for an enabled one. With no match at
    // all, item stays null.
    Shortcut found;
    for (const auto& item : menu.items()) {
        if (item->isHidden)
            continue;
        Shortcut candidate;
        if (const auto* const submenu = dynamic_cast<const LNativeMenu*>(item->submenu.get()))
            candidate = FindShortcut(*submenu, key);
        else if (item->key == key)
            candidate = {item.get(), menu.ownerWindow(), true};
        // Runs at each level on the way back up, so an enabled item inside a disabled submenu
        // counts as disabled.
        candidate.isEnabled = candidate.isEnabled && item->isEnabled;
        if (candidate.isEnabled)
            return candidate;
        if (candidate.item)
            found = candidate;
    }
    return found;
}

constexpr uint32_t kMenuBarKey = LFunctionKey(10); // as everywhere on the desktop

bool HandleKey(const Event& event)
{
    // This reference keeps the menu and its items alive while the command runs, even if that
    // closes the window.
    const auto menu = Current().lock();
    // A key of 0 is turned away below, because it would match items that have no shortcut.
    const uint32_t key = LShortcutKey(LKeyFromEvent(event).key);
    if (!menu || !key || LMenusAreDisabled())
        return false;
    const Shortcut shortcut = FindShortcut(*menu, key);
    // An item that uses F10 itself takes precedence: the bar opens with that key when no item has
    // it, disabled ones included.
    if (shortcut.isEnabled)
        LNativeMenu::handleItemClick(shortcut.item->tag, shortcut.window, &event);
    else if (!shortcut.item && key == kMenuBarKey)
        menu->open();
    // The key of a disabled item does nothing else either.
    return shortcut.item || key == kMenuBarKey;
}

// Without a menu bar an empty menu, on which nothing has an effect.
LNativeMenu& Menu()
{
    static auto& none = *new LNativeMenu("");
    const auto menu = Current().lock();
    // The local reference ends here, so the result is good while the content view holds the menu.
    // Use it at once and don't store it.
    return menu ? *menu : none;
}

} // namespace

void LSetMainMenu(LWindow& window)
{
    if (!window.GetNativeWindow())
        return;
    const auto menu = std::make_shared<MainMenu>("", &window);
    menu->showIn(*window.GetNativeWindow());
    // Current is weak, so without this the menu would end with the local variable on return.
    window.ContentView()->setObject(kMainMenuKey, menu);
    Current() = menu;
    // The handler looks the menu up for each key and returns false once it is gone, so it may
    // outlive the window.
    platform::Application::shared().setMenuKeyHandler(HandleKey);
}

LNativeMenu* LGetMainMenu()
{
    return Current().lock().get();
}

void LEnableMainMenu(bool enable)
{
    if (const auto menu = Current().lock())
        menu->setEnabled(enable);
}

void LLoadMainMenuFromTable(std::span<const LMenuRow> rows, LAcceleratorTable shortcuts)
{
    // The temporary LMenu shares the existing menu, so the rows land in the menu bar itself.
    if (const auto menu = Current().lock())
        LMenu(menu).AddItemsFromTable(rows, shortcuts);
}

void LMainMenuEnableItem(int32_t command, bool enable)
{
    Menu().enableItem(command, enable);
}

bool LMainMenuIsItemEnabled(int32_t command)
{
    return Menu().isItemEnabled(command);
}

void LMainMenuEnableItems(std::span<const int32_t> commands, bool enable)
{
    for (const int32_t command : commands)
        Menu().enableItem(command, enable);
}

void LMainMenuEnableItemRange(int32_t first, int32_t last, bool enable)
{
    // The counter is wider than the commands, so that it can step past the largest int32_t when
    // last has that value, and the loop ends.
    for (int64_t command = first; command <= last; ++command)
        Menu().enableItem(int32_t(command), enable);
}

void LMainMenuEnableSubmenu(std::string_view title, bool enable)
{
    Menu().enableSubmenu(title, enable);
}

void LMainMenuCheckItem(int32_t command, bool checked)
{
    Menu().checkItem(command, checked);
}

void LMainMenuCheckRadioItem(int32_t first, int32_t last, int32_t checked)
{
    // Clears the whole group before it checks one. For 10 to 12 with 11 checked, all three lose
    // their mark and 11 gets it back.
    for (int64_t command = first; command <= last; ++command)
        Menu().checkItem(int32_t(command), false);
    Menu().checkItem(checked, true);
}

void LMainMenuSetItemTitle(int32_t command, std::string_view title)
{
    Menu().setItemTitle(command, title);
}

void LMainMenuSetItemShortcut(int32_t command, LAcceleratorTable shortcuts)
{
    // A command missing from the table keeps the shortcut that it has.
    if (const LAccelerator* const shortcut = LFindAccelerator(shortcuts, command))
        Menu().setItemShortcut(command, shortcut->key);
}

void LMainMenuSetItemToolTip(int32_t command, std::string_view text)
{
    Menu().setItemToolTip(command, text);
}

bool LMainMenuRemoveItem(int32_t command)
{
    return Menu().removeItem(command);
}

void LMainMenuRemoveSubmenu(std::string_view title)
{
    Menu().removeSubmenu(title);
}

MenuItem* LMainMenuInsertItemBefore(int32_t command, int32_t other, std::string_view title)
{
    // Null when no item has the command other, and so also without a menu bar.
    return Menu().insertItemBefore(command, other, title);
}

MenuItem* LMainMenuInsertItemAfter(int32_t command, int32_t other, std::string_view title)
{
    return Menu().insertItemAfter(command, other, title);
}

void LMainMenuInsertSeparatorBefore(int32_t command)
{
    Menu().insertSeparatorBefore(command);
}

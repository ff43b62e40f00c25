#pragma once

#include "windows/menus/native_menu.h"

#include <memory>
#include <span>
#include <string_view>

namespace platform {
class View;
}
class LPaintControl;

// A row of a table that describes a menu with all its submenus:
//
//     {-1, "&File"}                opens a submenu, which the rows below fill
//     {1009, "&New Disc...", 386}  an item: its command, title and the number of its picture
//     {0}                          a separator
//     {-1}                         ends the submenu
struct LMenuRow {
    int32_t command;
    const char* title = nullptr;
    int32_t image = 0;
};

// A menu as windows make it. A context menu needs neither window nor title: the window that pops it up gets its
// commands.
class LMenu {
public:
    LMenu() = default;
    explicit LMenu(LAcceleratorTable shortcuts) : m_shortcuts(shortcuts) {} // which AddItem shows
    explicit LMenu(std::shared_ptr<LNativeMenu> menu) : m_menu(std::move(menu)) {}

    void Create(LWindow* window, std::string_view title = {}); // anew
    const std::shared_ptr<LNativeMenu>& Menu() const { return m_menu; }

    void AddItem(int32_t command, std::string_view title);
    void AddItemWithShortcut(int32_t command, std::string_view title, LKey shortcut);
    void AddItemWithImage(int32_t command, std::string_view title, LAcceleratorTable shortcuts, int32_t image);
    void AddItemWithGuiImage(int32_t command, std::string_view title, const LGuiImage& image);
    void AddItemsFromTable(std::span<const LMenuRow> rows, LAcceleratorTable shortcuts);
    void AddSubmenu(const LMenu& menu, std::string_view title);
    void AddSeparator();

    void EnableItem(int32_t command, bool enable);
    void CheckItem(int32_t command, bool checked);
    void SetItemShortcut(int32_t command, LKey shortcut);
    size_t GetItemCount() const;
    LNativeMenu* FindSubmenu(std::string_view title); // this menu itself when it has the title

    // Shows it as a context menu, at a point of the view or, without a view, of the screen. When this returns, the
    // window has handled the chosen command, which may have ended it.
    void PopupAt(LWindow& window, const platform::View* view, platform::Point point);

    // The same for a painted control, which gets the command itself.
    void PopupAt(LPaintControl& control, platform::Point point);

private:
    std::span<const LMenuRow> AddRows(std::span<const LMenuRow> rows, LAcceleratorTable shortcuts, bool in_submenu);

    std::shared_ptr<LNativeMenu> m_menu = std::make_shared<LNativeMenu>("");
    LAcceleratorTable m_shortcuts;
};

#pragma once

#include "platform/ui/menu.h"
#include "windows/command_ids.h"
#include "windows/key.h"

#include <memory>
#include <string_view>
#include <vector>

class LContentView;
class LGuiImage;
class LWindow;

// A menu whose items send commands to a window. An item is found by its command anywhere in the tree of submenus; where
// nothing else is said, an operation is done to all items of the command, and to none without complaint. In a title, an
// "&" stands before the letter that chooses the item from the keyboard.
class LNativeMenu : public platform::Menu {
public:
    explicit LNativeMenu(std::string_view title, LWindow* owner = nullptr);

    // Who gets the commands; null also when that window has ended.
    LWindow* ownerWindow() const;
    void setOwnerWindow(LWindow* owner);

    // Depth first, an item before those of its submenu. Nothing has the command -1.
    std::vector<platform::MenuItem*> findItems(int32_t command);
    platform::MenuItem* findFirstItem(int32_t command);

    platform::MenuItem& addItem(int32_t command, std::string_view title, LKey shortcut = {});
    platform::MenuItem& insertItemAt(int32_t command, size_t index, std::string_view title);
    // In the menu of the other command's first item; null without one.
    platform::MenuItem* insertItemBefore(int32_t command, int32_t other, std::string_view title);
    platform::MenuItem* insertItemAfter(int32_t command, int32_t other, std::string_view title);
    bool removeItem(int32_t command);
    void clearMenu();

    void addSeparator();
    void insertSeparatorAt(size_t index);
    void insertSeparatorBefore(int32_t command);

    // A menu that is already part of another one is copied.
    platform::MenuItem& addSubmenu(std::string_view title, std::shared_ptr<LNativeMenu> submenu);
    platform::MenuItem* setSubmenu(int32_t command, std::shared_ptr<LNativeMenu> submenu); // of its first item
    void removeSubmenu(const platform::Menu* submenu);
    void removeSubmenu(std::string_view title) { removeSubmenu(getSubmenu(title)); }
    LNativeMenu* getSubmenu(std::string_view title) const; // not below other submenus
    bool hasTitle(std::string_view title) const;           // this menu itself
    LNativeMenu* getSubmenuAt(size_t index) const;
    int getSubmenuIndex(int32_t command) const; // of the item in this menu itself, -1 without one

    std::string getItemTitle(int32_t command); // of the first item
    void setItemTitle(int32_t command, std::string_view title);
    std::string getItemTitleAt(size_t index) const;
    void setItemTitleAt(size_t index, std::string_view title);
    void setItemToolTip(int32_t command, std::string_view text);
    void setItemShortcut(int32_t command, LKey shortcut);
    void setItemImage(int32_t command, const LGuiImage& image);
    void setItemImages(int32_t command, const LGuiImage& checked, const LGuiImage& unchecked);

    void enableItem(int32_t command, bool enabled);
    bool isItemEnabled(int32_t command);                      // the first item
    void enableItems(bool enabled);                           // of this menu itself
    void enableSubmenu(std::string_view title, bool enabled); // anywhere in the tree
    void showItem(int32_t command, bool visible);
    void checkItem(int32_t command, bool checked); // the first item

    // Sent to the owner when the menu is about to open.
    void setMenuOpeningCommand(int32_t command) { m_opening_command = command; }

    void willOpen() override;
    void didChoose(const std::shared_ptr<platform::MenuItem>& item) override;

    // Has the window handle the command of a chosen item before this returns. The window's own key handler comes before
    // the item when that was chosen by its shortcut.
    static void handleItemClick(int32_t command, LWindow* window, const platform::Event* shortcut = nullptr);

private:
    std::shared_ptr<LNativeMenu> copy() const;

    std::weak_ptr<LContentView> m_owner;
    int32_t m_opening_command = kNoCommand;
};

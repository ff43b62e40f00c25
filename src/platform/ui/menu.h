#pragma once

#include "platform/graphics/geometry.h"
#include "platform/graphics/picture.h"
#include "platform/ui/object.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace platform {

class Menu;
class Window;

// A row of a menu, or a title of a menu bar. Whoever changes one in a menu calls Menu::itemsDidChange.
struct MenuItem {
    int32_t tag = -1;
    std::string title;
    size_t mnemonic = std::string::npos; // where the letter of the title lies that chooses the item while it is shown
    std::string shortcut;                // as shown: "Ctrl+S"
    uint32_t key = 0;                    // the same as the menu's owner writes it, who finds the item for a key
    std::string toolTip;
    Picture picture;
    Picture checkedPicture; // in place of the check mark
    bool isSeparator = false;
    bool isEnabled = true;
    bool isHidden = false;
    bool isChecked = false;
    std::shared_ptr<Menu> submenu;
};

// These objects are what counts; the desktop's own menus are made after them each time that one opens.
class Menu : public Object {
public:
    explicit Menu(std::string title = {}) : m_title(std::move(title)) {}
    ~Menu() override;

    const std::string& title() const { return m_title; }
    void setTitle(std::string title) { m_title = std::move(title); }

    const std::vector<std::shared_ptr<MenuItem>>& items() const { return m_items; }
    MenuItem& insertItem(size_t index, MenuItem item); // at the end when there are fewer
    void removeItem(size_t index);
    void setSubmenu(MenuItem& item, std::shared_ptr<Menu> submenu); // which is in no other menu
    Menu* supermenu() const { return m_supermenu; }

    // Told after one of these items was changed, added or taken away.
    virtual void itemsDidChange() {}

    // The menu is about to open, and may still be changed.
    virtual void willOpen() {}

    // The user has chosen an item of this menu below a menu bar.
    virtual void didChoose(const std::shared_ptr<MenuItem>&) {}

    // How large it opens, in pixels.
    Size size();

    // Opens the menu with its top left corner at a pixel of the desktop and returns when it has closed: the row that
    // the user has chosen, or null.
    std::shared_ptr<MenuItem> popUp(Window& window, Point pixel);

private:
    std::string m_title;
    std::vector<std::shared_ptr<MenuItem>> m_items;
    Menu* m_supermenu = nullptr;
};

// Shows a menu's submenus at the top of a window, under their titles.
class MenuBar {
public:
    MenuBar(Menu& menu, Window& window); // neither is held
    ~MenuBar();
    MenuBar(const MenuBar&) = delete;
    MenuBar& operator=(const MenuBar&) = delete;

    void update(); // after the menu's own items have changed
    void setEnabled(bool enabled);
    void open(); // the first submenu, for the keyboard

private:
    struct Peer;
    std::unique_ptr<Peer> m_peer;
};

} // namespace platform

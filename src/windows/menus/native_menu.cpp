/*
 * Adds lookup by command and title to the platform's menu and passes chosen commands on to the
 * owner window. Find walks a menu and its submenus and gives Places, each a menu with an index, on
 * which the changing methods work; ChangeItems applies a change to every match and notifies the
 * menu that holds it. Submenus that already have a parent are copied, so that each menu keeps a
 * single parent. Clicks and shortcuts end in handleItemClick, which commits edited text before it
 * sends the command.
 */
#include "windows/menus/native_menu.h"

#include "foundation/texts/text_utilities.h"
#include "painting/gui_image.h"
#include "windows/window_guard.h"

#include <algorithm>

using platform::Menu;
using platform::MenuItem;

namespace {

// What stands behind a tab would be taken for a shortcut.
std::string ShownTitle(std::string_view title)
{
    // "Open\tCtrl+O" becomes "Open". Without a tab, find gives npos and the whole title is kept.
    return LStripMnemonic(title.substr(0, title.find('\t')));
}

void SetTitle(MenuItem& item, std::string_view title)
{
    item.title = ShownTitle(title);
    size_t mark = title.find('&');
    // A doubled ampersand stands for a real one and is skipped as a pair: in "A && &B" the mark
    // moves from 2 to 5. The size test comes first because substr would throw for npos.
    while (mark < title.size() && title.substr(mark).starts_with("&&"))
        mark = title.find('&', mark + 2);
    // The position must count in the shown title, so the text before the mark is stripped in the
    // same way. "E&xit" gives 1, the x of "Exit".
    item.mnemonic = mark == title.npos ? mark : ShownTitle(title.substr(0, mark)).size();
}

MenuItem MakeItem(int32_t command, std::string_view title)
{
    MenuItem item;
    // Anything below kNoCommand becomes kNoCommand, so that such items have no command.
    item.tag = std::max(command, kNoCommand);
    SetTitle(item, title);
    return item;
}

MenuItem MakeSeparator()
{
    MenuItem item;
    item.isSeparator = true;
    return item;
}

// Good until items are added to or removed from the menu, since that shifts the indexes.
struct Place {
    Menu* menu;
    size_t index;
    MenuItem& Item() const { return *menu->items()[index]; }
};

void Find(Menu& menu, int32_t command, std::vector<Place>& found)
{
    for (size_t i = 0; i < menu.items().size(); ++i) {
        const MenuItem& item = *menu.items()[i];
        // Submenu items made by addSubmenu carry kNoCommand, so a search for that value must find
        // nothing rather than all of them.
        if (item.tag == command && command != kNoCommand)
            found.push_back({&menu, i});
        // An item comes before the contents of its submenu. The callers that use the first place
        // rely on this order, and removeItem on its reverse.
        if (item.submenu)
            Find(*item.submenu, command, found);
    }
}

std::vector<Place> Find(Menu& menu, int32_t command)
{
    std::vector<Place> found;
    Find(menu, command, found);
    return found;
}

template<class Change>
void ChangeItems(Menu& menu, int32_t command, Change change)
{
    // The places are collected before the first change, so change may alter an item but must not
    // add or remove any.
    for (const Place& place : Find(menu, command)) {
        change(place.Item());
        place.menu->itemsDidChange();
    }
}

} // namespace

LNativeMenu::LNativeMenu(std::string_view title, LWindow* owner) : Menu(ShownTitle(title))
{
    setOwnerWindow(owner);
}

LWindow* LNativeMenu::ownerWindow() const
{
    // The window is reached through its content view, held weakly, so a menu that outlives the
    // view gets null instead of a dangling pointer.
    const auto view = m_owner.lock();
    return view ? view->attachedWindow() : nullptr;
}

void LNativeMenu::setOwnerWindow(LWindow* owner)
{
    // Cleared first, so that a null window or one without a content view leaves the menu without
    // an owner.
    m_owner.reset();
    if (owner && owner->ContentView())
        m_owner = owner->ContentView()->shared<LContentView>();
}

std::vector<MenuItem*> LNativeMenu::findItems(int32_t command)
{
    std::vector<MenuItem*> items;
    for (const Place& place : Find(*this, command))
        items.push_back(&place.Item());
    return items;
}

MenuItem* LNativeMenu::findFirstItem(int32_t command)
{
    const auto items = findItems(command);
    return items.empty() ? nullptr : items.front();
}

MenuItem& LNativeMenu::addItem(int32_t command, std::string_view title, LKey shortcut)
{
    MenuItem item = MakeItem(command, title);
    item.shortcut = shortcut.GetShortcutText();
    // The text is for show, while the key is what shortcut searches compare; both must be set
    // together.
    item.key = shortcut.key;
    return insertItem(items().size(), std::move(item));
}

MenuItem& LNativeMenu::insertItemAt(int32_t command, size_t index, std::string_view title)
{
    return insertItem(index, MakeItem(command, title));
}

MenuItem* LNativeMenu::insertItemBefore(int32_t command, int32_t other, std::string_view title)
{
    const auto places = Find(*this, other);
    // The new item goes into the menu that holds the first match, which may be a submenu of this
    // one.
    return places.empty() ? nullptr : &places[0].menu->insertItem(places[0].index, MakeItem(command, title));
}

MenuItem* LNativeMenu::insertItemAfter(int32_t command, int32_t other, std::string_view title)
{
    const auto places = Find(*this, other);
    // When the match is the last item, the index equals the item count and the new item goes to
    // the end.
    return places.empty() ? nullptr : &places[0].menu->insertItem(places[0].index + 1, MakeItem(command, title));
}

bool LNativeMenu::removeItem(int32_t command)
{
    // The reverse order also matters for nesting: an item with a submenu is listed before the
    // matches inside it, so those are removed while their menu still exists.
    const auto places = Find(*this, command);
    // From the end, so that the other places stay right.
    for (auto place = places.rbegin(); place != places.rend(); ++place)
        place->menu->removeItem(place->index);
    return !places.empty();
}

void LNativeMenu::clearMenu()
{
    // The base class must be named, because removeItem here takes a command and not an index.
    while (!items().empty())
        Menu::removeItem(items().size() - 1);
}

void LNativeMenu::addSeparator()
{
    insertSeparatorAt(items().size());
}

void LNativeMenu::insertSeparatorAt(size_t index)
{
    insertItem(index, MakeSeparator());
}

void LNativeMenu::insertSeparatorBefore(int32_t command)
{
    const auto places = Find(*this, command);
    if (!places.empty())
        places[0].menu->insertItem(places[0].index, MakeSeparator());
}

std::shared_ptr<LNativeMenu> LNativeMenu::copy() const
{
    auto copied = std::make_shared<LNativeMenu>("", ownerWindow());
    // Set apart from the constructor, which would strip the title a second time and take a real
    // ampersand for a mnemonic.
    copied->setTitle(title());
    copied->m_opening_command = m_opening_command;
    for (const auto& item : items()) {
        // This copies the pointer to the submenu as well, so the submenu is copied in turn and the
        // two trees don't share it.
        MenuItem row = *item;
        if (const auto* const submenu = dynamic_cast<const LNativeMenu*>(item->submenu.get()))
            row.submenu = submenu->copy();
        copied->insertItem(copied->items().size(), std::move(row));
    }
    return copied;
}

MenuItem& LNativeMenu::addSubmenu(std::string_view title, std::shared_ptr<LNativeMenu> submenu)
{
    MenuItem item = MakeItem(kNoCommand, title);
    // With a copy, later changes to the caller's submenu don't reach this menu; without one, both
    // are the same object.
    item.submenu = submenu->supermenu() ? submenu->copy() : std::move(submenu);
    return insertItem(items().size(), std::move(item));
}

MenuItem* LNativeMenu::setSubmenu(int32_t command, std::shared_ptr<LNativeMenu> submenu)
{
    const auto places = Find(*this, command);
    if (places.empty())
        return nullptr;
    MenuItem& item = places[0].Item();
    // Read before submenu may be moved from below. The title is already in its shown form and has
    // lost its mark, hence no mnemonic.
    item.title = submenu->title();
    item.mnemonic = std::string::npos;
    places[0].menu->setSubmenu(item, submenu->supermenu() ? submenu->copy() : std::move(submenu));
    return &item;
}

void LNativeMenu::removeSubmenu(const Menu* submenu)
{
    for (size_t i = 0; submenu && i < items().size(); ++i) {
        // Compares identity and not title, among the direct items. A null pointer ends the loop
        // before it starts, as it would match every item without a submenu.
        if (items()[i]->submenu.get() == submenu) {
            Menu::removeItem(i);
            return;
        }
    }
}

LNativeMenu* LNativeMenu::getSubmenu(std::string_view title) const
{
    const std::string shown = ShownTitle(title);
    // Looks at direct items and takes the first match. Both titles are in shown form, so "&File"
    // finds "File".
    const auto found = std::find_if(
        items().begin(), items().end(), [&shown](const auto& item) { return item->submenu && item->title == shown; });
    return found == items().end() ? nullptr : dynamic_cast<LNativeMenu*>((*found)->submenu.get());
}

bool LNativeMenu::hasTitle(std::string_view title) const
{
    return this->title() == ShownTitle(title);
}

LNativeMenu* LNativeMenu::getSubmenuAt(size_t index) const
{
    // An index past the end and an item without a submenu both give null.
    return index < items().size() ? dynamic_cast<LNativeMenu*>(items()[index]->submenu.get()) : nullptr;
}

int LNativeMenu::getSubmenuIndex(int32_t command) const
{
    const auto item =
        std::find_if(items().begin(), items().end(), [command](const auto& row) { return row->tag == command; });
    // Direct items count, not those of submenus. Command kNoCommand gives -1, although submenu
    // items carry that tag.
    return command == kNoCommand || item == items().end() ? -1 : int(item - items().begin());
}

std::string LNativeMenu::getItemTitle(int32_t command)
{
    const MenuItem* const item = findFirstItem(command);
    return item ? item->title : std::string();
}

void LNativeMenu::setItemTitle(int32_t command, std::string_view title)
{
    // Changes every item with the command, in submenus too, and sets the mnemonic anew along with
    // the title.
    ChangeItems(*this, command, [title](MenuItem& item) { SetTitle(item, title); });
}

std::string LNativeMenu::getItemTitleAt(size_t index) const
{
    return index < items().size() ? items()[index]->title : std::string();
}

void LNativeMenu::setItemTitleAt(size_t index, std::string_view title)
{
    // An index past the end is ignored.
    if (index >= items().size())
        return;
    SetTitle(*items()[index], title);
    itemsDidChange();
}

void LNativeMenu::setItemToolTip(int32_t command, std::string_view text)
{
    ChangeItems(*this, command, [text](MenuItem& item) { item.toolTip = text; });
}

void LNativeMenu::setItemShortcut(int32_t command, LKey shortcut)
{
    ChangeItems(*this, command, [&shortcut](MenuItem& item) {
        // Text and key change together, so that the shortcut shown is the one that works.
        item.shortcut = shortcut.GetShortcutText();
        item.key = shortcut.key;
    });
}

void LNativeMenu::setItemImage(int32_t command, const LGuiImage& image)
{
    ChangeItems(*this, command, [&image](MenuItem& item) { item.picture = image.GetImage(); });
}

void LNativeMenu::setItemImages(int32_t command, const LGuiImage& checked, const LGuiImage& unchecked)
{
    ChangeItems(*this, command, [&](MenuItem& item) {
        // The normal picture serves as the unchecked one, so this replaces what setItemImage has
        // set.
        item.checkedPicture = checked.GetImage();
        item.picture = unchecked.GetImage();
    });
}

void LNativeMenu::enableItem(int32_t command, bool enabled)
{
    ChangeItems(*this, command, [enabled](MenuItem& item) { item.isEnabled = enabled; });
}

bool LNativeMenu::isItemEnabled(int32_t command)
{
    // Asks the first match, whereas enableItem changes all of them.
    const MenuItem* const item = findFirstItem(command);
    return item && item->isEnabled;
}

void LNativeMenu::enableItems(bool enabled)
{
    // Direct items are enough, and one notice covers them all. Items inside submenus keep their
    // own state.
    for (const auto& item : items())
        item->isEnabled = enabled;
    itemsDidChange();
}

void LNativeMenu::enableSubmenu(std::string_view title, bool enabled)
{
    const std::string shown = ShownTitle(title);
    for (const auto& item : items()) {
        auto* const submenu = dynamic_cast<LNativeMenu*>(item->submenu.get());
        if (!submenu)
            continue;
        // The search goes on after a match, so every submenu with the title changes, at any depth.
        if (item->title == shown)
            item->isEnabled = enabled;
        submenu->enableSubmenu(title, enabled);
    }
    // Each level of the recursion notifies its own menu, even when nothing in it has changed.
    itemsDidChange();
}

void LNativeMenu::showItem(int32_t command, bool visible)
{
    ChangeItems(*this, command, [visible](MenuItem& item) { item.isHidden = !visible; });
}

void LNativeMenu::checkItem(int32_t command, bool checked)
{
    const auto places = Find(*this, command);
    if (places.empty())
        return;
    // Marks the first match, unlike the setters that go through ChangeItems and reach every item
    // with the command.
    places[0].Item().isChecked = checked;
    places[0].menu->itemsDidChange();
}

void LNativeMenu::willOpen()
{
    // The owner gets this command as the menu opens. Without a positive command or an owner
    // nothing is sent.
    if (LWindow* const owner = m_opening_command > 0 ? ownerWindow() : nullptr)
        owner->SendCommand(m_opening_command);
}

void LNativeMenu::didChoose(const std::shared_ptr<MenuItem>& item)
{
    handleItemClick(item->tag, ownerWindow());
}

void LNativeMenu::handleItemClick(int32_t command, LWindow* window, const platform::Event* shortcut)
{
    // Closing a context menu without a choice gives kNoCommand and ends here, so callers needn't
    // test for it.
    if (command == kNoCommand || !window || !window->IsAlive())
        return;
    const LWindowGuard still_there(*window);
    // Text being edited is committed first, so that the command works with the new value.
    if (window->IsFocusEditable())
        window->CommitText();
    // Committing may have closed the window, so the guard is tested before the window is used. A
    // shortcut is offered to the content view first; if it handles the key, the command isn't
    // sent.
    if (!still_there || (shortcut && window->ContentView()->handleKeyDown(*shortcut)))
        return;
    // Tested again, because handling the key may have closed the window too.
    if (still_there)
        window->SendCommand(command);
}

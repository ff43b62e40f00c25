/*
 * Builds menus from single items or tables and shows them as context menus. LMenu is a handle on a
 * shared LNativeMenu, to which its methods pass their work; copies of the handle change the same
 * menu. The PopupAt methods convert a point to the screen, let Ask show the menu and wait for a
 * choice, then deliver the command to the window or painted control. Since either may be gone by
 * then, they check before they touch it. The LWindow methods work out a position and call PopupAt.
 */
#include "windows/menus/menu.h"

#include "foundation/system/unattended.h"
#include "painting/gui_image.h"
#include "platform/ui/application.h"
#include "windows/paint_control_view.h"
#include "windows/window_guard.h"


using platform::Point;
using platform::Rect;

namespace {

constexpr double kScreenMargin = 10; // points between a context menu and the edge of the screen

// The command that the person has chosen, or kNoCommand.
int32_t Ask(platform::Menu& menu, platform::Window& window, Point point)
{
    // Nobody is there to choose, so an open menu would wait for nothing.
    if (LIsUnattended())
        return kNoCommand;
    const platform::Event* const event = platform::Application::shared().currentEvent();
    // After a right click the menu belongs to the window that was clicked, which may be another
    // one than the caller's.
    const bool was_clicked = event && event->type == platform::EventType::RightMouseUp && event->window;
    platform::Window& below = was_clicked ? *event->window : window;
    if (below.level() != platform::WindowLevel::PopUpMenu)
        below.makeKeyAndOrderFront();

    // A rectangle of one point is enough to find the screen on which the menu opens.
    const platform::Screen screen = platform::screenOfPoints({point.x, point.y, 1, 1});
    const platform::Size size = menu.size();
    const Rect area = {screen.frame.x + kScreenMargin, screen.frame.y + kScreenMargin,
        screen.frame.width - 2 * kScreenMargin, screen.frame.height - 2 * kScreenMargin};
    // The menu's size is in pixels and the area in points. At scale 2 a menu 400 pixels wide takes
    // 200 points; on a screen from 0 to 1440 the area ends at 1430, so a menu asked for at 1300
    // moves to 1230.
    const Rect place = Rect{point.x, point.y, size.width / screen.scale, size.height / screen.scale}.movedInto(area);
    const auto chosen = menu.popUp(below, screen.toPixels(place).origin());
    return chosen ? chosen->tag : kNoCommand;
}

} // namespace

void LMenu::Create(LWindow* window, std::string_view title)
{
    // Replaces the menu rather than emptying it; whoever shares the old one keeps it as it was.
    m_menu = std::make_shared<LNativeMenu>(title, window);
}

void LMenu::AddItem(int32_t command, std::string_view title)
{
    const LAccelerator* const shortcut = LFindAccelerator(m_shortcuts, command);
    AddItemWithShortcut(command, title, shortcut ? shortcut->key : LKey());
}

void LMenu::AddItemWithShortcut(int32_t command, std::string_view title, LKey shortcut)
{
    m_menu->addItem(command, title, shortcut);
}

void LMenu::AddItemWithImage(int32_t command, std::string_view title, LAcceleratorTable shortcuts, int32_t image)
{
    // A shortcut rules out the picture: an item found in this table is added without one.
    if (const LAccelerator* const shortcut = LFindAccelerator(shortcuts, command)) {
        AddItemWithShortcut(command, title, shortcut->key);
        return;
    }
    // This way leads through AddItem, which may still find a shortcut in m_shortcuts.
    if (image <= 0) {
        AddItem(command, title);
        return;
    }
    platform::MenuItem& item = m_menu->addItem(command, title);
    // When the picture can't be loaded, the item stays without one.
    if (LGuiImage picture; picture.LoadResource(image))
        item.picture = picture.GetImage();
}

void LMenu::AddItemWithGuiImage(int32_t command, std::string_view title, const LGuiImage& image)
{
    m_menu->addItem(command, title).picture = image.GetImage();
}

void LMenu::AddItemsFromTable(std::span<const LMenuRow> rows, LAcceleratorTable shortcuts)
{
    AddRows(rows, shortcuts, false);
}

// Returns what follows the end of a submenu.
std::span<const LMenuRow> LMenu::AddRows(std::span<const LMenuRow> rows, LAcceleratorTable shortcuts, bool in_submenu)
{
    // Each round takes one row. For the rows File, 1009, end, Edit, the call for File adds 1009,
    // takes the end row and returns the rest, so the outer loop goes on with Edit.
    while (!rows.empty()) {
        const LMenuRow row = rows.front();
        rows = rows.subspan(1);
        if (row.command == kNoCommand && row.title) {
            // At the top level a menu replaces an earlier one of the same title, so a table can be
            // loaded again without doubling its menus.
            if (!in_submenu)
                m_menu->removeSubmenu(row.title);
            LMenu submenu;
            submenu.Create(m_menu->ownerWindow(), row.title);
            // The new menu has no parent yet, so addSubmenu takes it as it is and not a copy. That
            // is why rows added afterwards appear in it.
            m_menu->addSubmenu(row.title, submenu.m_menu);
            rows = submenu.AddRows(rows, shortcuts, true);
        } else if (row.command == kNoCommand && in_submenu) {
            break;
        } else if (row.command != 0 && row.title) {
            // A negative command drops the picture: -1009 adds item 1009 without one.
            AddItemWithImage(std::abs(row.command), row.title, shortcuts, row.command > 0 ? row.image : 0);
        } else if (row.command == 0 && !row.title) {
            AddSeparator();
        }
    }
    return rows;
}

void LMenu::AddSubmenu(const LMenu& menu, std::string_view title)
{
    m_menu->addSubmenu(title, menu.m_menu);
}

void LMenu::AddSeparator()
{
    m_menu->addSeparator();
}

void LMenu::EnableItem(int32_t command, bool enable)
{
    m_menu->enableItem(command, enable);
}

void LMenu::CheckItem(int32_t command, bool checked)
{
    m_menu->checkItem(command, checked);
}

void LMenu::SetItemShortcut(int32_t command, LKey shortcut)
{
    m_menu->setItemShortcut(command, shortcut);
}

size_t LMenu::GetItemCount() const
{
    return m_menu->items().size();
}

LNativeMenu* LMenu::FindSubmenu(std::string_view title)
{
    return m_menu->hasTitle(title) ? m_menu.get() : m_menu->getSubmenu(title);
}

void LMenu::PopupAt(LWindow& window, const platform::View* view, Point point)
{
    platform::Window* const native = window.ContentView() ? window.ContentView()->window() : nullptr;
    if (!native)
        return;
    // Without a view the point already is one of the screen.
    if (view && view->window())
        point = view->window()->toScreen(view->toWindow(point));
    // Made before the menu opens, as the window may close while it is up; the reference must not
    // be used then.
    const LWindowGuard still_there(window);
    const auto menu = m_menu; // the window may have owned this object
    const int32_t command = Ask(*menu, *native, point);
    if (still_there)
        LNativeMenu::handleItemClick(command, &window);
}

void LMenu::PopupAt(LPaintControl& control, Point point)
{
    // Holding the view keeps it alive while the menu is open, even when the control goes.
    const auto view = control.View() ? control.View()->shared<LPaintControlView>() : nullptr;
    if (!view || !view->window())
        return;
    const auto menu = m_menu;
    const int32_t command = Ask(*menu, *view->window(), view->window()->toScreen(view->toWindow(point)));
    // Compares addresses without touching the control, which may have been destroyed. The view
    // tells whether it still belongs to it.
    if (command != kNoCommand && view->paintControl() == &control)
        control.OnPopupCommand(command, 0);
}

void LWindow::PopupMenuAtCursor(LMenu& menu, bool align_right)
{
    Point point = platform::Application::shared().mouseLocation();
    // Moves the point left by the menu's width, so that the right edge lies at the cursor. A width
    // of 300 pixels at factor 2 makes 150 points.
    if (align_right)
        point.x -= menu.Menu()->size().width / GetScaleFactor();
    menu.PopupAt(*this, nullptr, point);
}

void LWindow::PopupMenuAtPixel(LMenu& menu, LPixelPoint pixel)
{
    Point point = ClientToScreenPoint(pixel);
    point.x -= menu.Menu()->size().width / GetScaleFactor();
    menu.PopupAt(*this, nullptr, point);
}

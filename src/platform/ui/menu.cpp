#include "platform/ui/menu.h"

#include "platform/ui/application.h"
#include "platform/ui/events_qt.h"
#include "platform/ui/picture_icon_qt.h"
#include "platform/ui/screen_qt.h"
#include "platform/ui/window_qt.h"

#include <QApplication>
#include <QCursor>
#include <QGuiApplication>
#include <QMenu>
#include <QMenuBar>
#include <QMouseEvent>
#include <QPointer>
#include <QWindow>
#include <algorithm>

namespace platform {

namespace {

// What the desktop shows for one item.
class ItemAction : public QAction {
public:
    ItemAction(const std::shared_ptr<Menu>& menu, const std::shared_ptr<MenuItem>& item, QObject* parent);

    void update(); // after the item has changed
    bool shows(const std::shared_ptr<MenuItem>& item) const
    {
        return m_item.lock() == item && m_submenu.lock() == item->submenu;
    }

    std::shared_ptr<Menu> menu() const { return m_menu.lock(); }

    // Null when the item has gone, or must not be chosen any more.
    std::shared_ptr<MenuItem> item() const
    {
        const auto menu = m_menu.lock();
        const auto item = m_item.lock();
        if (!menu || !item || !item->isEnabled)
            return nullptr;
        const auto& items = menu->items();
        return std::find(items.begin(), items.end(), item) == items.end() ? nullptr : item;
    }

private:
    std::weak_ptr<Menu> m_menu;
    std::weak_ptr<MenuItem> m_item;
    std::weak_ptr<Menu> m_submenu;
};

// On dark colours Qt's menus can't be told from a list behind them, and their disabled items cast a light shadow.
QPalette menuColors()
{
    QPalette colors = QApplication::palette();
    const QColor window = colors.color(QPalette::Window);
    if (window.lightness() >= 128)
        return colors;
    const QColor background = window.lighter(115);
    for (const QPalette::ColorRole role : {QPalette::Base, QPalette::Light})
        colors.setColor(role, background);
    colors.setColor(QPalette::Window, window.lighter(250)); // from which the style mixes the lines
    return colors;
}

// The desktop's menu for one of ours. Those of submenus are filled when they open.
class MenuWidget : public QMenu {
public:
    MenuWidget(const std::shared_ptr<Menu>& menu, QWidget* parent) : QMenu(parent), m_menu(menu)
    {
        setToolTipsVisible(true);
    }

    void fillWhenItOpens()
    {
        connect(this, &QMenu::aboutToShow, this, [this] {
            if (const auto menu = m_menu.lock()) {
                menu->willOpen();
                fill();
            }
        });
    }

    void fill()
    {
        clear();
        setPalette(menuColors());
        if (const auto menu = m_menu.lock())
            addItems(*this, menu);
    }

    static void addItems(QWidget& widget, const std::shared_ptr<Menu>& menu)
    {
        for (const auto& item : menu->items())
            widget.addAction(new ItemAction(menu, item, &widget));
    }

protected:
    void hideEvent(QHideEvent* event) override
    {
        QMenu::hideEvent(event);
        // Qt leaves the keyboard in the menu bar. It goes back to where it was, unless the next menu is open by then.
        post([bar = QPointer(qobject_cast<QMenuBar*>(parentWidget()))] {
            Window* const window = bar && bar->hasFocus() ? windowOf(bar) : nullptr;
            if (window && !QApplication::activePopupWidget())
                WindowPeer::focusFirstResponder(*window);
        });
    }

private:
    std::weak_ptr<Menu> m_menu;
};

// As Qt wants it: the letter after an "&" is underlined, and takes the keyboard to the item.
QString textOf(const MenuItem& item)
{
    const auto escape = [](const std::string& text) { return QString::fromStdString(text).replace('&', "&&"); };
    QString text = item.mnemonic < item.title.size()
                       ? escape(item.title.substr(0, item.mnemonic)) + '&' + escape(item.title.substr(item.mnemonic))
                       : escape(item.title);
    if (!item.shortcut.empty())
        text += '\t' + QString::fromStdString(item.shortcut);
    return text;
}

ItemAction::ItemAction(const std::shared_ptr<Menu>& menu, const std::shared_ptr<MenuItem>& item, QObject* parent)
    : QAction(parent), m_menu(menu), m_item(item), m_submenu(item->submenu)
{
    update();
    if (!item->submenu)
        return;
    auto* const submenu = new MenuWidget(item->submenu, static_cast<QWidget*>(parent));
    submenu->fillWhenItOpens();
    setMenu(submenu);
    connect(this, &QObject::destroyed, submenu, &QObject::deleteLater);
}

void ItemAction::update()
{
    const std::shared_ptr<MenuItem> item = m_item.lock();
    setText(textOf(*item));
    setSeparator(item->isSeparator);
    setToolTip(QString::fromStdString(item->toolTip));
    setEnabled(item->isEnabled);
    setVisible(!item->isHidden);
    const bool has_own_mark = !item->checkedPicture.isEmpty();
    setCheckable(item->isChecked && !has_own_mark);
    setChecked(item->isChecked);
    const QIcon picture = iconOf(item->isChecked && has_own_mark ? item->checkedPicture : item->picture);
    if (!picture.isNull() || !icon().isNull()) // Qt takes even none for a change, at which a menu bar loses its place
        setIcon(picture);
}

// Tells the window that a button is up again, which the menu has kept for itself.
void passOnRelease(Window& window, Qt::MouseButton button)
{
    QWindow& native = *widgetOf(window).windowHandle();
    const QPointF pointer = QCursor::pos();
    QMouseEvent release(QEvent::MouseButtonRelease, native.mapFromGlobal(pointer), pointer, button, Qt::NoButton,
        QGuiApplication::keyboardModifiers());
    QCoreApplication::sendEvent(&native, &release);
}

// As high as with titles, while it has none yet.
class BarWidget : public QMenuBar {
public:
    BarWidget()
    {
        setNativeMenuBar(false);
        measure();
    }
    QSize sizeHint() const override { return {QMenuBar::sizeHint().width(), m_height}; }

protected:
    void changeEvent(QEvent* event) override
    {
        QMenuBar::changeEvent(event);
        if (event->type() != QEvent::FontChange)
            return;
        measure();
        if (Window* const window = windowOf(this))
            WindowPeer::sizeChanged(*window); // gives it the room that it needs now
    }

private:
    void measure()
    {
        const std::unique_ptr<QAction> title(addAction("X"));
        m_height = QMenuBar::sizeHint().height();
    }

    int m_height;
};

} // namespace

Menu::~Menu()
{
    for (const auto& item : m_items)
        if (item->submenu)
            item->submenu->m_supermenu = nullptr;
}

MenuItem& Menu::insertItem(size_t index, MenuItem item)
{
    const auto added = std::make_shared<MenuItem>(std::move(item));
    m_items.insert(m_items.begin() + std::min(index, m_items.size()), added);
    if (added->submenu)
        added->submenu->m_supermenu = this;
    itemsDidChange();
    return *added;
}

void Menu::removeItem(size_t index)
{
    const auto removed = m_items[index];
    m_items.erase(m_items.begin() + index);
    if (removed->submenu)
        removed->submenu->m_supermenu = nullptr;
    itemsDidChange();
}

void Menu::setSubmenu(MenuItem& item, std::shared_ptr<Menu> submenu)
{
    if (item.submenu)
        item.submenu->m_supermenu = nullptr;
    item.submenu = std::move(submenu);
    if (item.submenu)
        item.submenu->m_supermenu = this;
    itemsDidChange();
}

Size Menu::size()
{
    MenuWidget widget(shared<Menu>(), nullptr);
    widget.fill();
    const QSize size = widget.sizeHint();
    return {double(size.width()), double(size.height())};
}

std::shared_ptr<MenuItem> Menu::popUp(Window& window, Point pixel)
{
    const auto held = shared<Menu>();
    const auto held_window = window.shared<Window>();
    const Qt::MouseButtons buttons = pressedButtons();
    willOpen();
    MenuWidget widget(held, &widgetOf(window));
    widget.fill();
    const auto* const action = static_cast<ItemAction*>(widget.exec(toDesktop({pixel.x, pixel.y, 0, 0}).topLeft()));
    const std::shared_ptr<MenuItem> chosen = action ? action->item() : nullptr;
    for (const Qt::MouseButton button : {Qt::LeftButton, Qt::RightButton})
        if (buttons & button && !(QGuiApplication::mouseButtons() & button) && window.isVisible())
            passOnRelease(window, button);
    return chosen;
}

struct MenuBar::Peer {
    std::weak_ptr<Menu> menu;
    std::weak_ptr<Window> window;
    BarWidget widget = {};
};

MenuBar::MenuBar(Menu& menu, Window& window) : m_peer(new Peer{menu.shared<Menu>(), window.shared<Window>()})
{
    update();
    setMenuBar(window, &m_peer->widget);
    // The command may end the window, so it waits until the desktop has done with its menu.
    QObject::connect(&m_peer->widget, &QMenuBar::triggered, [](QAction* action) {
        const auto* const chosen = static_cast<ItemAction*>(action);
        post([menu = chosen->menu(), weak = std::weak_ptr(chosen->item())] {
            if (const auto item = weak.lock(); menu && item && item->isEnabled)
                menu->didChoose(item);
        });
    });
}

MenuBar::~MenuBar()
{
    if (const auto window = m_peer->window.lock())
        setMenuBar(*window, nullptr);
}

void MenuBar::update()
{
    const auto menu = m_peer->menu.lock();
    if (!menu)
        return;
    const QList<QAction*> actions = m_peer->widget.actions();
    const bool has_same_items = std::equal(actions.begin(), actions.end(), menu->items().begin(), menu->items().end(),
        [](const QAction* action, const auto& item) { return static_cast<const ItemAction*>(action)->shows(item); });
    if (has_same_items) { // one of them may be open
        for (QAction* action : actions)
            static_cast<ItemAction*>(action)->update();
        return;
    }
    qDeleteAll(actions);
    MenuWidget::addItems(m_peer->widget, menu);
}

void MenuBar::setEnabled(bool enabled)
{
    m_peer->widget.setEnabled(enabled);
}

void MenuBar::open()
{
    const QList<QAction*> actions = m_peer->widget.actions();
    const auto first = std::find_if(actions.begin(), actions.end(),
        [](const QAction* action) { return action->isEnabled() && action->isVisible() && action->menu(); });
    if (first != actions.end())
        m_peer->widget.setActiveAction(*first);
}

} // namespace platform

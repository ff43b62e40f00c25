/*
 * Tells screen readers, through Qt's accessibility, what views paint themselves without a widget
 * for each thing. Qt asks interfaceOf() about a widget; a view that paints itself gets a
 * ViewInterface, which makes an ItemInterface for an item when it is asked for. These keep no copy
 * of the content but take it from the view whenever they need it. In the other direction the View
 * methods at the end send events when something changes. Presses are posted to the loop, and
 * whether they are still possible is checked there.
 */
#include "platform/ui/accessibility_qt.h"

#include "platform/base/loop.h"
#include "platform/ui/application.h"
#include "platform/ui/label.h"
#include "platform/ui/spoken_text.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window_qt.h"

#include <QAccessibleWidget>
#include <QWindow>
#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace platform {

namespace {

QAccessible::Role roleOf(AccessibleContent::Kind kind)
{
    switch (kind) {
    case AccessibleContent::Kind::ToolBar:
        return QAccessible::ToolBar;
    case AccessibleContent::Kind::StatusBar:
        return QAccessible::StatusBar;
    case AccessibleContent::Kind::Message:
        return QAccessible::Notification; // which is read aloud as soon as it is shown
    case AccessibleContent::Kind::List:
        return QAccessible::List;
    case AccessibleContent::Kind::None:
        break;
    }
    return QAccessible::Client;
}

QAccessible::Role roleOf(AccessibleItem::Kind kind)
{
    switch (kind) {
    case AccessibleItem::Kind::Button:
        return QAccessible::Button;
    case AccessibleItem::Kind::RadioButton:
        return QAccessible::RadioButton;
    case AccessibleItem::Kind::Tab:
        return QAccessible::PageTab;
    case AccessibleItem::Kind::ListItem:
        return QAccessible::ListItem;
    case AccessibleItem::Kind::Text:
        break;
    }
    return QAccessible::StaticText;
}

// One thing painted in a view. It may be asked for after the view shows less, and then knows nothing.
class ItemInterface : public QAccessibleInterface, public QAccessibleActionInterface {
public:
    ItemInterface(QWidget& widget, int index) : m_widget(&widget), m_index(index) {}

    bool isValid() const override { return item().has_value(); }
    // An item has no QObject, so Qt knows it by the id under which child() registers it.
    QObject* object() const override { return nullptr; }
    QWindow* window() const override { return m_widget->window()->windowHandle(); }
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(m_widget); }
    QAccessibleInterface* child(int) const override { return nullptr; }
    QAccessibleInterface* childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }

    QString text(QAccessible::Text kind) const override
    {
        const auto item = this->item();
        if (!item || (kind != QAccessible::Name && kind != QAccessible::Description))
            return {};
        return QString::fromStdString(kind == QAccessible::Name ? item->name : item->description);
    }
    void setText(QAccessible::Text, const QString&) override {}

    QRect rect() const override
    {
        const auto item = this->item();
        if (!item)
            return {};
        // item() has found the view, so viewOf needs no test here. The frame is scaled to pixels
        // inside the widget first and then moved to its place on the screen, which is what Qt
        // expects.
        const QRect inside = toPixels(item->frame, viewOf(m_widget)->scale());
        return {m_widget->mapToGlobal(inside.topLeft()), inside.size()};
    }

    QAccessible::Role role() const override
    {
        const auto item = this->item();
        return item ? roleOf(item->kind) : QAccessible::NoRole;
    }

    QAccessible::State state() const override
    {
        QAccessible::State state;
        const auto item = this->item();
        if (!item || !m_widget->isVisible()) {
            state.invisible = true;
            return state;
        }
        // Qt has two words for what is one flag in the item: a checked tab is selectable and
        // selected, a checked radio button checkable and checked.
        const bool is_selection =
            item->kind == AccessibleItem::Kind::Tab || item->kind == AccessibleItem::Kind::ListItem;
        state.disabled = !item->enabled;
        state.focusable = item->enabled && item->kind != AccessibleItem::Kind::Text;
        state.focused = item->focused;
        state.selectable = is_selection;
        state.selected = is_selection && item->checked;
        state.checkable = item->kind == AccessibleItem::Kind::RadioButton;
        state.checked = !is_selection && item->checked;
        return state;
    }

    void* interface_cast(QAccessible::InterfaceType type) override
    {
        // The caller gets a void pointer, so the cast has to pick the address of the action base,
        // which may differ from that of the object.
        return type == QAccessible::ActionInterface ? static_cast<QAccessibleActionInterface*>(this) : nullptr;
    }
    QStringList actionNames() const override
    {
        const auto item = this->item();
        return item && item->enabled && item->kind != AccessibleItem::Kind::Text ? QStringList{pressAction()}
                                                                                 : QStringList();
    }
    void doAction(const QString& name) override
    {
        // actionNames() is empty for a text, a disabled item and one that is gone, and also when
        // there is no view. So viewOf can be used below without a test.
        if (name != pressAction() || actionNames().isEmpty())
            return;
        // Whoever asks is not to wait for a dialog that opens.
        post([view = std::weak_ptr(viewOf(m_widget)->shared<View>()), index = m_index] {
            // By now the view may have been destroyed, or its window may no longer take input.
            if (const auto still_there = view.lock(); still_there && canBePressed(*still_there))
                still_there->pressAccessibleItem(index);
        });
    }
    QStringList keyBindingsForAction(const QString&) const override { return {}; }

private:
    std::optional<AccessibleItem> item() const
    {
        const View* const view = viewOf(m_widget);
        if (!view)
            return {};
        const AccessibleContent content = view->accessibleContent();
        return size_t(m_index) < content.items.size() ? std::optional(content.items[size_t(m_index)]) : std::nullopt;
    }

    QWidget* m_widget; // whose interface owns this one
    int m_index;
};

class ViewInterface : public QAccessibleWidget {
public:
    explicit ViewInterface(QWidget& widget) : QAccessibleWidget(&widget) {}

    ~ViewInterface() override
    {
        // registerAccessibleInterface gave these to Qt, which would keep them after this object is
        // gone.
        for (const QAccessible::Id item : m_items)
            QAccessible::deleteAccessibleInterface(item);
    }

    // Screen readers remember what they have read of each item, so others have to take their places.
    void renewItems()
    {
        // m_items is emptied first, so that child() below makes new interfaces under new ids. Each
        // old one is announced as destroyed while it still exists, since the event refers to it.
        for (const QAccessible::Id item : std::exchange(m_items, {})) {
            tell(QAccessible::accessibleInterface(item), QAccessible::ObjectDestroyed);
            QAccessible::deleteAccessibleInterface(item);
        }
        for (int i = 0; i < int(content().items.size()); ++i)
            tell(child(i), QAccessible::ObjectCreated);
    }

    QAccessible::Role role() const override { return roleOf(content().kind); }
    QString text(QAccessible::Text kind) const override
    {
        const AccessibleContent content = this->content();
        if (kind == QAccessible::Name && !content.name.empty())
            return QString::fromStdString(content.name);
        return QAccessibleWidget::text(kind);
    }

    int childCount() const override { return int(content().items.size()) + QAccessibleWidget::childCount(); }

    QAccessibleInterface* child(int index) const override
    {
        const int count = int(content().items.size());
        // Painted items come first and real child widgets after them. With 3 items, child(4) is
        // child(1) of QAccessibleWidget.
        if (index < 0 || index >= count)
            return QAccessibleWidget::child(index - count);
        // The place in m_items is the index of the item, so those before it are made as well:
        // asked first for 2, this makes 0, 1 and 2.
        while (int(m_items.size()) <= index)
            m_items.push_back(
                QAccessible::registerAccessibleInterface(new ItemInterface(*widget(), int(m_items.size()))));
        return QAccessible::accessibleInterface(m_items[size_t(index)]);
    }

    int indexOfChild(const QAccessibleInterface* child) const override
    {
        for (int i = 0; i < childCount(); ++i) {
            // Pointers can be compared because child() gives the same interface for an item until
            // renewItems().
            if (this->child(i) == child)
                return i;
        }
        return -1;
    }

    QAccessibleInterface* childAt(int x, int y) const override
    {
        // x and y are on the screen, as is rect(). Where frames overlap, the lower index wins.
        for (int i = 0; i < childCount(); ++i) {
            QAccessibleInterface* const child = this->child(i);
            if (child && child->rect().contains(x, y))
                return child;
        }
        return nullptr;
    }

    QAccessibleInterface* focusChild() const override
    {
        const AccessibleContent content = this->content();
        // Qt knows only which widget has the focus, not which painted item, so the view is asked
        // first.
        for (size_t i = 0; i < content.items.size(); ++i) {
            if (content.items[i].focused)
                return child(int(i));
        }
        return QAccessibleWidget::focusChild();
    }

private:
    static void tell(QAccessibleInterface* item, QAccessible::Event what)
    {
        QAccessibleEvent event(item, what);
        QAccessible::updateAccessibility(&event);
    }

    AccessibleContent content() const
    {
        const View* const view = viewOf(widget());
        return view ? view->accessibleContent() : AccessibleContent();
    }

    mutable std::vector<QAccessible::Id> m_items;
};

// Qt takes a link for a text.
class LinkInterface : public QAccessibleWidget {
public:
    explicit LinkInterface(QWidget& widget) : QAccessibleWidget(&widget, QAccessible::Link) {}

    QString text(QAccessible::Text kind) const override
    {
        // interfaceOf() makes this class only for a Link, so the static_cast holds. The view may
        // be gone by now, hence the test for null.
        const auto* const link = static_cast<const Link*>(viewOf(widget()));
        return link && kind == QAccessible::Name ? QString::fromStdString(link->text()) : QAccessibleWidget::text(kind);
    }
    QStringList actionNames() const override { return {pressAction()}; }
    void doAction(const QString& name) override
    {
        View* const view = viewOf(widget());
        if (name != pressAction() || !view || !view->isEnabled())
            return;
        post([link = std::weak_ptr(view->shared<Link>())] {
            if (const auto still_there = link.lock(); still_there && canBePressed(*still_there))
                still_there->didClick();
        });
    }
};

QAccessibleInterface* interfaceOf(const QString& class_name, QObject* object)
{
    // Qt asks with the name of the object's class and then of each class above it, and takes the
    // first interface it gets. A nullptr lets it go on, so at QWidget nothing more special has
    // answered.
    if (!object->isWidgetType())
        return nullptr;
    auto& widget = static_cast<QWidget&>(*object);
    const View* const view = viewOf(&widget);
    if (dynamic_cast<const Link*>(view) && class_name == "QLabel")
        return new LinkInterface(widget);
    if (class_name != "QWidget")
        return nullptr;
    // Only the widget that is the view's own gets a ViewInterface. Native ones and other widgets
    // are left to Qt.
    const bool paints_itself = view && &widgetOf(*view) == &widget && !view->peer().isNative;
    return paints_itself ? new ViewInterface(widget) : nullptr;
}

} // namespace

void describeViews()
{
    // Qt keeps the interfaces it has made, so this has to run before it is asked for those of the
    // views.
    QAccessible::installFactory(interfaceOf);
}

bool canBePressed(const View& view)
{
    const Window* const window = view.window();
    return !window || Application::shared().takesInput(*window);
}

void setSpokenText(Window& window, const std::string& text)
{
    widgetOf(window).setAccessibleDescription(QString::fromStdString(text));
}

void View::accessibleItemsDidChange()
{
    if (!QAccessible::isActive())
        return;
    // The cast gives null for interfaces of another class, such as that of a link, which have no
    // painted items to renew.
    if (auto* const interface = dynamic_cast<ViewInterface*>(QAccessible::queryAccessibleInterface(&widgetOf(*this))))
        interface->renewItems();
}

void View::accessibleStateDidChange(int index)
{
    if (!QAccessible::isActive())
        return;
    QAccessible::State checked, disabled; // Qt tells only one change of each event
    checked.checked = true;
    disabled.disabled = true;
    // The flags say what may have changed, not the new value, which is asked of state(). Both are
    // sent, as the caller does not say which it was.
    for (const QAccessible::State& changed : {checked, disabled}) {
        QAccessibleStateChangeEvent event(&widgetOf(*this), changed);
        // index counts the items, which child() places before the child widgets, so Qt finds the
        // item under the same number.
        event.setChild(index);
        QAccessible::updateAccessibility(&event);
    }
}

void View::accessibleFocusDidMove(int index)
{
    if (!QAccessible::isActive())
        return;
    QAccessibleEvent event(&widgetOf(*this), QAccessible::Focus);
    event.setChild(index);
    QAccessible::updateAccessibility(&event);
}

void setSpokenName(QWidget& widget, const QString& name)
{
    // setAccessibleName sends an event even for an equal name, which could then be read aloud
    // again.
    if (name != widget.accessibleName())
        widget.setAccessibleName(name);
}

void nameFocusedItem(View& view)
{
    if (!QAccessible::isActive())
        return;
    const std::vector<AccessibleItem> items = view.accessibleContent().items;
    // The item that already has the focus is announced once more. Nothing is sent when none has
    // it.
    const auto item = std::ranges::find_if(items, &AccessibleItem::focused);
    if (item != items.end())
        view.accessibleFocusDidMove(int(item - items.begin()));
}

} // namespace platform

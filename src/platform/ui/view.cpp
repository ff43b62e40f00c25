/*
 * Ties a tree of views to a parallel tree of Qt widgets. A view owns its widget through its peer,
 * and a map leads from a widget back to its view, which is how painting and hit tests find it.
 * Frames are kept in points; placePeer turns them into pixels whenever the frame, the insets, the
 * scale or the place in the tree changes. Scale, visibility and arrival in a window pass from a
 * view down to its subviews. Hooks and focus changes can run code that alters the tree, so loops
 * go by index and some state is checked twice.
 */
#include "platform/ui/view.h"

#include "platform/graphics/canvas_qt.h"
#include "platform/graphics/cursor_qt.h"
#include "platform/ui/accessibility_qt.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window.h"

#include <QAccessible>
#include <QCoreApplication>
#include <QPaintEvent>
#include <QResizeEvent>
#include <QToolTip>
#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace platform {

namespace {

// Holds one entry for the current widget of each living view: the constructor adds it,
// replaceWidget moves it and the destructor erases it.
std::unordered_map<const QWidget*, View*>& viewsOfWidgets()
{
    // Allocated and not freed, so that a view destroyed late, while the program ends, still finds
    // a map to erase itself from.
    static auto& views = *new std::unordered_map<const QWidget*, View*>;
    return views;
}

class PlainWidget : public QWidget {
protected:
    void paintEvent(QPaintEvent* event) override { paintView(*this, *event); }

    // Qt tells screen readers of the view alone, and only after this. Its item, which Return presses, was silent.
    void focusInEvent(QFocusEvent* event) override
    {
        QWidget::focusInEvent(event);
        const auto name_item = [this] {
            if (View* const view = viewOf(this); view && hasFocus())
                nameFocusedItem(*view);
        };
        // Queued, so it runs once Qt has finished with the focus event. With the widget as context
        // the call is dropped if the widget dies first, and the focus is checked again because it
        // may have moved on.
        QMetaObject::invokeMethod(this, name_item, Qt::QueuedConnection);
    }
};

} // namespace

void paintView(QWidget& widget, const QPaintEvent& event)
{
    View* const view = viewOf(&widget);
    if (!view)
        return;
    const double scale = view->scale();
    QPainter painter(&widget);
    painter.setRenderHint(QPainter::Antialiasing);
    // From here one unit is a point: at a scale of 2, a line from 0 to 10 covers 20 pixels. The
    // dirty rectangle comes in pixels and is divided by the same scale.
    painter.scale(scale, scale);
    Canvas canvas = canvasOn(painter);
    view->draw(canvas, toPoints(event.region().boundingRect(), scale));
}

std::unique_ptr<Peer> nativePeer(std::unique_ptr<QWidget> widget)
{
    auto peer = std::make_unique<Peer>();
    peer->widget = std::move(widget);
    peer->isNative = true;
    return peer;
}

// Works only while the old widget still has its parent, from which the place, the stacking and the
// enabled state are read. The map is switched before the peer, and the old widget lives on until
// the event is done.
void replaceWidget(View& view, std::unique_ptr<QWidget> widget)
{
    QWidget& old = widgetOf(view);
    widget->setParent(old.parentWidget());
    widget->setGeometry(old.geometry());
    widget->stackUnder(&old);
    widget->setEnabled(old.isEnabledTo(old.parentWidget())); // by itself, not because of the views around it
    widget->setToolTip(old.toolTip());
    widget->setFont(old.font());
    widget->setFocusPolicy(Qt::NoFocus);
    if (view.superview()) // else Qt would open a window for it
        widget->setVisible(!view.isHidden());
    old.setParent(nullptr);
    viewsOfWidgets().erase(&old);
    viewsOfWidgets()[widget.get()] = &view;
    // It may be the one whose event is being handled.
    keepUntilEventDone(std::shared_ptr<QWidget>(std::exchange(view.peer().widget, std::move(widget))));
}

// Climbs from the widget to the nearest ancestor in the map, so a part inside a native control
// leads to the control's view. Null in gives null out.
View* viewOf(const QWidget* widget)
{
    const auto& views = viewsOfWidgets();
    for (; widget; widget = widget->parentWidget())
        if (const auto found = views.find(widget); found != views.end())
            return found->second;
    return nullptr;
}

void renewFonts(QWidget& widget)
{
    // Qt sends this itself only when a whole window changes its screen.
    QEvent changed(QEvent::ScreenChangeInternal);
    QCoreApplication::sendEvent(&widget, &changed);
    for (QWidget* const inner : widget.findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        renewFonts(*inner);
}

// Rounds the edges and takes the size from their difference. At a scale of 1.25, a view from 1 to
// 2 gets the edges 1.25 and 2.5, so pixels 1 to 3; its neighbour from 2 to 3 starts at pixel 3.
// Rounding widths instead would leave gaps or overlaps.
QRect toPixels(const Rect& points, double scale)
{
    const auto pixel = [scale](double edge) { return int(std::lround(edge * scale)); };
    const QPoint origin(pixel(points.x), pixel(points.y));
    return QRect(origin, QSize(pixel(points.right()), pixel(points.bottom())) - QSize(origin.x(), origin.y()));
}

// Does not undo the rounding of toPixels: at a scale of 1.25, the point 1 becomes pixel 1, which
// comes back as 0.8. That is why m_frame is kept and not read back from the widget.
Rect toPoints(const QRect& pixels, double scale)
{
    return {pixels.x() / scale, pixels.y() / scale, pixels.width() / scale, pixels.height() / scale};
}

View::View(const Rect& frame) : View(frame, nullptr) {}

View::View(const Rect& frame, std::unique_ptr<Peer> peer) : m_peer(std::move(peer)), m_frame(frame)
{
    if (!m_peer) {
        m_peer = std::make_unique<Peer>();
        m_peer->widget = std::make_unique<PlainWidget>();
    }
    // Who has the focus is decided by our windows alone.
    m_peer->widget->setFocusPolicy(Qt::NoFocus);
    viewsOfWidgets()[m_peer->widget.get()] = this;
    m_peer->widget->setGeometry(toPixels(frame, m_scale));
}

// Qt deletes the children of a widget with it, but the subviews' widgets belong to their own
// peers. They are detached here, before the members go, or they would be deleted twice.
View::~View()
{
    viewsOfWidgets().erase(m_peer->widget.get());
    for (const std::shared_ptr<View>& view : m_subviews) {
        view->m_superview = nullptr;
        widgetOf(*view).setParent(nullptr); // somebody else may still hold it
    }
}

void View::addSubview(std::shared_ptr<View> view)
{
    if (view->m_superview)
        view->removeFromSuperview();
    // The pointer is moved into the list next, so the rest works through this reference.
    View& added = *view;
    added.m_superview = this;
    m_subviews.push_back(std::move(view));
    widgetOf(added).setParent(m_peer->container ? m_peer->container : m_peer->widget.get());
    if (window())
        renewFonts(widgetOf(added));
    // Needed although setScale places the widget too: that returns at once when the scale is the
    // same, while the superview and its offset are new.
    added.placePeer();
    added.setScale(m_scale);
    // Qt hides a widget when its parent changes, so it has to be shown again.
    widgetOf(added).setVisible(!added.m_hidden);
    added.movedToWindow();
}

void View::removeFromSuperview()
{
    if (!m_superview)
        return;
    if (Window* const window = this->window())
        window->viewWillLeave(*this);
    if (!m_superview) // the view that had the focus removed it
        return;
    // Looked up only now, since the call to the window above may have changed the list.
    auto& siblings = m_superview->m_subviews;
    const auto self =
        std::find_if(siblings.begin(), siblings.end(), [this](const auto& view) { return view.get() == this; });
    m_superview = nullptr;
    widgetOf(*this).setParent(nullptr);
    // Moves the pointer out of the list before the empty slot is erased, so this view outlives its
    // own removal even if the list was its last owner.
    keepUntilEventDone(std::move(*self));
    siblings.erase(self);
    movedToWindow();
}

void View::sendToBack()
{
    if (!m_superview)
        return;
    auto& siblings = m_superview->m_subviews;
    const auto self =
        std::find_if(siblings.begin(), siblings.end(), [this](const auto& view) { return view.get() == this; });
    // Brings the view to the front of the list and keeps the order of the others: A, B, C becomes
    // C, A, B for C. The list runs from back to front, like the widgets.
    std::rotate(siblings.begin(), self, self + 1);
    widgetOf(*this).lower();
}

void View::movedToWindow()
{
    didMoveToWindow();
    // By index, with the size read anew each time, as a hook may add or remove subviews and would
    // invalidate an iterator.
    for (size_t i = 0; i < m_subviews.size(); ++i)
        m_subviews[i]->movedToWindow();
}

void View::liveResizeEnded()
{
    didEndLiveResize();
    for (size_t i = 0; i < m_subviews.size(); ++i)
        m_subviews[i]->liveResizeEnded();
}

// Only a content view knows its window, so the answer is found at the root; null for a tree that
// is in no window.
Window* View::window() const
{
    const View* root = this;
    while (root->m_superview)
        root = root->m_superview;
    return root->m_window;
}

bool View::isDescendantOf(const View& other) const
{
    const View* view = this;
    while (view && view != &other)
        view = view->m_superview;
    return view;
}

void View::setFrame(const Rect& wanted)
{
    // A layout may have less than no room, in a window that was made very small.
    const Rect frame = {wanted.x, wanted.y, std::max(0.0, wanted.width), std::max(0.0, wanted.height)};
    if (frame == m_frame)
        return;
    m_frame = frame;
    placePeer();
    if (m_superview)
        m_superview->subviewDidResize(*this);
    frameDidChange();
}

void View::placePeer()
{
    QPoint container;
    Point offset;
    if (m_superview) {
        const Peer& above = m_superview->peer();
        offset = m_superview->subviewOffset();
        // The superview's widget begins at its insets, not at its frame, and the widgets inside
        // count from there. With a left inset of 3, a subview at 10 goes to 7 in the widget and
        // still appears at 10 in the frame.
        offset.x -= m_superview->m_insets.left;
        offset.y -= m_superview->m_insets.top;
        if (above.container)
            container = above.container->mapTo(above.widget.get(), QPoint());
    } else if (m_window) {
        offset = m_window->contentOffset();
    }
    QWidget& widget = widgetOf(*this);
    const QSize before = widget.size();
    const Rect shown = {m_frame.x + m_insets.left, m_frame.y + m_insets.top,
        std::max(m_frame.width - m_insets.left - m_insets.right, 0.0),
        std::max(m_frame.height - m_insets.top - m_insets.bottom, 0.0)};
    widget.setGeometry(toPixels(shown.movedBy(offset), m_scale).translated(-container));
    if (m_peer->isNative && !widget.isVisible() && widget.size() != before) {
        // Qt tells hidden widgets when they appear, but what is inside them is measured before.
        QResizeEvent resized(widget.size(), before);
        QCoreApplication::sendEvent(&widget, &resized);
    }
}

void View::setInsets(const Insets& insets)
{
    m_insets = insets;
    placePeer();
}

void View::placeSubviews()
{
    for (const std::shared_ptr<View>& view : m_subviews)
        view->placePeer();
}

void View::setScale(double scale)
{
    // Subviews have the scale of their superview, so when nothing changes here nothing changes
    // below either.
    if (scale == m_scale)
        return;
    m_scale = scale;
    scaleDidChange();
    placePeer();
    if (m_superview)
        m_superview->subviewDidResize(*this);
    frameDidChange();
    for (size_t i = 0; i < m_subviews.size(); ++i)
        m_subviews[i]->setScale(scale);
}

// Adds up the origins on the way to the root, whose own origin is left out. The point 5 in a view
// at 10, inside one at 20 in the content view, becomes 35. Insets don't count, as placePeer
// cancels them for subviews.
Point View::toWindow(Point point) const
{
    for (const View* view = this; view->m_superview; view = view->m_superview) {
        const Point offset = view->m_superview->subviewOffset();
        point = {point.x + view->m_frame.x + offset.x, point.y + view->m_frame.y + offset.y};
    }
    return point;
}

Point View::fromWindow(Point point) const
{
    const Point origin = toWindow(Point{});
    return {point.x - origin.x, point.y - origin.y};
}

Rect View::toWindow(const Rect& rect) const
{
    const Point origin = toWindow(rect.origin());
    return {origin.x, origin.y, rect.width, rect.height};
}

// Cuts the bounds with those of each superview in window coordinates, then moves the rest back. A
// view 100 wide at 80 in a superview 100 wide keeps 80 to 100, which is 0 to 20 of its own.
Rect View::visibleRect() const
{
    if (isHiddenOrHasHiddenAncestor())
        return {};
    Rect visible = toWindow(bounds());
    for (const View* view = m_superview; view; view = view->m_superview)
        visible = visible.intersection(view->toWindow(view->bounds()));
    const Point origin = toWindow(Point{});
    return visible.isEmpty() ? Rect{} : visible.movedBy({-origin.x, -origin.y});
}

bool View::isHiddenOrHasHiddenAncestor() const
{
    const View* view = this;
    while (view && !view->m_hidden)
        view = view->m_superview;
    return view;
}

void View::setHidden(bool hidden)
{
    if (hidden == m_hidden)
        return;
    m_hidden = hidden; // first: who hears that the focus goes may hide it, too
    if (Window* const window = hidden ? this->window() : nullptr)
        window->viewWillLeave(*this);
    // A nested call has changed the state meanwhile and has already done the rest for it.
    if (m_hidden != hidden)
        return;
    widgetOf(*this).setVisible(!hidden);
    // Below a hidden superview nothing appears or disappears, so no hook is called.
    if (!m_superview || !m_superview->isHiddenOrHasHiddenAncestor())
        visibilityChanged(hidden);
}

void View::visibilityChanged(bool hidden)
{
    hidden ? didHide() : didUnhide();
    // Subviews that are hidden themselves stay as they were and are passed over with all that is
    // in them.
    for (size_t i = 0; i < m_subviews.size(); ++i)
        if (!m_subviews[i]->m_hidden)
            m_subviews[i]->visibilityChanged(hidden);
}

void View::draw(Canvas&, const Rect&) {}

void View::setNeedsDisplay()
{
    widgetOf(*this).update();
}

void View::setNeedsDisplay(const Rect& rect)
{
    // One pixel more on each side, because rounding an edge to the nearest pixel may cut off part
    // of one.
    widgetOf(*this).update(toPixels(rect, m_scale).adjusted(-1, -1, 1, 1));
}

void View::displayNow()
{
    widgetOf(*this).repaint();
}

View* View::hitTest(Point point)
{
    if (isHiddenOrHasHiddenAncestor() || !bounds().contains(point))
        return nullptr;
    QWidget& widget = widgetOf(*this);
    QWidget* const child = widget.childAt(int(point.x * m_scale), int(point.y * m_scale));
    return child ? viewOf(child) : this;
}

bool View::performKeyEquivalent(const Event& event)
{
    for (size_t i = 0; i < m_subviews.size(); ++i) {
        // Holds the view while it handles the key, since a shortcut may remove it from the tree.
        const std::shared_ptr<View> view = m_subviews[i];
        if (!view->isHidden() && view->performKeyEquivalent(event))
            return true;
    }
    return false;
}

void View::setToolTip(const std::string& text)
{
    QWidget& widget = widgetOf(*this);
    const QString tip = QString::fromStdString(text);
    if (tip == widget.toolTip())
        return;
    // Has to be compared before the tip changes: a name equal to the old tip follows the new one,
    // any other name stays.
    if (widget.accessibleName() == widget.toolTip()) // it has no other name
        setSpokenName(widget, tip);
    if (QToolTip::isVisible() && QToolTip::text() == widget.toolTip())
        QToolTip::hideText(); // Qt lets the old one stand
    widget.setToolTip(tip);
    QAccessibleEvent event(&widget, QAccessible::DescriptionChanged); // else screen readers go on reading the old one
    QAccessible::updateAccessibility(&event);
}

std::string View::toolTip() const
{
    return widgetOf(*this).toolTip().toStdString();
}

void View::setCursor(std::optional<Cursor> cursor)
{
    if (cursor)
        widgetOf(*this).setCursor(toQt(*cursor));
    else
        widgetOf(*this).unsetCursor();
}

// What a view doesn't handle goes up through its superviews, and from the content view to the
// window.
Responder* View::nextResponder() const
{
    if (m_superview)
        return m_superview;
    return m_window;
}

} // namespace platform

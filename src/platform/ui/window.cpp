#include "platform/ui/window.h"

#include "platform/ui/application_qt.h"
#include "platform/ui/field_editor.h"
#include "platform/ui/screen_qt.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window_qt.h"
#include "platform/ui/x11.h"

#include <QAccessibleWidget>
#include <QBitmap>
#include <QResizeEvent>
#include <QWindow>
#include <algorithm>
#include <cmath>
#include <map>

namespace platform {

namespace {

// Milliseconds without a change of size that end a resize by the user, and a change to full screen and back.
constexpr uint32_t kLiveResizePause = 200;
constexpr uint32_t kFullScreenPause = 150;

class WindowWidget : public QWidget {
public:
    explicit WindowWidget(Window& window) : m_window(window) {}
    Window& window() const { return m_window; }

protected:
    void resizeEvent(QResizeEvent*) override { WindowPeer::sizeChanged(m_window); }

    void moveEvent(QMoveEvent*) override { WindowPeer::moved(m_window); }

    void changeEvent(QEvent* event) override
    {
        if (event->type() == QEvent::WindowStateChange)
            WindowPeer::stateChanged(m_window, static_cast<QWindowStateChangeEvent*>(event)->oldState());
    }

private:
    Window& m_window;
};

Qt::WindowFlags flagsOf(const Window& window)
{
    const unsigned style = window.style();
    const bool auxiliary = window.peer().isAuxiliary;
    const bool above = window.level() == WindowLevel::PopUpMenu;
    if (!(style & kTitled)) {
        Qt::WindowFlags flags = Qt::FramelessWindowHint;
        flags |= auxiliary && above ? Qt::ToolTip : auxiliary ? Qt::Tool : Qt::Window;
        if (above)
            flags |= Qt::WindowStaysOnTopHint;
        if (window.peer().ignoresMouse)
            flags |= Qt::WindowTransparentForInput;
        return flags;
    }
    Qt::WindowFlags flags = auxiliary ? Qt::Tool : style & kMiniaturizable ? Qt::Window : Qt::Dialog;
    flags |= Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint;
    if (style & kClosable)
        flags |= Qt::WindowCloseButtonHint;
    if (style & kMiniaturizable)
        flags |= Qt::WindowMinimizeButtonHint;
    if (style & kResizable)
        flags |= Qt::WindowMaximizeButtonHint;
    if (above)
        flags |= Qt::WindowStaysOnTopHint;
    return flags;
}

// What the window manager puts round a window. Until it has done so, the last one tells; the first time it is asked,
// and once only: a slow answer would give one window two frames. Windows that can be resized may have thicker ones.
QMargins frameMargins(const Window& window)
{
    const QWidget& widget = widgetOf(window);
    if (!(window.style() & kTitled) || widget.isFullScreen())
        return {};
    static std::map<bool, QMargins> usual;
    const bool is_resizable = window.style() & kResizable;
    if (window.peer().isOnDesktop && !widget.isMinimized()) {
        const QMargins margins = widget.windowHandle()->frameMargins();
        if (!margins.isNull() && !widget.isMaximized()) // those have no borders at the sides
            usual[is_resizable] = margins;
        return margins;
    }
    if (!usual.contains(is_resizable))
        usual[is_resizable] = askFrameMargins(*window.peer().widget);
    return usual[is_resizable];
}

int menuHeight(const Window& window)
{
    const QWidget* const menu = window.peer().menuBar;
    return menu && !menu->isHidden() ? menu->sizeHint().height() : 0;
}

// The view that has the focus for a responder: itself, or the field of an editor.
const View* viewOfResponder(const Responder* responder)
{
    const View* view = nullptr;
    while (responder && !(view = dynamic_cast<const View*>(responder)))
        responder = responder->nextResponder();
    return view;
}

// Where nothing shows through windows, one gets the shape of what is painted in it. Its soft edges go, too: they would
// be mixed with black.
void cutOut(QWidget& widget)
{
    QImage picture(widget.size(), QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    widget.render(&picture, {}, {}, QWidget::DrawChildren | QWidget::IgnoreMask); // the mask is that of before
    for (int y = 0; y < picture.height(); ++y) {
        auto* const line = reinterpret_cast<QRgb*>(picture.scanLine(y));
        std::replace_if(
            line, line + picture.width(), [](QRgb pixel) { return qAlpha(pixel) < 255; }, 0);
    }
    widget.setMask(QBitmap::fromImage(picture.createAlphaMask()));
}

// What the user can make of the window's size, for the window manager.
void setSizeLimits(const Window& window)
{
    QWidget& widget = widgetOf(window);
    if (widget.isFullScreen())
        return;
    if (!(window.style() & kResizable)) {
        widget.setFixedSize(widget.size());
        return;
    }
    const Size least = window.peer().minimumFrameSize;
    const QSize outer(int(std::lround(least.width * window.scale())), int(std::lround(least.height * window.scale())));
    widget.setMinimumSize(QRect(QPoint(), outer).marginsRemoved(frameMargins(window)).size().expandedTo(QSize(0, 0)));
}

// Open menus and lists go with their window.
void closePopups(const QWidget& window)
{
    const auto belongs = [&window](const QWidget* widget) {
        while (widget && widget != &window)
            widget = widget->parentWidget();
        return widget;
    };
    for (QWidget* popup = nullptr; (popup = QApplication::activePopupWidget()) && belongs(popup);)
        popup->close();
}

} // namespace

Window* windowOf(const QWindow* window)
{
    for (Window* candidate : Desktop::shared().windows)
        if (widgetOf(*candidate).windowHandle() == window)
            return candidate;
    return nullptr;
}

Window* windowOf(const QWidget* widget)
{
    const auto* const top = widget ? dynamic_cast<const WindowWidget*>(widget->window()) : nullptr;
    return top ? &top->window() : nullptr;
}

QAccessibleInterface* describeWindow(const QString&, QObject* object)
{
    auto* const widget = dynamic_cast<WindowWidget*>(object);
    if (!widget)
        return nullptr;
    const bool is_dialog = !(widget->window().style() & kMiniaturizable);
    return new QAccessibleWidget(widget, is_dialog ? QAccessible::Dialog : QAccessible::Window);
}

Window::Window(const Rect& content, unsigned style) : Window(content, style, false) {}

Window::Window(const Rect& content, unsigned style, bool auxiliary)
    : m_peer(std::make_unique<WindowPeer>()), m_style(style)
{
    Application::shared();
    m_peer->widget = std::make_unique<WindowWidget>(*this);
    m_peer->isAuxiliary = auxiliary;
    QWidget& widget = *m_peer->widget;
    widget.setWindowFlags(flagsOf(*this));
    widget.setAttribute(Qt::WA_QuitOnClose, false);
    const Screen screen = screenOfPoints(content);
    m_scale = screen.scale;
    // The native window, which is asked for its frame, begins with the right size already.
    widget.setGeometry(toDesktop(screen.toPixels(content)));
    setFramePixels(screen.toPixels(frameForContentRect(content)));
}

Window::~Window()
{
    Desktop::shared().hide(*this);
    if (m_parent)
        m_parent->removeChildWindow(*this);
    for (const std::shared_ptr<Window>& child : m_children)
        child->m_parent = nullptr;
    if (m_contentView) {
        m_contentView->m_window = nullptr;
        widgetOf(*m_contentView).setParent(nullptr);
    }
    if (m_peer->menuBar)
        m_peer->menuBar->setParent(nullptr);
}

void Window::setDelegate(std::shared_ptr<WindowDelegate> delegate)
{
    m_delegate = delegate;
}

void Window::setContentView(std::shared_ptr<View> view)
{
    if (view == m_contentView)
        return;
    makeFirstResponder(nullptr); // which may change the content view itself
    if (const std::shared_ptr<View> before = std::exchange(m_contentView, nullptr)) {
        before->m_window = nullptr;
        widgetOf(*before).setParent(nullptr);
        keepUntilEventDone(before);
        before->movedToWindow();
    }
    if (!view)
        return;
    view->removeFromSuperview();
    m_contentView = view;
    view->m_window = this;
    widgetOf(*view).setParent(m_peer->widget.get());
    renewFonts(widgetOf(*view));
    view->setScale(m_scale);
    view->setFrame({0, 0, contentRect().width, contentRect().height});
    view->placePeer();
    widgetOf(*view).setVisible(!view->isHidden());
    view->movedToWindow();
}

void Window::setStyle(unsigned style)
{
    m_style = style;
    const Qt::WindowFlags flags = flagsOf(*this);
    QWidget& widget = *m_peer->widget;
    if ((style & kResizable) && widget.minimumSize() == widget.maximumSize()) {
        widget.setMinimumSize(0, 0);
        widget.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    }
    if (QWindow* const handle = widget.windowHandle()) {
        // QWidget::setWindowFlags would take the window off the screen.
        widget.overrideWindowFlags(flags);
        handle->setFlags(flags);
    } else {
        widget.setWindowFlags(flags);
    }
}

void Window::setLevel(WindowLevel level)
{
    m_level = level;
    setStyle(m_style);
}

void Window::setTitle(const std::string& title)
{
    m_title = title;
    m_peer->widget->setWindowTitle(QString::fromStdString(title));
}

Rect Window::framePixels() const
{
    return fromDesktop(m_peer->widget->geometry().marginsAdded(frameMargins(*this)));
}

void Window::setFramePixels(const Rect& frame)
{
    QWidget& widget = *m_peer->widget;
    const QRect inner = toDesktop(frame).marginsRemoved(frameMargins(*this));
    const bool within_another = std::exchange(m_peer->setsGeometry, true);
    if (!(m_style & kResizable)) {
        widget.setMinimumSize(0, 0);
        widget.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    }
    m_peer->wantedGeometry = QRect(inner.topLeft(), inner.size().expandedTo(QSize(1, 1)));
    widget.setGeometry(m_peer->wantedGeometry);
    setSizeLimits(*this);
    WindowPeer::setScale(*this, screenOfPixels(frame).scale);
    WindowPeer::sizeChanged(*this);
    m_peer->setsGeometry = within_another;
}

Rect Window::frame() const
{
    return screen().toPoints(framePixels());
}

void Window::setFrame(const Rect& frame)
{
    setFramePixels(screenOfPoints(frame).toPixels(frame));
}

Point Window::contentOffset() const
{
    return {0, menuHeight(*this) / m_scale};
}

Rect Window::contentRect() const
{
    return contentRectForFrame(frame());
}

Rect Window::contentRectForFrame(const Rect& frame) const
{
    const QMargins margins = frameMargins(*this);
    const double top = (margins.top() + menuHeight(*this)) / m_scale;
    return {frame.x + margins.left() / m_scale, frame.y + top,
        frame.width - (margins.left() + margins.right()) / m_scale, frame.height - top - margins.bottom() / m_scale};
}

Rect Window::frameForContentRect(const Rect& content) const
{
    const Rect inner = contentRectForFrame({});
    return {content.x - inner.x, content.y - inner.y, content.width - inner.width, content.height - inner.height};
}

void Window::setMinimumFrameSize(Size size)
{
    m_peer->minimumFrameSize = size;
    setSizeLimits(*this);
}

Rect Window::constrainedToScreen(const Rect& frame) const
{
    const Rect area = screen().visibleFrame;
    const double title = contentRectForFrame(frame).y - frame.y;
    return {frame.x, std::max(area.y, std::min(frame.y, area.bottom() - title)), frame.width, frame.height};
}

Screen Window::screen() const
{
    return screenOfPixels(fromDesktop(m_peer->widget->geometry()), m_scale);
}

Point Window::toScreen(Point point) const
{
    const Rect content = contentRect();
    return {content.x + point.x, content.y + point.y};
}

Point Window::fromScreen(Point point) const
{
    const Rect content = contentRect();
    return {point.x - content.x, point.y - content.y};
}

bool Window::isOnScreen() const
{
    const QWindow* const handle = m_peer->widget->windowHandle();
    return m_visible && !isMiniaturized() && (!m_peer->isOnDesktop || handle->isExposed());
}

void Window::orderFront()
{
    if (m_peer->widget->testAttribute(Qt::WA_TranslucentBackground) && !canShowThroughWindows())
        cutOut(*m_peer->widget);
    m_visible = true;
    Desktop::shared().show(*this);
    if (m_peer->isOnDesktop && x11Connection())
        m_peer->widget->raise();
}

void Window::orderOut()
{
    if (!m_visible)
        return;
    m_visible = false;
    Desktop::shared().hide(*this);
    if (std::exchange(m_peer->isOnDesktop, false))
        m_peer->wantedGeometry = m_peer->widget->geometry(); // it comes back where the user has put it
    closePopups(*m_peer->widget);
    m_peer->widget->hide();
}

void Window::makeKey()
{
    if (!canBecomeKey())
        return;
    Desktop::shared().setKey(this);
    if (m_peer->isOnDesktop)
        m_peer->widget->activateWindow();
}

void Window::makeKeyAndOrderFront()
{
    if (isMiniaturized())
        deminiaturize();
    orderFront();
    makeKey();
}

bool Window::isKey() const
{
    return Application::shared().keyWindow() == this;
}

bool Window::isMain() const
{
    return Application::shared().mainWindow() == this;
}

bool Window::canBecomeKey() const
{
    return m_style & (kTitled | kResizable);
}

bool Window::canBecomeMain() const
{
    return m_style & (kTitled | kResizable);
}

void WindowPeer::appear(Window& window)
{
    QWidget& widget = widgetOf(window);
    if (!window.m_visible || window.peer().isOnDesktop)
        return;
    followScreen(window);
    widget.winId(); // makes the native window, which the parent has to be told before it appears
    const Window* above = window.m_parent;
    if (!above && window.peer().isAuxiliary)
        above = Application::shared().mainWindow();
    widget.windowHandle()->setTransientParent(above && above != &window ? widgetOf(*above).windowHandle() : nullptr);
    // The attribute for this, WA_ShowWithoutActivating, is read only when the native window is made.
    widget.windowHandle()->setProperty("_q_showWithoutActivating", !window.isKey());
    // What the server tells of the window's first moments may have overtaken what the program wanted since.
    if (!(widget.windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen))) {
        window.peer().setsGeometry = true;
        widget.setGeometry(window.peer().wantedGeometry);
        confirmPlace(widget);
        window.peer().setsGeometry = false;
    }
    window.peer().isOnDesktop = true;
    widget.show();
    if (window.isKey())
        widget.activateWindow();
    if (Application::shared().modalWindow() == &window)
        setModalHint(widget, true);
}

void WindowPeer::sizeChanged(Window& window)
{
    WindowPeer& peer = window.peer();
    const Rect frame = window.frame();
    const Rect before = std::exchange(peer.lastFrame, frame);
    if (peer.menuBar)
        peer.menuBar->setGeometry(0, 0, peer.widget->width(), menuHeight(window));
    if (window.m_contentView)
        window.m_contentView->placePeer(); // below the menu bar, which may be new
    const Rect content = window.contentRect();
    if (std::exchange(peer.lastContentSize, content.size()) == content.size())
        return; // perhaps its frame has another width than was expected
    if (peer.isTogglingFullScreen)
        waitForFullScreen(window);
    const std::shared_ptr<Window> held = window.shared<Window>();
    if (!peer.setsGeometry && peer.wasOnScreen) {
        peer.inLiveResize = true;
        peer.endOfLiveResize = timer(kLiveResizePause, [weak = window.weak_from_this()] {
            const auto object = weak.lock();
            auto* const window = dynamic_cast<Window*>(object.get());
            if (!window)
                return;
            window->peer().inLiveResize = false;
            if (const std::shared_ptr<View> content = window->m_contentView)
                content->liveResizeEnded();
        });
    }
    if (const std::shared_ptr<View> view = window.m_contentView)
        view->setFrame({0, 0, content.width, content.height});
    if (const auto delegate = window.delegate())
        delegate->windowDidResize(window, before);
}

void WindowPeer::moved(Window& window)
{
    if (!window.peer().setsGeometry)
        followScreen(window);
    // Its size may have changed too; sizeChanged is told next.
    const Size size = window.peer().lastFrame.size();
    const Rect frame = window.frame();
    window.peer().lastFrame = {frame.x, frame.y, size.width, size.height};
}

// The window keeps its size in points when the user takes it to another screen or changes the scale of this one.
void WindowPeer::followScreen(Window& window)
{
    Rect frame = window.framePixels();
    const Screen screen = screenOfPixels(frame);
    const double factor = screen.scale / window.m_scale;
    frame.width *= factor;
    frame.height *= factor;
    if (factor == 1 || screenOfPixels(frame) != screen)
        return; // in its new size it would belong to the other screen again
    const Size content = window.m_contentView ? window.m_contentView->bounds().size() : window.contentRect().size();
    renewFonts(widgetOf(window));
    setScale(window, screen.scale);
    if (widgetOf(window).windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen)) {
        sizeChanged(window);
        return;
    }
    const Size outer = window.frameForContentRect({0, 0, content.width, content.height}).size();
    window.setFramePixels({frame.x, frame.y, outer.width * screen.scale, outer.height * screen.scale});
}

void WindowPeer::setScale(Window& window, double scale)
{
    const double before = std::exchange(window.m_scale, scale);
    if (before == scale)
        return;
    setSizeLimits(window);
    if (const std::shared_ptr<View> content = window.m_contentView)
        content->setScale(scale);
    if (const auto delegate = window.delegate())
        delegate->windowDidChangeScale(window, before);
}

void WindowPeer::stateChanged(Window& window, Qt::WindowStates before)
{
    WindowPeer& peer = window.peer();
    const Qt::WindowStates changed = before ^ peer.widget->windowState();
    const auto delegate = window.delegate();
    if (changed & Qt::WindowMinimized && delegate)
        peer.widget->isMinimized() ? delegate->windowWillMiniaturize(window) : delegate->windowDidDeminiaturize(window);
    if (changed & Qt::WindowFullScreen)
        waitForFullScreen(window);
}

// The window manager takes its time; the last change of size tells that it is done.
void WindowPeer::waitForFullScreen(Window& window)
{
    window.peer().isTogglingFullScreen = true;
    window.peer().endOfToggling = timer(kFullScreenPause, [weak = window.weak_from_this()] {
        const auto window = std::dynamic_pointer_cast<Window>(weak.lock());
        if (!window)
            return;
        window->peer().isTogglingFullScreen = false;
        setSizeLimits(*window);
        const auto delegate = window->delegate();
        if (delegate)
            window->isFullScreen() ? delegate->windowDidEnterFullScreen(*window)
                                   : delegate->windowDidExitFullScreen(*window);
    });
}

void Window::miniaturize()
{
    m_peer->widget->setWindowState(m_peer->widget->windowState() | Qt::WindowMinimized);
}

void Window::deminiaturize()
{
    m_peer->widget->setWindowState(m_peer->widget->windowState() & ~Qt::WindowMinimized);
}

bool Window::isMiniaturized() const
{
    return m_peer->widget->isMinimized();
}

void Window::zoom()
{
    const auto delegate = this->delegate();
    if (!delegate || delegate->windowShouldZoom(*this))
        m_peer->widget->setWindowState(m_peer->widget->windowState() ^ Qt::WindowMaximized);
}

bool Window::isZoomed() const
{
    return m_peer->widget->isMaximized();
}

void Window::toggleFullScreen()
{
    QWidget& widget = *m_peer->widget;
    const auto delegate = this->delegate();
    if (isFullScreen() && delegate)
        delegate->windowWillExitFullScreen(*this);
    widget.setMinimumSize(0, 0);
    widget.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    widget.setWindowState(widget.windowState() ^ Qt::WindowFullScreen);
}

bool Window::isFullScreen() const
{
    return m_peer->widget->isFullScreen();
}

bool Window::inLiveResize() const
{
    return m_peer->inLiveResize;
}

void Window::performClose()
{
    const auto delegate = this->delegate();
    if (m_style & kClosable && Application::shared().takesInput(*this) &&
        (!delegate || delegate->windowShouldClose(*this)))
        close();
}

void Window::close()
{
    const std::shared_ptr<Window> held = shared<Window>();
    if (const auto delegate = this->delegate())
        delegate->windowWillClose(*this);
    orderOut();
    if (m_parent)
        m_parent->removeChildWindow(*this);
    keepUntilEventDone(held);
}

void Window::addChildWindow(std::shared_ptr<Window> window)
{
    Window& child = *window;
    if (child.m_parent)
        child.m_parent->removeChildWindow(child);
    child.m_parent = this;
    m_children.push_back(std::move(window));
    if (child.m_peer->isOnDesktop && m_peer->isOnDesktop)
        setTransientParent(widgetOf(child), m_peer->widget.get());
}

void Window::removeChildWindow(Window& window)
{
    const auto child = std::find_if(
        m_children.begin(), m_children.end(), [&window](const auto& candidate) { return candidate.get() == &window; });
    if (child == m_children.end())
        return;
    window.m_parent = nullptr;
    keepUntilEventDone(std::move(*child));
    m_children.erase(child);
}

Responder* Window::nextResponder() const
{
    return m_delegate.lock().get();
}

Responder* Window::firstResponder() const
{
    const std::shared_ptr<Responder> responder = m_firstResponder.lock();
    return responder ? responder.get() : const_cast<Window*>(this);
}

bool Window::makeFirstResponder(Responder* responder)
{
    const auto wanted = responder && responder != this ? responder->shared<Responder>() : nullptr;
    const auto target = wanted ? wanted->keyTarget() : nullptr;
    const auto present = m_firstResponder.lock();
    if (present == target)
        return true;
    if (present && !present->resignFirstResponder())
        return false;
    if (m_firstResponder.lock() != present)
        return false; // what is done at the end of editing has chosen another one
    m_firstResponder.reset();
    const bool changes = wanted && wanted->acceptsFirstResponder() && wanted->becomeFirstResponder();
    if (changes)
        m_firstResponder = target;
    WindowPeer::focusFirstResponder(*this);
    return changes || !wanted;
}

void WindowPeer::focusFirstResponder(Window& window)
{
    const View* const view = viewOfResponder(window.firstResponder());
    (view ? widgetOf(*view) : widgetOf(window)).setFocus();
}

void Window::viewWillLeave(const View& view)
{
    const View* const focused = viewOfResponder(m_firstResponder.lock().get());
    if (focused && focused->isDescendantOf(view) && !makeFirstResponder(nullptr))
        m_firstResponder.reset();
}

// In reading order: row by row, and a row from the left to the right.
std::vector<View*> Window::keyViews() const
{
    std::vector<std::pair<Rect, View*>> found;
    const std::function<void(View&)> collect = [&](View& view) {
        if (view.isHidden())
            return;
        const bool is_placed = view.frame().bottom() > 0; // controls wait above the window for their layout
        if (view.canBecomeKeyView() && view.isEnabled() && is_placed)
            found.emplace_back(view.toWindow(view.bounds()), &view);
        for (const std::shared_ptr<View>& subview : view.subviews())
            collect(*subview);
    };
    if (m_contentView)
        collect(*m_contentView);

    std::stable_sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.first.y < b.first.y; });
    for (auto row = found.begin(); row != found.end();) {
        const double end_of_row = row->first.y + row->first.height / 2;
        const auto next = std::find_if(row, found.end(), [&](const auto& view) { return view.first.y > end_of_row; });
        std::stable_sort(row, next, [](const auto& a, const auto& b) { return a.first.x < b.first.x; });
        row = next;
    }
    std::vector<View*> views;
    for (const auto& [rect, view] : found)
        views.push_back(view);
    return views;
}

void Window::selectKeyView(const View* from, int step)
{
    const std::vector<View*> views = keyViews();
    const int count = int(views.size());
    if (!from)
        from = viewOfResponder(m_firstResponder.lock().get());
    const auto start = std::find(views.begin(), views.end(), from);
    int index = start != views.end() ? int(start - views.begin()) : step > 0 ? -1 : count;
    for (int tries = 0; tries < count; ++tries) {
        index = (index + step + count) % count;
        if (!makeFirstResponder(views[index]))
            continue;
        for (View* above = views[index]->superview(); above; above = above->superview())
            if (auto* const scroll_view = dynamic_cast<ScrollView*>(above))
                scroll_view->reveal(*views[index]);
        return;
    }
}

void Window::selectNextKeyView(const View* after)
{
    selectKeyView(after, 1);
}

void Window::selectPreviousKeyView(const View* before)
{
    selectKeyView(before, -1);
}

bool Window::performKeyEquivalent(const Event& event)
{
    const std::shared_ptr<View> content = m_contentView;
    return content && content->performKeyEquivalent(event);
}

void Window::setTransparent(bool transparent)
{
    m_peer->widget->setAttribute(Qt::WA_TranslucentBackground, transparent);
}

void Window::setIgnoresMouseEvents(bool ignores)
{
    m_peer->ignoresMouse = ignores;
    setStyle(m_style);
}

void setMenuBar(Window& window, QWidget* menu_bar)
{
    const Rect content = window.contentRect();
    window.peer().menuBar = menu_bar;
    if (menu_bar) {
        menu_bar->setParent(&widgetOf(window));
        menu_bar->show();
    }
    // The content keeps its size: the window grows.
    window.setFrame(window.frameForContentRect(content));
}

} // namespace platform

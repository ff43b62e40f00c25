#include "platform/ui/window.h"

#include "platform/ui/application.h"
#include "platform/ui/screen_qt.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window_qt.h"
#include "platform/ui/x11.h"

#include <QWindow>
#include <algorithm>
#include <cmath>
#include <map>

namespace platform {

namespace {

// Milliseconds without a change that end a resize by the user, a change to full screen and back, and one of the place.
constexpr uint32_t kLiveResizePause = 200;
constexpr uint32_t kPlacePause = 300;
constexpr uint32_t kFullScreenPause = 150;
constexpr int kFullScreenPauses = 7; // until a window manager that doesn't answer has refused

constexpr Qt::WindowStates kAnyState = Qt::WindowMaximized | Qt::WindowFullScreen | Qt::WindowMinimized;

std::map<bool, QMargins> usual_margins; // of windows that can be resized, and of the others

// What the window manager puts round a window. Until it has done so, the last one tells; the first time it is asked,
// and once only: a slow answer would give one window two frames. Windows that can be resized may have thicker ones.
QMargins frameMargins(const Window& window)
{
    const QWidget& widget = widgetOf(window);
    if (!(window.style() & kTitled) || widget.isFullScreen())
        return {};
    const bool is_resizable = window.style() & kResizable;
    if (window.peer().isOnDesktop && !widget.isMinimized()) {
        const QMargins margins = widget.windowHandle()->frameMargins();
        if (!margins.isNull() && !widget.isMaximized()) // those have no borders at the sides
            usual_margins[is_resizable] = margins;
        return margins;
    }
    if (!usual_margins.contains(is_resizable))
        usual_margins[is_resizable] = askFrameMargins(*window.peer().widget);
    return usual_margins[is_resizable];
}

int menuHeight(const Window& window)
{
    const QWidget* const menu = window.peer().menuBar;
    return menu && !menu->isHidden() ? menu->sizeHint().height() : 0;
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

} // namespace

Rect Window::framePixels() const
{
    return fromDesktop(m_peer->widget->geometry().marginsAdded(frameMargins(*this)));
}

Window::Placement Window::unzoomedPixels() const
{
    const QRect inner = WindowPeer::unzoomedGeometry(*this);
    const QMargins margins = isZoomed() ? m_peer->settledMargins : frameMargins(*this);
    return {
        fromDesktop(inner.marginsAdded(margins)), {double(inner.width()), double(inner.height() - menuHeight(*this))}};
}

QRect WindowPeer::unzoomedGeometry(const Window& window)
{
    const QWidget& widget = widgetOf(window);
    return widget.windowState() & kAnyState ? window.peer().settledGeometry : widget.geometry();
}

void WindowPeer::settlePlace(Window& window)
{
    window.peer().settledGeometry = widgetOf(window).geometry();
    window.peer().settledMargins = frameMargins(window);
}

// Some window managers tell the size of a zoomed window before they tell that it is one.
void WindowPeer::settlePlaceSoon(Window& window)
{
    window.peer().endOfSettling = timer(kPlacePause, [weak = window.weak_from_this()] {
        const auto window = std::dynamic_pointer_cast<Window>(weak.lock());
        if (window && window->peer().isOnDesktop && !(widgetOf(*window).windowState() & kAnyState))
            settlePlace(*window);
    });
}

void Window::setFramePixels(const Rect& frame)
{
    QWidget& widget = *m_peer->widget;
    const QRect inner = toDesktop(frame).marginsRemoved(frameMargins(*this));
    const bool within_another = std::exchange(m_peer->setsGeometry, true);
    // The limits are for the user, and another screen may have another scale.
    widget.setMinimumSize(0, 0);
    widget.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    m_peer->wantedGeometry = QRect(inner.topLeft(), inner.size().expandedTo(QSize(1, 1)));
    widget.setGeometry(m_peer->wantedGeometry);
    WindowPeer::setScale(*this, screenOfPixels(frame).scale);
    setSizeLimits(*this);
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
    const QWidget& widget = widgetOf(*this);
    // The new size is told before the new place.
    const bool has_moved = m_peer->isOnDesktop && widget.windowHandle()->position() != widget.geometry().topLeft();
    if (m_peer->isTogglingFullScreen || has_moved)
        return frame; // the window manager has not told yet where it puts the window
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

void WindowPeer::sizeChanged(Window& window)
{
    WindowPeer& peer = window.peer();
    settlePlaceSoon(window);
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
        waitForFullScreen(window, kFullScreenPauses);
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
    settlePlaceSoon(window);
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
        waitForFullScreen(window, kFullScreenPauses);
}

// The window manager takes its time; the last change of size tells that it is done. When nothing comes, it has refused.
void WindowPeer::waitForFullScreen(Window& window, int pauses)
{
    window.peer().isTogglingFullScreen = true;
    window.peer().endOfToggling = timer(kFullScreenPause, [weak = window.weak_from_this(), pauses] {
        const auto window = std::dynamic_pointer_cast<Window>(weak.lock());
        if (!window)
            return;
        QWidget& widget = widgetOf(*window);
        const bool is_shown = window->peer().isOnDesktop && !widget.isMinimized();
        if (is_shown && widget.isFullScreen() != hasFullScreen(widget)) {
            if (pauses > 0)
                waitForFullScreen(*window, pauses - 1);
            else
                widget.setWindowState(widget.windowState() ^ Qt::WindowFullScreen); // and waits for that
            return;
        }
        window->peer().isTogglingFullScreen = false;
        setSizeLimits(*window);
        if (!widget.isFullScreen())
            setOwned(*window, true);
        const auto delegate = window->delegate();
        if (delegate)
            window->isFullScreen() ? delegate->windowDidEnterFullScreen(*window)
                                   : delegate->windowDidExitFullScreen(*window);
    });
}

// The program keeps its modal windows before the others itself, so that this is only for the window manager.
void WindowPeer::setOwned(Window& window, bool owned)
{
    if (!window.peer().isOnDesktop)
        return;
    if (window.m_parent && window.m_parent->peer().isOnDesktop)
        setTransientParent(widgetOf(window), owned ? &widgetOf(*window.m_parent) : nullptr);
    if (Application::shared().modalWindow() == &window)
        setModalHint(widgetOf(window), owned);
    setStandsAlone(widgetOf(window), !owned);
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
    if (!isFullScreen())
        WindowPeer::setOwned(*this, false); // GNOME, Xfce and MATE leave dialogs of other windows as they are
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

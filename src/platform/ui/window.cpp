/*
 * Carries windows on top of Qt's top-level widgets. A window first records what the program wants,
 * such as style, level, visibility and key state; the native window is made and placed only when
 * WindowPeer::appear runs for a window marked visible. Later changes of style go to the native
 * window directly, so that it stays on the screen. The content view is joined to the window here,
 * with its scale and size, and child windows are owned by their parent. Closing and detaching keep
 * objects alive until the current event is done, as the caller is often one of them.
 */
#include "platform/ui/window.h"

#include "platform/ui/application_qt.h"
#include "platform/ui/screen_qt.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window_qt.h"
#include "platform/ui/x11.h"

#include <QAccessibleWidget>
#include <QBitmap>
#include <QResizeEvent>
#include <QWindow>
#include <algorithm>

namespace platform {

namespace {

// Passes Qt's events on to the window that owns it. Its type is also the mark by which windowOf
// and describeWindow tell these windows from Qt's own.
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
        if (const auto delegate = m_window.delegate(); delegate && event->type() == QEvent::PaletteChange)
            delegate->windowDidChangeColors(m_window);
    }

private:
    Window& m_window;
};

// Works out the flags anew from style, level and peer, so whoever changes one of these has to
// apply them again through setStyle. An auxiliary window without a title becomes a tool tip at the
// level of pop-up menus and a tool window at others; one that isn't auxiliary stays a plain
// window.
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
    // With the customize hint Qt adds no buttons by itself, so the title bar has just those that
    // the style asks for below.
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

// Where nothing shows through windows, one gets the shape of what is painted in it. Its soft edges go, too: they would
// be mixed with black.
void cutOut(QWidget& widget)
{
    QImage picture(widget.size(), QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    // The widget's own background is left out by these flags; otherwise it could fill the picture
    // and nothing would be cut.
    widget.render(&picture, {}, {}, QWidget::DrawChildren | QWidget::IgnoreMask); // the mask is that of before
    for (int y = 0; y < picture.height(); ++y) {
        auto* const line = reinterpret_cast<QRgb*>(picture.scanLine(y));
        // Only full opacity stays: an alpha of 254 becomes 0 and falls outside the mask, 255
        // remains inside.
        std::replace_if(
            line, line + picture.width(), [](QRgb pixel) { return qAlpha(pixel) < 255; }, 0);
    }
    widget.setMask(QBitmap::fromImage(picture.createAlphaMask()));
}

// Open menus and lists go with their window.
void closePopups(const QWidget& window)
{
    // A popup is a window of its own to Qt, so its parents are followed across windows; a menu
    // opened from another menu is found, too.
    const auto belongs = [&window](const QWidget* widget) {
        while (widget && widget != &window)
            widget = widget->parentWidget();
        return widget;
    };
    // Closing the topmost popup makes the one below it active, so a chain of menus goes one by
    // one, until none is left or the next belongs to another window.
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

// Goes to the top-level widget first, so any widget inside will do. Null for null, and for popups
// and dialogs that Qt made itself.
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
    // The same rule as in flagsOf: a window that can't be miniaturized counts as a dialog.
    const bool is_dialog = !(widget->window().style() & kMiniaturizable);
    return new QAccessibleWidget(widget, is_dialog ? QAccessible::Dialog : QAccessible::Window);
}

Window::Window(const Rect& content, unsigned style) : Window(content, style, false) {}

Window::Window(const Rect& content, unsigned style, bool auxiliary)
    : m_peer(std::make_unique<WindowPeer>()), m_style(style)
{
    // Has to come before the widget, as Qt allows none without its application object.
    Application::shared();
    m_peer->widget = std::make_unique<WindowWidget>(*this);
    // Set before flagsOf, which reads it.
    m_peer->isAuxiliary = auxiliary;
    QWidget& widget = *m_peer->widget;
    widget.setWindowFlags(flagsOf(*this));
    // Else Qt could end the program when the last window closes.
    widget.setAttribute(Qt::WA_QuitOnClose, false);
    const Screen screen = screenOfPoints(content);
    m_scale = screen.scale;
    // The native window, which is asked for its frame, begins with the right size already.
    widget.setGeometry(toDesktop(screen.toPixels(content)));
    // The content was given, but the frame is what is set: it is larger by the title bar and
    // borders, if the window has them.
    setFramePixels(screen.toPixels(frameForContentRect(content)));
}

Window::~Window()
{
    Desktop::shared().hide(*this);
    if (m_parent)
        m_parent->removeChildWindow(*this);
    for (const std::shared_ptr<Window>& child : m_children)
        child->m_parent = nullptr;
    // The view may be held elsewhere and live on. Its widget has to leave before ours is deleted,
    // since Qt would delete it along with its parent.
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
    // The member is emptied first, so that code run by the old view's hooks finds no content view
    // instead of one that is leaving.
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
    // Does nothing when the frame is the same already, which is why placePeer follows: the
    // window's content offset applies in any case.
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
    // Equal limits are how a fixed size is kept. A window that becomes resizable has to lose them,
    // or the user couldn't drag its edges.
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

// The level is one of the things flagsOf reads, so the unchanged style is applied once more.
void Window::setLevel(WindowLevel level)
{
    m_level = level;
    setStyle(m_style);
}

void Window::setTitle(const std::string& title)
{
    m_title = title;
    m_peer->widget->setWindowTitle(QString::fromStdString(title));
    QAccessibleEvent event(m_peer->widget.get(), QAccessible::NameChanged); // else screen readers read the old one
    QAccessible::updateAccessibility(&event);
}

bool Window::isOnScreen() const
{
    const QWindow* const handle = m_peer->widget->windowHandle();
    // A visible window that hasn't reached the desktop counts as on screen. Its handle may still
    // be null then, so it is asked only after that check.
    return m_visible && !isMiniaturized() && (!m_peer->isOnDesktop || handle->isExposed());
}

void Window::orderFront()
{
    // Done each time the window comes to the front, since what is painted in it may have a new
    // shape.
    if (m_peer->widget->testAttribute(Qt::WA_TranslucentBackground) && !canShowThroughWindows())
        cutOut(*m_peer->widget);
    // Before the desktop is told, as WindowPeer::appear ignores windows that aren't marked
    // visible.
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
    // Read while the widget is still shown. For a zoomed window the place from before zooming is
    // kept; a window that never reached the desktop keeps the place it was given.
    if (std::exchange(m_peer->isOnDesktop, false))
        m_peer->wantedGeometry = WindowPeer::unzoomedGeometry(*this); // it comes back where the user has put it
    closePopups(*m_peer->widget);
    m_peer->widget->hide();
}

void Window::makeKey()
{
    if (!canBecomeKey())
        return;
    // Recorded even when the window isn't on the desktop yet; WindowPeer::appear then activates
    // it, if the user isn't elsewhere.
    Desktop::shared().setKey(this);
    if (m_peer->isOnDesktop)
        m_peer->widget->activateWindow();
}

void Window::makeKeyAndOrderFront()
{
    if (isMiniaturized()) {
        // Brought back, it would take the keyboard from the letter that the user writes in another program.
        if (Desktop::shared().isUserElsewhere())
            return QApplication::alert(m_peer->widget.get());
        deminiaturize();
    }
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

// A title bar or a resizable edge is enough; bare windows such as menus and tips leave the
// keyboard where it is.
bool Window::canBecomeKey() const
{
    return m_style & (kTitled | kResizable);
}

bool Window::canBecomeMain() const
{
    return m_style & (kTitled | kResizable);
}

// Brings a window to the desktop once; a call for a window that is hidden or already there does
// nothing. The order matters: the native window is made, then gets its parent, its way of
// activation and its place, and is shown last.
void WindowPeer::appear(Window& window)
{
    QWidget& widget = widgetOf(window);
    if (!window.m_visible || window.peer().isOnDesktop)
        return;
    followScreen(window);
    widget.winId(); // makes the native window, which the parent has to be told before it appears
    const Window* above = window.m_parent;
    // An auxiliary window without a parent is kept above the main window.
    if (!above && window.peer().isAuxiliary)
        above = Application::shared().mainWindow();
    QWindow* below = above && above != &window ? widgetOf(*above).windowHandle() : nullptr;
    if (QWindow* const file_panel = QGuiApplication::modalWindow())
        below = file_panel; // it would leave no input to the window otherwise
    widget.windowHandle()->setTransientParent(below);
    // Who writes a letter while a disc is burned must not answer a message with it, unread.
    const bool takesKeyboard = window.isKey() && !Desktop::shared().isUserElsewhere();
    // The attribute for this, WA_ShowWithoutActivating, is read only when the native window is made.
    widget.windowHandle()->setProperty("_q_showWithoutActivating", !takesKeyboard);
    // What the server tells of the window's first moments may have overtaken what the program wanted since.
    // The window manager keeps this place for a zoomed window, too, which goes back to it.
    window.peer().setsGeometry = true;
    widget.setGeometry(window.peer().wantedGeometry);
    confirmPlace(widget);
    window.peer().setsGeometry = false;
    settlePlace(window);
    // Set before the widget is shown, so that a call arriving from within show returns at the top.
    window.peer().isOnDesktop = true;
    widget.show();
    if (takesKeyboard)
        widget.activateWindow();
    else if (window.isKey())
        QApplication::alert(&widget);
    if (Application::shared().modalWindow() == &window)
        setModalHint(widget, true);
}

void Window::performClose()
{
    const auto delegate = this->delegate();
    // The delegate is asked last, so it gets no question, and shows none to the user, when the
    // window can't be closed or takes no input now.
    if (m_style & kClosable && Application::shared().takesInput(*this) &&
        (!delegate || delegate->windowShouldClose(*this)))
        close();
}

void Window::close()
{
    // The delegate or the parent may let go of the last other reference in the calls below. This
    // one keeps the window until the end, then hands it over for the rest of the event.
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
    // A window has one parent at most. The argument still holds the child here, so leaving the old
    // parent can't destroy it.
    if (child.m_parent)
        child.m_parent->removeChildWindow(child);
    child.m_parent = this;
    m_children.push_back(std::move(window));
    // Only windows on the desktop are sure to have native ones to connect. For the others
    // WindowPeer::appear does it, from m_parent.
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
    // The list may be the last owner, and the caller may be the child itself, as in close. So the
    // pointer is moved out and kept before its slot is erased.
    keepUntilEventDone(std::move(*child));
    m_children.erase(child);
}

Responder* Window::nextResponder() const
{
    // The delegate is held weakly; when it is gone, the chain of responders ends here with null.
    return m_delegate.lock().get();
}

bool Window::performKeyEquivalent(const Event& event)
{
    // A copy, since the shortcut may replace the content view while that is still handling it.
    const std::shared_ptr<View> content = m_contentView;
    return content && content->performKeyEquivalent(event);
}

void Window::setTransparent(bool transparent)
{
    // orderFront reads this attribute, too, to decide whether the window has to be cut out.
    m_peer->widget->setAttribute(Qt::WA_TranslucentBackground, transparent);
}

void Window::setIgnoresMouseEvents(bool ignores)
{
    m_peer->ignoresMouse = ignores;
    // Applies the flags again, where flagsOf reads the new value for windows without a title.
    setStyle(m_style);
}

} // namespace platform

// How events reach our views. Qt hands each one to its native window first; here it is taken before Qt's widgets see it
// and goes to monitors, past the modal filter and up the chain of responders. A view whose peer is a native control
// leaves what it doesn't handle itself to that control, by letting Qt go on as usual.

#include "platform/ui/application_qt.h"
#include "platform/ui/drag_qt.h"
#include "platform/ui/events_qt.h"
#include "platform/ui/field_editor.h"
#include "platform/ui/keyboard_qt.h"
#include "platform/ui/screen_reader_keys_qt.h"
#include "platform/ui/text_view.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window_qt.h"
#include "platform/ui/x11.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QStyleHints>
#include <QWindow>
#include <algorithm>

namespace platform {

namespace {

using Handler = bool (Responder::*)(const Event&);

enum class Outcome { Handled, LeftToQt, Ignored };

struct Click {
    std::weak_ptr<Window> window;
    Qt::MouseButton button = Qt::NoButton;
    QPointF place; // on the screen
    ulong time = 0;
    int count = 0;
};

class Dispatcher {
public:
    static Dispatcher& shared();

    // True when Qt is not to see the event.
    bool handle(Window& window, QEvent& event);

    std::vector<std::weak_ptr<std::function<bool(const Event&)>>> monitors;
    std::function<bool(const Event&)> menuKeys;
    const Event* current = nullptr;
    bool capsLock = false;

    // Told of the keys of all windows, also of Qt's own, to know which ones repeat.
    void followKeys(const QKeyEvent& event);
    void forgetHeldKey() { m_held_key = 0; }
    void keyboardHasMoved();

    // True for a key that Qt carries on from the control that it was offered to to the widgets round it.
    bool hasLeftControl(const QObject& receiver, const QEvent& event);

    const QEvent* keyOnItsWay = nullptr; // to a control, by way of its window

private:
    bool mouse(Window& window, QMouseEvent& event);
    bool press(Window& window, const Event& event, View* view);
    bool drag(const Event& event);
    bool release(const Event& event);
    bool wheel(Window& window, QWheelEvent& event);
    bool magnify(Window& window, const QNativeGestureEvent& event);
    bool sendToPlace(const Window& window, Handler handler, const Event& event); // the pointer's
    bool key(Window& window, const QKeyEvent& event);
    void keyDown(Window& window, const Event& event, QKeyEvent& qt);
    bool offerToControl(const View& view, QKeyEvent& key);
    bool isForMenu(const Window& window, const Event& event) const;
    bool lastResort(Window& window, const Event& event);
    void pointerIsOver(View* view, Event event);
    bool isSwallowed(const Event& event);
    bool isClickedAgain(const QMouseEvent& event) const;
    int countClicks(Window& window, const QMouseEvent& event);

    std::weak_ptr<View> m_pressed; // gets the drags and the release
    bool m_press_is_qts = false;
    std::vector<std::weak_ptr<View>> m_under_pointer; // from the content view to the deepest
    Click m_click;
    quint32 m_held_key = 0; // the one pressed last, as the keyboard numbers it
    bool m_key_repeats = false;
    const QWidget* m_key_control = nullptr; // the one that a key is being offered to
    bool m_key_has_left = false;
};

using KeyOnItsWay = QScopedValueRollback<const QEvent*>;
using CurrentEvent = QScopedValueRollback<const Event*>; // monitors and handlers may ask for it

uint32_t modifiersOf(Qt::KeyboardModifiers held)
{
    uint32_t modifiers = Dispatcher::shared().capsLock ? uint32_t(kCapsLock) : 0;
    for (const auto& [key, modifier] : {std::pair(Qt::ControlModifier, kCtrl), std::pair(Qt::ShiftModifier, kShift),
             std::pair(Qt::AltModifier, kAlt), std::pair(Qt::MetaModifier, kLogoKey)})
        if (held & key)
            modifiers |= modifier;
    return modifiers;
}

// While the mouse moves: the first one that is held.
EventType typeOf(const QMouseEvent& event)
{
    using enum EventType;
    constexpr EventType kDown[] = {LeftMouseDown, RightMouseDown, OtherMouseDown};
    constexpr EventType kUp[] = {LeftMouseUp, RightMouseUp, OtherMouseUp};
    constexpr EventType kDragged[] = {LeftMouseDragged, RightMouseDragged, OtherMouseDragged};
    const Qt::MouseButtons pressed = event.type() == QEvent::MouseMove ? event.buttons() : event.button();
    const int button = !pressed || (pressed & Qt::LeftButton) ? 0 : (pressed & Qt::RightButton) ? 1 : 2;
    if (event.type() == QEvent::MouseMove)
        return event.buttons() ? kDragged[button] : MouseMoved;
    return event.type() == QEvent::MouseButtonRelease ? kUp[button] : kDown[button];
}

Handler handlerOf(EventType type)
{
    switch (type) {
    case EventType::LeftMouseDown:
        return &Responder::mouseDown;
    case EventType::LeftMouseUp:
        return &Responder::mouseUp;
    case EventType::LeftMouseDragged:
        return &Responder::mouseDragged;
    case EventType::RightMouseDown:
        return &Responder::rightMouseDown;
    case EventType::RightMouseUp:
        return &Responder::rightMouseUp;
    case EventType::RightMouseDragged:
        return &Responder::rightMouseDragged;
    case EventType::OtherMouseDown:
        return &Responder::otherMouseDown;
    case EventType::OtherMouseUp:
        return &Responder::otherMouseUp;
    case EventType::OtherMouseDragged:
        return &Responder::otherMouseDragged;
    default:
        return &Responder::mouseMoved;
    }
}

Event pointerEvent(Window& window, const QSinglePointEvent& event)
{
    Event made;
    made.window = window.shared<Window>();
    made.modifiers = modifiersOf(event.modifiers());
    const double scale = window.scale();
    const Point offset = window.contentOffset();
    made.location = {event.position().x() / scale - offset.x, event.position().y() / scale - offset.y};
    made.screenLocation = window.toScreen(made.location);
    return made;
}

std::shared_ptr<View> viewAt(const Window& window, const Event& event)
{
    View* const content = window.contentView();
    View* const view = content ? content->hitTest(event.location) : nullptr;
    return view ? view->shared<View>() : nullptr;
}

// Such keys are offered to the controls of the window and to the menu before the focus gets them.
bool isShortcut(const Event& event)
{
    return event.modifiers & kCtrl || isFunctionKey(event.keyCode);
}

bool isReturn(uint16_t key_code)
{
    return key_code == kKeyReturn || key_code == kKeyEnter;
}

bool movesOrDeletes(uint16_t key_code)
{
    constexpr uint16_t kKeys[] = {kKeyLeft, kKeyRight, kKeyUp, kKeyDown, kKeyHome, kKeyEnd, kKeyDelete,
        kKeyForwardDelete, kKeyPageUp, kKeyPageDown};
    return std::find(std::begin(kKeys), std::end(kKeys), key_code) != std::end(kKeys);
}

// A key that is held a moment too long must not press the button of the next window, too.
bool answersAgain(const Event& event, const Responder* first)
{
    const auto* const text = dynamic_cast<const TextView*>(first);
    return event.isRepeat &&
           (event.keyCode == kKeyEscape || (isReturn(event.keyCode) && !(text && text->isEditable())));
}

// Under GNOME, Xfce and others Qt would let Return press any button and open any list. It belongs to the default
// button.
bool isOnlyPressed(const QWidget& control)
{
    const auto* const list = qobject_cast<const QComboBox*>(&control);
    return qobject_cast<const QAbstractButton*>(&control) || (list && !list->isEditable());
}

std::shared_ptr<Responder> nextAfter(const Responder& responder)
{
    Responder* const next = responder.nextResponder();
    return next ? next->shared<Responder>() : nullptr;
}

Outcome sendUp(const std::shared_ptr<Responder>& first, Handler handler, const Event& event)
{
    for (std::shared_ptr<Responder> responder = first; responder; responder = nextAfter(*responder)) {
        if ((responder.get()->*handler)(event))
            return Outcome::Handled;
        // A native control keeps what happens on it from the views behind it.
        const auto* const view = responder == first ? dynamic_cast<const View*>(responder.get()) : nullptr;
        if (view && view->peer().isNative)
            return Outcome::LeftToQt;
    }
    return Outcome::Ignored;
}

Dispatcher& Dispatcher::shared()
{
    static Dispatcher& dispatcher = *new Dispatcher;
    return dispatcher;
}

bool Dispatcher::handle(Window& window, QEvent& event)
{
    // An open menu or list takes everything until it closes.
    const bool in_popup = QApplication::activePopupWidget();
    switch (event.type()) {
    case QEvent::Close:
        if (Application::shared().takesInput(window))
            Desktop::shared().hasUserLeft = false; // he closes it, perhaps in the task bar
        event.ignore();                            // the window closes itself, if at all
        window.performClose();
        return true;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
        return !in_popup && mouse(window, static_cast<QMouseEvent&>(event));
    case QEvent::Wheel:
        return !in_popup && wheel(window, static_cast<QWheelEvent&>(event));
    case QEvent::NativeGesture:
        return !in_popup && magnify(window, static_cast<QNativeGestureEvent&>(event));
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        return !in_popup && key(window, static_cast<QKeyEvent&>(event));
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::DragLeave:
    case QEvent::Drop:
        return handleDrag(window, event);
    case QEvent::Expose:
        window.peer().wasOnScreen = window.isOnScreen();
        return false;
    case QEvent::Enter: // or a window, a menu or another program's window has gone from above
        if (!in_popup && Application::shared().takesInput(window)) {
            const Event entered = pointerEvent(window, static_cast<QEnterEvent&>(event));
            pointerIsOver(viewAt(window, entered).get(), entered);
        }
        return false;
    case QEvent::Leave:
        if (!QGuiApplication::mouseButtons()) {
            Event left;
            left.window = window.shared<Window>();
            pointerIsOver(nullptr, left);
        }
        return false;
    default:
        return false;
    }
}

bool Dispatcher::isSwallowed(const Event& event)
{
    for (const auto& weak : std::vector(monitors))
        if (const auto monitor = weak.lock(); monitor && (*monitor)(event))
            return true;
    return false;
}

bool Dispatcher::isClickedAgain(const QMouseEvent& event) const
{
    const QStyleHints& hints = *QGuiApplication::styleHints();
    return m_click.button == event.button() &&
           event.timestamp() - m_click.time <= ulong(hints.mouseDoubleClickInterval()) &&
           (event.globalPosition() - m_click.place).manhattanLength() <= hints.mouseDoubleClickDistance();
}

int Dispatcher::countClicks(Window& window, const QMouseEvent& event)
{
    const bool again = m_click.window.lock().get() == &window && isClickedAgain(event);
    m_click = {window.shared<Window>(), event.button(), event.globalPosition(), ulong(event.timestamp()),
        again ? m_click.count + 1 : 1};
    return m_click.count;
}

bool Dispatcher::mouse(Window& window, QMouseEvent& qt)
{
    // Qt repeats a second press as a double click; we have counted it.
    if (qt.type() == QEvent::MouseButtonDblClick)
        return !m_press_is_qts;
    // Many people click twice on everything. That must not press the button of the next window, too.
    if (qt.type() == QEvent::MouseButtonPress && m_click.window.lock().get() != &window && isClickedAgain(qt))
        return true;
    Event event = pointerEvent(window, qt);
    event.type = typeOf(qt);
    event.clickCount = qt.type() == QEvent::MouseButtonPress ? countClicks(window, qt) : m_click.count;
    const CurrentEvent now(Dispatcher::shared().current, &event);
    const bool is_swallowed = isSwallowed(event);
    if (!Application::shared().takesInput(window))
        return true;
    const std::shared_ptr<View> view = viewAt(window, event);
    pointerIsOver(view.get(), event);
    if (is_swallowed)
        return true;
    if (qt.type() == QEvent::MouseButtonRelease)
        return release(event);
    // The view that was pressed first keeps the mouse until all buttons are up. Those that go back and forward don't
    // count: X doesn't tell when they come up elsewhere.
    const auto others = qt.buttons() & (Qt::LeftButton | Qt::RightButton | Qt::MiddleButton) & ~qt.button();
    if (qt.type() == QEvent::MouseButtonPress && (!others || m_pressed.expired()))
        return press(window, event, view.get());
    if (qt.buttons())
        return drag(event);
    if (view)
        sendUp(view, &Responder::mouseMoved, event);
    return false; // Qt shows the cursors and tool tips
}

bool Dispatcher::press(Window& window, const Event& event, View* view)
{
    if (!window.isKey())
        window.makeKey();
    // Text that is being edited elsewhere is committed before anything else happens, unless the first of two clicks has
    // opened its field.
    Responder* const focused = window.firstResponder();
    const auto* const editor = dynamic_cast<const FieldEditor*>(focused);
    if (event.clickCount == 1 && dynamic_cast<const TextEditing*>(focused) && focused != view &&
        (!editor || editor->nextResponder() != view))
        window.makeFirstResponder(nullptr);
    m_press_is_qts = false;
    m_pressed = view ? view->shared<View>() : nullptr;
    if (!view)
        return false; // the menu bar, or the bare window
    const Peer& peer = view->peer();
    if (peer.isNative ? peer.focusOnClick && view->isEnabled()
                      : view->acceptsFirstResponder() && view->takesFocusOnClick())
        window.makeFirstResponder(view);
    m_press_is_qts = sendUp(view->shared<View>(), handlerOf(event.type), event) == Outcome::LeftToQt;
    return !m_press_is_qts;
}

bool Dispatcher::drag(const Event& event)
{
    const std::shared_ptr<View> pressed = m_pressed.lock();
    if (pressed)
        sendUp(pressed, handlerOf(event.type), event);
    return pressed && !m_press_is_qts;
}

bool Dispatcher::release(const Event& event)
{
    const std::shared_ptr<View> pressed = m_pressed.lock();
    const bool is_qts = m_press_is_qts || !pressed;
    if (!QGuiApplication::mouseButtons()) {
        m_pressed.reset();
        m_press_is_qts = false;
    }
    if (pressed)
        sendUp(pressed, handlerOf(event.type), event);
    return !is_qts;
}

bool Dispatcher::wheel(Window& window, QWheelEvent& qt)
{
    Event event = pointerEvent(window, qt);
    event.type = EventType::ScrollWheel;
    event.precise = !qt.pixelDelta().isNull();
    event.deltaX = event.precise ? qt.pixelDelta().x() / window.scale() : qt.angleDelta().x() / 120.0;
    event.deltaY = event.precise ? qt.pixelDelta().y() / window.scale() : qt.angleDelta().y() / 120.0;
    return sendToPlace(window, &Responder::scrollWheel, event);
}

bool Dispatcher::magnify(Window& window, const QNativeGestureEvent& qt)
{
    if (qt.gestureType() != Qt::ZoomNativeGesture)
        return false;
    Event event = pointerEvent(window, qt);
    event.type = EventType::Magnify;
    event.magnification = qt.value();
    return sendToPlace(window, &Responder::magnify, event);
}

bool Dispatcher::sendToPlace(const Window& window, Handler handler, const Event& event)
{
    const CurrentEvent now(Dispatcher::shared().current, &event);
    if (isSwallowed(event) || !Application::shared().takesInput(window))
        return true;
    const std::shared_ptr<View> view = viewAt(window, event);
    return view && sendUp(view, handler, event) == Outcome::Handled;
}

void Dispatcher::pointerIsOver(View* view, Event event)
{
    std::vector<std::weak_ptr<View>> path;
    for (; view; view = view->superview())
        path.insert(path.begin(), view->shared<View>());
    const auto before = std::exchange(m_under_pointer, path);
    const auto is_in = [](const std::vector<std::weak_ptr<View>>& views, const std::shared_ptr<View>& wanted) {
        return std::any_of(views.begin(), views.end(), [&](const auto& weak) { return weak.lock() == wanted; });
    };
    const auto tell = [&](const std::shared_ptr<View>& view, EventType type, void (View::*what)(const Event&)) {
        event.type = type;
        const CurrentEvent now(Dispatcher::shared().current, &event);
        if (view->superview() || !isSwallowed(event)) // monitors hear of windows, not of every view
            (view.get()->*what)(event);
    };
    for (auto left = before.rbegin(); left != before.rend(); ++left)
        if (const auto view = left->lock(); view && !is_in(path, view))
            tell(view, EventType::MouseExited, &View::mouseExited);
    for (const auto& entered : path)
        if (const auto view = entered.lock(); view && !is_in(before, view))
            tell(view, EventType::MouseEntered, &View::mouseEntered);
}

void Dispatcher::followKeys(const QKeyEvent& event)
{
    const quint32 key = event.nativeScanCode();
    const bool is_down = event.type() == QEvent::KeyPress;
    const bool was_held = key && key == m_held_key;
    if (is_down || was_held)
        m_held_key = is_down ? key : 0;
    m_key_repeats = event.isAutoRepeat() || (is_down && was_held);
}

// Between two windows the keyboard may belong to none, and nobody hears that a key comes up.
void Dispatcher::keyboardHasMoved()
{
    if (m_held_key && !isKeyHeld(m_held_key))
        forgetHeldKey();
}

bool Dispatcher::key(Window& window, const QKeyEvent& qt)
{
    Event event;
    event.window = window.shared<Window>();
    event.keyCode = keyCodeOf(qt);
    event.text = qt.text().toStdString();
    event.isRepeat = m_key_repeats;
    const bool is_down = qt.type() == QEvent::KeyPress;
    if (event.isRepeat && !is_down)
        return true; // the key is still held
    if (qt.key() == Qt::Key_CapsLock && is_down)
        capsLock = !capsLock;
    else if (qt.nativeScanCode())
        capsLock = hasCapsLock(qt);
    event.modifiers = modifiersOf(qt.modifiers());
    event.type = isModifierKey(event.keyCode) ? EventType::FlagsChanged
                 : is_down                    ? EventType::KeyDown
                                              : EventType::KeyUp;
    const CurrentEvent now(Dispatcher::shared().current, &event);
    if (isSwallowed(event) || !Application::shared().takesInput(window))
        return true;
    if (is_down && !window.isKey()) // one that comes up may have opened the window that has the keyboard now
        window.makeKey();
    if (event.type == EventType::KeyDown) {
        QKeyEvent for_controls(qt.type(), qt.key(), qt.modifiers(), qt.nativeScanCode(), qt.nativeVirtualKey(),
            qt.nativeModifiers(), qt.text(), event.isRepeat);
        keyDown(window, event, for_controls);
        return true;
    }
    const Handler handler = event.type == EventType::KeyUp ? &Responder::keyUp : &Responder::flagsChanged;
    return sendUp(window.firstResponder()->shared<Responder>(), handler, event) != Outcome::LeftToQt;
}

void Dispatcher::keyDown(Window& window, const Event& event, QKeyEvent& qt)
{
    const std::shared_ptr<Window> held = window.shared<Window>();
    const std::shared_ptr<Responder> first = window.firstResponder()->shared<Responder>();
    if (answersAgain(event, first.get()))
        return;
    if (isShortcut(event)) {
        // The keys that edit a text belong to it, whatever the shortcuts say.
        auto* const editor = dynamic_cast<TextEditing*>(first.get());
        if (editor && editor->performKeyEquivalent(event))
            return;
        const bool edits = editor && movesOrDeletes(event.keyCode);
        if (!edits && (window.performKeyEquivalent(event) || isForMenu(window, event)))
            return;
    }
    for (std::shared_ptr<Responder> responder = first; responder; responder = nextAfter(*responder)) {
        if (responder->keyDown(event))
            return;
        const auto* const view = dynamic_cast<const View*>(responder.get());
        if (view && view->peer().isNative && offerToControl(*view, qt))
            return;
    }
    lastResort(window, event);
}

bool Dispatcher::offerToControl(const View& view, QKeyEvent& key)
{
    QWidget* const control = &widgetOf(view);
    const uint16_t code = keyCodeOf(key);
    if (code == kKeyTab || (isReturn(code) && isOnlyPressed(*control)))
        return false;
    QWidget* const focused = QApplication::focusWidget();
    const auto* const outer = std::exchange(m_key_control, control);
    m_key_has_left = false;
    key.accept();
    const KeyOnItsWay on_its_way(keyOnItsWay, &key);
    QCoreApplication::sendEvent(focused && control->isAncestorOf(focused) ? focused : control, &key);
    m_key_control = outer;
    return key.isAccepted() && !std::exchange(m_key_has_left, false);
}

bool Dispatcher::hasLeftControl(const QObject& receiver, const QEvent& event)
{
    if (!m_key_control || event.type() != QEvent::KeyPress || !receiver.isWidgetType())
        return false;
    const auto* const widget = static_cast<const QWidget*>(&receiver);
    if (widget == m_key_control || m_key_control->isAncestorOf(widget))
        return false;
    m_key_has_left = true;
    return true;
}

bool Dispatcher::isForMenu(const Window& window, const Event& event) const
{
    return menuKeys && window.leavesShortcutsToMenu() && menuKeys(event);
}

// What nobody wanted: the buttons for Return and Escape, cancelling, and the way to the next control.
bool Dispatcher::lastResort(Window& window, const Event& event)
{
    switch (event.keyCode) {
    case kKeyReturn:
    case kKeyEnter:
        return window.performKeyEquivalent(event);
    case kKeyEscape: {
        if (window.performKeyEquivalent(event))
            return true;
        std::shared_ptr<Responder> responder = window.firstResponder()->shared<Responder>();
        while (responder && !responder->cancelOperation())
            responder = nextAfter(*responder);
        return bool(responder);
    }
    case kKeyTab:
        widgetOf(window).setAttribute(Qt::WA_KeyboardFocusChange); // from now on controls show that they have the focus
        event.modifiers& kShift ? window.selectPreviousKeyView() : window.selectNextKeyView();
        return true;
    default:
        // A shortcut like Delete belongs to the menu only now.
        return !isShortcut(event) && isForMenu(window, event);
    }
}

bool isOfKey(const QEvent& event)
{
    return event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
}

// Some input methods, such as the Korean one, take every key and give those that they don't need to the control that
// has the keyboard. The window has to see them first, as it does with others.
bool sendByWayOfWindow(const QObject& receiver, QEvent& key)
{
    if (!receiver.isWidgetType() || &key == Dispatcher::shared().keyOnItsWay)
        return false;
    QWindow* const native = static_cast<const QWidget&>(receiver).window()->windowHandle();
    if (!native || !windowOf(native))
        return false;
    if (!tellScreenReader(*native, static_cast<QKeyEvent&>(key)))
        QCoreApplication::sendEvent(native, &key);
    key.accept(); // else Qt carries it on to the widgets round the control
    return true;
}

} // namespace

DesktopApplication::DesktopApplication(int& argument_count, char** arguments) : QApplication(argument_count, arguments)
{
    installEventFilter(this);
    tellHeldKeysFromPressedOnes();
    watchDrags();
    exitWithoutXServer();
}

// Keys come here after a screen reader has let them pass.
bool DesktopApplication::eventFilter(QObject* receiver, QEvent* event)
{
    if (!isOfKey(*event))
        return false;
    if (!receiver->isWindowType())
        return sendByWayOfWindow(*receiver, *event) || Dispatcher::shared().hasLeftControl(*receiver, *event);
    Dispatcher::shared().followKeys(static_cast<QKeyEvent&>(*event));
    Window* const window = windowOf(static_cast<QWindow*>(receiver));
    return window && Dispatcher::shared().handle(*window, *event);
}

bool DesktopApplication::notify(QObject* receiver, QEvent* event)
{
    if (waitsForKeys(*receiver, *event))
        return true;
    if (receiver->isWindowType()) {
        const ReleasePool pool;
        if (event->type() == QEvent::FocusIn)
            Dispatcher::shared().keyboardHasMoved();
        auto& native = static_cast<QWindow&>(*receiver);
        if (isOfKey(*event) && event->spontaneous() && tellScreenReader(native, static_cast<const QKeyEvent&>(*event)))
            return true;
        if (event->type() == QEvent::Expose && !native.isVisible() && native.isTopLevel())
            hideAgain(native);
        Window* const window = windowOf(&native);
        const std::shared_ptr<Window> held = window ? window->shared<Window>() : nullptr;
        if (isOfKey(*event)) {
            const KeyOnItsWay on_its_way(Dispatcher::shared().keyOnItsWay, event);
            return QApplication::notify(receiver, event);
        }
        return (window && Dispatcher::shared().handle(*window, *event)) || QApplication::notify(receiver, event);
    }
    if (receiver->isWidgetType()) {
        // Qt goes on using the widget after its view's callbacks have returned.
        View* const view = viewOf(static_cast<QWidget*>(receiver));
        const std::shared_ptr<View> held = view ? view->shared<View>() : nullptr;
        return QApplication::notify(receiver, event);
    }
    if (event->type() == QEvent::ApplicationStateChange)
        Dispatcher::shared().forgetHeldKey(); // its release may go to another program
    return QApplication::notify(receiver, event);
}

Token Application::addEventMonitor(std::function<bool(const Event&)> monitor)
{
    auto& monitors = Dispatcher::shared().monitors;
    std::erase_if(monitors, [](const auto& weak) { return weak.expired(); });
    auto added = std::make_shared<std::function<bool(const Event&)>>(std::move(monitor));
    monitors.push_back(added);
    return added;
}

void Application::setMenuKeyHandler(std::function<bool(const Event&)> handler)
{
    Dispatcher::shared().menuKeys = std::move(handler);
}

Qt::MouseButtons pressedButtons()
{
    const Event* const event = Application::shared().currentEvent();
    const bool is_left = event && event->type == EventType::LeftMouseDown;
    const bool is_right = event && event->type == EventType::RightMouseDown;
    return QGuiApplication::mouseButtons() | (is_left ? Qt::LeftButton : is_right ? Qt::RightButton : Qt::NoButton);
}

const Event* Application::currentEvent() const
{
    return Dispatcher::shared().current;
}

uint32_t Application::modifiersDown() const
{
    return modifiersOf(QGuiApplication::queryKeyboardModifiers());
}

} // namespace platform

/*
 * Plays the parts of mouse, keyboard, drag source, window system and screen reader for tests of
 * the user interface. Input mostly enters through Qt's QWindowSystemInterface on the native
 * window, so it takes Qt's own path for events, and pending events are then dispatched so that a
 * test can check the effect at once. Points are given in the coordinates of the window's content,
 * and toPixel turns them into pixels. The held buttons, the last pressed window and the saved time
 * are shared by all windows, so a press needs its release before the next test step relies on
 * them.
 */
#include "support/desktop.h"

#include "platform/ui/application.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window_qt.h"
#include "support/command.h"

#include <QAccessible>
#include <QApplication>
#include <QClipboard>
#include <QMimeData>
#include <QPalette>
#include <QPixmap>
#include <QTest>
#include <QToolTip>
#include <QUrl>
#include <QWindow>
#include <chrono>
#include <cmath>
#include <ostream>
#include <qpa/qplatformdrag.h>
#include <qpa/qwindowsysteminterface.h>
#include <tuple>

namespace platform {

// GoogleTest finds PrintTo through the namespace of the argument, so it must stand beside Point to
// make failures readable.
void PrintTo(const Point& point, std::ostream* out)
{
    *out << "(" << point.x << ", " << point.y << ")";
}

void PrintTo(const Rect& rect, std::ostream* out)
{
    *out << "(" << rect.x << ", " << rect.y << ") " << rect.width << " x " << rect.height;
}

} // namespace platform

namespace desktop {

namespace {

// Qt wants the buttons as they are after the event, so press and release change this before they
// send.
Qt::MouseButtons buttons_down = Qt::NoButton;
// Weak, so it doesn't keep a closed window alive, and a new window at the same address isn't taken
// for the old one.
std::weak_ptr<platform::Window> last_pressed;
std::chrono::milliseconds saved_time{0}; // nobody is as fast in two windows as the tests are

QWindow* nativeWindow(platform::Window& window)
{
    handleEvents(); // it may not have appeared yet
    return platform::widgetOf(window).windowHandle();
}

Qt::KeyboardModifiers toQt(uint32_t modifiers)
{
    Qt::KeyboardModifiers held;
    held.setFlag(Qt::ControlModifier, modifiers & platform::kCtrl);
    held.setFlag(Qt::ShiftModifier, modifiers & platform::kShift);
    held.setFlag(Qt::AltModifier, modifiers & platform::kAlt);
    held.setFlag(Qt::MetaModifier, modifiers & platform::kLogoKey);
    return held;
}

Qt::MouseButton toQt(Button button)
{
    return button == Button::Left ? Qt::LeftButton : Qt::RightButton;
}

// The offset is added before scaling, as it has the same unit as the point. With an offset of (0,
// 10) and a scale of 2, the point (5, 5) becomes (10, 30).
QPointF toPixel(const platform::Window& window, platform::Point at)
{
    const platform::Point offset = window.contentOffset();
    return {(at.x + offset.x) * window.scale(), (at.y + offset.y) * window.scale()};
}

void sendMouse(
    platform::Window& window, platform::Point at, Qt::MouseButton button, QEvent::Type type, uint32_t modifiers = 0)
{
    QWindow* const native = nativeWindow(window);
    const QPointF local = toPixel(window, at);
    // Qt tells a double click by the time between two presses, so the saved time is added to the
    // real one and pushes apart what should stay apart.
    const auto time = std::chrono::steady_clock::now().time_since_epoch() + saved_time;
    QWindowSystemInterface::handleMouseEvent(native,
        ulong(std::chrono::duration_cast<std::chrono::milliseconds>(time).count()), local, native->mapToGlobal(local),
        buttons_down, button, type, toQt(modifiers));
    handleEvents();
}

struct NamedKey {
    uint16_t code;
    Qt::Key key;
    const char* text;
};

// Keys that are looked up here before characterOfKey is asked. kKeyDelete is the key that deletes
// backwards, Backspace in Qt; Qt's Delete is kKeyForwardDelete. The text is what the key types,
// empty if it types nothing.
constexpr NamedKey kNamedKeys[] = {
    {platform::kKeyReturn, Qt::Key_Return, "\r"},
    {platform::kKeyEnter, Qt::Key_Enter, "\r"},
    {platform::kKeyTab, Qt::Key_Tab, "\t"},
    {platform::kKeySpace, Qt::Key_Space, " "},
    {platform::kKeyDelete, Qt::Key_Backspace, "\b"},
    {platform::kKeyEscape, Qt::Key_Escape, "\x1b"},
    {platform::kKeyForwardDelete, Qt::Key_Delete, "\x7f"},
    {platform::kKeyHelp, Qt::Key_Insert, ""},
    {platform::kKeyHome, Qt::Key_Home, ""},
    {platform::kKeyEnd, Qt::Key_End, ""},
    {platform::kKeyPageUp, Qt::Key_PageUp, ""},
    {platform::kKeyPageDown, Qt::Key_PageDown, ""},
    {platform::kKeyLeft, Qt::Key_Left, ""},
    {platform::kKeyRight, Qt::Key_Right, ""},
    {platform::kKeyUp, Qt::Key_Up, ""},
    {platform::kKeyDown, Qt::Key_Down, ""},
    {platform::kKeyMenu, Qt::Key_Menu, ""},
    {122, Qt::Key_F1, ""},
    {120, Qt::Key_F2, ""},
    {96, Qt::Key_F5, ""},
    {109, Qt::Key_F10, ""},
};

void sendKey(platform::Window& window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers, const QString& text,
    bool is_repeat = false)
{
    QWindowSystemInterface::handleKeyEvent(nativeWindow(window), type, key, modifiers, text, is_repeat);
    handleEvents();
}

// Turns a key code into Qt's key in three steps: modifier keys, then named keys, then the
// character of the key. The release of a modifier key carries its own modifier even if the caller
// passes none, so letting go of 56 with 0 still says Shift.
void sendKey(platform::Window& window, QEvent::Type type, uint16_t key_code, uint32_t modifiers, bool is_repeat = false)
{
    // A modifier key comes with the modifiers that were held before it changed.
    for (const auto& [code, key, modifier] :
        {std::tuple(55, Qt::Key_Control, Qt::ControlModifier), std::tuple(56, Qt::Key_Shift, Qt::ShiftModifier),
            std::tuple(58, Qt::Key_Alt, Qt::AltModifier), std::tuple(59, Qt::Key_Meta, Qt::MetaModifier)})
        if (code == key_code)
            return sendKey(window, type, key,
                toQt(modifiers) | (type == QEvent::KeyRelease ? modifier : Qt::NoModifier), QString());
    for (const NamedKey& named : kNamedKeys)
        if (named.code == key_code)
            return sendKey(window, type, named.key, toQt(modifiers), QString::fromLatin1(named.text), is_repeat);
    const QChar character(platform::characterOfKey(key_code, modifiers & platform::kShift));
    // With Ctrl or Alt the key is a shortcut and must not bring any text with it.
    const bool types = !(modifiers & (platform::kCtrl | platform::kAlt));
    const QString text = types ? QString(character) : QString();
    // Qt's codes for letters are those of the capitals, so "a" is sent as Key_A with the text "a".
    sendKey(window, type, character.toUpper().unicode(), toQt(modifiers), text, is_repeat);
}

} // namespace

void press(platform::Window& window, platform::Point at, Button button, uint32_t modifiers)
{
    // A press in another window than the last one comes a second later by the timestamp, so the
    // two don't make a double click. In the same window nothing is added, and doubleClick relies
    // on that.
    if (last_pressed.lock().get() != &window)
        saved_time += std::chrono::seconds(1);
    last_pressed = window.shared<platform::Window>();
    // The pointer arrives before it presses, so the move is sent before the button is added to the
    // held ones.
    moveTo(window, at);
    buttons_down |= toQt(button);
    sendMouse(window, at, toQt(button), QEvent::MouseButtonPress, modifiers);
}

void moveTo(platform::Window& window, platform::Point at)
{
    sendMouse(window, at, Qt::NoButton, QEvent::MouseMove);
}

void enter(platform::Window& window, platform::Point at)
{
    QWindow* const native = nativeWindow(window);
    const QPointF local = toPixel(window, at);
    // Only the arrival of the pointer, with no move after it.
    QWindowSystemInterface::handleEnterEvent(native, local, native->mapToGlobal(local));
    handleEvents();
}

void release(platform::Window& window, platform::Point at, Button button, uint32_t modifiers)
{
    buttons_down &= ~Qt::MouseButtons(toQt(button));
    sendMouse(window, at, toQt(button), QEvent::MouseButtonRelease, modifiers);
}

void click(platform::Window& window, platform::Point at, Button button, uint32_t modifiers)
{
    // The press may close the window; this share keeps it alive so that it can still be asked
    // whether it is visible.
    const auto held = window.shared<platform::Window>();
    press(window, at, button, modifiers);
    // A window that went away on the press gets no release. The held buttons are then cleared by
    // hand, or later events would still carry them.
    if (window.isVisible())
        release(window, at, button, modifiers);
    else
        buttons_down = Qt::NoButton;
}

void click(platform::View& view)
{
    // The middle in the view's own coordinates, which toWindow then takes to those of the window.
    const platform::Rect bounds = view.bounds();
    click(*view.window(), view.toWindow(platform::Point{bounds.width / 2, bounds.height / 2}));
}

void doubleClick(platform::Window& window, platform::Point at)
{
    click(window, at);
    click(window, at);
}

void clickAgain(platform::Window& next, platform::Point at)
{
    // Makes press believe that the pointer was in this window already, so no second is added and
    // the click follows the one before as fast as in a double click.
    last_pressed = next.shared<platform::Window>();
    click(next, at);
}

void turnWheel(platform::Window& window, platform::Point at, double notches)
{
    QWindow* const native = nativeWindow(window);
    const QPointF local = toPixel(window, at);
    // Qt counts 120 for one notch, so half a notch becomes 60. The empty first point means that
    // there is no distance in pixels.
    QWindowSystemInterface::handleWheelEvent(
        native, local, native->mapToGlobal(local), QPoint(), QPoint(0, int(std::lround(notches * 120))));
    handleEvents();
}

void pinch(platform::Window& window, platform::Point at, double magnification)
{
    QWindow* const native = nativeWindow(window);
    const QPointF local = toPixel(window, at);
    // The 0 is the timestamp and the 2 the number of fingers.
    QWindowSystemInterface::handleGestureEventWithRealValue(native, 0, QPointingDevice::primaryPointingDevice(),
        Qt::ZoomNativeGesture, magnification, local, native->mapToGlobal(local), 2);
    handleEvents();
}

void type(platform::Window& window, const std::string& text)
{
    for (const QChar character : QString::fromStdString(text)) {
        // Shift is held for capitals only; a sign such as "!" comes without it, but with the right
        // text.
        const Qt::KeyboardModifiers shift = character.isUpper() ? Qt::ShiftModifier : Qt::NoModifier;
        sendKey(window, QEvent::KeyPress, character.toUpper().unicode(), shift, character);
        sendKey(window, QEvent::KeyRelease, character.toUpper().unicode(), shift, character);
    }
}

void pressKey(platform::Window& window, uint16_t key_code, uint32_t modifiers)
{
    // The key may close the window, as Escape can do with a dialog. The share keeps the object
    // valid, and a window that is gone gets no release.
    const auto held = window.shared<platform::Window>();
    holdKey(window, key_code, modifiers);
    if (window.isVisible())
        letGoOfKey(window, key_code, modifiers);
}

void holdKey(platform::Window& window, uint16_t key_code, uint32_t modifiers)
{
    sendKey(window, QEvent::KeyPress, key_code, modifiers);
}

void repeatKey(platform::Window& window, uint16_t key_code, uint32_t modifiers)
{
    // A held key reaches Qt as releases and presses in turn, both marked as repeats. The first
    // press is left to holdKey.
    sendKey(window, QEvent::KeyRelease, key_code, modifiers, true);
    sendKey(window, QEvent::KeyPress, key_code, modifiers, true);
}

void letGoOfKey(platform::Window& window, uint16_t key_code, uint32_t modifiers)
{
    sendKey(window, QEvent::KeyRelease, key_code, modifiers);
}

void giveBackKey(uint16_t key_code)
{
    for (const NamedKey& named : kNamedKeys)
        if (named.code == key_code) {
            // Goes straight to the object that has the focus, not through the native window as
            // sendKey does. Only named keys can be given back, and only as a press.
            QKeyEvent key(QEvent::KeyPress, named.key, Qt::NoModifier, QString::fromLatin1(named.text));
            QCoreApplication::sendEvent(QGuiApplication::focusObject(), &key);
        }
    handleEvents();
}

bool dropFiles(platform::Window& window, platform::Point at, const std::vector<std::string>& paths)
{
    std::string addresses;
    // In a text/uri-list each address is percent-encoded and ends with CR and LF.
    for (const std::string& path : paths)
        addresses += QUrl::fromLocalFile(QString::fromStdString(path)).toEncoded().toStdString() + "\r\n";
    return dropData(window, at, "text/uri-list", addresses);
}

void holdFileOver(
    platform::Window& window, platform::Point at, const std::string& path, const std::function<void()>& meanwhile)
{
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(QString::fromStdString(path))});
    QWindow* const native = nativeWindow(window);
    QWindowSystemInterface::handleDrag(
        native, &data, toPixel(window, at).toPoint(), Qt::CopyAction, Qt::LeftButton, Qt::NoModifier);
    // The file hovers over the window while this runs; it is never dropped.
    meanwhile();
    // Null data tells Qt that the drag has left the window.
    QWindowSystemInterface::handleDrag(native, nullptr, {}, Qt::IgnoreAction, {}, {});
}

int dragFileAndCountQuestions(
    platform::Window& window, const std::vector<platform::Point>& places, const std::string& path)
{
    // Qt fetches the content of a drag through retrieveData, so counting there catches each
    // request for the list of files. The counter is mutable because that method is const.
    class Data : public QMimeData {
    public:
        mutable int questions = 0;

    protected:
        QVariant retrieveData(const QString& type, QMetaType preferred) const override
        {
            questions += type == "text/uri-list";
            return QMimeData::retrieveData(type, preferred);
        }
    } data;
    data.setUrls({QUrl::fromLocalFile(QString::fromStdString(path))});
    QWindow* const native = nativeWindow(window);
    // One drag that passes over the places in turn, with the same data throughout, so the
    // questions add up over all of them.
    for (const platform::Point place : places)
        QWindowSystemInterface::handleDrag(
            native, &data, toPixel(window, place).toPoint(), Qt::CopyAction, Qt::LeftButton, Qt::NoModifier);
    QWindowSystemInterface::handleDrag(native, nullptr, {}, Qt::IgnoreAction, {}, {});
    return data.questions;
}

bool dropData(platform::Window& window, platform::Point at, const std::string& type, const std::string& bytes)
{
    return dropData(window, at, {{type, bytes}});
}

bool dropData(platform::Window& window, platform::Point at, const std::map<std::string, std::string>& bytes_by_type)
{
    QWindow* const native = nativeWindow(window);
    QMimeData data;
    for (const auto& [type, bytes] : bytes_by_type)
        data.setData(QString::fromStdString(type), QByteArray::fromStdString(bytes));
    const QPoint position = toPixel(window, at).toPoint();
    // The window is asked first, as in a real drag. Only if it accepts the position does the drop
    // follow; otherwise the drag leaves and the answer is false.
    const bool is_wanted =
        QWindowSystemInterface::handleDrag(native, &data, position, Qt::CopyAction, Qt::LeftButton, Qt::NoModifier)
            .isAccepted();
    if (!is_wanted) {
        QWindowSystemInterface::handleDrag(native, nullptr, {}, Qt::IgnoreAction, {}, {});
        return false;
    }
    // The drop has its own answer: a window may accept the drag and still refuse what is dropped.
    const bool is_taken =
        QWindowSystemInterface::handleDrop(native, &data, position, Qt::CopyAction, Qt::NoButton, Qt::NoModifier)
            .isAccepted();
    handleEvents();
    return is_taken;
}

void requestClose(platform::Window& window)
{
    // This is a request only; the window gets a close event and may refuse it.
    QWindowSystemInterface::handleCloseEvent(nativeWindow(window));
    handleEvents();
}

void imposeSize(platform::Window& window, int width, int height)
{
    QWindow* const native = nativeWindow(window);
    // Reports a size as already given by the window system, so the window isn't asked. The
    // position stays.
    QWindowSystemInterface::handleGeometryChange(native, QRect(native->position(), QSize(width, height)));
    handleEvents();
}

void dragTo(platform::Window& window, int x, int y)
{
    QWindow* const native = nativeWindow(window);
    // The reverse of imposeSize: a new position with the size as it was.
    QWindowSystemInterface::handleGeometryChange(native, QRect(QPoint(x, y), native->size()));
    handleEvents();
}

void setScale(int screen, int dpi)
{
    // The screen is an index into Qt's list and must lie within it.
    QWindowSystemInterface::handleScreenLogicalDotsPerInchChange(QGuiApplication::screens().at(screen), dpi, dpi);
    handleEvents();
}

uint64_t nativeId(const platform::Window& window)
{
    return platform::widgetOf(window).winId();
}

bool waitUntil(const std::function<bool()>& condition, std::chrono::seconds patience)
{
    const auto end = std::chrono::steady_clock::now() + patience;
    // The condition is looked at before the clock, so one that already holds costs no waiting, and
    // one that comes true in the last round still counts.
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        platform::runOnce(10);
    }
    return true;
}

void handleEvents()
{
    platform::Application::shared().dispatchPendingEvents();
}

bool loseKeyboard()
{
    // Takes the keyboard away only from a modal window. If another window is the active one,
    // nothing changes and the answer is false.
    if (QApplication::activeWindow() != QApplication::activeModalWidget())
        return false;
    QApplication::setActiveWindow(nullptr);
    return true;
}

std::string clipboardText()
{
    return QGuiApplication::clipboard()->text().toStdString();
}

std::string spokenName(platform::View& view)
{
    QWidget& widget = platform::widgetOf(view);
    // A widget with a focus proxy leaves the keyboard to it, so the proxy is what a screen reader
    // would speak about.
    QAccessibleInterface* const object =
        QAccessible::queryAccessibleInterface(widget.focusProxy() ? widget.focusProxy() : &widget);
    if (!object)
        return {};
    // If another object is the label of this one, its text is the name; otherwise the object's own
    // name counts.
    const auto labels = object->relations(QAccessible::Label);
    return (labels.isEmpty() ? object : labels.first().first)->text(QAccessible::Name).toStdString();
}

std::vector<std::string> changesHeard(const std::function<void()>& meanwhile)
{
    OutputOf("dbus-send --print-reply --dest=org.a11y.Bus /org/a11y/bus org.a11y.Bus.GetAddress"); // as readers begin
    // The request above only starts things; Qt sends its updates once accessibility is active.
    waitUntil(QAccessible::isActive);
    // The handler is a plain function pointer, so the lambda can't capture anything and the list
    // must be static. A call within meanwhile would therefore clear the list of the outer one.
    static std::vector<std::string> heard;
    heard.clear();
    const auto before = QAccessible::installUpdateHandler([](QAccessibleEvent* event) {
        const auto type = event->type();
        // Of the changes of state, only a changed check mark is heard.
        const bool is_check = type == QAccessible::StateChanged &&
                              static_cast<QAccessibleStateChangeEvent*>(event)->changedStates().checked;
        const bool is_description = type == QAccessible::DescriptionChanged;
        const bool is_heard = is_check || is_description || type == QAccessible::NameChanged ||
                              type == QAccessible::ObjectCreated || type == QAccessible::Focus;
        // The object is looked up only for events that count. It is then written down by its name,
        // or by its description if that is what changed.
        QAccessibleInterface* const about = is_heard ? event->accessibleInterface() : nullptr;
        if (about) // what is about to go has none
            heard.push_back(about->text(is_description ? QAccessible::Description : QAccessible::Name).toStdString());
    });
    meanwhile();
    // Without this, later events would go on filling the list.
    QAccessible::installUpdateHandler(before);
    return heard;
}

std::vector<std::string> spokenItems(const platform::View& view)
{
    // One text for each child, with its states in a fixed order, such as "Copy, disabled,
    // focused". A checked item is called selected too, so the two can't be told apart here.
    std::vector<std::string> items;
    QAccessibleInterface* const interface = QAccessible::queryAccessibleInterface(&platform::widgetOf(view));
    for (int i = 0; i < interface->childCount(); ++i) {
        const QAccessible::State state = interface->child(i)->state();
        std::string item = interface->child(i)->text(QAccessible::Name).toStdString();
        if (state.disabled)
            item += ", disabled";
        if (state.selected || state.checked)
            item += ", selected";
        if (state.focused)
            item += ", focused";
        items.push_back(item);
    }
    return items;
}

void pressSpokenItem(const platform::View& view, const std::string& name)
{
    QAccessibleInterface* const interface = QAccessible::queryAccessibleInterface(&platform::widgetOf(view));
    // The loop doesn't stop at the first match, so children of the same name are all pressed;
    // without a match nothing happens.
    for (int i = 0; i < interface->childCount(); ++i) {
        QAccessibleInterface* const item = interface->child(i);
        if (item->text(QAccessible::Name).toStdString() == name)
            item->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    }
    handleEvents();
}

std::string shownToolTip()
{
    return QToolTip::isVisible() ? QToolTip::text().toStdString() : std::string();
}

void setDark(bool dark)
{
    // Static, so the first call keeps the palette from before any change made here, and a later
    // call with false brings it back.
    static const QPalette light = QApplication::palette();
    QPalette palette(QColor(50, 50, 50)); // the others follow from it
    palette.setColor(QPalette::Base, QColor(35, 35, 35));
    palette.setColor(QPalette::Disabled, QPalette::WindowText, QColor(130, 130, 130));
    QApplication::setPalette(dark ? palette : light);
}

Color colorAt(platform::Window& window, platform::Point at)
{
    handleEvents();
    const QPointF pixel = toPixel(window, at);
    // The widget draws itself into the picture, so other windows that cover it on the screen don't
    // matter.
    const QColor color = platform::widgetOf(window).grab().toImage().pixelColor(pixel.toPoint());
    return {color.red(), color.green(), color.blue()};
}

platform::Rect inkOf(platform::View& view)
{
    handleEvents();
    const QImage picture = platform::widgetOf(view).grab().toImage();
    // Begins as a null rectangle, which a union ignores, so the first pixel unlike the top left
    // one starts it. That corner counts as the background and must be free of ink; if nothing
    // differs, the rectangle stays null.
    QRect ink;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (picture.pixel(x, y) != picture.pixel(0, 0))
                ink |= QRect(x, y, 1, 1);
    return platform::toPoints(ink, view.scale());
}

void savePicture(platform::Window& window, const std::string& path)
{
    handleEvents();
    // The ending of the path decides the format.
    platform::widgetOf(window).grab().save(QString::fromStdString(path));
}

} // namespace desktop

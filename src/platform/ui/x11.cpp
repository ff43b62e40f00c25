/*
 * Talks to the X server and the window manager: it reads and writes properties of windows, sends
 * messages by way of the root window and follows files that a drag from another program promises.
 * Most of it uses Qt's connection, and the functions for windows fall back or do nothing when
 * there is none. The functions for promised files need that connection and the source window that
 * the drag filter has noted last. textResolution and canReachXServer open a short connection of
 * their own instead, so they don't depend on Qt.
 */
#include "platform/ui/x11.h"

#include "platform/ui/drag.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QMargins>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <algorithm>
#include <array>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>
#include <thread>
#include <vector>
#include <xcb/xcb.h>

#include <X11/XKBlib.h> // last: it defines short words as macros

namespace platform {

namespace {

// Replies of xcb are allocated with malloc and belong to the caller, hence free as the deleter.
template<class T>
using Reply = std::unique_ptr<T, decltype(&std::free)>;

// The false lets the server create a name it doesn't know yet, so that XCB_ATOM_NONE means a
// failed request, not an unknown name. Each call waits for the server.
xcb_atom_t atom(xcb_connection_t* x, const char* name)
{
    const auto cookie = xcb_intern_atom(x, false, uint16_t(std::strlen(name)), name);
    const Reply<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(x, cookie, nullptr), &std::free);
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

// What a property of a window holds; nothing when it isn't there.
std::vector<uint32_t> numbers(xcb_connection_t* x, xcb_window_t window, const char* property, xcb_atom_t type)
{
    // The limit counts words of four bytes. A property of another type than the one asked for
    // comes without a value and gives an empty vector too.
    const auto cookie = xcb_get_property(x, false, window, atom(x, property), type, 0, 4096);
    const Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(x, cookie, nullptr), &std::free);
    if (!reply)
        return {};
    const auto* const first = static_cast<const uint32_t*>(xcb_get_property_value(reply.get()));
    // The length is in bytes: 16 of them make four numbers.
    return {first, first + xcb_get_property_value_length(reply.get()) / int(sizeof(uint32_t))};
}

bool lists(xcb_connection_t* x, xcb_window_t window, const char* property, const char* wanted)
{
    const std::vector<uint32_t> atoms = numbers(x, window, property, XCB_ATOM_ATOM);
    return std::find(atoms.begin(), atoms.end(), atom(x, wanted)) != atoms.end();
}

xcb_window_t rootOf(xcb_connection_t* x)
{
    // The root of the first screen in the server's list.
    return xcb_setup_roots_iterator(xcb_get_setup(x)).data->root;
}

bool doesWindowManagerKnow(xcb_connection_t* x, const char* message)
{
    return lists(x, rootOf(x), "_NET_SUPPORTED", message);
}

template<class Event>
void sendToWindowManager(xcb_connection_t* x, const Event& event)
{
    // xcb_send_event reads 32 bytes whatever the event. A shorter one, such as the unmap event of
    // hideAgain, is filled up with zeros here.
    std::array<char, 32> sent = {}; // as long as each event is
    static_assert(sizeof(event) <= sent.size());
    std::memcpy(sent.data(), &event, sizeof(event));
    // The window manager listens on the root window with these masks, so this is how a message for
    // it is addressed.
    constexpr uint32_t kTo = XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT;
    xcb_send_event(x, false, rootOf(x), kTo, sent.data());
    xcb_flush(x);
}

void tellWindowManager(xcb_connection_t* x, QWidget& window, const char* message, uint32_t first, uint32_t second)
{
    // The numbers of the message that aren't set below stay zero.
    xcb_client_message_event_t event = {};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = xcb_window_t(window.winId());
    event.type = atom(x, message);
    event.data.data32[0] = first;
    event.data.data32[1] = second;
    sendToWindowManager(x, event);
}

} // namespace

xcb_connection_t* x11Connection()
{
    const auto* const x11 = qGuiApp ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return x11 ? x11->connection() : nullptr;
}

QMargins askFrameMargins(QWidget& window)
{
    // Asking for the id makes Qt create the native window, which windowHandle() below needs. This
    // must stay before the test for a connection.
    const xcb_window_t own = xcb_window_t(window.winId());
    xcb_connection_t* const x = x11Connection();
    if (!x)
        return window.windowHandle()->frameMargins();
    constexpr char kRequest[] = "_NET_REQUEST_FRAME_EXTENTS";
    // After one wait without an answer this stays false for the rest of the run, so that the half
    // second is lost once and not for each window.
    static bool answers = true; // not to windows that came by "ssh -X"
    if (!answers || !doesWindowManagerKnow(x, kRequest))
        return {};
    tellWindowManager(x, window, kRequest, 0, 0);
    // The answer takes a few milliseconds, on a busy computer more.
    using Clock = std::chrono::steady_clock;
    // The answer is a property that the window manager sets on the window. It is looked for every
    // 5 ms, and the calling thread is blocked meanwhile.
    for (const auto end = Clock::now() + std::chrono::milliseconds(500); Clock::now() < end;) {
        const std::vector<uint32_t> sides = numbers(x, own, "_NET_FRAME_EXTENTS", XCB_ATOM_CARDINAL);
        // The property lists left, right, top, bottom, while QMargins takes left, top, right,
        // bottom: 1, 2, 30, 4 becomes QMargins(1, 30, 2, 4).
        if (sides.size() == 4)
            return QMargins(int(sides[0]), int(sides[2]), int(sides[1]), int(sides[3]));
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    answers = false;
    return {};
}

void confirmPlace(QWidget& window)
{
    xcb_connection_t* const x = x11Connection();
    if (!x)
        return;
    // Places can be negative, to the left of the origin or above it. The cast keeps the bits, and
    // the server reads them as signed again.
    const uint32_t place[] = {uint32_t(window.geometry().x()), uint32_t(window.geometry().y())};
    xcb_configure_window(x, xcb_window_t(window.winId()), XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y, place);
}

void hideAgain(QWindow& window)
{
    xcb_connection_t* const x = x11Connection();
    // Without a platform window there is nothing to hide, and winId() would create one.
    if (!x || !window.handle())
        return;
    // A window is withdrawn by unmapping it and also sending this event to the root, which tells
    // the window manager even if the window wasn't mapped at that moment. The flush in
    // sendToWindowManager sends off both.
    xcb_unmap_notify_event_t event = {};
    event.response_type = XCB_UNMAP_NOTIFY;
    event.event = rootOf(x);
    event.window = xcb_window_t(window.winId());
    xcb_unmap_window(x, event.window);
    sendToWindowManager(x, event);
}

void setTransientParent(QWidget& window, QWidget* parent)
{
    xcb_connection_t* const x = x11Connection();
    if (!x)
        return;
    const xcb_window_t own = xcb_window_t(window.winId());
    if (parent) {
        const xcb_window_t above = xcb_window_t(parent->winId());
        xcb_change_property(x, XCB_PROP_MODE_REPLACE, own, XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_WINDOW, 32, 1, &above);
    } else {
        xcb_delete_property(x, own, XCB_ATOM_WM_TRANSIENT_FOR);
    }
    xcb_flush(x);
}

void setModalHint(QWidget& window, bool modal)
{
    // In a _NET_WM_STATE message the first number is the action, 1 to add and 0 to remove, which
    // is what the bool converts to. The second is the state concerned.
    if (xcb_connection_t* const x = x11Connection())
        tellWindowManager(x, window, "_NET_WM_STATE", modal, atom(x, "_NET_WM_STATE_MODAL"));
}

void setStandsAlone(QWidget& window, bool alone)
{
    xcb_connection_t* const x = x11Connection();
    if (!x)
        return;
    const xcb_window_t own = xcb_window_t(window.winId());
    // Only what Qt opened as a dialog is ever announced as one; standing alone, it passes for a
    // normal window.
    const bool is_dialog = window.windowType() == Qt::Dialog && !alone;
    const xcb_atom_t kind = atom(x, is_dialog ? "_NET_WM_WINDOW_TYPE_DIALOG" : "_NET_WM_WINDOW_TYPE_NORMAL");
    xcb_change_property(x, XCB_PROP_MODE_REPLACE, own, atom(x, "_NET_WM_WINDOW_TYPE"), XCB_ATOM_ATOM, 32, 1, &kind);

    constexpr int kHints = 9, kLeader = 8;
    const std::vector<uint32_t> leader = numbers(x, own, "WM_CLIENT_LEADER", XCB_ATOM_WINDOW);
    std::vector<uint32_t> hints = numbers(x, own, "WM_HINTS", XCB_ATOM_WM_HINTS);
    if (hints.size() == kHints && !leader.empty()) {
        // The last word of WM_HINTS names the leader of the window's group. Alone, the window
        // leads itself; otherwise it goes back to the leader of the whole program. The other eight
        // words are written back as they were read.
        hints[kLeader] = alone ? own : leader[0];
        xcb_change_property(
            x, XCB_PROP_MODE_REPLACE, own, XCB_ATOM_WM_HINTS, XCB_ATOM_WM_HINTS, 32, kHints, hints.data());
    }
    xcb_flush(x);
}

bool hasFullScreen(QWidget& window)
{
    xcb_connection_t* const x = x11Connection();
    // Reads the state that stands on the window in the server, which can lag behind what Qt has
    // asked for. waitForFullScreen compares the two. Without X both sides are the same, and its
    // wait ends at the first look.
    return x ? lists(x, xcb_window_t(window.winId()), "_NET_WM_STATE", "_NET_WM_STATE_FULLSCREEN")
             : window.isFullScreen();
}

void takeKeyboard(QWidget& window)
{
    constexpr uint32_t kByTheUser = 2; // 1: the program by itself
    if (xcb_connection_t* const x = x11Connection())
        tellWindowManager(x, window, "_NET_ACTIVE_WINDOW", kByTheUser, XCB_CURRENT_TIME);
}

bool hasOtherProgramKeyboard()
{
    xcb_connection_t* const x = x11Connection();
    if (!x)
        return false;
    // Under Wayland it belongs to no window of the X server while a program that doesn't use this server has it.
    const Reply<xcb_get_input_focus_reply_t> focus(
        xcb_get_input_focus_reply(x, xcb_get_input_focus(x), nullptr), &std::free);
    if (focus && focus->focus == XCB_NONE)
        return true;
    const xcb_setup_t* const own = xcb_get_setup(x);
    const std::vector<uint32_t> active = numbers(x, rootOf(x), "_NET_ACTIVE_WINDOW", XCB_ATOM_WINDOW);
    // KDE gives it to a hidden window of its own then. Elsewhere that means that it is between two windows.
    if (active.empty() || active[0] == XCB_WINDOW_NONE)
        return std::getenv("WAYLAND_DISPLAY") && std::getenv("KDE_FULL_SESSION");
    // The server gives each program a range of ids: the base marks the program, the mask covers
    // the bits it may choose. With base 0x04600000 and mask 0x001FFFFF, the window 0x04600007 is
    // ours and 0x02A00003 is another program's.
    return (active[0] & ~own->resource_id_mask) != own->resource_id_base;
}

bool canShowThroughWindows()
{
    xcb_connection_t* const x = x11Connection();
    if (!x)
        return true;
    // A compositing manager owns this selection for screen 0 as long as it runs, so an owner means
    // that windows can be blended.
    const auto cookie = xcb_get_selection_owner(x, atom(x, "_NET_WM_CM_S0"));
    const Reply<xcb_get_selection_owner_reply_t> reply(xcb_get_selection_owner_reply(x, cookie, nullptr), &std::free);
    return reply && reply->owner != XCB_WINDOW_NONE;
}

namespace {

// Whoever drags something over our windows names his window first. What he promises stands there, though the data may
// belong to another one, as Chromium's does.
class DragWatch : public QAbstractNativeEventFilter {
public:
    // The atom is fetched once, since the filter sees every native event.
    explicit DragWatch(xcb_connection_t* x) : m_enter(atom(x, "XdndEnter")) { qGuiApp->installNativeEventFilter(this); }

    // Keeps its value after the drag has ended, until the next one enters.
    xcb_window_t source = XCB_WINDOW_NONE;

private:
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override
    {
        const auto* const event = static_cast<const xcb_client_message_event_t*>(message);
        // The highest bit marks events sent by a program, as those of a drag are, and has to be
        // masked out. The type is read only once the kind is known, because other events have
        // other fields there.
        if ((event->response_type & 0x7F) == XCB_CLIENT_MESSAGE && event->type == m_enter)
            source = event->data.data32[0];
        return false;
    }

    const xcb_atom_t m_enter;
};

DragWatch& dragWatch()
{
    // Never deleted, so that no destructor runs at the end of the program, when the application
    // object may be gone.
    static DragWatch& watch = *new DragWatch(x11Connection());
    return watch;
}

} // namespace

void watchDrags()
{
    // The filter notices only drags that enter after it was installed, so this has to run before
    // them.
    if (x11Connection())
        dragWatch();
}

std::string promisedFileName()
{
    xcb_connection_t* const x = x11Connection();
    constexpr uint32_t kMost = 1024; // words
    // At most 1024 words are read, so a name is cut after 4096 bytes. A missing property has
    // format 0 and gives an empty name.
    const auto cookie = xcb_get_property(x, false, dragWatch().source, atom(x, kPromisedFile), XCB_ATOM_ANY, 0, kMost);
    const Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(x, cookie, nullptr), &std::free);
    if (!reply || reply->format != 8)
        return {};
    const auto* const name = static_cast<const char*>(xcb_get_property_value(reply.get()));
    // The value has no terminating zero, so the length must be passed.
    return std::string(name, size_t(xcb_get_property_value_length(reply.get())));
}

void setPromisedFileAddress(const std::string& address)
{
    xcb_connection_t* const x = x11Connection();
    // Replaces the name in the same property of the source's window, so promisedFileName() has to
    // be called before this.
    xcb_change_property(x, XCB_PROP_MODE_REPLACE, dragWatch().source, atom(x, kPromisedFile), atom(x, "text/plain"), 8,
        uint32_t(address.size()), address.data());
    xcb_flush(x);
}

int promisingProcess()
{
    xcb_connection_t* const x = x11Connection();
    const std::vector<uint32_t> process = numbers(x, dragWatch().source, "_NET_WM_PID", XCB_ATOM_CARDINAL);
    // Zero stands for a source that doesn't tell its process.
    return process.empty() ? 0 : int(process[0]);
}

namespace {

// Follows one promised file until its source answers or disappears. The source is copied at the
// start, so that a later drag over our windows doesn't change whom it watches.
class PromisedFile : public QAbstractNativeEventFilter {
public:
    PromisedFile() : m_x(x11Connection()), m_type(atom(m_x, kPromisedFile)), m_source(dragWatch().source)
    {
        qGuiApp->installNativeEventFilter(this);
        m_timer.callOnTimeout([this] { lookForSource(); });
        m_timer.start(std::chrono::seconds(1));
    }

    // Both writers check for underway first, so the result, once set, doesn't change any more.
    std::atomic<Saving> saving = Saving::underway; // other threads wait for its end

private:
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override
    {
        const auto* const event = static_cast<const xcb_selection_notify_event_t*>(message);
        const int kind = event->response_type & 0x7F; // the highest bit: sent by a program
        // Answers about other targets pass by; they belong to other transfers, such as the
        // clipboard's.
        if (saving == Saving::underway && kind == XCB_SELECTION_NOTIFY && event->target == m_type)
            saving = isSuccess(*event) ? Saving::done : Saving::failed;
        return false;
    }

    // Who has ended doesn't answer any more. What was said just before has been heard by the next look.
    void lookForSource()
    {
        // Tested before the flag is renewed: a source found gone at one look is given up at the
        // next, a second later, which leaves time for an answer already under way.
        if (m_is_source_gone && saving == Saving::underway)
            saving = Saving::failed;
        const auto cookie = xcb_get_window_attributes(m_x, m_source);
        const Reply<xcb_get_window_attributes_reply_t> reply(
            xcb_get_window_attributes_reply(m_x, cookie, nullptr), &std::free);
        m_is_source_gone = !reply;
    }

    bool isSuccess(const xcb_selection_notify_event_t& answer) const
    {
        // One word is enough for the first letter. A refusal names no property, so the read fails
        // and counts as no success.
        const auto cookie = xcb_get_property(m_x, false, answer.requestor, answer.property, XCB_ATOM_ANY, 0, 1);
        const Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(m_x, cookie, nullptr), &std::free);
        return reply && xcb_get_property_value_length(reply.get()) > 0 &&
               *static_cast<const char*>(xcb_get_property_value(reply.get())) == 'S';
    }

    // Declared before m_type, whose initialiser uses it.
    xcb_connection_t* m_x;
    xcb_atom_t m_type;
    xcb_window_t m_source;
    bool m_is_source_gone = false;
    QTimer m_timer;
};

} // namespace

std::shared_ptr<std::atomic<Saving>> followPromisedFile()
{
    const auto file = std::make_shared<PromisedFile>();
    // Points to the state but shares ownership of the whole object: the filter and the timer live
    // until the last holder lets go.
    return {file, &file->saving};
}

void tellHeldKeysFromPressedOnes()
{
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    // Otherwise a held key arrives as a series of releases and presses. With this, a release comes
    // only when the key is really let go.
    if (x11 && x11->display())
        XkbSetDetectableAutoRepeat(x11->display(), true, nullptr);
}

bool isKeyHeld(uint32_t key)
{
    xcb_connection_t* const x = x11Connection();
    if (!x)
        return true;
    const Reply<xcb_query_keymap_reply_t> reply(xcb_query_keymap_reply(x, xcb_query_keymap(x), nullptr), &std::free);
    // The map has one bit for each key in 32 bytes: key 38 is bit 6 of byte 4. Whatever can't be
    // found out counts as held.
    return !reply || key / 8 >= sizeof(reply->keys) || (reply->keys[key / 8] >> key % 8 & 1);
}

void exitWithoutXServer()
{
    // Xlib calls this when the connection breaks, and the program then ends with status 1.
    if (x11Connection())
        XSetIOErrorHandler([](Display*) -> int { std::exit(1); });
}

int textResolution()
{
    // xcb_connect gives an object even when it fails, so the error is asked for separately and the
    // object is released in both cases.
    xcb_connection_t* const x = xcb_connect(nullptr, nullptr); // Qt isn't there yet
    std::string resources;
    if (!xcb_connection_has_error(x)) {
        const auto cookie =
            xcb_get_property(x, false, rootOf(x), XCB_ATOM_RESOURCE_MANAGER, XCB_ATOM_STRING, 0, 1 << 16);
        const Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(x, cookie, nullptr), &std::free);
        if (reply)
            resources.assign(static_cast<const char*>(xcb_get_property_value(reply.get())),
                size_t(xcb_get_property_value_length(reply.get())));
    }
    xcb_disconnect(x);
    constexpr std::string_view kName = "Xft.dpi:";
    constexpr int kUsual = 96;
    const size_t at = resources.find(kName);
    // atoi skips the blanks after the name: "Xft.dpi:" followed by a tab and 144 gives 144. A
    // missing entry, or one without a positive number, leads to 96.
    const int found = at == std::string::npos ? 0 : std::atoi(resources.c_str() + at + kName.size());
    return found > 0 ? found : kUsual;
}

bool canReachXServer()
{
    // Tries the server that the DISPLAY variable names and closes the connection again at once.
    xcb_connection_t* const x = xcb_connect(nullptr, nullptr);
    const bool reached = !xcb_connection_has_error(x);
    xcb_disconnect(x);
    return reached;
}

} // namespace platform

/*
 * Keeps the record of visible windows, the key and main window and the modal sessions, and turns
 * the event loop for them. A shown window is listed at once, but its native widget appears at the
 * next turn of the loop. Qt's focus changes arrive in focusChanged, which settles by way of
 * setActive and setKey who has the keyboard and who hears of it. Modal runs are a stack of
 * sessions: the loop turns until result() finds a code, a vanished window or the end of the
 * program, while takesInput tells which windows may react meanwhile.
 */
#include "platform/ui/application.h"

#include "platform/ui/application_qt.h"
#include "platform/ui/screen_qt.h"
#include "platform/ui/window_qt.h"
#include "platform/ui/x11.h"

#include <QAbstractEventDispatcher>
#include <QCursor>
#include <QDialog>
#include <QWindow>
#include <algorithm>

namespace platform {

namespace {

// How long none of our windows may have the keyboard before the program counts as left.
constexpr uint32_t kBetweenWindows = 50; // ms

// Calls a member of every observer that is still there; observers may come and go meanwhile.
void tellObservers(void (ApplicationObserver::*what)())
{
    // Walks a copy, because an observer that adds another one changes the vector. The lock keeps
    // the observer alive during its call.
    for (const auto& weak : std::vector(Desktop::shared().observers))
        if (const auto observer = weak.lock())
            (observer.get()->*what)();
}

// Climbs from the window through its parents. A window belongs to itself, and when the climb
// doesn't meet the other one it ends at null, which is false.
bool isOrBelongsTo(const Window* window, const Window* other)
{
    while (window && window != other)
        window = window->parentWindow();
    return window;
}

} // namespace

Desktop& Desktop::shared()
{
    // Never destroyed, so that what still runs while the program ends can reach it.
    static Desktop& desktop = *new Desktop;
    return desktop;
}

void Desktop::show(Window& window)
{
    // Taken out first, so that a window shown again moves to the front instead of being listed
    // twice.
    std::erase(windows, &window);
    windows.insert(windows.begin(), &window);
    if (window.peer().isOnDesktop)
        return;
    waiting.push_back(window.shared<Window>());
    post([] { shared().letAppear(); });
}

void Desktop::letAppear()
{
    // The list is taken out before the walk: a window that shows another one while it appears adds
    // to a fresh list, not to the one being walked. Windows destroyed since then no longer lock.
    for (const auto& weak : std::exchange(waiting, {}))
        if (const auto window = weak.lock())
            WindowPeer::appear(*window);
}

void Desktop::hide(Window& window)
{
    // Must come before the search below, or the window that goes could be chosen as its own
    // successor.
    std::erase(windows, &window);
    if (main.lock().get() == &window)
        main.reset();
    if (key.lock().get() != &window)
        return;
    const auto takesKeys = [](const Window* candidate) {
        return candidate->canBecomeKey() && !candidate->isMiniaturized() &&
               Application::shared().takesInput(*candidate);
    };
    // The parent comes first, then the frontmost window that takes keys. Windows shut out by a
    // modal run are passed over, since takesKeys asks takesInput.
    Window* next = window.parentWindow();
    if (!next || !next->isVisible() || !takesKeys(next)) {
        const auto front = std::find_if(windows.begin(), windows.end(), takesKeys);
        next = front == windows.end() ? nullptr : *front;
    }
    // Another program that the user has turned to keeps the keyboard.
    if (next && isActive)
        next->makeKey();
    else
        setKey(next);
}

void Desktop::setKey(Window* window)
{
    const std::shared_ptr<Window> next = window ? window->shared<Window>() : nullptr;
    const std::shared_ptr<Window> before = key.lock();
    if (next == before)
        return;
    // Changed before the delegates are told, so that keyWindow() already answers with the new
    // window while the old one resigns.
    key = next;
    if (before)
        if (const auto delegate = before->delegate())
            delegate->windowDidResignKey(*before);
    // The delegate that just resigned may have made another window key. That inner call has told
    // its own window, and this one must not be told of a keyboard it no longer has.
    if (!next || key.lock() != next)
        return;
    // The main window stays as it was when the new key window can't be main, and also when no
    // window is key.
    if (next->canBecomeMain())
        main = next;
    if (const auto delegate = next->delegate())
        delegate->windowDidBecomeKey(*next);
}

// The keyboard went to another of our windows, or away from the program.
void Desktop::focusChanged(QWindow* focused)
{
    Window* const window = windowOf(focused);
    if (focused && !window)
        return; // a menu or list that belongs to one of our windows
    // Drops the timer of an earlier loss: a change between two windows that takes 20 ms never gets
    // to setActive(false), and no observer hears of it.
    leaving = nullptr;
    if (!focused) {
        // Between two windows nobody has the keyboard for a moment.
        leaving = timer(kBetweenWindows, [this] { setActive(false); });
        return;
    }
    setActive(true);
    // The modal window takes the keyboard back. Between an answer and endModal there may be none
    // to give it to, as modalWindow() passes over answered sessions that takesInput still counts;
    // then the key window stays.
    if (!Application::shared().takesInput(*window)) {
        if (Window* const modal = Application::shared().modalWindow())
            modal->makeKeyAndOrderFront();
        return;
    }
    // A window that has been made key but has not appeared yet gets the keyboard when it does.
    const std::shared_ptr<Window> present = key.lock();
    if (window->canBecomeKey() && (!present || !present->isVisible() || present->peer().isOnDesktop))
        setKey(window);
}

void Desktop::setActive(bool active)
{
    if (active == std::exchange(isActive, active))
        return;
    hasUserLeft = !active;
    // The key window resigns before the observers hear that the program is inactive. On the way
    // back focusChanged sets the key window, after the observers were told.
    if (!active)
        setKey(nullptr);
    tellObservers(
        active ? &ApplicationObserver::applicationDidBecomeActive : &ApplicationObserver::applicationDidResignActive);
}

// Between two of our windows nobody has the keyboard, on a busy computer for a while.
bool Desktop::isUserElsewhere() const
{
    return hasUserLeft && hasOtherProgramKeyboard();
}

void Desktop::scaleChanged()
{
    std::vector<std::shared_ptr<Window>> open; // laying one out may close another
    for (Window* const window : windows)
        open.push_back(window->shared<Window>());
    for (const std::shared_ptr<Window>& window : open) {
        WindowPeer::followScreen(*window);
        if (window->isZoomed() || window->isFullScreen())
            continue;
        // Read after followScreen. The size is cut before the move, because a frame larger than
        // the area has no place in it: on an area of 1280 by 700 a window of 1400 by 600 becomes
        // 1280 by 600.
        const Rect area = window->screen().visibleFrame;
        Rect frame = window->frame();
        frame.width = std::min(frame.width, area.width);
        frame.height = std::min(frame.height, area.height);
        window->setFrame(frame.movedInto(area));
    }
}

// True when something was handled, false when nothing was waiting or the time ran out. Windows
// that wait to appear do so first, without needing a turn of their own.
bool runOnceInDesktop(uint32_t milliseconds)
{
    Desktop::shared().letAppear();
    QAbstractEventDispatcher& loop = *QAbstractEventDispatcher::instance();
    if (loop.processEvents(QEventLoop::AllEvents))
        return true;
    if (milliseconds == 0)
        return false;
    // The alarm is itself an event that ends the wait, so processEvents alone can't tell it from
    // real work. The flag can, and makes the result false.
    bool is_late = false;
    Token alarm;
    if (milliseconds != kNoLimit)
        alarm = timer(milliseconds, [&is_late] { is_late = true; });
    return loop.processEvents(QEventLoop::WaitForMoreEvents) && !is_late;
}

Application& Application::shared()
{
    static Application& application = [&]() -> Application& {
        static char name[] = "orvelle";
        static char* arguments[] = {name, nullptr};
        int count = 1;
        startApplication(count, arguments, false);
        return *new Application;
    }();
    return application;
}

int Application::run()
{
    Desktop& desktop = Desktop::shared();
    // Qt forgets an exit asked for before exec(), so a terminate() during the start is answered
    // here with its code.
    return desktop.isTerminating ? desktop.exitCode : QApplication::exec();
}

void Application::terminate(int code)
{
    // Set before any panel is closed: result() reads it, and through it the modal runs that are
    // still open come to their end.
    Desktop::shared().isTerminating = true;
    Desktop::shared().exitCode = code;
    // Under GNOME a file panel runs a loop of its own, which doesn't hear of the end.
    for (QWidget* const widget : QApplication::topLevelWidgets())
        if (auto* const panel = qobject_cast<QDialog*>(widget))
            panel->reject();
    QApplication::exit(code);
}

bool Application::isTerminating() const
{
    return Desktop::shared().isTerminating;
}

const std::vector<Window*>& Application::windows() const
{
    return Desktop::shared().windows;
}

Window* Application::keyWindow() const
{
    return Desktop::shared().key.lock().get();
}

Window* Application::mainWindow() const
{
    return Desktop::shared().main.lock().get();
}

bool Application::isActive() const
{
    return Desktop::shared().isActive;
}

void Application::activate()
{
    // Only this flag is cleared here; isActive follows in focusChanged when the keyboard really
    // arrives.
    Desktop::shared().hasUserLeft = false;
    Window* const window = keyWindow();
    if (window && window->peer().isOnDesktop)
        takeKeyboard(widgetOf(*window));
}

void Application::hide()
{
    // A copy, since the list may change while windows are miniaturised.
    for (Window* window : std::vector(windows()))
        if (window->style() & kMiniaturizable)
            window->miniaturize();
}

void Application::setSessionEndHandler(std::function<bool()> mayEnd)
{
    Desktop::shared().maySessionEnd = std::move(mayEnd);
}

void Application::addObserver(std::shared_ptr<ApplicationObserver> observer)
{
    auto& observers = Desktop::shared().observers;
    // Observers aren't held, so those that are gone are cleared out at each addition.
    std::erase_if(observers, [](const auto& weak) { return weak.expired(); });
    observers.push_back(observer);
}

std::shared_ptr<ModalSession> Application::beginModal(Window& window)
{
    auto session = std::make_shared<ModalSession>();
    session->m_window = window.shared<Window>();
    // Must come before the window is made key: inside another modal run takesInput would otherwise
    // still ask the outer session, and focusChanged would send the keyboard back to that one's
    // window.
    Desktop::shared().sessions.push_back(session);
    window.makeKeyAndOrderFront();
    if (window.peer().isOnDesktop)
        setModalHint(widgetOf(window), true);
    return session;
}

std::optional<int> Application::runModalSession(ModalSession& session)
{
    runOnceInDesktop(0);
    return result(session);
}

std::optional<int> Application::result(const ModalSession& session) const
{
    const std::shared_ptr<Window> window = session.m_window.lock();
    // A code that was set wins over a vanished window: after stopModal(window, 1) the window may
    // close at once and the run still returns 1. An empty result means that the run goes on.
    if (!session.m_code && (!window || !window->isVisible() || Desktop::shared().isTerminating))
        return kModalAborted;
    return session.m_code;
}

void Application::endModal(const std::shared_ptr<ModalSession>& session)
{
    std::erase(Desktop::shared().sessions, session);
    const std::shared_ptr<Window> window = session->m_window.lock();
    if (window && window->peer().isOnDesktop)
        setModalHint(widgetOf(*window), false);
}

std::optional<int> Application::runModal(Window& window)
{
    const std::shared_ptr<ModalSession> session = beginModal(window);
    std::optional<int> code;
    // Asked before the first wait, so that a window which went away while it was being shown
    // doesn't leave the loop waiting.
    while (!(code = result(*session)))
        runOnceInDesktop(kNoLimit);
    endModal(session);
    return code == kModalAborted ? std::nullopt : code;
}

void Application::stopModal(Window& window, int code)
{
    for (const std::shared_ptr<ModalSession>& session : Desktop::shared().sessions)
        if (session->window() == &window)
            session->m_code = code;
    post([] {}); // a loop that waits looks at the code again
}

Window* Application::modalWindow() const
{
    // Searched from the innermost run outwards. Sessions that are answered or aborted are skipped,
    // so the outer window counts again before the inner session is removed.
    const auto& sessions = Desktop::shared().sessions;
    for (auto session = sessions.rbegin(); session != sessions.rend(); ++session)
        if (!result(**session))
            return (*session)->window();
    return nullptr;
}

// A window that was just answered still holds the input: whoever runs it hasn't heard of the answer, and what was
// clicked beside it may come in the same moment when the program was held up.
bool Application::takesInput(const Window& window) const
{
    const auto& sessions = Desktop::shared().sessions;
    // An unanswered run has an empty result, which compares unequal to kModalAborted and so
    // counts, as does an answered one. With A open and B, run inside it, just answered,
    // modalWindow() gives A, but here B still decides.
    const auto session = std::find_if(sessions.rbegin(), sessions.rend(),
        [this](const auto& open) { return open->window() && result(*open) != kModalAborted; });
    return session == sessions.rend() || isOrBelongsTo(&window, (*session)->window()) || window.worksWhenModal();
}

void Application::dispatchPendingEvents()
{
    // Goes on until a turn finds nothing. Work that posts itself anew each time would keep this
    // from returning.
    while (runOnceInDesktop(0))
        ;
}

bool Application::isMouseButtonDown(MouseButton button) const
{
    const Qt::MouseButton native = button == MouseButton::Left     ? Qt::LeftButton
                                   : button == MouseButton::Middle ? Qt::MiddleButton
                                                                   : Qt::RightButton;
    // The state after the events handled so far: a button whose release still waits in the queue
    // counts as down.
    return QGuiApplication::mouseButtons() & native;
}

Point Application::mousePixel() const
{
    // Counted from the primary screen's origin: with that at 1920, 0 a pointer at 2000, 300 gives
    // 80, 300. Left of it or above, the values are negative.
    const QPoint position = QCursor::pos() - primaryOrigin();
    return {double(position.x()), double(position.y())};
}

Point Application::mouseLocation() const
{
    const Point pixel = mousePixel();
    // The pixel is passed as a rectangle of one by one, first to find its screen and then to be
    // converted by that screen.
    return screenOfPixels({pixel.x, pixel.y, 1, 1}).toPoints({pixel.x, pixel.y, 1, 1}).origin();
}

} // namespace platform

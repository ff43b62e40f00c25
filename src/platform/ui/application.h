#pragma once

#include "platform/base/loop.h"
#include "platform/ui/window.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace platform {

// Main thread, before anything else of this folder. Returns an empty text, or what is missing in one sentence for the
// user. Without a display a run that needs no person works all the same.
std::string startApplication(int& argument_count, char** arguments, bool needs_person = true);

// A modal run: only its window, that window's children and windows that work when modal take input meanwhile.
// Painting, timers and posted work go on everywhere.
class ModalSession {
public:
    Window* window() const { return m_window.lock().get(); }

private:
    friend class Application;
    std::weak_ptr<Window> m_window;
    std::optional<int> m_code;
};

class ApplicationObserver {
public:
    virtual ~ApplicationObserver() = default;
    virtual void applicationDidBecomeActive() {}
    virtual void applicationDidResignActive() {}
};

inline constexpr int kModalAborted = -1000;

class Application {
public:
    // Starts the application without arguments when nobody has, as tests do.
    static Application& shared();

    // Until terminate(); returns its code.
    int run();
    void terminate(int code);
    bool isTerminating() const;

    const std::vector<Window*>& windows() const; // the visible ones, the front one first
    Window* keyWindow() const;
    Window* mainWindow() const;
    bool isActive() const; // one of our windows has the keyboard
    void activate();       // brings the key window to the front because the user has asked for it in another program
    void hide();           // miniaturises all windows: there is no other way back to them
    // The person logs out, or ends the computer. False keeps the session: the person wants to go on, or a disc is being
    // written.
    void setSessionEndHandler(std::function<bool()> mayEnd);
    void addObserver(std::shared_ptr<ApplicationObserver> observer); // not held

    // Returns the code of stopModal, or nothing when the window went away.
    std::optional<int> runModal(Window& window);
    // Ends the runs of this window, as soon as those that began inside them have ended. Nothing when it has none.
    void stopModal(Window& window, int code);
    std::shared_ptr<ModalSession> beginModal(Window& window);
    // Handles what is waiting and returns at once; the code when the session was stopped, kModalAborted when its window
    // went away.
    std::optional<int> runModalSession(ModalSession& session);
    void endModal(const std::shared_ptr<ModalSession>& session);
    Window* modalWindow() const; // of the innermost run
    bool takesInput(const Window& window) const;

    // Handles all events that are waiting.
    void dispatchPendingEvents();

    // Sees every event of the application before its windows do; returning true swallows it.
    Token addEventMonitor(std::function<bool(const Event&)> monitor);
    // Offers a shortcut to the menu bar, after the views.
    void setMenuKeyHandler(std::function<bool(const Event&)> handler);
    const Event* currentEvent() const; // null outside of events

    Point mouseLocation() const; // points of the screens
    Point mousePixel() const;
    uint32_t modifiersDown() const;
    bool isMouseButtonDown(MouseButton button) const;

private:
    std::optional<int> result(const ModalSession& session) const;
};

} // namespace platform

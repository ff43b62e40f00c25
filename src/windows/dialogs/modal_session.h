#pragma once

#include "foundation/threads/main_thread_progress.h"

#include <memory>

class LWindow;

namespace platform {
class ModalSession;
}

// A task on the main thread under a window, which alone takes input. There may be several on one window.
class LModalSession : public LMainThreadProgress {
public:
    explicit LModalSession(LWindow& window) : m_window(window) {}
    ~LModalSession() override { End(); }
    LModalSession(const LModalSession&) = delete;
    LModalSession& operator=(const LModalSession&) = delete;

    // A window that isn't there counts as a cancel, at once or as soon as it goes.
    void Begin();
    void End();

protected:
    // The window stays as it is, so that the person can see the task wind down.
    void Cancel() { m_cancelled = true; }

    // Only now can the person see anything that has changed.
    virtual void WillHandleEvents() {}

private:
    void HandleEvents() override;

    LWindow& m_window;
    std::shared_ptr<platform::ModalSession> m_session;
};

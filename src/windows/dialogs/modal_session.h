#pragma once

#include "foundation/threads/task_progress.h"

#include <chrono>
#include <functional>
#include <memory>
#include <span>

struct pollfd;
class LWindow;

namespace platform {
class ModalSession;
}

// Lets a long task run on the main thread: each question whether it was cancelled, and each wait, handles events
// meanwhile. Only the session's window takes input. There may be several on one window.
class LModalSession : public LTaskProgress {
public:
    explicit LModalSession(LWindow& window) : m_window(window) {}
    ~LModalSession() override { End(); }
    LModalSession(const LModalSession&) = delete;
    LModalSession& operator=(const LModalSession&) = delete;

    // A window that isn't there counts as a cancel, at once or as soon as it goes.
    void Begin();
    void End();

    bool IsCancelled() override;
    bool Wait(uint32_t milliseconds) override;
    LWaitResult WaitForSignal(const LSignalObject& signal, uint32_t milliseconds) override;
    LWaitResult WaitForPollSet(LPollSet& set, uint32_t milliseconds) override;

protected:
    // The window stays as it is, so that the person can see the task wind down.
    void Cancel() { m_cancelled = true; }

    // Only now can the person see anything that has changed.
    virtual void WillHandleEvents() {}

private:
    LWaitResult WaitFor(
        std::span<const pollfd> descriptors, const std::function<bool()>& is_ready, uint32_t milliseconds);
    void HandleEvents();

    LWindow& m_window;
    std::shared_ptr<platform::ModalSession> m_session;
    bool m_cancelled = false;
    std::chrono::steady_clock::time_point m_next_events; // a task may ask for each of 100,000 files
};

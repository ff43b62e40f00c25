#pragma once

#include "foundation/threads/task_progress.h"

#include <chrono>
#include <functional>
#include <span>

struct pollfd;

// Lets a long task run on the main thread: each question whether it was cancelled, and each wait, handles events
// meanwhile, so that workers reach the main thread.
class LMainThreadProgress : public LTaskProgress {
public:
    bool IsCancelled() override;
    bool Wait(uint32_t milliseconds) override;
    LWaitResult WaitForSignal(const LSignalObject& signal, uint32_t milliseconds) override;
    LWaitResult WaitForPollSet(LPollSet& set, uint32_t milliseconds) override;

protected:
    virtual void HandleEvents() = 0; // those that are waiting

    bool m_cancelled = false;

private:
    LWaitResult WaitFor(
        std::span<const pollfd> descriptors, const std::function<bool()>& is_ready, uint32_t milliseconds);

    std::chrono::steady_clock::time_point m_next_events; // a task may ask for each of 100,000 files
};

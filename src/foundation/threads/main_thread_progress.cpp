/*
 * Turns each wait of a task into rounds on the main thread: handle events, look for a cancel, test
 * whether the awaited thing is ready, then let the main loop run until something happens or time
 * is up. The public waits differ in what they watch and test, and share WaitFor.
 */
#include "foundation/threads/main_thread_progress.h"

#include "platform/base/loop.h"

#include <poll.h>

using std::chrono::steady_clock;

static constexpr std::chrono::milliseconds kBetweenEvents{2};

bool LMainThreadProgress::IsCancelled()
{
    if (steady_clock::now() >= m_next_events) {
        HandleEvents();
        // Counted from the end of the handling, so that the task gets its 2 milliseconds even when
        // the events took longer.
        m_next_events = steady_clock::now() + kBetweenEvents;
    }
    return m_cancelled;
}

bool LMainThreadProgress::Wait(uint32_t milliseconds)
{
    return WaitFor(
               {}, [] { return false; }, milliseconds) == LWaitResult::Cancelled;
}

LWaitResult LMainThreadProgress::WaitForSignal(const LSignalObject& signal, uint32_t milliseconds)
{
    const pollfd readable = {signal.Descriptor(), POLLIN, 0};
    return WaitFor(
        {&readable, 1}, [&signal] { return signal.IsSet(); }, milliseconds);
}

LWaitResult LMainThreadProgress::WaitForPollSet(LPollSet& set, uint32_t milliseconds)
{
    return WaitFor(
        set.Entries(), [&set] { return set.Test(); }, milliseconds);
}

LWaitResult LMainThreadProgress::WaitFor(
    std::span<const pollfd> descriptors, const std::function<bool()>& is_ready, uint32_t milliseconds)
{
    const auto end = steady_clock::now() + std::chrono::milliseconds(milliseconds);
    platform::Token watch;
    for (;;) {
        // Events come first because handling them may set m_cancelled. A cancel wins over a signal
        // that is ready, and a wait of 0 milliseconds still makes one full test.
        HandleEvents();
        if (m_cancelled)
            return LWaitResult::Cancelled;
        if (is_ready())
            return LWaitResult::Ready;
        // Rounded up: 0.4 milliseconds left count as 1, so the wait does not end early.
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - steady_clock::now()).count();
        if (left <= 0)
            return LWaitResult::TimedOut;
        // It only wakes the loop, once: a message box that opens meanwhile is not to be kept busy by it.
        if (!watch && !descriptors.empty())
            watch = platform::watchAny(descriptors, [&watch] { watch = nullptr; });
        platform::runOnce(uint32_t(left));
    }
}

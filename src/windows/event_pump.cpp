/*
 * Keeps events flowing while code waits, by running the loop in short slices and testing the
 * condition between them.
 */
#include "windows/event_pump.h"

#include "platform/ui/application.h"

#include <algorithm>
#include <chrono>

void LDispatchPendingEvents()
{
    platform::Application::shared().dispatchPendingEvents();
}

bool LRunLoopWaitUntil(const std::function<bool()>& condition, uint32_t milliseconds)
{
    using namespace std::chrono;
    // The condition may hang on another thread, which doesn't wake the loop.
    constexpr int64_t kLongestWait = 20;

    const auto end = steady_clock::now() + std::chrono::milliseconds(milliseconds);
    while (!condition()) {
        // Rounded up, so that 0.4 ms left waits 1 ms instead of spinning at 0. The clamp keeps an
        // end already passed from becoming a huge unsigned wait.
        const int64_t left = ceil<std::chrono::milliseconds>(end - steady_clock::now()).count();
        platform::runOnce(uint32_t(std::clamp(left, int64_t(0), kLongestWait)));
        LDispatchPendingEvents();
        // One last test, as the events just handled may have fulfilled the condition.
        if (steady_clock::now() >= end)
            return condition();
    }
    return true;
}

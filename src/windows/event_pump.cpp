#include "windows/event_pump.h"

#include "platform/ui/application.h"

#include <chrono>

void LDispatchPendingEvents()
{
    platform::Application::shared().dispatchPendingEvents();
}

bool LRunLoopWaitUntil(const std::function<bool()>& condition, uint32_t milliseconds)
{
    using namespace std::chrono;
    const auto end = steady_clock::now() + std::chrono::milliseconds(milliseconds);
    while (!condition()) {
        const auto left = ceil<std::chrono::milliseconds>(end - steady_clock::now()).count();
        if (left < 0 || !platform::runOnce(uint32_t(left)))
            return condition();
        LDispatchPendingEvents();
    }
    return true;
}

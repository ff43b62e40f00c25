/*
 * Measures one pass of a modal session that has nothing to do, and the way of one function through
 * the event loop.
 */
#include "platform/ui/application.h"

#include <benchmark/benchmark.h>

using namespace platform;

// What a long operation pays each time it asks whether it has been cancelled.
static void IdlePassOfAModalSession(benchmark::State& state)
{
    const auto window = std::make_shared<Window>(Rect{0, 0, 100, 100}, unsigned(kTitled));
    window->setContentView(std::make_shared<View>());
    const auto session = Application::shared().beginModal(*window);
    // Events from opening the window are handled here, so that the timed passes are idle ones.
    Application::shared().dispatchPendingEvents();
    for (auto _ : state)
        benchmark::DoNotOptimize(Application::shared().runModalSession(*session));
    Application::shared().endModal(session);
}
BENCHMARK(IdlePassOfAModalSession);

static void PostedFunction(benchmark::State& state)
{
    Application::shared();
    for (auto _ : state) {
        bool done = false;
        post([&done] { done = true; });
        // The posted function writes to a local variable, so the round must not end before it has
        // run.
        while (!done)
            runOnce(kNoLimit);
    }
}
BENCHMARK(PostedFunction);

/*
 * Lets four threads post work to the main thread while the window it is meant for is closed. The
 * posted work runs in the loop of waitUntil, so last and window are touched by one thread and need
 * no lock.
 */
#include "platform/base/loop.h"
#include "recorder.h"
#include "support/desktop.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

namespace {

using namespace platform;

// Work arrives in its order while windows come and go, and for windows that are gone it finds nothing.
TEST(DesktopThreads, PostWhileWindowsClose)
{
    Application::shared();
    constexpr int kWorkers = 4;
    constexpr int kPosts = 500;
    std::vector<int> last(kWorkers, -1);
    std::atomic<int> done = 0;
    std::vector<std::thread> workers;
    std::shared_ptr<Window> window = openWindow();
    const std::weak_ptr<Object> target = window;
    for (int worker = 0; worker < kWorkers; ++worker)
        workers.emplace_back([&, worker] {
            for (int i = 0; i < kPosts; ++i)
                post([&, worker, i, target] {
                    // Holds for each worker by itself; the work of different workers may mix.
                    EXPECT_EQ(last[worker], i - 1);
                    last[worker] = i;
                    if (const auto object = target.lock())
                        std::dynamic_pointer_cast<Window>(object)->setTitle(std::to_string(i));
                    // After 500 of the 2000 pieces the last lasting pointer goes, and the rest
                    // find the target expired.
                    if (++done == kPosts)
                        std::exchange(window, nullptr)->close();
                });
        });
    EXPECT_TRUE(desktop::waitUntil([&] { return done == kWorkers * kPosts; }));
    for (std::thread& worker : workers)
        worker.join();
    EXPECT_TRUE(target.expired());
}

} // namespace

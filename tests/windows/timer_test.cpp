/*
 * Checks that timers fire once, can be replaced and killed, may be used from several threads, and
 * that the wait loop they run in keeps its time limit.
 */
#include "windows/timer_owner.h"

#include "foundation/counters.h"
#include "support/desktop.h"
#include "windows/event_pump.h"

#include <gmock/gmock.h>
#include <thread>

namespace {

using testing::ElementsAre;

class Timers : public LTimerOwner {
public:
    // Kills the timers while fired and action, which OnTimer() uses, still exist.
    ~Timers() override { KillAllTimers(); }
    std::vector<int32_t> fired;
    std::function<void(int32_t)> action;
    void OnTimer(int32_t id) override
    {
        fired.push_back(id);
        if (action)
            action(id);
    }
};

TEST(Timer, FiresOnceForEachSetting)
{
    Timers timers;
    timers.SetTimer(1, 20);
    timers.SetTimer(2, 10);
    timers.SetTimer(3, 15);
    timers.SetTimer(4, 0);
    timers.SetTimer(-1, 0);
    timers.KillTimer(3);
    timers.KillTimer(99);
    // Setting an id again replaces its timer. So 4 fires first with no delay, then 1 after 20 ms
    // and 2 after 40; 3 was killed and -1 is never accepted.
    timers.SetTimer(2, 40); // later than 1
    EXPECT_TRUE(LRunLoopWaitUntil([&] { return timers.fired.size() == 3; }, 5000));
    EXPECT_THAT(timers.fired, ElementsAre(4, 1, 2));
    EXPECT_FALSE(LRunLoopWaitUntil([&] { return timers.fired.size() > 3; }, 60));
}

TEST(Timer, MayBeSetAgainAndDeletedWhereItFires)
{
    auto timers = std::make_unique<Timers>();
    int count = 0;
    timers->action = [&](int32_t id) {
        if (++count < 3)
            timers->SetTimer(id, 1);
        else
            std::exchange(timers, nullptr);
    };
    timers->SetTimer(7, 1);
    EXPECT_TRUE(LRunLoopWaitUntil([&] { return !timers; }, 5000));
    EXPECT_EQ(count, 3);
}

TEST(TimerThreads, AreSetAndKilledFromAnyThread)
{
    Timers timers;
    std::vector<std::thread> threads;
    for (int32_t id = 0; id < 4; ++id) {
        threads.emplace_back([&timers, id] {
            for (int i = 0; i < 200; ++i) {
                timers.SetTimer(id, uint32_t(i % 2));
                if (i % 3 == 0)
                    timers.KillTimer(id);
            }
            // The ids from 10 on are set once and never killed, so exactly four of them must fire,
            // however the others interleave.
            timers.SetTimer(10 + id, 1);
        });
    }
    LRunLoopWaitUntil([&] { return timers.fired.size() > 5; }, 50);
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_TRUE(LRunLoopWaitUntil(
        [&] { return std::count_if(timers.fired.begin(), timers.fired.end(), [](int id) { return id >= 10; }) == 4; },
        5000));
}

TEST(EventPump, AsksFirstAndGivesUpInTime)
{
    int asked = 0;
    // The condition is asked before the time is checked, so even a limit of 0 can succeed.
    EXPECT_TRUE(LRunLoopWaitUntil([&] { return ++asked == 1; }, 0));
    EXPECT_EQ(asked, 1);
    EXPECT_FALSE(LRunLoopWaitUntil([] { return false; }, 0));
    const uint32_t start = LGetMilliseconds();
    EXPECT_FALSE(LRunLoopWaitUntil(
        [] {
            platform::post([] {}); // keeps the loop busy
            return false;
        },
        30));
    // Leaves one millisecond for rounding.
    EXPECT_GE(LGetMilliseconds() - start, 29u);
}

} // namespace

/*
 * Checks the signal, the set that waits for several signals, and the progress classes whose waits
 * build on them. A signal stays set for all who ask until it is reset, so no wait uses it up. The
 * last test follows progress reports from nested parts up to the whole.
 */
#include "foundation/threads/signal.h"
#include "foundation/threads/task_progress.h"

#include <csignal>
#include <gtest/gtest.h>
#include <pthread.h>
#include <thread>

using namespace std::chrono_literals;

TEST(Signal, StaysSetUntilReset)
{
    LSignalObject signal, other;
    EXPECT_FALSE(signal.IsSet());
    signal.Set();
    signal.Set();
    EXPECT_TRUE(signal.IsSet());
    EXPECT_TRUE(signal.IsSet());
    // A signal that was never set still returns from its wait, because the other one is set.
    EXPECT_TRUE(other.WaitEither(signal, kNoTimeLimit));
    signal.Reset();
    EXPECT_FALSE(signal.Wait(1));
    EXPECT_FALSE(other.WaitEither(signal, 0));

    for (int i = 0; i < 100'000; i++)
        signal.Set(); // more than a pipe holds
    // A single Reset must undo any number of calls to Set.
    signal.Reset();
    EXPECT_FALSE(signal.IsSet());
}

TEST(Signal, WakesThoseWhoWait)
{
    LSignalObject signal;
    std::thread setter([&] {
        std::this_thread::sleep_for(5ms);
        signal.Set();
    });
    EXPECT_TRUE(signal.Wait(kNoTimeLimit));
    setter.join();
}

TEST(Signal, WaitsOnAfterAnInterruption)
{
    // Without a handler SIGUSR1 would end the process. This one does nothing, but its arrival
    // breaks off a blocking system call, and the wait must then go on.
    struct sigaction interrupt = {};
    interrupt.sa_handler = [](int) {};
    sigaction(SIGUSR1, &interrupt, nullptr);

    LSignalObject signal;
    // The capture is evaluated in the thread that creates the lambda, so the interruptions go to
    // the thread that waits below.
    std::thread interrupter([&, waiter = pthread_self()] {
        for (int i = 0; i < 5; i++) {
            std::this_thread::sleep_for(2ms);
            pthread_kill(waiter, SIGUSR1);
        }
        signal.Set();
    });
    EXPECT_TRUE(signal.Wait(kNoTimeLimit));
    interrupter.join();
}

TEST(PollSet, TellsWhatIsReady)
{
    LPollSet set;
    EXPECT_FALSE(set.Wait(kNoTimeLimit)); // nothing could ever end this wait

    LSignalObject first, second;
    set.Add(first);
    // Add returns the place in the set, by which IsReady is asked after the wait.
    const size_t index = set.Add(second);
    EXPECT_FALSE(set.Test());
    second.Set();
    EXPECT_TRUE(set.Wait(kNoTimeLimit));
    EXPECT_FALSE(set.IsReady(0));
    EXPECT_TRUE(set.IsReady(index));
}

TEST(TaskProgress, WaitsWithoutAListener)
{
    LNullTaskProgress progress;
    LSignalObject signal;
    LPollSet set;
    EXPECT_FALSE(progress.Wait(0));
    // An empty set can never become ready, and this progress can't be cancelled, so the wait gives
    // up at once where it would hang.
    EXPECT_EQ(progress.WaitForPollSetForever(set), LWaitResult::TimedOut);
    set.Add(signal);
    EXPECT_EQ(progress.WaitForSignal(signal, 1), LWaitResult::TimedOut);
    signal.Set();
    EXPECT_EQ(progress.WaitForSignalForever(signal), LWaitResult::Ready);
    EXPECT_EQ(progress.WaitForPollSetForever(set), LWaitResult::Ready);
}

TEST(TaskProgress, MapsPartsOntoTheWhole)
{
    struct : LNullTaskProgress {
        void SetText(std::string_view text, int line) override { told += LFormat("%d %s, ", line, text); }
        void SetProgress(double fraction) override { told += LFormat("%.3f, ", fraction); }
        void SetIndeterminate() override { told += "indeterminate, "; }
        std::string told;
    } whole;
    LForwardingTaskProgress forwarding(whole);
    // This part covers 0.25 to 0.75 of the whole, so its 0.5 arrives as 0.25 + 0.5 * 0.5 = 0.5.
    // The inner part's 0.5 is 0.75 of this one and arrives as 0.625. Each level also moves texts
    // down one line.
    LSubTaskProgress part(forwarding, 0.25, 0.5);
    LSubTaskProgress part_of_part(part, 0.5, 0.5);

    part.SetProgress(0.5);
    part_of_part.SetProgress(0.5);
    part.SetIndeterminate();
    part.SetTextF(0, "%d files", 3);
    part_of_part.SetText("one", 0);
    forwarding.SetIndeterminate();
    // "indeterminate" appears once: the part keeps its own to itself, while the forwarding object
    // passes it on.
    EXPECT_EQ(whole.told, "0.500, 0.625, 1 3 files, 2 one, indeterminate, ");
}

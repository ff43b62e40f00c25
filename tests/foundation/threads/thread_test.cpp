/*
 * Checks the worker threads: starting, stopping, cancelled waits, priorities and the list that
 * owns detached threads. Worker runs a given function and hands it the thread, so each test can
 * watch a cancel from inside. Signals keep the test and the thread in step, and many short rounds
 * try different moments for the end.
 */
#include "foundation/threads/detached_thread.h"
#include "foundation/threads/thread.h"

#include <atomic>
#include <gtest/gtest.h>

namespace {

// Runs a function that gets the thread itself as its progress.
class Worker : public LThread {
public:
    explicit Worker(std::function<void(LThread&)> work) : m_work(std::move(work)) {}
    // The thread must have ended before m_work is destroyed. The base destructor runs after that,
    // which would be too late to wait.
    ~Worker() override { StopAndWait(); }

protected:
    void Run() override { m_work(*this); }

private:
    std::function<void(LThread&)> m_work;
};

void RunUntilStopped(LThread& thread)
{
    thread.WaitForCancel();
}

} // namespace

TEST(WorkerThreads, RunOnceAndStartAgain)
{
    std::atomic<int> runs = 0;
    LSignalObject begun;
    Worker worker([&](LThread& self) {
        runs++;
        EXPECT_FALSE(LIsMainThread());
        EXPECT_FALSE(self.IsCancelled());
        begun.Set();
        self.WaitForCancel();
        EXPECT_TRUE(self.IsCancelled());
    });
    worker.RequestStop(); // forgotten by the start
    for (int i = 1; i <= 3; i++) {
        EXPECT_TRUE(worker.Start());
        EXPECT_TRUE(worker.Start()); // does nothing: it runs
        EXPECT_TRUE(worker.IsRunning());
        begun.Wait(kNoTimeLimit);
        // The signal stays set, so without this the next round would not wait for its own run to
        // begin.
        begun.Reset();
        worker.RequestStop();
        // Once this signal is set, IsRunning must be false and a new start possible.
        EXPECT_TRUE(worker.Finished().Wait(kNoTimeLimit));
        EXPECT_FALSE(worker.IsRunning());
        EXPECT_EQ(runs, i);
    }
}

// The owner may go at any moment, before, while and after Run does its work.
TEST(WorkerThreads, EndWithTheirOwner)
{
    // The remainders by 3 and by 2 combine into six patterns: stop, wait or neither, each with and
    // without a second start.
    for (int i = 0; i < 300; i++) {
        std::atomic<int> runs = 0;
        {
            Worker worker([&](LThread&) { runs++; });
            worker.Start();
            if (i % 3 == 0)
                worker.RequestStop();
            if (i % 3 == 1)
                worker.Finished().Wait(kNoTimeLimit);
            if (i % 2 == 0)
                worker.Start();
        }
        // A thread that was started runs its work even if the stop comes first. The counter stands
        // outside the block because it must outlive the worker.
        EXPECT_GE(runs, 1);
    }
}

TEST(WorkerThreads, CancelTheirWaits)
{
    LSignalObject event, may_stop;
    LPollSet set;
    set.Add(event);
    Worker worker([&](LThread& self) {
        // More often than a set had room for, if anything stayed in it.
        for (int i = 0; i < 300; i++)
            EXPECT_EQ(self.WaitForPollSet(set, 0), LWaitResult::TimedOut);
        event.Set();
        EXPECT_EQ(self.WaitForPollSetForever(set), LWaitResult::Ready);
        EXPECT_TRUE(set.IsReady(0));
        EXPECT_EQ(self.WaitForSignalForever(event), LWaitResult::Ready);
        may_stop.Set();
        self.WaitForCancel();
        // A cancel goes before a signal: the event is still set, yet both waits report Cancelled.
        EXPECT_EQ(self.WaitForPollSet(set, 0), LWaitResult::Cancelled);
        EXPECT_EQ(self.WaitForSignalForever(event), LWaitResult::Cancelled);
    });
    worker.Start();
    // Stopping earlier could cancel the waits that are expected to be ready.
    may_stop.Wait(kNoTimeLimit);
    worker.StopAndWait();
    // Only the event is left in the set, so the waits have taken out whatever they added for the
    // cancel.
    EXPECT_EQ(set.Entries().size(), 1u);
}

TEST(WorkerThreads, PassTheirPriorityOn)
{
    EXPECT_EQ(LGetThreadPriority(), kNormalPriority);
    int first = 0, second = 0;
    Worker worker([&](LThread& self) {
        first = LGetThreadPriority();
        self.SetPriority(kRealTimePriority);
        second = LGetThreadPriority();
        self.SetPriority(4);
    });
    worker.Start(40);
    // This wait also makes it right to read the plain integers that the thread has written.
    worker.StopAndWait();
    EXPECT_EQ(first, 40);
    EXPECT_EQ(second, kRealTimePriority);
    // The last priority set from inside can still be asked for after the end.
    EXPECT_EQ(worker.Priority(), 4);
}

TEST(DetachedThreads, GoWhenTheirWorkIsDone)
{
    struct Guest : Worker {
        // Counts its living objects, so the test can see when the list has deleted them.
        Guest(std::atomic<int>& alive, std::function<void(LThread&)> work) : Worker(std::move(work)), m_alive(alive)
        {
            m_alive++;
        }
        ~Guest() override
        {
            // The count falls only after this has returned, so zero means that no guest's work is
            // running any more.
            StopAndWait();
            m_alive--;
        }
        std::atomic<int>& m_alive;
    };

    std::atomic<int> alive = 0;
    for (int round = 0; round < 20; round++) {
        LDetachedThreadList threads;
        for (int i = 0; i < 10; i++)
            EXPECT_TRUE(threads.Start(std::make_unique<Guest>(alive, [](LThread&) {})));
        // The list must delete finished threads by itself, since nothing here asks it to.
        while (alive > 0) // without any help
            std::this_thread::yield();

        // Every second guest ends only when it is stopped, so the list holds finished and waiting
        // threads together.
        for (int i = 0; i < 10; i++)
            threads.Start(std::make_unique<Guest>(
                alive, i % 2 ? RunUntilStopped : [](LThread&) {}));
        // In even rounds the list's destructor has to stop and delete the guests.
        if (round % 2)
            threads.StopAndDeleteAll();
    }
    EXPECT_EQ(alive, 0);
}

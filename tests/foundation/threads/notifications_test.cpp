/*
 * Checks that messages posted by worker threads arrive on the main thread, in order and only while
 * its loop runs. Senders hold a receiver's address, not the receiver, so they can go on posting
 * after it has gone. RunLoopUntilIdle stands for the program's main loop and delivers what has
 * been queued.
 */
#include "foundation/threads/notifications.h"

#include "foundation/texts/format.h"
#include "platform/base/loop.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

namespace {

struct Receiver : LQueuedNotifyDataHandler {
    void OnNotifyData(int32_t code, const void* data, int64_t length_or_number) override
    {
        EXPECT_TRUE(platform::isMainThread());
        // A bare code comes with null data, and the last argument is then a number, not a length,
        // so it must not be used to read bytes.
        const std::string_view bytes(static_cast<const char*>(data), data ? length_or_number : 0);
        received += LFormat("%d %s %d, ", code, bytes, length_or_number);
        count++;
    }
    std::string received;
    int count = 0;
};

void RunLoopUntilIdle()
{
    while (platform::runOnce(0)) {
    }
}

} // namespace

TEST(NotificationThreads, DeliverInOrder)
{
    Receiver receiver;
    std::thread([to = receiver.Address()] {
        std::string buffer = "first";
        LPostQueuedNotifyData(to, 1, buffer.data(), buffer.size());
        // The buffer is overwritten right after the post, so "first" can arrive only if the post
        // made a copy.
        buffer = "other";
        LPostQueuedNotifyData(to, 2, buffer.data(), buffer.size());
        LPostQueuedNotifyCode(to, 7, 42);
        LPostQueuedNotifyCode(to, 7, 42);
    }).join();
    LPostQueuedNotifyData(nullptr, 1, "x", 1);
    EXPECT_EQ(receiver.received, "");
    RunLoopUntilIdle();
    EXPECT_EQ(receiver.received, "1 first 5, 2 other 5, 7  42, 7  42, ");

    LPostQueuedNotifyCode(receiver.Address(), 8);
    // Code 8 is already queued, but the release comes before its delivery. Neither it nor code 9
    // may arrive, so the count stays at 4.
    receiver.ReleaseImpl();
    LPostQueuedNotifyCode(receiver.Address(), 9);
    RunLoopUntilIdle();
    EXPECT_EQ(receiver.count, 4);
}

// Workers go on posting while receivers come and go.
TEST(NotificationThreads, OutliveTheirReceiver)
{
    for (int round = 0; round < 50; round++) {
        auto receiver = std::make_unique<Receiver>();
        std::atomic<int> posted = 0;
        std::vector<std::thread> workers;
        for (int i = 0; i < 4; i++) {
            // The address is copied into the thread because the receiver is deleted while the
            // workers may still be posting.
            workers.emplace_back([&, to = receiver->Address()] {
                for (int k = 0; k < 100; k++) {
                    LPostQueuedNotifyData(to, 1, &k, sizeof k);
                    posted++;
                }
            });
        }
        // Half of the 400 posts are enough; the others may then meet a receiver that has gone.
        while (posted < 200)
            platform::runOnce(0);
        receiver.reset();
        RunLoopUntilIdle();
        for (std::thread& worker : workers)
            worker.join();
        RunLoopUntilIdle();
    }
}

TEST(NotificationThreads, WakeTheMainThread)
{
    struct : LThreadQueuedNotify {
        void OnNotify() override { count++; }
        int count = 0;
    } notify;
    // On the main thread Post calls OnNotify before it returns. From another thread the call waits
    // for the loop, and two posts give two calls.
    notify.Post();
    EXPECT_EQ(notify.count, 1);
    std::thread([&] {
        notify.Post();
        notify.Post();
    }).join();
    EXPECT_EQ(notify.count, 1);
    RunLoopUntilIdle();
    EXPECT_EQ(notify.count, 3);
}

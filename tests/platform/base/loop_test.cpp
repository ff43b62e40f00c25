/*
 * Drives the main loop by hand and checks which callbacks run, in what order and on which thread.
 * Posts, timers and watched descriptors all feed runOnce, which runs one callback and returns
 * true, or returns false when nothing came due within the given milliseconds. A timer or watch
 * lives as long as its Token, so the tests keep the tokens they need and drop the others.
 * Callbacks run on the main thread, which is why they can change the tests' local variables
 * without a lock.
 */
#include "platform/base/loop.h"

#include <atomic>
#include <chrono>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <poll.h>
#include <string>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

// A byte from Write keeps ends[0] readable until Read takes it out, so a test decides how long a
// watch has something to report.
struct Pipe {
    Pipe() { EXPECT_EQ(pipe(ends), 0); }
    ~Pipe()
    {
        close(ends[0]);
        close(ends[1]);
    }
    void Write() { EXPECT_EQ(write(ends[1], "x", 1), 1); }
    void Read()
    {
        char byte;
        EXPECT_EQ(read(ends[0], &byte, 1), 1);
    }
    int ends[2];
};

bool IsDue()
{
    // The timeout of 0 makes this a look at the present state, without waiting and without running
    // a callback.
    pollfd loop = {platform::loopDescriptor(), POLLIN, 0};
    return poll(&loop, 1, 0) == 1;
}

} // namespace

TEST(LoopThreads, RunsPostsInOrderAlsoInsideARunningOne)
{
    std::string order;
    platform::post([&] {
        order += "(";
        // The inner loop takes a, b and c while the outer post is still running, and stops when
        // none is left. The closing bracket therefore comes last, and one outer runOnce accounts
        // for all four posts.
        while (platform::runOnce(0)) {
        }
        order += ")";
    });
    for (char name : {'a', 'b', 'c'})
        platform::post([&order, name] { order += name; });
    EXPECT_TRUE(platform::runOnce(0));
    EXPECT_EQ(order, "(abc)");
    EXPECT_FALSE(platform::runOnce(0));
}

TEST(LoopThreads, TakesPostsAndTimersFromManyThreads)
{
    constexpr int kThreads = 8;
    constexpr int kEach = 500;
    // Just the callbacks touch these counters, on the main thread. The threads themselves write to
    // timers, each to its own element.
    std::vector<int> next(kThreads);
    int posts = 0;
    int fired = 0;
    std::vector<platform::Token> timers(kThreads);
    std::vector<std::thread> threads;
    for (int t = 0; t < kThreads; ++t) {
        threads.emplace_back([&, t] {
            // The token goes into a vector that outlives the thread; if it ended with the thread,
            // the timer could be cancelled before it fired.
            timers[t] = platform::timer(1, [&] { ++fired; });
            for (int i = 0; i < kEach; ++i) {
                platform::timer(60'000, [] {}); // cancelled at once
                platform::post([&, t, i] {
                    EXPECT_TRUE(platform::isMainThread());
                    // Posts of one thread must arrive in the order they were made; nothing is
                    // asked about the order between threads.
                    EXPECT_EQ(next[t]++, i);
                    ++posts;
                });
            }
            EXPECT_FALSE(platform::isMainThread());
        });
    }
    // Waits for 8 * 500 = 4000 posts and 8 timers. The long timeout is used up only if something
    // got lost.
    while (posts < kThreads * kEach || fired < kThreads)
        ASSERT_TRUE(platform::runOnce(5000));
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_FALSE(platform::runOnce(0));
}

TEST(Loop, FiresTimersByDueTimeOnce)
{
    std::string order;
    const auto start = std::chrono::steady_clock::now();
    platform::Token late = platform::timer(40, [&] { order += "late "; });
    platform::Token early = platform::timer(10, [&] { order += "early "; });
    platform::Token cancelled = platform::timer(5, [&] { order += "cancelled "; });
    cancelled = nullptr;
    EXPECT_FALSE(platform::runOnce(0));
    while (platform::runOnce(100)) {
    }
    EXPECT_EQ(order, "early late ");
    // The loop above returns true at about 10 ms and 40 ms, then waits 100 ms in vain: at least
    // 140 ms in all.
    EXPECT_GE(std::chrono::steady_clock::now() - start, 140ms);
}

TEST(Loop, WatchesADescriptorForSeveralAndUntilTheTokenEnds)
{
    Pipe pipe;
    int first = 0;
    int second = 0;
    platform::Token kept = platform::watchReadable(pipe.ends[0], [&] { ++first; });
    // Declared before the watch is made, so that the callback can end its own watch while it is
    // running.
    platform::Token dropped;
    dropped = platform::watchReadable(pipe.ends[0], [&] {
        ++second;
        dropped = nullptr;
    });
    EXPECT_FALSE(platform::runOnce(0));
    pipe.Write();
    // The byte stays unread, so the descriptor is ready on each turn. Of the four turns the
    // dropped watch gets one and the kept watch the other three.
    for (int i = 0; i < 4; ++i)
        EXPECT_TRUE(platform::runOnce(0));
    EXPECT_EQ(second, 1);
    EXPECT_EQ(first, 3);
    pipe.Read();
    EXPECT_FALSE(platform::runOnce(0));
}

TEST(Loop, GivesEverySourceItsTurn)
{
    Pipe pipe;
    pipe.Write();
    int reads = 0;
    bool ended = false;
    platform::Token watch = platform::watchReadable(pipe.ends[0], [&] { ++reads; });
    // Each run posts the function again, so a loop that preferred posts would never reach the
    // timer that ends this. The copies refer to this variable, which must outlive them.
    std::function<void()> again = [&] {
        if (!ended)
            platform::post(again);
    };
    platform::post(again);
    platform::Token timer = platform::timer(0, [&] { ended = true; });
    for (int i = 0; i < 100; ++i)
        EXPECT_TRUE(platform::runOnce(0));
    EXPECT_TRUE(ended);
    EXPECT_GT(reads, 10);
}

// As a desktop's loop does it: it looks at the one descriptor, and calls dispatch when that is readable.
TEST(Loop, ShowsWhatIsDueInItsDescriptor)
{
    EXPECT_FALSE(IsDue());
    std::string order;
    platform::post([&] { order += "post "; });
    EXPECT_TRUE(IsDue());
    platform::dispatch();
    EXPECT_FALSE(IsDue());

    platform::Token timer = platform::timer(1, [&] { order += "timer "; });
    // The timer falls due while nobody runs the loop, so the descriptor has to become readable
    // through the passing of time alone.
    std::this_thread::sleep_for(5ms);
    EXPECT_TRUE(IsDue());
    platform::dispatch();
    EXPECT_FALSE(IsDue());
    EXPECT_EQ(order, "post timer ");
}

TEST(LoopThreads, ReportsAnExceptionalConditionOnceDealtWith)
{
    const int listener = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    ASSERT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(listener, 1), 0);
    // Port 0 let the system choose a free port; this fetches the chosen one for connect.
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    const int sender = socket(AF_INET, SOCK_STREAM, 0);
    ASSERT_EQ(connect(sender, reinterpret_cast<sockaddr*>(&address), size), 0);
    const int receiver = accept(listener, nullptr, nullptr);

    std::string urgent;
    platform::Token watch = platform::watchPriority(receiver, [&] {
        char byte;
        ASSERT_EQ(recv(receiver, &byte, 1, MSG_OOB), 1);
        urgent += byte;
    });
    EXPECT_FALSE(platform::runOnce(10));
    // The second byte shows that the watch reports again after the first has been received.
    for (const char* byte : {"a", "b"}) {
        ASSERT_EQ(send(sender, byte, 1, MSG_OOB), 1);
        EXPECT_TRUE(platform::runOnce(5000));
    }
    EXPECT_EQ(urgent, "ab");
    // The watch ends before its descriptor is closed, as the system may give the same number to
    // another file.
    watch = nullptr;
    for (int descriptor : {listener, sender, receiver})
        close(descriptor);
}

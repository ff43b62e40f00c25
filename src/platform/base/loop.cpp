/*
 * Runs the main thread's work piece by piece from a single epoll descriptor. An eventfd counts the
 * posted functions, a timerfd is set to the earliest timer, and watched descriptors are registered
 * under numbers of their own. handleOne() waits for an event, take() turns its source into a
 * function under m_lock, and that function runs once the lock is released. Tokens call
 * cancelTimer() or endWatch() when their last copy goes, which changes the same maps under the
 * same lock.
 */
#include "platform/base/loop.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <deque>
#include <fcntl.h>
#include <map>
#include <mutex>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/timerfd.h>
#include <unistd.h>

namespace platform {

namespace {

using Function = std::function<void()>;
using Clock = std::chrono::steady_clock;

// What epoll tells about a descriptor that is ready: one of these two, or the number of a watch.
constexpr uint64_t kPosts = 0;
constexpr uint64_t kTimers = 1;

struct Timer {
    uint64_t number;
    std::shared_ptr<Function> fired;
};

struct Watch {
    int descriptor;
    std::shared_ptr<Function> ready;
};

class Loop {
public:
    Loop();

    void post(Function work);
    Token addTimer(uint32_t milliseconds, Function fired);
    Token addWatch(int descriptor, Function ready);
    bool handleOne(uint32_t milliseconds);
    int descriptor() const { return m_epoll; }

private:
    std::shared_ptr<Function> take(uint64_t source);
    std::shared_ptr<Function> takePost();
    std::shared_ptr<Function> takeTimer();
    void cancelTimer(Clock::time_point due, uint64_t number);
    void endWatch(uint64_t number);
    void setAlarm();
    bool listen(int descriptor, uint64_t source);

    const int m_epoll = epoll_create1(EPOLL_CLOEXEC);
    const int m_posted = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK | EFD_SEMAPHORE); // counts m_posts
    const int m_alarm = timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK);

    std::mutex m_lock; // never held while a function of a caller runs or is destroyed
    std::deque<Function> m_posts;
    // Sorted, so begin() is the next one due; timers with the same time keep the order in which
    // they were added.
    std::multimap<Clock::time_point, Timer> m_timers;
    std::map<uint64_t, Watch> m_watches;
    // Counted up before use: the first number is 2, which can't be mistaken for kPosts or kTimers.
    uint64_t m_last_number = kTimers;
};

Loop::Loop()
{
    listen(m_posted, kPosts);
    listen(m_alarm, kTimers);
}

bool Loop::listen(int descriptor, uint64_t source)
{
    epoll_event event = {.events = EPOLLIN, .data = {.u64 = source}};
    return epoll_ctl(m_epoll, EPOLL_CTL_ADD, descriptor, &event) == 0;
}

void Loop::post(Function work)
{
    // Queue and count change under one lock, so takePost() finds an entry for each count it reads.
    std::lock_guard guard(m_lock);
    m_posts.push_back(std::move(work));
    eventfd_write(m_posted, 1);
}

Token Loop::addTimer(uint32_t milliseconds, Function fired)
{
    auto function = std::make_shared<Function>(std::move(fired));
    const Clock::time_point due = Clock::now() + std::chrono::milliseconds(milliseconds);
    std::lock_guard guard(m_lock);
    const uint64_t number = ++m_last_number;
    m_timers.emplace(due, Timer{number, function});
    setAlarm();
    // The map owns the function, not the Token. Once the timer has fired, cancelTimer() finds no
    // entry and does nothing.
    return Token(function.get(), [this, due, number](void*) { cancelTimer(due, number); });
}

void Loop::cancelTimer(Clock::time_point due, uint64_t number)
{
    // Declared before the guard and so destroyed after it: what the function has captured may
    // include another Token, whose end takes m_lock again.
    std::shared_ptr<Function> cancelled;
    std::lock_guard guard(m_lock);
    auto [timer, end] = m_timers.equal_range(due);
    while (timer != end && timer->second.number != number)
        ++timer;
    if (timer == end)
        return;
    cancelled = std::move(timer->second.fired);
    m_timers.erase(timer);
    setAlarm();
}

// Setting it also clears an alarm that has gone off.
void Loop::setAlarm()
{
    // Left all zero, it turns the alarm off. A timer due at 12.25 s gives 12 and 250000000; a time
    // already past goes off at once.
    itimerspec alarm = {};
    if (!m_timers.empty()) {
        const auto due = m_timers.begin()->first.time_since_epoch();
        const auto seconds = std::chrono::floor<std::chrono::seconds>(due);
        alarm.it_value = {.tv_sec = seconds.count(), .tv_nsec = (due - seconds).count()};
    }
    timerfd_settime(m_alarm, TFD_TIMER_ABSTIME, &alarm, nullptr);
}

Token Loop::addWatch(int descriptor, Function ready)
{
    // epoll takes a descriptor once only, and several may watch the same one.
    const int own = fcntl(descriptor, F_DUPFD_CLOEXEC, 0);
    if (own < 0)
        return nullptr;
    auto function = std::make_shared<Function>(std::move(ready));
    std::lock_guard guard(m_lock);
    const uint64_t number = ++m_last_number;
    // Regular files end here, because epoll refuses them; the caller then gets an empty Token.
    if (!listen(own, number)) {
        close(own);
        return nullptr;
    }
    m_watches.emplace(number, Watch{own, function});
    return Token(function.get(), [this, number](void*) { endWatch(number); });
}

void Loop::endWatch(uint64_t number)
{
    std::shared_ptr<Function> ended;
    std::lock_guard guard(m_lock);
    auto watch = m_watches.find(number);
    ended = std::move(watch->second.ready);
    // Closing alone wouldn't do: epoll goes by the open file, which the caller's own descriptor
    // still keeps open.
    epoll_ctl(m_epoll, EPOLL_CTL_DEL, watch->second.descriptor, nullptr);
    close(watch->second.descriptor);
    m_watches.erase(watch);
}

std::shared_ptr<Function> Loop::takePost()
{
    eventfd_t one;
    // Each read takes 1 off the count, so with three posts waiting m_posted stays readable for the
    // other two.
    if (eventfd_read(m_posted, &one) != 0)
        return nullptr;
    auto work = std::make_shared<Function>(std::move(m_posts.front()));
    m_posts.pop_front();
    return work;
}

std::shared_ptr<Function> Loop::takeTimer()
{
    std::shared_ptr<Function> fired;
    if (!m_timers.empty() && m_timers.begin()->first <= Clock::now()) {
        fired = std::move(m_timers.begin()->second.fired);
        m_timers.erase(m_timers.begin());
    }
    // Also needed when nothing was due: an alarm that has gone off stays readable until it is set
    // again, and epoll would keep reporting it.
    setAlarm();
    return fired;
}

// Null when the source was cancelled after epoll had reported it.
std::shared_ptr<Function> Loop::take(uint64_t source)
{
    std::lock_guard guard(m_lock);
    if (source == kPosts)
        return takePost();
    if (source == kTimers)
        return takeTimer();
    auto watch = m_watches.find(source);
    // A shared copy, so that a function may drop the Token of its own watch while it runs.
    return watch == m_watches.end() ? nullptr : watch->second.ready;
}

bool Loop::handleOne(uint32_t milliseconds)
{
    const Clock::time_point start = Clock::now();
    for (;;) {
        int wait = -1;
        if (milliseconds != kNoLimit) {
            const auto left = start + std::chrono::milliseconds(milliseconds) - Clock::now();
            // Rounded up, as 0.3 ms cut to 0 would make the loop spin until the time is up. Below
            // 0 becomes 0, because epoll_wait() takes -1 as no limit.
            const int64_t left_ms = std::chrono::ceil<std::chrono::milliseconds>(left).count();
            wait = int(std::clamp<int64_t>(left_ms, 0, INT32_MAX));
        }
        // One event at a time: the kernel then gives each source its turn.
        epoll_event event;
        const int count = epoll_wait(m_epoll, &event, 1, wait);
        if (count > 0) {
            if (std::shared_ptr<Function> function = take(event.data.u64)) {
                (*function)();
                return true;
            }
        } else if (count == 0 || errno != EINTR) {
            return false;
        }
    }
}

// Lives as long as the process: other threads may post while it exits.
Loop& theLoop()
{
    static Loop& loop = *new Loop;
    return loop;
}

bool (*run_once_elsewhere)(uint32_t) = nullptr;

} // namespace

bool isMainThread()
{
    // On Linux the first thread's number equals that of the process. Each thread asks once and
    // keeps the answer.
    thread_local const bool is_main = gettid() == getpid();
    return is_main;
}

void post(std::function<void()> work)
{
    theLoop().post(std::move(work));
}

Token timer(uint32_t milliseconds, std::function<void()> fired)
{
    return theLoop().addTimer(milliseconds, std::move(fired));
}

Token watchReadable(int descriptor, std::function<void()> ready)
{
    return theLoop().addWatch(descriptor, std::move(ready));
}

bool runOnce(uint32_t milliseconds)
{
    return run_once_elsewhere ? run_once_elsewhere(milliseconds) : theLoop().handleOne(milliseconds);
}

int loopDescriptor()
{
    return theLoop().descriptor();
}

void dispatch()
{
    // Goes to theLoop() directly, since runOnce() may lead into the desktop's loop, from which
    // this is called. With 0 it doesn't wait.
    theLoop().handleOne(0);
}

void setRunOnce(bool (*run)(uint32_t milliseconds))
{
    run_once_elsewhere = run;
}

} // namespace platform

/*
 * Runs the work of a derived class on a std::thread that can be stopped, awaited and started
 * again. Start launches Main, which calls Run, clears m_running, sets m_finished and last calls
 * m_at_end; StopAndWait sets m_stop, waits for m_finished and joins. WaitForSignal and
 * WaitForPollSet watch m_stop along with what they are given, so a request to stop wakes a waiting
 * task. m_lock guards the handle, the running state and the priority.
 */
#include "foundation/threads/thread.h"

#include "platform/base/crash_reports.h"
#include "platform/base/loop.h"

#include <algorithm>
#include <cstdlib>
#include <cxxabi.h>
#include <memory>
#include <sched.h>
#include <string>
#include <system_error>
#include <typeinfo>
#include <utility>

namespace {

thread_local const LThread* t_current = nullptr;

// Without the spaces of names around it.
std::string NameOfClass(const LThread& thread)
{
    int status = 0;
    const std::unique_ptr<char, decltype(&free)> name(
        abi::__cxa_demangle(typeid(thread).name(), nullptr, nullptr, &status), free);
    // "(anonymous namespace)::ThreadedTask" becomes "ThreadedTask". Without a colon rfind gives
    // npos, and npos + 1 is 0, so the whole name stays.
    const std::string_view whole = name ? name.get() : "";
    return std::string(whole.substr(whole.rfind(':') + 1));
}

// For debuggers and reports of crashes.
void RegisterThreadName(std::string name)
{
    // Linux takes 15 bytes and a closing zero; pthread_setname_np refuses a longer name instead of
    // cutting it.
    constexpr size_t kLongest = 15;
    name.resize(std::min(name.size(), kLongest));
    pthread_setname_np(pthread_self(), name.c_str());
}

void ApplyPriority(std::thread& thread, int priority)
{
    const bool real_time = priority == kRealTimePriority;
    const int policy = real_time ? SCHED_RR : SCHED_OTHER;
    const sched_param parameters = {real_time ? sched_get_priority_min(policy) : 0};
    pthread_setschedparam(thread.native_handle(), policy, &parameters);
}

} // namespace

bool LIsMainThread()
{
    return platform::isMainThread();
}

int LGetThreadPriority()
{
    return t_current ? t_current->Priority() : kNormalPriority;
}

LThread::~LThread()
{
    StopAndWait();
}

bool LThread::Start(int priority)
{
    // Held until m_running is set: a Run that ends at once waits for the lock in Main, so its
    // false comes after the true.
    std::lock_guard guard(m_lock);
    if (m_running)
        return true;
    if (m_stop.Descriptor() < 0 || m_finished.Descriptor() < 0)
        return false; // it could not be stopped
    // A run that ended by itself leaves its handle joinable, and assigning to a joinable
    // std::thread terminates the program.
    if (m_thread.joinable())
        m_thread.join();
    m_stop.Reset();
    m_finished.Reset();
    m_priority = priority;
    try {
        m_thread = std::thread(&LThread::Main, this);
    } catch (const std::system_error&) {
        return false;
    }
    m_running = true;
    if (priority == kRealTimePriority)
        ApplyPriority(m_thread, priority);
    return true;
}

void LThread::Main()
{
    t_current = this;
    const platform::SignalStack signal_stack;
    RegisterThreadName(NameOfClass(*this));
    Run();

    std::function<void()> at_end;
    {
        std::lock_guard guard(m_lock);
        m_running = false;
        // Taken out first, because the function may delete this object and m_at_end with it.
        at_end = std::move(m_at_end);
    }
    m_finished.Set();
    if (at_end)
        at_end();
}

void LThread::StopAndWait()
{
    std::unique_lock guard(m_lock);
    if (!m_thread.joinable())
        return;
    if (m_thread.get_id() == std::this_thread::get_id()) {
        m_thread.detach(); // its last act is to delete this object
        return;
    }
    m_stop.Set();
    guard.unlock(); // the thread needs it to end
    m_finished.Wait(kNoTimeLimit);
    guard.lock();
    // Another caller may have joined while the lock was free.
    if (m_thread.joinable())
        m_thread.join();
}

void LThread::SetPriority(int priority)
{
    std::lock_guard guard(m_lock);
    const int before = std::exchange(m_priority, priority);
    // Only a change to or from real time reaches the system: 20 to 30 is just noted.
    if (m_running && (before == kRealTimePriority) != (priority == kRealTimePriority))
        ApplyPriority(m_thread, priority);
}

int LThread::Priority() const
{
    std::lock_guard guard(m_lock);
    return m_priority;
}

bool LThread::IsRunning() const
{
    std::lock_guard guard(m_lock);
    return m_running;
}

LWaitResult LThread::WaitForSignal(const LSignalObject& signal, uint32_t milliseconds)
{
    LPollSet set;
    set.Add(signal);
    return WaitForPollSet(set, milliseconds);
}

LWaitResult LThread::WaitForPollSet(LPollSet& set, uint32_t milliseconds)
{
    const size_t stop = set.Add(m_stop);
    const bool ready = set.Wait(milliseconds);
    const bool cancelled = set.IsReady(stop);
    set.RemoveLast();
    // Stop wins when both are ready. The set is already back to what the caller passed.
    return cancelled ? LWaitResult::Cancelled : ready ? LWaitResult::Ready : LWaitResult::TimedOut;
}

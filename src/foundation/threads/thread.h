#pragma once

#include "foundation/threads/lock.h"
#include "foundation/threads/task_progress.h"

#include <functional>
#include <thread>

inline constexpr int kNormalPriority = 20;
inline constexpr int kRealTimePriority = 91; // silently normal where the system does not permit it

bool LIsMainThread();

// A worker. Its Run is a long task that passes the thread itself on as its progress: a request to stop cancels it.
//
// The destructor of a class that derives from this one calls StopAndWait first, because Run uses its members.
class LThread : public LTaskProgress {
public:
    LThread() = default;
    ~LThread() override;

    // Does nothing while it runs; a new start forgets an old request to stop. False when the system gives no thread.
    bool Start(int priority = kNormalPriority);
    void RequestStop() { m_stop.Set(); }
    void StopAndWait();
    void SetPriority(int priority);
    int Priority() const;
    bool IsRunning() const;
    const LSignalObject& Finished() const { return m_finished; }

    bool IsCancelled() override { return m_stop.IsSet(); }
    bool Wait(uint32_t milliseconds) override { return m_stop.Wait(milliseconds); }
    LWaitResult WaitForSignal(const LSignalObject& signal, uint32_t milliseconds) override;
    LWaitResult WaitForPollSet(LPollSet& set, uint32_t milliseconds) override;

protected:
    virtual void Run() = 0;

private:
    friend class LDetachedThreadList;

    void Main();

    mutable LLockObject m_lock; // for what follows
    std::thread m_thread;
    bool m_running = false;
    int m_priority = kNormalPriority;
    std::function<void()> m_at_end; // the thread's last act; it may delete this object

    LSignalObject m_stop;
    LSignalObject m_finished;
};

// The priority of the calling thread, for those that it starts.
int LGetThreadPriority();

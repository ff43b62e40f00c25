#include "windows/timer_owner.h"

#include <mutex>

LTimerOwner::LTimerOwner() = default;

LTimerOwner::~LTimerOwner()
{
    KillAllTimers();
}

void LTimerOwner::SetTimer(int32_t id, uint32_t milliseconds)
{
    if (id < 0)
        return;
    std::lock_guard guard(m_lock);
    // The number tells this setting from a later one: its timer may already have left the loop when it is replaced.
    const uint64_t number = ++m_last_number;
    m_timers[id] = {number, platform::timer(milliseconds, [this, id, number] { Fire(id, number); })};
}

void LTimerOwner::Fire(int32_t id, uint64_t number)
{
    {
        std::lock_guard guard(m_lock);
        auto timer = m_timers.find(id);
        if (timer == m_timers.end() || timer->second.number != number)
            return;
        m_timers.erase(timer);
    }
    OnTimer(id);
}

void LTimerOwner::KillTimer(int32_t id)
{
    std::lock_guard guard(m_lock);
    m_timers.erase(id);
}

void LTimerOwner::KillAllTimers()
{
    std::lock_guard guard(m_lock);
    m_timers.clear();
}

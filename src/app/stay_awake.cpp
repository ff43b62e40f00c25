#include "app/stay_awake.h"

#include "platform/ui/power.h"

// Mostly the next task follows at once, or the next job. A desktop that nobody has touched for long would use the
// moment between them to send the computer to sleep.
static constexpr uint32_t kBetweenTasks = 1000; // milliseconds

LTaskResult StayAwake::Watch(const LLongTask& task)
{
    m_rest = nullptr;
    m_awake = platform::preventSleep(task.title);
    m_logged_in = nullptr;
    const platform::Token closed = task.writes_disc ? platform::preventSleepOfClosedLaptop(task.title) : nullptr;
    m_running++;
    const LTaskResult result = m_person->Watch(task);
    m_running--;
    m_has_prepared |= task.tells_time_left && result == LTaskResult::Done;
    if (m_running == 0)
        m_rest = platform::timer(kBetweenTasks, [this] { Rest(); });
    return result;
}

void StayAwake::EndJob()
{
    m_has_prepared = false;
    m_logged_in = nullptr;
}

void StayAwake::Rest()
{
    if (m_has_prepared)
        m_logged_in = platform::preventLogout("There is still a disc to burn.");
    m_awake = nullptr;
}

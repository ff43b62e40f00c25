/*
 * Waits for tasks that nobody can cancel: a plain sleep, or a plain wait on the signal or set that
 * ends as Ready or TimedOut.
 */
#include "foundation/threads/task_progress.h"

#include <chrono>
#include <thread>

bool LNullTaskProgress::Wait(uint32_t milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    return false;
}

LWaitResult LNullTaskProgress::WaitForSignal(const LSignalObject& signal, uint32_t milliseconds)
{
    return signal.Wait(milliseconds) ? LWaitResult::Ready : LWaitResult::TimedOut;
}

LWaitResult LNullTaskProgress::WaitForPollSet(LPollSet& set, uint32_t milliseconds)
{
    return set.Wait(milliseconds) ? LWaitResult::Ready : LWaitResult::TimedOut;
}

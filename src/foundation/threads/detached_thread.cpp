/*
 * Keeps threads until they end and has each one deleted by the function in its m_at_end. That
 * function shares the list's state, so the lock and the counter still exist if the list object
 * goes first. A thread leaves the running list before its deletion but is counted until after it,
 * which is what StopAndDeleteAll waits for.
 */
#include "foundation/threads/detached_thread.h"

#include <condition_variable>
#include <list>
#include <utility>

struct LDetachedThreadList::Threads {
    std::mutex lock;
    std::condition_variable one_has_gone;
    std::list<std::unique_ptr<LThread>> running;
    size_t count = 0; // those that run and those that are being deleted
};

LDetachedThreadList::LDetachedThreadList() : m_threads(std::make_shared<Threads>()) {}

bool LDetachedThreadList::Start(std::unique_ptr<LThread> thread, int priority)
{
    LThread* const started = thread.get();
    std::unique_lock guard(m_threads->lock); // until it runs, so that a request to stop all reaches it
    const auto place = m_threads->running.insert(m_threads->running.end(), std::move(thread));
    m_threads->count++;
    started->m_at_end = [threads = m_threads, place] {
        std::unique_lock guard(threads->lock);
        // Off the list under the lock, then deleted without it, so that a slow destructor does not
        // hold up Start or RequestStopAll.
        std::unique_ptr<LThread> ended = std::move(*place);
        threads->running.erase(place);
        guard.unlock();
        ended.reset(); // may take its time
        guard.lock();
        threads->count--;
        threads->one_has_gone.notify_all();
    };
    if (started->Start(priority))
        return true;
    guard.unlock();
    // The function takes the lock itself, so the guard had to let go first. It also deletes the
    // thread, so it is moved out of the thread before it runs.
    std::exchange(started->m_at_end, nullptr)();
    return false;
}

void LDetachedThreadList::RequestStopAll()
{
    std::lock_guard guard(m_threads->lock);
    for (const auto& thread : m_threads->running)
        thread->RequestStop();
}

void LDetachedThreadList::StopAndDeleteAll()
{
    RequestStopAll();
    std::unique_lock guard(m_threads->lock);
    m_threads->one_has_gone.wait(guard, [&] { return m_threads->count == 0; });
}

void LDetachedThreadList::Leave(LThread* thread)
{
    constexpr uint32_t kMoment = 200;
    thread->RequestStop();
    if (thread->IsRunning())
        thread->Finished().Wait(kMoment);
    {
        std::lock_guard guard(thread->m_lock);
        if (thread->m_running) {
            thread->m_at_end = [thread] { delete thread; };
            return;
        }
    }
    // Outside the block above, because the guard must unlock the thread's own lock before the
    // thread is deleted.
    delete thread;
}

#pragma once

#include "foundation/threads/thread.h"

#include <memory>

// Threads that nobody waits for one by one, such as one for each connection: each is deleted when its Run has returned.
// Destroying the list stops those that still run and waits for them.
class LDetachedThreadList {
public:
    LDetachedThreadList();
    ~LDetachedThreadList() { StopAndDeleteAll(); }
    LDetachedThreadList(const LDetachedThreadList&) = delete;
    LDetachedThreadList& operator=(const LDetachedThreadList&) = delete;

    // False when the system gives no thread; the object is gone then, too.
    bool Start(std::unique_ptr<LThread> thread, int priority = kNormalPriority);
    void RequestStopAll();
    void StopAndDeleteAll();

    // Deletes a thread that a drive or a folder which doesn't answer may hold up for ever. It is asked to stop; if that
    // takes more than a moment, it is left to itself and deleted once it has ended. So it owns all that it uses.
    static void Leave(LThread* thread);

private:
    struct Threads;

    const std::shared_ptr<Threads>
        m_threads; // with each thread, so that the last one can leave after the list has gone
};

struct LLeaveThread {
    void operator()(LThread* thread) const { LDetachedThreadList::Leave(thread); }
};

// Whoever has done with the thread doesn't wait for it: see Leave.
template<class Thread>
using LLeavableThread = std::unique_ptr<Thread, LLeaveThread>;

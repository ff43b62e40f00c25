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

private:
    struct Threads;

    const std::shared_ptr<Threads>
        m_threads; // with each thread, so that the last one can leave after the list has gone
};

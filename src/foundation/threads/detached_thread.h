#pragma once

#include "foundation/threads/thread.h"

#include <list>
#include <memory>

// Threads that nobody waits for one by one, such as one for each connection: each goes when its Run has returned.
// Destroying the list stops those that still run and waits for them.
class LDetachedThreadList {
public:
    LDetachedThreadList() = default;
    ~LDetachedThreadList() { StopAndDeleteAll(); }

    bool Start(std::unique_ptr<LThread> thread, int priority = kNormalPriority);
    void RequestStopAll();
    void StopAndDeleteAll();

private:
    void DeleteFinished();

    LLockObject m_lock;
    std::list<std::unique_ptr<LThread>> m_threads;
};

#pragma once

#include "foundation/threads/lock.h"
#include "platform/base/loop.h"

#include <cstdint>
#include <map>
#include <memory>

// Numbered timers of a window or a control. Each fires once for each SetTimer; OnTimer sets it again if it shall
// repeat. They may be set and killed from any thread; OnTimer runs on the main thread.
//
// The destructor of a class that derives from this one, and whose OnTimer uses its members, calls KillAllTimers first.
class LTimerOwner {
public:
    LTimerOwner();
    virtual ~LTimerOwner();
    LTimerOwner(const LTimerOwner&) = delete;
    LTimerOwner& operator=(const LTimerOwner&) = delete;

    void SetTimer(int32_t id, uint32_t milliseconds); // moves one that is already running
    void KillTimer(int32_t id);
    void KillAllTimers();

    virtual void OnTimer(int32_t id) = 0;

private:
    struct Timer {
        uint64_t number;
        platform::Token token;
    };

    void Fire(int32_t id, uint64_t number);

    LLockObject m_lock;
    std::map<int32_t, Timer> m_timers;
    uint64_t m_last_number = 0;
};

#pragma once

#include "foundation/threads/signal.h"

#include <algorithm>
#include <chrono>

// What is left of a time limit, for an operation that waits more than once.
class LTimeLimit {
public:
    explicit LTimeLimit(uint32_t milliseconds) : m_milliseconds(milliseconds) {}

    uint32_t Remaining() const
    {
        if (m_milliseconds == kNoTimeLimit)
            return kNoTimeLimit;
        const auto passed = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - m_start).count();
        return uint32_t(std::max<int64_t>(m_milliseconds - passed, 0));
    }

private:
    using Clock = std::chrono::steady_clock;

    Clock::time_point m_start = Clock::now();
    uint32_t m_milliseconds;
};

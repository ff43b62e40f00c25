#pragma once

#include <chrono>
#include <optional>
#include <string>

// Estimates from the progress of a task how long it will still take.
class LRemainingTime {
public:
    using Clock = std::chrono::steady_clock;

    explicit LRemainingTime(Clock::time_point start) : m_start(start) {}

    // A line for the person, empty until there is something to tell, or nothing when the present one may stay.
    std::optional<std::string> Tell(double fraction, Clock::time_point now);

    static std::string Line(int percent, std::chrono::seconds left);

private:
    static constexpr std::chrono::seconds kUnknown = std::chrono::hours(10000);

    Clock::time_point m_start;
    Clock::time_point m_last_line;
    std::chrono::seconds m_last_estimate = kUnknown;
};

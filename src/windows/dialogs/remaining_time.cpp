#include "windows/dialogs/remaining_time.h"

#include "foundation/texts/format.h"

#include <algorithm>

using namespace std::chrono_literals;
using std::chrono::seconds;

std::optional<std::string> LRemainingTime::Tell(double fraction, Clock::time_point now)
{
    const int percent = int(100 * fraction);
    if (percent == 0) {
        // The task begins, or its next step, of which the last one's line says nothing.
        const bool has_line = m_last_line != Clock::time_point();
        *this = LRemainingTime(now);
        return has_line ? std::optional<std::string>("") : std::nullopt;
    }
    const bool is_done = fraction >= 1;
    if (now - m_start < 1s || (now - m_last_line < 600ms && !is_done))
        return std::nullopt;
    m_last_line = now;

    // A small rise is most likely chance; showing it would only make the line restless.
    auto estimate = std::chrono::floor<seconds>((now - m_start) * std::max(1 / fraction - 1, 0.0));
    if (estimate > m_last_estimate && estimate < m_last_estimate + 10s)
        estimate = m_last_estimate;
    else if (estimate > 0s)
        m_last_estimate = estimate;
    return Line(percent, estimate);
}

std::string LRemainingTime::Line(int percent, seconds left)
{
    const int64_t count = left.count();
    return LFormat(
        "%d%% Complete, Estimated Time Remaining: %.2d:%.2d:%.2d", percent, count / 3600, count / 60 % 60, count % 60);
}

/*
 * Changes how often frames come: one filter drops those that follow too closely, the other repeats
 * those that stay too long. Both look at the time of the next frame before they let go of the
 * current one, so the functions at the end put a source that can peek under them. Both carry on
 * from a time that they remember, which a seek sets anew.
 */
#include "video/filters/rate_filters.h"

#include "video/filters/look_ahead_filter.h"

#include <algorithm>
#include <cmath>

namespace {

class LVideoFrameRateFilter : public LVideoFilter {
public:
    LVideoFrameRateFilter(const LVideoSource& upstream, double rate) : LVideoFilter(upstream), m_period(1000 / rate)
    {
        m_description.frameRate = rate;
    }

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) override
    {
        if (!ReadUpstream(progress, frame, wait_milliseconds))
            return false;
        if (m_is_first) { // after the start and after a seek
            m_is_first = false;
            return true;
        }
        // For a limit of 25 the period is 40 ms. With frames at 0, 20, 40 and 60, the first goes
        // out as it is; then 20 is read and gives way to 40, which isn't after the due time, and
        // 60 ends the search.
        const double due = m_last_time + m_period;
        while (true) {
            const std::optional<int64_t> next = m_upstream->PeekNextTime(progress, wait_milliseconds);
            if (!next || *next > due || *next == m_upstream->GetDuration())
                break;
            const uint32_t flags = frame.GetFlags();
            if (progress.IsCancelled() || !ReadUpstream(progress, frame, wait_milliseconds))
                return false;
            frame.SetFlags(frame.GetFlags() | flags); // nothing that was asked for gets lost
        }
        if (frame.GetTime() < due && due >= m_upstream->GetDuration())
            return false; // the film is over before it is due
        // Frame times are rounded. What is rounded here mustn't add up: a film of the same rate would lose frames.
        m_last_time = frame.GetTime() - due < 1 ? due : frame.GetTime();
        // A frame from before its due time is given that time: with 40 due, one from 30 goes out
        // as 40.
        frame.SetTime(std::max(frame.GetTime(), int64_t(std::lround(due))));
        return true;
    }

    bool Seek(int64_t time) override
    {
        m_is_first = true;
        m_last_time = time;
        return m_upstream->Seek(time);
    }

    std::optional<int64_t> PeekNextTime(LTaskProgress& progress, uint32_t wait_milliseconds) override
    {
        const std::optional<int64_t> next = m_upstream->PeekNextTime(progress, wait_milliseconds);
        // Rounded as in ReadFrame, so that the time told is the one that the frame then gets.
        return next && !m_is_first ? std::max(*next, int64_t(std::lround(m_last_time + m_period))) : next;
    }

private:
    const double m_period;
    // The unrounded due time of the last frame, or the frame's own time when it came 1 ms or more
    // after that: counting then starts anew from there.
    double m_last_time = 0;
    bool m_is_first = true;
};

class LVideoMinimumRateFilter : public LVideoFilter {
public:
    // A period of 0, from a rate of 0 or less or above 2000, makes IsInside false, and the film
    // passes unchanged.
    LVideoMinimumRateFilter(const LVideoSource& upstream, int64_t start, int64_t end, double rate)
        : LVideoFilter(upstream), m_start(start), m_end(end), m_period(rate > 0 ? std::lround(1000 / rate) : 0)
    {
        m_description.frameRate = std::max(m_description.frameRate, rate);
    }

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) override
    {
        if (!m_held.IsValid()) {
            if (!ReadUpstream(progress, m_held, wait_milliseconds))
                return false;
            // After a seek to 1000 with a period of 100, a first frame from 1250 is given at 1100
            // already.
            if (IsInside(m_last_time)) // fills also what is before the first frame
                m_held.SetTime(std::min(m_held.GetTime(), m_last_time + m_period));
        }
        m_last_time = m_held.GetTime();
        const std::optional<int64_t> next = FindEndOfFrame(progress, m_last_time, wait_milliseconds);
        // With a period of 100 and frames at 0 and 250, copies go out at 0 and 100; at 200 only 50
        // remain, so the held frame itself goes and the next call reads the one at 250. When the
        // next time is unknown, nothing is repeated.
        if (!IsInside(m_last_time) || !next || *next - m_last_time <= m_period) {
            frame.MoveFrom(m_held);
            return true;
        }
        if (!frame.CopyFrom(m_held)) {
            m_error = kVideoFilterFailed;
            return false;
        }
        m_held.SetTime(m_last_time + m_period);
        m_held.SetFlags(0); // they are meant for the first of the copies
        return true;
    }

    bool Seek(int64_t time) override
    {
        m_held.Clear();
        m_last_time = time;
        return m_upstream->Seek(time);
    }

    std::optional<int64_t> PeekNextTime(LTaskProgress& progress, uint32_t wait_milliseconds) override
    {
        return m_held.IsValid() ? m_held.GetTime() : m_upstream->PeekNextTime(progress, wait_milliseconds);
    }

private:
    bool IsInside(int64_t time) const { return m_period > 0 && time >= m_start && time < m_end; }

    const int64_t m_start;
    const int64_t m_end;
    const int64_t m_period;
    int64_t m_last_time = 0;
    LVideoFrame m_held; // to be given next
};

} // namespace

LVideoSource MakeFrameRateLimitSource(const LVideoSource& source, double rate)
{
    if (!source.IsValid())
        return source;
    return LMakeVideoSource<LVideoFrameRateFilter>(LMakePeekableSource(source), rate > 0 ? std::min(rate, 1e6) : 30);
}

LVideoSource MakeMinimumFrameRateSource(const LVideoSource& source, int64_t start, int64_t end, double rate)
{
    if (!source.IsValid())
        return source;
    return LMakeVideoSource<LVideoMinimumRateFilter>(LMakePeekableSource(source), start, end, rate);
}

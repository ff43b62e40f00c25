/*
 * Counts its output frames and works out each one's time from the count. For each it reads on
 * until the held frame is the one seen at that time, which drops frames that ended earlier, and
 * gives that frame out, as a copy while it will be needed again. Seek sets the count and empties
 * the held frame, so that the next read starts afresh from upstream.
 */
#include "video/filters/constant_frame_rate.h"

#include "video/filters/look_ahead_filter.h"

#include <algorithm>
#include <cmath>

namespace {

class ConstantFrameRateFilter : public LVideoFilter {
public:
    ConstantFrameRateFilter(const LVideoSource& upstream, double rate) : LVideoFilter(upstream)
    {
        m_description.frameRate = rate;
    }

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) override
    {
        const int64_t time = TimeOf(m_index);
        if (!ReadUntil(time, progress, wait_milliseconds))
            return false;
        // From 30 to 60 frames a second: the frame at 0 ends at 33, which isn't due at 17, so it
        // is copied at 0 and moved out at 17.
        const bool shown_again = !IsDue(m_next_time, TimeOf(m_index + 1));
        if (!shown_again)
            frame.MoveFrom(m_held);
        else if (!frame.CopyFrom(m_held))
            return Fail();
        m_held.SetFlags(0); // they are meant for the first of the copies
        frame.SetTime(time);
        m_index++;
        return true;
    }

    bool Seek(int64_t time) override
    {
        const int64_t last = std::max<int64_t>(m_duration - 1, 0);
        int64_t index = std::clamp<int64_t>(time, 0, last) * m_description.frameRate / 1000;
        // The division cuts, but times are rounded: at 30 a second, 33 ms gives 0.99 and so 0,
        // though frame 1 starts at 33.
        while (TimeOf(index + 1) <= std::min(time, last))
            index++;
        if (!m_upstream->Seek(TimeOf(index)))
            return false;
        m_index = index;
        // While nothing is held, the old m_next_time isn't asked.
        m_held.Clear();
        return true;
    }

    bool CanPeek() const override { return true; }
    std::optional<int64_t> PeekNextTime(LTaskProgress&, uint32_t) override { return TimeOf(m_index); }

private:
    // From the index each time, so that rounding errors don't add up.
    int64_t TimeOf(int64_t index) const { return std::floor(index * 1000 / m_description.frameRate + 0.5); }

    // Times are rounded to milliseconds, here and wherever the frames come from.
    static bool IsDue(int64_t frame_time, int64_t time) { return frame_time <= time + 1; }

    // Holds the frame that is to be seen at this time. False at the end, too.
    bool ReadUntil(int64_t time, LTaskProgress& progress, uint32_t wait_milliseconds)
    {
        while (!m_held.IsValid() || IsDue(m_next_time, time)) {
            LVideoFrame next;
            if (!ReadUpstream(progress, next, wait_milliseconds))
                return false;
            // A frame that is left out hands its flags on to the next.
            next.SetFlags(next.GetFlags() | m_held.GetFlags());
            m_held.MoveFrom(next);
            const std::optional<int64_t> end = FindEndOfFrame(progress, m_held.GetTime(), wait_milliseconds);
            if (!end)
                return false;
            m_next_time = *end;
        }
        return true;
    }

    bool Fail()
    {
        m_error = kVideoFilterFailed;
        return false;
    }

    int64_t m_index = 0; // of the frame to give
    LVideoFrame m_held;
    int64_t m_next_time = 0; // of the one behind it
};

} // namespace

LVideoSource CreateConstantFrameRateSource(const LVideoSource& source, double rate)
{
    if (!source.IsValid())
        return source;
    return LMakeVideoSource<ConstantFrameRateFilter>(LMakePeekableSource(source), rate > 0 ? rate : 30);
}

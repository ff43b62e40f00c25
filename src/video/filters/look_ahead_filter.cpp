/*
 * Keeps at most one frame read ahead: a peek fetches it, the next read hands it over without
 * asking upstream, and a seek drops it.
 */
#include "video/filters/look_ahead_filter.h"

bool LVideoLookAheadFilter::ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds)
{
    if (!m_next.IsValid())
        return ReadUpstream(progress, frame, wait_milliseconds);
    frame.MoveFrom(m_next);
    return true;
}

bool LVideoLookAheadFilter::Seek(int64_t time)
{
    // A frame kept from before the seek would otherwise come out first at the new position.
    m_next.Clear();
    return m_upstream->Seek(time);
}

std::optional<int64_t> LVideoLookAheadFilter::PeekNextTime(LTaskProgress& progress, uint32_t wait_milliseconds)
{
    if (m_next.IsValid() || ReadUpstream(progress, m_next, wait_milliseconds))
        return m_next.GetTime();
    m_next.Clear();
    return HasError() ? std::nullopt : std::optional(m_duration);
}

LVideoSource LMakePeekableSource(const LVideoSource& source)
{
    return source->CanPeek() ? source : LMakeVideoSource<LVideoLookAheadFilter>(source);
}

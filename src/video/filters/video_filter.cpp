/*
 * Hands on frames from upstream and keeps the filter's own error and duration up to date on the
 * way.
 */
#include "video/filters/video_filter.h"

bool LVideoFilter::ReadUpstream(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds)
{
    // After an error of its own the filter doesn't read upstream again.
    if (m_error != kVideoHealthy)
        return false;
    if (m_upstream->ReadFrame(progress, frame, wait_milliseconds)) {
        m_error = frame.IsValid() ? kVideoHealthy : kVideoFilterFailed;
        return frame.IsValid();
    }
    m_duration = m_upstream->GetDuration(); // may be known only now
    return false;
}

bool LPictureFilter::ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds)
{
    if (!ReadUpstream(progress, frame, wait_milliseconds))
        return false;
    m_error = Change(frame);
    return m_error == kVideoHealthy;
}

std::optional<int64_t> LVideoFilter::FindEndOfFrame(
    LTaskProgress& progress, int64_t frame_time, uint32_t wait_milliseconds)
{
    const std::optional<int64_t> next = m_upstream->PeekNextTime(progress, wait_milliseconds);
    // A peek that gives the duration means that no frame follows, so the end is that of the frame
    // itself.
    return next && *next == m_upstream->GetDuration() ? m_upstream->FindEndAfter(frame_time) : next;
}

#pragma once

#include "video/sources/video_source.h"

// A step on the pictures' way. What it doesn't change is the upstream's.
class LVideoFilter : public LVideoSourceBase {
public:
    uint8_t GetError() const override { return m_error != kVideoHealthy ? m_error : m_upstream->GetError(); }
    std::string GetFailureReason() const override
    {
        return m_error != kVideoHealthy ? m_failure_reason : m_upstream->GetFailureReason();
    }
    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) override
    {
        return ReadUpstream(progress, frame, wait_milliseconds);
    }
    bool Seek(int64_t time) override { return m_upstream->Seek(time); }
    bool CanPeek() const override { return m_upstream->CanPeek(); }
    std::optional<int64_t> PeekNextTime(LTaskProgress& progress, uint32_t wait_milliseconds) override
    {
        return m_upstream->PeekNextTime(progress, wait_milliseconds);
    }

    const LVideoSource& GetUpstream() const { return m_upstream; }

protected:
    explicit LVideoFilter(LVideoSource upstream) : m_upstream(std::move(upstream))
    {
        m_description = m_upstream->GetDescription();
        m_duration = m_upstream->GetDuration();
    }

    bool ReadUpstream(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds);

    // When the frame that was read last gives way to the next one, or is over.
    std::optional<int64_t> FindEndOfFrame(LTaskProgress& progress, int64_t frame_time, uint32_t wait_milliseconds);

    const LVideoSource m_upstream;
};

// A filter that changes each picture by itself, whatever came before: several threads may do it at once.
class LPictureFilter : public LVideoFilter {
public:
    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) final;

    virtual LVideoError Change(LVideoFrame& frame) const = 0; // its time and flags stay

protected:
    using LVideoFilter::LVideoFilter;
};

#pragma once

#include "video/filters/video_filter.h"

// Tells when the next frame is to be shown before anybody takes it: reads one ahead and keeps it.
class LVideoLookAheadFilter : public LVideoFilter {
public:
    explicit LVideoLookAheadFilter(LVideoSource upstream) : LVideoFilter(std::move(upstream)) {}

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) override;
    bool Seek(int64_t time) override;
    bool CanPeek() const override { return true; }
    std::optional<int64_t> PeekNextTime(LTaskProgress& progress, uint32_t wait_milliseconds) override;

private:
    LVideoFrame m_next;
};

// The source itself when it can tell the time of its next frame.
LVideoSource LMakePeekableSource(const LVideoSource& source);

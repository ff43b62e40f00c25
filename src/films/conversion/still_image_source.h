#pragma once

#include "video/sources/video_source.h"

// Shows one picture for a while, as a film of equal frames.
class LStillImageVideoSource : public LVideoSourceBase {
public:
    LStillImageVideoSource(const LImageBuffer& image, int64_t duration, double frame_rate);
    LStillImageVideoSource(const std::string& path, int64_t duration, double frame_rate);

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) override;
    bool Seek(int64_t time) override;

private:
    void Describe(int64_t duration, double frame_rate);

    LImageBuffer m_image;
    int64_t m_next = 0; // frame
};

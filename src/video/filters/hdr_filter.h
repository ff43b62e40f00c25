#pragma once

#include "video/filters/video_filter.h"

// Many phones and cameras record brighter lights and more colours than other films have: HDR, in one of two ways.
enum class LHdrCurve { HybridLogGamma, PerceptualQuantizer };

// Gives the pictures of such a film the brightness and colours that discs can hold. The source is YUV420.
class LHdrFilter : public LPictureFilter {
public:
    LHdrFilter(LVideoSource upstream, LHdrCurve curve);

    LVideoError Change(LVideoFrame& frame) const override;

private:
    const LHdrCurve m_curve;
};

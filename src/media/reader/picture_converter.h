#pragma once

#include "video/sources/video_frame.h"

#include <memory>

struct AVFrame;

// Hands out a decoder's pictures in one format and size, whatever the film changes to on its way. A picture that has
// them already goes out as it lies in the decoder's memory.
class PictureConverter {
public:
    PictureConverter();
    ~PictureConverter();

    // Its size, its shape and, as far as we have it, its pixel format are those of all.
    void Start(const AVFrame& first, LRational pixel_aspect);
    const LImageFormat& GetFormat() const { return m_format; }

    bool Convert(const std::shared_ptr<AVFrame>& picture, LRational pixel_aspect, LImageBuffer& image);

private:
    bool ConvertPixels(const AVFrame& picture, LImageFormat format, LImageBuffer& image);
    bool FitIntoFirst(LImageBuffer& image) const;

    struct Scaler;

    LImageFormat m_format;
    std::unique_ptr<Scaler> m_scaler;
};

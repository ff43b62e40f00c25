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

    void Start(const AVFrame& first); // its size and, as far as we have it, its pixel format are those of all
    const LImageFormat& GetFormat() const { return m_format; }
    void SetPixelAspect(LRational aspect) { m_format.SetPixelAspect(aspect); }

    bool Convert(const std::shared_ptr<AVFrame>& picture, LImageBuffer& image);

private:
    bool Scale(const AVFrame& picture, LImageBuffer& image);

    struct Scaler;

    LImageFormat m_format;
    std::unique_ptr<Scaler> m_scaler;
};

#pragma once

#include "foundation/rectangle.h"
#include "video/filters/video_filter.h"

// Filters that change each picture by itself. Where they scale or turn, pictures become BGRA32, YUV420 or YUV420Full.
//
// A source with an error is handed back as it is, with its reason.

// Turns pictures clockwise by any multiple of 90 degrees and cuts a rectangle out of what they are then; an empty one
// leaves them whole. The source has square pixels.
class LVideoRotateFilter : public LPictureFilter {
public:
    LVideoRotateFilter(LVideoSource upstream, int angle, LRectangle area = {});

    LVideoError Change(LVideoFrame& frame) const override;

private:
    int m_angle;
    LRectangle m_area;
};

// Scales pictures so that their pixels are square. Without a shape for the screen they keep their own.
LVideoSource MakeSquarePixelSource(const LVideoSource& source, LRational display_aspect = {0, 0});

// Scales pictures to a size whatever their shape is. Pictures that aren't RGB get even sides.
LVideoSource MakeResizeSource(const LVideoSource& source, int32_t width, int32_t height);

// Scales pictures to their place in a larger or smaller format, in one step, and paints the rest black: they keep their
// shape on the screen. Each frame goes by its own format, and by the colours that are usual for the new size.
LVideoSource MakeFittedSource(const LVideoSource& source, const LImageFormat& target);

// The same with the pixels of the source.
LVideoSource MakeLetterboxSource(const LVideoSource& source, int32_t width, int32_t height);

// Gives pictures another size without scaling: cuts off or paints black what is too much or too little on each side.
LVideoSource MakePaddingSource(const LVideoSource& source, int32_t width, int32_t height);

// Where something shines through it becomes opaque, as if the picture lay on black, for formats without alpha always.
enum class LAlpha { Keep, Flatten };
LVideoSource MakeFormatConverterSource(
    const LVideoSource& source, LPixelFormat pixel_format, LAlpha alpha = LAlpha::Keep);

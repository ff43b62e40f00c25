/*
 * Builds chains of sources, each wrapped around the one before. The edit settings first limit the
 * frame rate, then make the pixels square and at last bring the picture to the size asked for;
 * that last step is left out where the size fits already.
 */
#include "video/filters/format_chain.h"

#include "video/filters/picture_filters.h"
#include "video/filters/rate_filters.h"

LVideoSource BuildVideoFormatChain(const LVideoSource& source, const LImageFormat& target, bool flatten_alpha)
{
    return MakeFormatConverterSource(
        MakeFittedSource(source, target), target.pixelFormat, flatten_alpha ? LAlpha::Flatten : LAlpha::Keep);
}

LVideoSource ApplyVideoEditSettings(const LVideoSource& source, const VideoOutputSettings::Edit& edit)
{
    if (!source.IsValid())
        return source;
    LImageFormat target = source->GetFormat();
    if (edit.resize) {
        target.width = edit.width;
        target.height = edit.height;
        target.SetPixelAspect({1, 1});
    }
    // Also catches a source without a size when nothing is to be resized.
    if (target.width <= 0 || target.height <= 0)
        return LVideoSource(kVideoNoSize);

    LVideoSource video = edit.change_frame_rate ? MakeFrameRateLimitSource(source, edit.frame_rate) : source;
    if (!edit.resize)
        return MakeSquarePixelSource(video);
    // A picture with square pixels takes the new shape, another one gets bars.
    video = MakeSquarePixelSource(
        video, source->GetFormat().HasSquarePixels() ? target.GetDisplayAspect() : LRational{0, 0});
    if (video->GetFormat().IsSameSize(target))
        return video;
    // Types 1 and 2 pad; any other number, even an unknown one, scales.
    const bool scale = edit.resize_type != 1 && edit.resize_type != 2;
    return (scale ? MakeLetterboxSource : MakePaddingSource)(video, edit.width, edit.height);
}

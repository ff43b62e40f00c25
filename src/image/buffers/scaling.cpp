/*
 * Works out target sizes, creates destinations and picks the scaler that suits the pixel format:
 * Lanczos for BGRA32 and planar pictures, box or nearest pixel for the other packed ones. ScaleTo
 * and ScaleRectTo pass through Scale, which turns a failed scaler into a black picture instead of
 * an error. Rectangles are handled by views that share the memory of a larger picture, so the
 * scalers need not know about them. CopyRect moves pixels without scaling.
 */
#include "image/buffers/area.h"
#include "image/buffers/convert_rect.h"
#include "image/buffers/image_buffer.h"
#include "image/buffers/simple_scaling.h"
#include "image/buffers/smooth_scaling.h"

#include <cstring>

using enum LPixelFormat;

// Compares the shapes to find which side of the box limits the picture, and derives the other side
// from it. 1920 x 1080 in a box of 800 x 800 is limited by the width and gives 800 x 450. An empty
// picture or box gives 0 x 0, which also avoids dividing by zero.
LImageSize LImageFitInside(LImageSize size, LImageSize box)
{
    if (size.width == 0 || size.height == 0 || box.width == 0 || box.height == 0)
        return {0, 0};
    const double shape = double(size.width) / size.height;
    if (double(box.width) / box.height <= shape)
        return {box.width, std::max(1, int(box.width / shape + 0.5))};
    return {std::max(1, int(shape * box.height + 0.5)), box.height};
}

// The same for a picture that is scaled by one factor. A side that would vanish becomes 1, and the other then follows
// the shape of the source, whatever the box.
static LImageSize FitByFactor(LImageSize size, LImageSize box, double rounding)
{
    // The smaller factor keeps both sides within the box. With rounding 0.5 sides go to the
    // nearest number, with 0 they are cut off: 300 x 200 in 100 x 100 gets a height of 67 or 66.
    const double factor = std::min(double(box.width) / size.width, double(box.height) / size.height);
    const LImageSize fitted = {int(size.width * factor + rounding), int(size.height * factor + rounding)};
    if (fitted.width == 0)
        return {1, size.height / size.width};
    // 1000 x 2 in a box of 100 x 100 has a factor of 0.1 and a height of 0.2, so it becomes 500 x
    // 1.
    if (fitted.height == 0)
        return {size.width / size.height, 1};
    return fitted;
}

// Between pictures of one format. Black where there is no way to scale it.
static void Scale(LImageBuffer& destination, const LImageBuffer& source, LScaleMethod method)
{
    LNullTaskProgress progress;
    // Planar pictures cannot be scaled by nearest pixel here, so they get ScaleQuality even when
    // Nearest is asked for.
    const bool nearest = method == LScaleMethod::Nearest && LIsPackedRGBFormat(source.GetPixelFormat());
    const bool done = nearest ? LImageBuffer::ScaleRectNearest(destination, source, {}, progress) == LTaskResult::Done
                              : LImageBuffer::ScaleQuality(destination, source);
    if (!done)
        destination.FillBlack();
}

static bool CreateForScaling(LImageBuffer& destination, const LImageFormat& source, LImageSize size)
{
    LImageFormat format = source;
    format.SetFormatAndSize(source.pixelFormat, size.width, size.height);
    return destination.Create(format);
}

void LImageBuffer::ScaleTo(
    LImageBuffer& destination, int32_t width, int32_t height, bool fit, LScaleMethod method) const
{
    LImageSize size = {width, height};
    // FitByFactor divides by the size of the picture, so an empty one keeps the requested size.
    if (fit && GetWidth() > 0 && GetHeight() > 0)
        size = FitByFactor({GetWidth(), GetHeight()}, size, 0.5);
    if (CreateForScaling(destination, m_format, size))
        Scale(destination, *this, method);
}

// Memory of another picture, from a rectangle on.
static void ViewArea(LImageBuffer& view, const LImageBuffer& picture, const LRectangle& area)
{
    // The copied format keeps the strides of the whole picture, so a step down in the view skips
    // the pixels outside the area. The view holds pointers into the picture, which must therefore
    // outlive it.
    LImageFormat format = picture.GetFormat();
    format.width = area.Width();
    format.height = area.Height();
    auto store = std::make_unique<LImageBufferStore>();
    for (int plane = 0; plane < format.GetPlaneCount(); ++plane) {
        const int shift = plane > 0 ? 1 : 0;
        const size_t left = size_t(area.left >> shift) * std::max(1, LBytesPerPixel(format.pixelFormat));
        // Const is cast away because ScaleIntoRect writes through its view. ScaleRectTo makes one
        // of a const picture, and that one must only be read.
        store->planes[plane] = const_cast<uint8_t*>(picture.GetRow(area.top >> shift, plane)) + left;
    }
    view.AttachStore(format, std::move(store));
}

bool LImageBuffer::ScaleIntoRect(LImageBuffer& destination, const LImageBuffer& source, const LRectangle& place)
{
    // A place that sticks out is refused and not clipped, because ViewArea does no checks and
    // would point outside the picture's memory.
    if (!destination.IsValid() || place.left < 0 || place.top < 0 || place.Width() <= 0 || place.Height() <= 0 ||
        place.right > destination.GetWidth() || place.bottom > destination.GetHeight())
        return false;
    // The place lies within the destination, so a smaller width or height means that a margin
    // remains. The fill covers the margin before the picture is drawn over the rest.
    if (place.Width() < destination.GetWidth() || place.Height() < destination.GetHeight())
        destination.FillOpaqueBlack();
    LImageBuffer view;
    ViewArea(view, destination, place);
    return LScaleLanczos(view, source);
}

LTaskResult LImageBuffer::ScaleRectTo(LTaskProgress& progress, LImageBuffer& destination, const LRectangle& area,
    int32_t width, int32_t height, bool fit, LScaleMethod method) const
{
    LImageSize size = {width, height};
    if (fit && area.Width() > 0 && area.Height() > 0)
        size = FitByFactor({area.Width(), area.Height()}, size, 0);
    // Asking for an empty picture is not an error: the destination is cleared and the task is
    // done.
    if (size.width <= 0 || size.height <= 0) {
        destination.Clear();
        return LTaskResult::Done;
    }
    const bool created = CreateForScaling(destination, m_format, size);
    // Cancelling takes precedence over a failed allocation.
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    if (!created)
        return LTaskResult::Failed;

    const LRectangle inside = {std::max(0, area.left), std::max(0, area.top), std::min(GetWidth(), area.right),
        std::min(GetHeight(), area.bottom)};
    LImageBuffer view;
    // If the area misses the picture, the view stays empty. The scalers refuse it, and Scale then
    // leaves the destination black.
    if (IsValid() && inside.Width() > 0 && inside.Height() > 0)
        ViewArea(view, *this, inside);
    Scale(destination, view, method);
    progress.SetProgress(1);
    return LTaskResult::Done;
}

bool LImageBuffer::ScaleSmooth(LImageBuffer& destination, const LImageBuffer& source)
{
    const LPixelFormat format = source.GetPixelFormat();
    if (!LIsPackedRGBFormat(format) || format == BGRA32)
        return LScaleLanczos(destination, source);
    if (destination.GetPixelFormat() != format)
        return false;
    // LScaleLanczos does no packed format but BGRA32, so the picture is widened to that, scaled,
    // and converted back. The destination is written only in the last step, once the others have
    // succeeded.
    LImageBuffer large({BGRA32, source.GetWidth(), source.GetHeight()});
    LImageBuffer scaled({BGRA32, destination.GetWidth(), destination.GetHeight()});
    return large.ConvertFrom(source) && LScaleLanczos(scaled, large) && destination.ConvertFrom(scaled);
}

bool LImageBuffer::ScaleQuality(LImageBuffer& destination, const LImageBuffer& source)
{
    const LPixelFormat format = source.GetPixelFormat();
    if (!LIsPackedRGBFormat(format) || format == BGRA32)
        return LScaleLanczos(destination, source);
    LNullTaskProgress progress;
    // BoxScaleImage refuses pictures with a side of one pixel, and nearest pixel takes over for
    // them. Both refuse pictures of different formats, so then the result is false.
    return destination.Create() && (BoxScaleImage(destination, source) ||
                                       ScaleRectNearest(destination, source, {}, progress) == LTaskResult::Done);
}

LTaskResult LImageBuffer::CopyRect(LTaskProgress& progress, const LImageBuffer& source, LImageBuffer& destination,
    int32_t destination_x, int32_t destination_y, int32_t source_x, int32_t source_y, int32_t width, int32_t height)
{
    const LPixelFormat format = source.GetPixelFormat();
    if (!source.IsValid() || !destination.IsValid() || !LIsPackedRGBFormat(format) ||
        !LIsPackedRGBFormat(destination.GetPixelFormat()))
        return LTaskResult::Failed;
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    const LOverlap x(source_x, source.GetWidth(), destination_x, destination.GetWidth(), width);
    const LOverlap y(source_y, source.GetHeight(), destination_y, destination.GetHeight(), height);
    // A rectangle that lies wholly outside either picture is a success with nothing to copy.
    if (x.length == 0 || y.length == 0)
        return LTaskResult::Done;
    if (destination.GetPixelFormat() != format)
        return LConvertRect(progress, destination, source, {x.to, y.to, x.to + x.length, y.to + y.length},
            {x.from, y.from, x.from + x.length, y.from + y.length});
    const size_t size = LBytesPerPixel(format);
    // Row by row, since the strides of the two pictures may differ.
    for (int32_t i = 0; i < y.length; ++i)
        std::memmove(
            destination.GetRow(y.to + i) + x.to * size, source.GetRow(y.from + i) + x.from * size, x.length * size);
    return LTaskResult::Done;
}

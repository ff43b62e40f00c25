/*
 * Builds filters that scale, crop, pad, turn or convert one picture at a time. The functions at
 * the end wrap a source in such a filter; its constructor works out the format to announce, and
 * its Change later does the work on each frame by the frame's own format. Where pixels move,
 * Change first brings the picture into a working format, then fills a second buffer and moves that
 * into the frame. Change keeps nothing between frames, so several threads can run it on different
 * ones.
 */
#include "video/filters/picture_filters.h"

#include "image/buffers/color_standard.h"
#include "image/buffers/rotate_crop.h"
#include "video/filters/picture_place.h"

#include <algorithm>

using enum LPixelFormat;

namespace {

// The format in which pictures of another one are scaled and turned.
LPixelFormat GetWorkingFormat(LPixelFormat format)
{
    if (format == YUV420Full)
        return format;
    return format == YUYV || LIsYUV420PixelFormat(format) ? YUV420 : BGRA32;
}

// The format for a picture that is made of another one, with the same colours.
LImageFormat MakeFormat(const LImageBuffer& image, int32_t width, int32_t height)
{
    LImageFormat format = image.GetFormat();
    // The colours are settled while the format still has the old size. Left at BySize, they would
    // be read anew by the new size, and a large picture made small would change its colours
    // without its pixels being converted.
    if (image.GetPixelFormat() != BGRA32)
        format.colors = format.HasHDColors() ? LColorStandard::BT709 : LColorStandard::BT601;
    format.SetFormatAndSize(format.pixelFormat, width, height);
    return format;
}

bool ConvertPixels(LImageBuffer& image, LPixelFormat pixel_format)
{
    if (image.GetPixelFormat() == pixel_format)
        return true;
    LImageFormat format = image.GetFormat();
    format.SetFormatAndSize(pixel_format, image.GetWidth(), image.GetHeight());
    LImageBuffer converted;
    // The picture is replaced only when the conversion has worked, so a failure leaves it as it
    // was.
    if (!converted.Create(format) || !converted.ConvertFrom(image))
        return false;
    image.MoveFrom(converted);
    return true;
}

// Puts a part of each picture, or more than the picture, into one of another size.
LVideoError Crop(LImageBuffer& image, const LImageRotateCrop& crop)
{
    if (!ConvertPixels(image, GetWorkingFormat(image.GetPixelFormat())))
        return kVideoNotConverted;
    LImageBuffer cut(MakeFormat(image, crop.area.Width(), crop.area.Height()));
    if (crop.Apply(cut, image) != LTaskResult::Done)
        return kVideoFilterFailed;
    image.MoveFrom(cut);
    return kVideoHealthy;
}

class LVideoFitFilter : public LPictureFilter {
public:
    enum class Shape { Keep, Ignore };

    LVideoFitFilter(const LVideoSource& upstream, const LImageFormat& target, Shape shape)
        : LPictureFilter(upstream), m_shape(shape)
    {
        LImageFormat& format = m_description.format;
        format.SetFormatAndSize(GetWorkingFormat(format.pixelFormat), target.width, target.height);
        format.SetPixelAspect(target.pixelAspect);
        format.colors = LColorStandard::BySize;
    }

    LVideoError Change(LVideoFrame& frame) const override
    {
        LImageBuffer& image = frame.GetImage();
        const LImageFormat& target = GetFormat();
        const LRectangle whole = {0, 0, target.width, target.height};
        const LRectangle place = m_shape == Shape::Keep ? LFindPicturePlace(image.GetFormat(), target) : whole;
        // A picture that already fills the target isn't scaled; only its pixel aspect and colours
        // are brought into line.
        if (place != whole || !image.GetFormat().IsSameSize(target)) {
            if (!ConvertPixels(image, GetWorkingFormat(image.GetPixelFormat())))
                return kVideoNotConverted;
            LImageBuffer fitted(MakeFormat(image, target.width, target.height));
            if (!LImageBuffer::ScaleIntoRect(fitted, image, place))
                return kVideoFilterFailed;
            image.MoveFrom(fitted);
        }
        image.SetPixelAspect(target.pixelAspect);
        return UseColorsOfSize(image) ? kVideoHealthy : kVideoFilterFailed;
    }

private:
    // Players take the colours of a small picture for those of BT.601, and of a large one for those of BT.709.
    static bool UseColorsOfSize(LImageBuffer& image)
    {
        const LPixelFormat pixels = GetWorkingFormat(image.GetPixelFormat());
        LImageFormat usual = image.GetFormat();
        usual.colors = LColorStandard::BySize;
        // Relabelling is enough for RGB, or when both labels mean the same standard. Otherwise the
        // pixels are converted: a BT.709 film scaled down to a size that stands for BT.601 still
        // carries BT.709 from MakeFormat and would be shown in wrong colours.
        if (pixels == BGRA32 || usual.HasHDColors() == image.GetFormat().HasHDColors()) {
            image.SetColors(LColorStandard::BySize);
            return true;
        }
        LImageBuffer converted;
        if (!ConvertPixels(image, pixels) || !LConvertColorStandard(converted, image, LColorStandard::BySize))
            return false;
        image.MoveFrom(converted);
        return true;
    }

    const Shape m_shape;
};

LVideoSource MakeFitFilter(const LVideoSource& source, const LImageFormat& target, LVideoFitFilter::Shape shape)
{
    if (!source.IsValid())
        return source;
    if (target.width <= 0 || target.height <= 0)
        return LVideoSource(kVideoNoSize);
    return LMakeVideoSource<LVideoFitFilter>(source, target, shape);
}

class LVideoCropPadFilter : public LPictureFilter {
public:
    LVideoCropPadFilter(const LVideoSource& upstream, int32_t width, int32_t height) : LPictureFilter(upstream)
    {
        LImageFormat& format = m_description.format;
        format.SetFormatAndSize(GetWorkingFormat(format.pixelFormat), width, height);
    }

    LVideoError Change(LVideoFrame& frame) const override
    {
        const LImageFormat& from = frame.GetImage().GetFormat();
        const LImageFormat& to = GetFormat();
        if (from.IsSameSize(to))
            return kVideoHealthy;
        // Both values may be negative, which pads: from 640 to 1920 wide, left is -640 and the
        // area runs to 1280, so the picture stands 640 from the left edge. Of an odd difference
        // the right or lower side gets the larger part: 5 too many means 2 off on the left and 3
        // on the right.
        const int32_t left = (from.width - to.width) / 2;
        const int32_t top = (from.height - to.height) / 2;
        return Crop(frame.GetImage(), {0, {left, top, left + to.width, top + to.height}});
    }
};

class LVideoFormatConverter : public LPictureFilter {
public:
    LVideoFormatConverter(const LVideoSource& upstream, LPixelFormat pixel_format, LAlpha alpha)
        : LPictureFilter(upstream), m_flatten(alpha == LAlpha::Flatten || !LHasAlpha(pixel_format))
    {
        LImageFormat& format = m_description.format;
        format.SetFormatAndSize(pixel_format, format.width, format.height);
    }

    LVideoError Change(LVideoFrame& frame) const override
    {
        LImageBuffer& image = frame.GetImage();
        // Flattening comes before the conversion, while the alpha is still there; a format without
        // alpha would otherwise show the colours of pixels that were transparent.
        if (m_flatten && LHasAlpha(image.GetPixelFormat()) && image.FlattenAlpha() != LTaskResult::Done)
            return kVideoFilterFailed;
        return ConvertPixels(image, GetFormat().pixelFormat) ? kVideoHealthy : kVideoNotConverted;
    }

private:
    const bool m_flatten;
};

} // namespace

// The angle is brought into 0 to 359, as % keeps the sign: -90 becomes 270 and 450 becomes 90.
// Edges given in the wrong order are swapped. The area counts in the turned picture, so a quarter
// turn swaps width and height before an empty area is replaced with the whole: 640x480 turned by
// 90 gives {0, 0, 480, 640}.
LVideoRotateFilter::LVideoRotateFilter(LVideoSource upstream, int angle, LRectangle area)
    : LPictureFilter(std::move(upstream)), m_angle((angle % 360 + 360) % 360), m_area(area)
{
    if (m_area.left > m_area.right)
        std::swap(m_area.left, m_area.right);
    if (m_area.top > m_area.bottom)
        std::swap(m_area.top, m_area.bottom);

    LImageFormat& format = m_description.format;
    const bool lies_down = m_angle == 90 || m_angle == 270;
    const LImageSize turned = {lies_down ? format.height : format.width, lies_down ? format.width : format.height};
    if (m_area == LRectangle{})
        m_area = {0, 0, turned.width, turned.height};
    format.SetFormatAndSize(GetWorkingFormat(format.pixelFormat), m_area.Width(), m_area.Height());
    format.SetPixelAspect({1, 1});
}

LVideoError LVideoRotateFilter::Change(LVideoFrame& frame) const
{
    // Crop copies the pixel aspect into its result, so setting it beforehand makes the frame match
    // the announced format.
    frame.GetImage().SetPixelAspect({1, 1});
    return Crop(frame.GetImage(), {m_angle, m_area});
}

LVideoSource MakeSquarePixelSource(const LVideoSource& source, LRational display_aspect)
{
    if (!source.IsValid())
        return source;
    LImageFormat target = source->GetFormat();
    if (display_aspect.num == 0 || display_aspect.den == 0)
        display_aspect = target.GetDisplayAspect();
    const LImageSize size = LGetSquarePixelSize(target, display_aspect);
    target.width = size.width;
    target.height = size.height;
    target.SetPixelAspect({1, 1});
    // The new size already has the right shape, so the picture may fill it. A source that matches
    // already is returned without a filter.
    return target == source->GetFormat() ? source : MakeFitFilter(source, target, LVideoFitFilter::Shape::Ignore);
}

LVideoSource MakeResizeSource(const LVideoSource& source, int32_t width, int32_t height)
{
    LImageFormat target = source->GetFormat();
    // YUV420 stores one colour sample for two by two pixels, so 641x359 becomes 642x360; BGRA32
    // takes odd sides as they are.
    const bool make_even = GetWorkingFormat(target.pixelFormat) != BGRA32;
    target.width = make_even ? width + width % 2 : width;
    target.height = make_even ? height + height % 2 : height;
    return MakeFitFilter(source, target, LVideoFitFilter::Shape::Ignore);
}

LVideoSource MakeFittedSource(const LVideoSource& source, const LImageFormat& target)
{
    return MakeFitFilter(source, target, LVideoFitFilter::Shape::Keep);
}

LVideoSource MakeLetterboxSource(const LVideoSource& source, int32_t width, int32_t height)
{
    // Starting from the source's format keeps its pixel aspect, so for frames that share it
    // LFindPicturePlace can compare widths and heights directly.
    LImageFormat target = source->GetFormat();
    target.width = width;
    target.height = height;
    return MakeFittedSource(source, target);
}

LVideoSource MakePaddingSource(const LVideoSource& source, int32_t width, int32_t height)
{
    if (!source.IsValid())
        return source;
    if (width <= 0 || height <= 0)
        return LVideoSource(kVideoNoSize);
    return LMakeVideoSource<LVideoCropPadFilter>(source, width, height);
}

LVideoSource MakeFormatConverterSource(const LVideoSource& source, LPixelFormat pixel_format, LAlpha alpha)
{
    return source.IsValid() ? LMakeVideoSource<LVideoFormatConverter>(source, pixel_format, alpha) : source;
}

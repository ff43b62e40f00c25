/*
 * Brings decoded pictures into the one format that the first of them sets. Start chooses pixel
 * format, size, pixel shape and colors, so it has to come before Convert. Convert then wraps the
 * decoder's memory where the layout already fits and lets swscale make a new picture where it
 * doesn't. After that it removes interlacing and, if size or shape has changed, scales the picture
 * into the first one's frame.
 */
#include "media/reader/picture_converter.h"

#include "image/buffers/deinterlace.h"
#include "media/pixel_formats.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "video/filters/picture_place.h"

#include <algorithm>
#include <array>
#include <cmath>

using platform::FFmpeg;

namespace {

// A picture in the decoder's memory, which stays there as long as somebody has it.
class FFmpegFrameStore : public LImageBufferStore {
public:
    // Only the pointers to the planes are copied. The shared frame keeps the memory behind them
    // alive, and because the decoder may still refer to that picture, nobody may write to it.
    explicit FFmpegFrameStore(std::shared_ptr<AVFrame> frame) : m_frame(std::move(frame))
    {
        std::copy_n(m_frame->data, planes.size(), planes.begin());
    }
    bool IsMovable() const override { return true; }
    bool IsWritable() const override { return false; }

private:
    std::shared_ptr<AVFrame> m_frame;
};

bool IsFullRange(const AVFrame& picture)
{
    return picture.color_range == AVCOL_RANGE_JPEG;
}

// None when nothing here has the format.
LPixelFormat OwnFormat(const AVFrame& picture)
{
    const LPixelFormat format = AVPixelFormatToImageFormat(picture.format);
    // Full range makes a difference for YUV420 alone, which has a format of its own for it.
    return format == LPixelFormat::YUV420 && IsFullRange(picture) ? LPixelFormat::YUV420Full : format;
}

// Video with more than 8 bits goes to the format of discs in one step. The rest is rare: it takes the one in which
// nothing is lost.
LPixelFormat ChooseFormat(const AVFrame& picture)
{
    const LPixelFormat own = OwnFormat(picture);
    if (own != LPixelFormat::None)
        return own;
    const AVPixFmtDescriptor* description = FFmpeg().av_pix_fmt_desc_get(AVPixelFormat(picture.format));
    // Planar YUV with 10 bits has three components and no RGB flag, so it becomes YUV420. RGB of
    // the same depth, or YUV with alpha as a fourth component, becomes BGRA32.
    const bool is_deep_video = description && description->nb_components == 3 && description->comp[0].depth > 8 &&
                               !(description->flags & AV_PIX_FMT_FLAG_RGB);
    return is_deep_video ? LPixelFormat::YUV420 : LPixelFormat::BGRA32;
}

} // namespace

// Changes the pixels of pictures, not their size.
struct PictureConverter::Scaler {
    platform::FFmpegPtr<SwsContext> context;
    std::array<int, 7> options = {}; // with which it was made

    // Makes a new context only when one of the options differs from the last picture's. The
    // target's size isn't among them, as ConvertPixels gets a format with the picture's own width
    // and height.
    bool Prepare(const AVFrame& picture, const LImageFormat& format)
    {
        const bool is_full = format.pixelFormat == LPixelFormat::YUV420Full;
        const bool is_hdr = AVTransferToHdrCurve(picture.color_trc).has_value();
        const std::array wanted = {picture.width, picture.height, picture.format, int(IsFullRange(picture)),
            ImageFormatToAVPixelFormat(format.pixelFormat), int(is_full), int(is_hdr)};
        if (context && options == wanted)
            return true;
        options = wanted;
        context.reset(FFmpeg().sws_alloc_context());
        const auto set = [&](const char* name, int value) { FFmpeg().av_opt_set_int(context.get(), name, value, 0); };
        set("srcw", picture.width);
        set("srch", picture.height);
        set("src_format", picture.format);
        set("src_range", IsFullRange(picture)); // told later, it is ignored for more than 8 bits
        set("dstw", format.width);
        set("dsth", format.height);
        set("dst_format", ImageFormatToAVPixelFormat(format.pixelFormat));
        set("dst_range", is_full);
        set("sws_flags", SWS_FAST_BILINEAR);
        constexpr int kNoDither = 0;
        if (is_hdr)
            set("sws_dither", kNoDither); // its dots would be seen without HDR
        if (FFmpeg().sws_init_context(context.get(), nullptr, nullptr) < 0) {
            // Without a context the next call tries again, even though the options are equal.
            context.reset();
            return false;
        }
        // Both sides get the same matrix, so going from YUV to YUV changes no hues. The last three
        // numbers are neutral: no added brightness, and contrast and saturation of 1.0 in 16.16
        // fixed point.
        const int* colors = FFmpeg().sws_getCoefficients(format.HasHDColors() ? SWS_CS_ITU709 : SWS_CS_ITU601);
        FFmpeg().sws_setColorspaceDetails(
            context.get(), colors, IsFullRange(picture), colors, is_full, 0, 1 << 16, 1 << 16);
        return true;
    }
};

PictureConverter::PictureConverter() : m_scaler(std::make_unique<Scaler>()) {}
// Stands here because unique_ptr can delete a Scaler only where the type is complete.
PictureConverter::~PictureConverter() = default;

// Colors that are neither BT.709 nor one of the two BT.601 kinds leave the choice of LImageFormat
// as it is.
void PictureConverter::Start(const AVFrame& first, LRational pixel_aspect)
{
    m_format = LImageFormat(ChooseFormat(first), first.width, first.height);
    m_format.SetPixelAspect(pixel_aspect);
    if (first.colorspace == AVCOL_SPC_BT709)
        m_format.colors = LColorStandard::BT709;
    else if (first.colorspace == AVCOL_SPC_BT470BG || first.colorspace == AVCOL_SPC_SMPTE170M)
        m_format.colors = LColorStandard::BT601;
}

bool PictureConverter::Convert(const std::shared_ptr<AVFrame>& picture, LRational pixel_aspect, LImageBuffer& image)
{
    // Pixel format and colors come from the first picture, size and pixel shape from this one;
    // FitIntoFirst evens those out at the end.
    LImageFormat format = m_format;
    format.SetFormatAndSize(format.pixelFormat, picture->width, picture->height);
    format.SetPixelAspect(pixel_aspect);
    LImageFormat in_decoder = format;
    bool fits = OwnFormat(*picture) == format.pixelFormat;
    for (int plane = 0; plane < format.GetPlaneCount(); ++plane) {
        // Such a picture goes through swscale, which accepts negative strides, while the cast
        // below would turn them into huge numbers.
        fits = fits && picture->linesize[plane] > 0; // below 0, the last row comes first
        in_decoder.strides[plane] = size_t(picture->linesize[plane]);
    }
    if (fits)
        image.AttachStore(in_decoder, std::make_unique<FFmpegFrameStore>(picture));
    else if (!ConvertPixels(*picture, format, image))
        return false;

    LImageBuffer smooth;
    // Comes before any scaling, which would mix rows of the two fields. If it fails, the picture
    // stays interlaced.
    if (picture->interlaced_frame && LDeinterlace(image, smooth))
        image.MoveFrom(smooth);
    return image.IsValid() && FitIntoFirst(image);
}

bool PictureConverter::ConvertPixels(const AVFrame& picture, LImageFormat format, LImageBuffer& image)
{
    format.AlignStrides(64);
    if (!m_scaler->Prepare(picture, format) || !image.Create(format))
        return false;
    // swscale takes up to four planes; those the format lacks stay null.
    uint8_t* planes[4] = {};
    int strides[4] = {};
    for (int plane = 0; plane < format.GetPlaneCount(); ++plane) {
        planes[plane] = image.GetData(plane);
        strides[plane] = int(format.strides[plane]);
    }
    // The result is the number of rows written, so 0 counts as a failure too.
    return FFmpeg().sws_scale(
               m_scaler->context.get(), picture.data, picture.linesize, 0, picture.height, planes, strides) > 0;
}

// A television station may go over to another size or shape. What it sends then gets bars where it doesn't fit.
bool PictureConverter::FitIntoFirst(LImageBuffer& image) const
{
    constexpr double kInexact = 0.03; // there are several opinions on the pixels of television
    const auto shape = [](const LImageFormat& format) {
        return double(format.pixelAspect.num) / format.pixelAspect.den;
    };
    const LImageFormat& own = image.GetFormat();
    // Pixels of 16:11 and 64:45 are 1.455 and 1.422 wide, about 2% apart, and pass as equal. A
    // change from 12:11 to 16:11 is 33% and gets bars.
    if (own.IsSameSize(m_format) && std::abs(shape(own) / shape(m_format) - 1) < kInexact) {
        // Takes over the first picture's exact shape, so that all pictures handed out agree.
        image.SetPixelAspect(m_format.pixelAspect);
        return true;
    }
    LImageBuffer fitted(m_format);
    if (!LImageBuffer::ScaleIntoRect(fitted, image, LFindPicturePlace(own, m_format)))
        return false;
    image.MoveFrom(fitted);
    return true;
}

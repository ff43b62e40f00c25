#include "media/reader/picture_converter.h"

#include "image/buffers/deinterlace.h"
#include "media/pixel_formats.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <algorithm>

using platform::FFmpeg;

struct PictureConverter::Scaler {
    platform::FFmpegPtr<SwsContext> context;
};

PictureConverter::PictureConverter() : m_scaler(std::make_unique<Scaler>()) {}
PictureConverter::~PictureConverter() = default;

namespace {

// A picture in the decoder's memory, which stays there as long as somebody has it.
class FFmpegFrameStore : public LImageBufferStore {
public:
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
    const bool is_deep_video = description && description->nb_components == 3 && description->comp[0].depth > 8 &&
                               !(description->flags & AV_PIX_FMT_FLAG_RGB);
    return is_deep_video ? LPixelFormat::YUV420 : LPixelFormat::BGRA32;
}

} // namespace

void PictureConverter::Start(const AVFrame& first)
{
    m_format = LImageFormat(ChooseFormat(first), first.width, first.height);
    if (first.colorspace == AVCOL_SPC_BT709)
        m_format.colors = LColorStandard::BT709;
    else if (first.colorspace == AVCOL_SPC_BT470BG || first.colorspace == AVCOL_SPC_SMPTE170M)
        m_format.colors = LColorStandard::BT601;
}

bool PictureConverter::Convert(const std::shared_ptr<AVFrame>& picture, LImageBuffer& image)
{
    LImageFormat format = m_format;
    bool fits =
        OwnFormat(*picture) == format.pixelFormat && picture->width == format.width && picture->height == format.height;
    for (int plane = 0; plane < format.GetPlaneCount(); ++plane) {
        fits = fits && picture->linesize[plane] > 0; // below 0, the last row comes first
        format.strides[plane] = size_t(picture->linesize[plane]);
    }
    if (fits)
        image.AttachStore(format, std::make_unique<FFmpegFrameStore>(picture));
    else if (!Scale(*picture, image))
        return false;

    LImageBuffer smooth;
    if (picture->interlaced_frame && LDeinterlace(image, smooth))
        image.MoveFrom(smooth);
    return image.IsValid();
}

bool PictureConverter::Scale(const AVFrame& picture, LImageBuffer& image)
{
    const auto source = AVPixelFormat(picture.format);
    const auto target = AVPixelFormat(ImageFormatToAVPixelFormat(m_format.pixelFormat));
    m_scaler->context.reset(FFmpeg().sws_getCachedContext(m_scaler->context.release(), picture.width, picture.height,
        source, m_format.width, m_format.height, target, SWS_FAST_BILINEAR, nullptr, nullptr, nullptr));
    SwsContext* context = m_scaler->context.get();
    LImageFormat format = m_format;
    format.AlignStrides(64);
    if (!context || !image.Create(format))
        return false;
    const int* colors = FFmpeg().sws_getCoefficients(m_format.HasHDColors() ? SWS_CS_ITU709 : SWS_CS_ITU601);
    const bool stays_full = m_format.pixelFormat == LPixelFormat::YUV420Full;
    FFmpeg().sws_setColorspaceDetails(context, colors, IsFullRange(picture), colors, stays_full, 0, 1 << 16, 1 << 16);
    uint8_t* planes[4] = {};
    int strides[4] = {};
    for (int plane = 0; plane < format.GetPlaneCount(); ++plane) {
        planes[plane] = image.GetData(plane);
        strides[plane] = int(format.strides[plane]);
    }
    return FFmpeg().sws_scale(context, picture.data, picture.linesize, 0, picture.height, planes, strides) > 0;
}

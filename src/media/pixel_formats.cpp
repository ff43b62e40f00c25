#include "media/pixel_formats.h"

#include "platform/ffmpeg/ffmpeg.h"

#include <utility>

// Where one of FFmpeg's formats stands twice, the first is the way back. FFmpeg has no 15-bit format with alpha.
static constexpr std::pair<LPixelFormat, AVPixelFormat> kFormats[] = {
    {LPixelFormat::BGRA32, AV_PIX_FMT_BGRA},
    {LPixelFormat::BGR24, AV_PIX_FMT_BGR24},
    {LPixelFormat::RGB565, AV_PIX_FMT_RGB565LE},
    {LPixelFormat::RGB555, AV_PIX_FMT_RGB555LE},
    {LPixelFormat::ARGB1555, AV_PIX_FMT_RGB555LE},
    {LPixelFormat::RGBA32, AV_PIX_FMT_RGBA},
    {LPixelFormat::RGB24, AV_PIX_FMT_RGB24},
    {LPixelFormat::YUYV, AV_PIX_FMT_YUYV422},
    {LPixelFormat::YUV420, AV_PIX_FMT_YUV420P},
    {LPixelFormat::YUV420Full, AV_PIX_FMT_YUVJ420P},
    {LPixelFormat::NV12, AV_PIX_FMT_NV12},
};

int ImageFormatToAVPixelFormat(LPixelFormat format)
{
    for (const auto& [ours, theirs] : kFormats)
        if (ours == format)
            return theirs;
    return AV_PIX_FMT_NONE;
}

LPixelFormat AVPixelFormatToImageFormat(int format)
{
    if (format == AV_PIX_FMT_NV12) // what graphics cards decode to; nothing here works on it
        return LPixelFormat::None;
    for (const auto& [ours, theirs] : kFormats)
        if (theirs == format)
            return ours;
    return LPixelFormat::None;
}

std::optional<LHdrCurve> AVTransferToHdrCurve(int transfer)
{
    if (transfer == AVCOL_TRC_ARIB_STD_B67)
        return LHdrCurve::HybridLogGamma;
    if (transfer == AVCOL_TRC_SMPTE2084)
        return LHdrCurve::PerceptualQuantizer;
    return {};
}

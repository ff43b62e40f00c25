#pragma once

#include "image/buffers/image_format.h"
#include "video/filters/hdr_filter.h"

#include <optional>

// The names that FFmpeg has for our pixel formats (AV_PIX_FMT_..., -1 for none), and the way back.
int ImageFormatToAVPixelFormat(LPixelFormat format);
LPixelFormat AVPixelFormatToImageFormat(int format);

// Of AVCOL_TRC_...; none for films without HDR.
std::optional<LHdrCurve> AVTransferToHdrCurve(int transfer);

#pragma once

#include "image/buffers/image_format.h"

// The names that FFmpeg has for our pixel formats (AV_PIX_FMT_..., -1 for none), and the way back.
int ImageFormatToAVPixelFormat(LPixelFormat format);
LPixelFormat AVPixelFormatToImageFormat(int format);

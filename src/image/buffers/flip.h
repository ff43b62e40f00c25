#pragma once

#include "image/buffers/image_buffer.h"

enum class LImageFlipMode {
    None,
    LeftToRight,
    TopToBottom,
    Both, // turned by 180 degrees
};

// Mirrors a picture in place. Not for RGB555, RGB24, NV12 and formats without colours.
LTaskResult LImageFlip(LImageFlipMode mode, LImageBuffer& buffer);

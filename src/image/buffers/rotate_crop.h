#pragma once

#include "foundation/rectangle.h"
#include "image/buffers/image_buffer.h"

// Turns a picture and cuts a rectangle out of it in one go. What lies outside the picture becomes zero bytes, or black
// in YUV420 and YUV420Full.
struct LImageRotateCrop {
    int angle = 0;   // 0, 90, 180 or 270, clockwise
    LRectangle area; // in the turned picture, and beyond its edges

    // Both have the same format, one of the packed ones or those above. The destination has the size of the area.
    LTaskResult Apply(LImageBuffer& destination, const LImageBuffer& source) const;
};

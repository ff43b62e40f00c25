#pragma once

#include "foundation/rectangle.h"
#include "image/buffers/image_buffer.h"

// Converts a rectangle between pictures of packed RGB formats. Both rectangles have the same size and lie inside their
// pictures. Here RGB555 is always opaque: bit 15 is set wherever it goes.
LTaskResult LConvertRect(LTaskProgress& progress, LImageBuffer& destination, const LImageBuffer& source,
    const LRectangle& destination_area, const LRectangle& source_area);

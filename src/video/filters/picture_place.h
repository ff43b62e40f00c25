#pragma once

#include "foundation/rectangle.h"
#include "image/buffers/image_buffer.h"

// The size of a picture with square pixels that shows the same; both sides are even unless nothing changes.
LImageSize LGetSquarePixelSize(const LImageFormat& picture, LRational display_aspect);

// Where a picture stands in a larger or smaller one, as large as possible and in the middle, with the shape on the
// screen that it had.
LRectangle LFindPicturePlace(const LImageFormat& picture, const LImageFormat& target);

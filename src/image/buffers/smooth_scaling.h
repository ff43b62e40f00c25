#pragma once

#include "image/buffers/image_buffer.h"

// Scales the whole source onto the whole destination, both of one format: BGRA32, YUV420 or YUV420Full. Colours count
// as much as they show, and the picture goes on beyond its edges. Equal sizes are copied.
bool LScaleLanczos(LImageBuffer& destination, const LImageBuffer& source);

#pragma once

#include "image/buffers/image_format.h"

// Converts a row of pixels from one packed RGB format into another. The rows do not overlap.
//
// Channels become narrower by dropping their lowest bits and wider by repeating their highest. Alpha that the source
// does not have is opaque. Bit 15 of an RGB555 pixel stays as it was, but goes both ways between RGB555 and ARGB1555.
using LRowConverter = void (*)(uint8_t* to, const uint8_t* from, size_t pixel_count);

LRowConverter LGetRowConverter(LPixelFormat from, LPixelFormat to);

#pragma once

#include "image/buffers/image_buffer.h"

// Gives a YUV420 or YUV420Full picture in the colours of another standard: what looked the same there looks the same
// here. Both pictures may be one.
bool LConvertColorStandard(LImageBuffer& destination, const LImageBuffer& source, LColorStandard standard);

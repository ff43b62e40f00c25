#pragma once

#include "image/buffers/palette.h"

// Puts all colours into a box and cuts the box with the widest range of a channel at its median, again and again, until
// there are `wanted` boxes. Each gives its mean colour.
LTaskResult LCutMedian(
    LTaskProgress& progress, const LImageBuffer& source, size_t wanted, std::vector<LPaletteColor>& colors);

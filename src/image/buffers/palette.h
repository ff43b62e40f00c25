#pragma once

#include "image/buffers/image_buffer.h"

#include <optional>
#include <vector>

using LPaletteColor = std::array<uint8_t, 3>; // blue, green, red

struct ImagePalette {
    std::vector<LPaletteColor> colors;
    std::optional<size_t> transparentIndex; // the entry that stands for invisible pixels
};

enum class LPaletteMethod { Octree, MedianCut };

struct LPaletteRequest {
    size_t colorCount = 256;
    LPaletteMethod method = LPaletteMethod::Octree;
    bool noTransparentEntry = false; // otherwise invisible pixels get an entry of their own
};

// Finds the colours that show a picture best.
LTaskResult LGeneratePalette(
    LTaskProgress& progress, const LImageBuffer& source, const LPaletteRequest& request, ImagePalette& palette);

// Makes an Index8 picture of the source: each pixel becomes the nearest entry of the palette. Dithering spreads what a
// pixel then lacks over its neighbours (Floyd and Steinberg).
LTaskResult ConvertToIndexedColor(LTaskProgress& progress, const LImageBuffer& source, const ImagePalette& palette,
    LImageBuffer& destination, bool dither);

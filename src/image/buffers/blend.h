#pragma once

#include "image/buffers/image_buffer.h"

// x / 255 for products of two bytes.
constexpr uint8_t LDivideBy255(uint32_t x)
{
    return ((x + 1) * 257) >> 16;
}

// Lays a rectangle of a packed picture over another at the given place, as far as it lies inside both.
void LBlendRect(const LImageBuffer& source, LImageBuffer& destination, int32_t destination_x, int32_t destination_y,
    int32_t source_x, int32_t source_y, int32_t width, int32_t height);

// Lays a BGRA32 picture over the middle of another that is at least as large. False for other formats and sizes.
bool LCompositeCentered(LImageBuffer& destination, const LImageBuffer& source);

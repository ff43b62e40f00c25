#pragma once

#include <cstddef>
#include <cstdint>

// Pixels of four bytes, the last of which is alpha.
namespace platform {

// Makes RGBA of BGRA and the other way round, also in place; or RGB of BGRA, when a pixel shall have three bytes.
void exchangeRedAndBlue(uint8_t* to, const uint8_t* from, size_t pixel_count, int bytes_per_pixel = 4);

// For colours that have been multiplied by their alpha.
void makeAlphaStraight(uint8_t* pixels, size_t pixel_count);

} // namespace platform

/*
 * A colour as four 8-bit channels, opaque black by default and compared channel by channel.
 */
#pragma once

#include <cstdint>

namespace platform {

struct Color {
    uint8_t red = 0;
    uint8_t green = 0;
    uint8_t blue = 0;
    uint8_t alpha = 255;

    bool operator==(const Color&) const = default;
};

inline constexpr Color kTransparent{0, 0, 0, 0};

} // namespace platform

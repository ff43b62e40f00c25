#pragma once

#include <cstdint>

// Places and sizes in whole pixels of the screen, y downwards. Lengths in points, which a screen's scale turns into
// pixels, are platform::Point and its kin.
struct LPixelPoint {
    int32_t x = 0;
    int32_t y = 0;

    bool operator==(const LPixelPoint&) const = default;
};

struct LPixelSize {
    int32_t width = 0;
    int32_t height = 0;

    bool operator==(const LPixelSize&) const = default;
};

// A length from points to pixels.
constexpr int32_t LRoundPixels(double length)
{
    return int32_t(length + (length < 0 ? -0.5 : 0.5));
}

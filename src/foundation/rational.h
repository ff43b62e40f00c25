#pragma once

#include <cstdint>

// A fraction of positive terms: pixel aspect ratios and frame rates.
struct LRational {
    int32_t num = 0;
    int32_t den = 1;

    void Reduce();

    // The shape of one pixel when a picture of width x height fills a screen of the given shape; 1:1 when unknown.
    static LRational PixelAspectFromDisplayAspect(LRational display_aspect, int width, int height);

    // value x ratio; the fallback when a term is 0.
    static int32_t ScaleValue(int32_t fallback, int32_t value, LRational ratio);

    bool operator==(const LRational&) const = default;
};

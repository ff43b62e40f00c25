/*
 * Keeps a rectangle whose left and top edges belong to it but not right and bottom: 10 to 20 is 10
 * wide.
 */
#pragma once

#include <cstdint>

struct LRectangle {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;

    int32_t Width() const { return right - left; }
    int32_t Height() const { return bottom - top; }
    bool Contains(double x, double y) const { return x >= left && x < right && y >= top && y < bottom; }
    bool operator==(const LRectangle&) const = default;
};

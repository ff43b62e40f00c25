#pragma once

#include "platform/graphics/geometry.h"

namespace platform {

// Maps (x, y) to (a x + c y + tx, b x + d y + ty).
struct Transform {
    double a = 1;
    double b = 0;
    double c = 0;
    double d = 1;
    double tx = 0;
    double ty = 0;

    static Transform translation(double x, double y) { return {1, 0, 0, 1, x, y}; }
    static Transform scaling(double x, double y) { return {x, 0, 0, y, 0, 0}; }
    static Transform rotation(double radians);

    Point map(Point point) const { return {a * point.x + c * point.y + tx, b * point.x + d * point.y + ty}; }

    double determinant() const { return a * d - b * c; }

    // The identity when there is no inverse.
    Transform inverted() const;

    // First this one, then the other.
    Transform then(const Transform& other) const;

    bool operator==(const Transform&) const = default;
};

} // namespace platform

/*
 * Makes rotations and works out the inverse and the product of transforms directly from their six
 * numbers.
 */
#include "platform/graphics/transform.h"

#include <cmath>

namespace platform {

Transform Transform::rotation(double radians)
{
    const double cosine = std::cos(radians);
    const double sine = std::sin(radians);
    return {cosine, sine, -sine, cosine, 0, 0};
}

Transform Transform::inverted() const
{
    const double size = determinant();
    if (size == 0)
        return {};
    // The new shift undoes the old one after scaling back: 2x + 10 turns into 0.5x - 5.
    return {d / size, -b / size, -c / size, a / size, (c * ty - d * tx) / size, (b * tx - a * ty) / size};
}

Transform Transform::then(const Transform& other) const
{
    // x and y are directions, so the other's shift is taken off them again below; just the origin
    // keeps it.
    const Point x = other.map({a, b});
    const Point y = other.map({c, d});
    const Point origin = other.map({tx, ty});
    return {x.x - other.tx, x.y - other.ty, y.x - other.tx, y.y - other.ty, origin.x, origin.y};
}

} // namespace platform

#pragma once

#include <algorithm>

// Places and sizes in points, x to the right and y downwards.
namespace platform {

struct Point {
    double x = 0;
    double y = 0;

    bool operator==(const Point&) const = default;
};

struct Size {
    double width = 0;
    double height = 0;

    bool operator==(const Size&) const = default;
};

struct Rect {
    double x = 0;
    double y = 0;
    double width = 0;
    double height = 0;

    double right() const { return x + width; }
    double bottom() const { return y + height; }
    Point origin() const { return {x, y}; }
    Size size() const { return {width, height}; }
    bool isEmpty() const { return width <= 0 || height <= 0; }

    bool contains(Point point) const { return point.x >= x && point.x < right() && point.y >= y && point.y < bottom(); }

    bool contains(const Rect& other) const
    {
        return other.x >= x && other.y >= y && other.right() <= right() && other.bottom() <= bottom();
    }

    Rect movedBy(Point distance) const { return {x + distance.x, y + distance.y, width, height}; }

    // Moved as little as needed to lie in the area. What is too long for it begins where the area does.
    Rect movedInto(const Rect& area) const
    {
        return {std::max(std::min(x, area.right() - width), area.x),
            std::max(std::min(y, area.bottom() - height), area.y), width, height};
    }

    // Empty when the two have nothing in common.
    Rect intersection(const Rect& other) const
    {
        const double left = std::max(x, other.x);
        const double top = std::max(y, other.y);
        const Rect common{left, top, std::min(right(), other.right()) - left, std::min(bottom(), other.bottom()) - top};
        return common.isEmpty() ? Rect{} : common;
    }

    bool operator==(const Rect&) const = default;
};

} // namespace platform

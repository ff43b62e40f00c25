/*
 * Adds whole figures to an outline as the same moves, lines, curves and closes that callers can
 * add one by one, and measures the result. Each figure is appended to what is there, starts with
 * its own move and ends with a close, so several can share one path.
 */
#include "platform/graphics/path.h"

#include <algorithm>

namespace platform {

// How far the control points of a quarter circle lie from its ends, as a part of the radius.
static constexpr double kQuarterCircle = 0.5522847498307936;

void Path::addRect(const Rect& rect)
{
    moveTo({rect.x, rect.y});
    lineTo({rect.right(), rect.y});
    lineTo({rect.right(), rect.bottom()});
    lineTo({rect.x, rect.bottom()});
    close();
}

void Path::addEllipse(const Rect& box)
{
    // The radius may be too large here: addRoundedRect limits it to half of each side, so a box of
    // 40 by 20 gets rx 20 and ry 10, and no straight edge is left.
    addRoundedRect(box, std::max(box.width, box.height));
}

void Path::addRoundedRect(const Rect& rect, double radius)
{
    const double rx = std::min(radius, rect.width / 2);
    const double ry = std::min(radius, rect.height / 2);
    const double left = rect.x, top = rect.y, right = rect.right(), bottom = rect.bottom();
    // Measured from the corner of the rectangle, not from the end of the curve: with rx 10 it is
    // about 4.48, the rest of the 5.52 that kQuarterCircle gives.
    const double cx = rx * (1 - kQuarterCircle);
    const double cy = ry * (1 - kQuarterCircle);

    moveTo({left + rx, top});
    lineTo({right - rx, top});
    curveTo({right - cx, top}, {right, top + cy}, {right, top + ry});
    lineTo({right, bottom - ry});
    curveTo({right, bottom - cy}, {right - cx, bottom}, {right - rx, bottom});
    lineTo({left + rx, bottom});
    curveTo({left + cx, bottom}, {left, bottom - cy}, {left, bottom - ry});
    lineTo({left, top + ry});
    curveTo({left, top + cy}, {left + cx, top}, {left + rx, top});
    close();
}

void Path::addPath(const Path& other, const Transform& transform)
{
    for (const Element& element : other.m_elements)
        m_elements.push_back({element.kind, transform.map(element.end), transform.map(element.control1),
            transform.map(element.control2)});
}

Rect Path::bounds() const
{
    bool any = false;
    Point least, most;
    const auto include = [&](Point point) {
        least = any ? Point{std::min(least.x, point.x), std::min(least.y, point.y)} : point;
        most = any ? Point{std::max(most.x, point.x), std::max(most.y, point.y)} : point;
        any = true;
    };
    for (const Element& element : m_elements) {
        // A close has no point of its own; its zeros would stretch the rectangle to the origin.
        if (element.kind == Kind::Close)
            continue;
        include(element.end);
        if (element.kind == Kind::Curve) {
            include(element.control1);
            include(element.control2);
        }
    }
    return {least.x, least.y, most.x - least.x, most.y - least.y};
}

} // namespace platform

/*
 * Keeps an outline as one flat list of elements in the order in which they are drawn. Lines and
 * curves start where the element before them ended, so the order carries meaning and elements are
 * only ever appended.
 */
#pragma once

#include "platform/graphics/geometry.h"
#include "platform/graphics/transform.h"

#include <vector>

namespace platform {

enum class FillRule { EvenOdd, NonZero };

// An outline of straight lines and cubic curves.
class Path {
public:
    enum class Kind { Move, Line, Curve, Close };

    // Points that a kind doesn't use are zero: the control points of all but curves, and for a
    // close the end too. Look at the kind before the points.
    struct Element {
        Kind kind;
        Point end;
        Point control1;
        Point control2;
    };

    void moveTo(Point point) { m_elements.push_back({Kind::Move, point, {}, {}}); }
    void lineTo(Point point) { m_elements.push_back({Kind::Line, point, {}, {}}); }
    void curveTo(Point control1, Point control2, Point end)
    {
        m_elements.push_back({Kind::Curve, end, control1, control2});
    }
    void close() { m_elements.push_back({Kind::Close, {}, {}, {}}); }

    void addRect(const Rect& rect);
    void addEllipse(const Rect& box);
    void addRoundedRect(const Rect& rect, double radius);
    void addPath(const Path& other, const Transform& transform = {});

    bool isEmpty() const { return m_elements.empty(); }
    const std::vector<Element>& elements() const { return m_elements; }

    // The smallest rectangle round all points, control points too.
    Rect bounds() const;

private:
    std::vector<Element> m_elements;
};

} // namespace platform

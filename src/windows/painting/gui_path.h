#pragma once

#include "platform/graphics/path.h"

// An outline that grows at its end: what is added continues from the last point.
class LGuiPath {
public:
    explicit LGuiPath(platform::FillRule rule = platform::FillRule::EvenOdd) : m_rule(rule) {}

    void AddLine(platform::Point from, platform::Point to);

    // A part of the ellipse in the box, which may itself be turned. Degrees, from the right downwards.
    void AddArc(const platform::Rect& box, double start, double sweep, double rotation = 0);

    struct Corners {
        bool topLeft = true;
        bool topRight = true;
        bool bottomLeft = true;
        bool bottomRight = true;
    };

    // Corners that are not named stay square.
    void AddRoundRect(const Corners& rounded, const platform::Rect& rect, double radius);

    const platform::Path& GetPath() const { return m_path; }
    platform::FillRule GetRule() const { return m_rule; }

private:
    void Continue(platform::Point point);

    platform::Path m_path;
    platform::FillRule m_rule;
};

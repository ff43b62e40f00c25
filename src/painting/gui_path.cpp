/*
 * Collects lines, arcs, rounded rectangles and outlines of text. Lines and arcs go into one path,
 * where a new piece is joined to the end of the last by a straight line. Outlines of text are kept
 * apart, so a line added after a text goes on from the piece before it.
 */
#include "painting/gui_path.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using platform::Point;

namespace {

constexpr double Radians(double degrees)
{
    return degrees * std::numbers::pi / 180;
}

} // namespace

void LGuiPath::Continue(Point point)
{
    if (m_path.isEmpty())
        m_path.moveTo(point);
    else
        m_path.lineTo(point);
}

void LGuiPath::AddLine(Point from, Point to)
{
    Continue(from);
    m_path.lineTo(to);
}

// One cubic curve for at most 45 degrees. The angles are those that one sees; on an ellipse they differ from those that
// its equation counts with.
void LGuiPath::AddArc(const platform::Rect& box, double start, double sweep, double rotation)
{
    sweep = std::clamp(sweep, -360.0, 360.0);
    const double rx = std::abs(box.width / 2);
    const double ry = std::abs(box.height / 2);
    // Turned about its centre first, then moved to its place; the other way round it would swing
    // about the origin.
    const platform::Transform place = platform::Transform::rotation(Radians(std::clamp(rotation, -360.0, 360.0)))
                                          .then(platform::Transform::translation(box.x + rx, box.y + ry));
    const auto parameter = [&](double degrees) {
        if (rx == 0 || ry == 0)
            return 0.0;
        const double angle = Radians(degrees);
        // With rx 2 and ry 1, a seen angle of 45 degrees gives about 63.4, where both coordinates
        // are 0.894.
        return std::atan2(std::sin(angle) * rx, std::cos(angle) * ry);
    };

    const double step = sweep >= 0 ? 45 : -45;
    // 100 degrees give pieces of 45, 45 and 10; a sweep of 0 adds nothing.
    for (double from = 0; std::abs(from) < std::abs(sweep); from += step) {
        const double to = std::abs(from + step) > std::abs(sweep) ? sweep : from + step;
        const double first = parameter(start + from);
        const double last = parameter(start + to);
        const double tangent = std::tan((last - first) / 2);
        // How far the handles reach along the tangents, about 0.265 for 45 degrees of a circle.
        // That atan2 jumps at 180 degrees doesn't matter: from 180 to 225 the difference is -315,
        // for which the sine and the tangent of the half are the same as for 45.
        const double k = std::sin(last - first) * (std::sqrt(4 + 3 * tangent * tangent) - 1) / 3;
        const auto at = [&](double angle, double along) {
            return place.map(
                {rx * (std::cos(angle) - along * std::sin(angle)), ry * (std::sin(angle) + along * std::cos(angle))});
        };
        // Later pieces begin where the one before ended.
        if (from == 0)
            Continue(at(first, 0));
        m_path.curveTo(at(first, k), at(last, -k), at(last, 0));
    }
}

// Goes once round from the top left, and each arc starts where the side before it ends. With a
// left edge at 0, a width of 100 and a radius of 10, the top runs from 10 to 90 and the box of its
// arc begins at 80. The radius isn't limited here, so it must fit twice into each side.
void LGuiPath::AddRoundRect(const Corners& rounded, const platform::Rect& rect, double radius)
{
    const double r = radius, left = rect.x, top = rect.y, right = rect.right(), bottom = rect.bottom();
    const auto corner = [&](bool round, double x, double y, double start) {
        if (round)
            AddArc({x, y, 2 * r, 2 * r}, start, 90);
    };
    AddLine({rounded.topLeft ? left + r : left, top}, {rounded.topRight ? right - r : right, top});
    corner(rounded.topRight, right - 2 * r, top, -90);
    AddLine({right, rounded.topRight ? top + r : top}, {right, rounded.bottomRight ? bottom - r : bottom});
    corner(rounded.bottomRight, right - 2 * r, bottom - 2 * r, 0);
    AddLine({rounded.bottomRight ? right - r : right, bottom}, {rounded.bottomLeft ? left + r : left, bottom});
    corner(rounded.bottomLeft, left, bottom - 2 * r, 90);
    AddLine({left, rounded.bottomLeft ? bottom - r : bottom}, {left, rounded.topLeft ? top + r : top});
    corner(rounded.topLeft, left, top, 180);
}

void LGuiPath::AddText(
    platform::Point position, std::string_view text, const LGuiFont& font, platform::TextAlignment align)
{
    const platform::TextLayout layout(text, font.Native(), {.alignment = align});
    m_texts.push_back(layout.outline(position, font.IsUnderline(), font.IsStrikeOut()));
}

#include "windows/painting/gui_path.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

using Kind = platform::Path::Kind;

static int Count(const LGuiPath& path, Kind kind)
{
    return int(std::ranges::count(path.GetPath().elements(), kind, &platform::Path::Element::kind));
}

TEST(GuiPath, ArcsFollowTheEllipse)
{
    struct Case {
        double start, sweep;
        int curves;
        platform::Point end; // on an ellipse of 100 x 50 round the origin
    };
    for (const Case& c : std::vector<Case>{
             {0, 90, 2, {0, 25}},
             {-90, 90, 2, {50, 0}},
             {0, 100, 3, {-4.37, 24.9}},
             {0, -90, 2, {0, -25}},
             {0, 720, 8, {50, 0}},
             {0, 0, 0, {}},
         }) {
        SCOPED_TRACE(c.sweep);
        LGuiPath path;
        path.AddArc({-50, -25, 100, 50}, c.start, c.sweep);
        EXPECT_EQ(Count(path, Kind::Curve), c.curves);
        if (!c.curves)
            continue;
        const auto& elements = path.GetPath().elements();
        EXPECT_NEAR(elements.back().end.x, c.end.x, 0.1);
        EXPECT_NEAR(elements.back().end.y, c.end.y, 0.1);
        platform::Point from;
        for (const auto& element : elements) {
            if (element.kind == Kind::Curve) {
                const auto middle = [](double a, double b, double d, double e) { return (a + 3 * b + 3 * d + e) / 8; };
                const double x = middle(from.x, element.control1.x, element.control2.x, element.end.x);
                const double y = middle(from.y, element.control1.y, element.control2.y, element.end.y);
                EXPECT_NEAR(std::hypot(x / 50, y / 25), 1, 0.001);
            }
            from = element.end;
        }
    }
}

TEST(GuiPath, TurnsItsEllipse)
{
    LGuiPath path;
    path.AddArc({0, 0, 100, 50}, 0, 360, 90);
    const platform::Rect bounds = path.GetPath().bounds();
    EXPECT_NEAR(bounds.x, 25, 3);
    EXPECT_NEAR(bounds.y, -25, 3);
    EXPECT_NEAR(bounds.width, 50, 6);
}

TEST(GuiPath, WithoutCornersARoundRectangleIsPlain)
{
    LGuiPath path;
    path.AddRoundRect({false, false, false, false}, {10, 20, 30, 40}, 5);
    EXPECT_EQ(Count(path, Kind::Curve), 0);
    EXPECT_EQ(path.GetPath().bounds(), (platform::Rect{10, 20, 30, 40}));
}

/*
 * Checks the shapes of paths: arcs of ellipses, round rectangles and texts. Some tests examine the
 * path's elements or bounds by calculation. Others paint the path and compare the pixels with a
 * reference picture from Cairo or with the same text drawn directly.
 */
#include "support/cairo.h"
#include "windows/painting/painted.h"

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
    // A curve covers at most 45 degrees: 90 needs 2 and 100 needs 3, while 720 is cut to one full
    // turn of 8. Angles are true directions from the centre, with y pointing down. On this ellipse
    // 100 degrees therefore ends near x = -4.4; used as the ellipse's parameter it would end at 50
    // * cos(100°) = -8.7.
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
        // A sweep of zero adds no curve, so there may be no last element to look at.
        if (!c.curves)
            continue;
        const auto& elements = path.GetPath().elements();
        EXPECT_NEAR(elements.back().end.x, c.end.x, 0.1);
        EXPECT_NEAR(elements.back().end.y, c.end.y, 0.1);
        platform::Point from;
        for (const auto& element : elements) {
            if (element.kind == Kind::Curve) {
                // The point halfway along a cubic curve, where the four points weigh 1, 3, 3 and 1
                // eighths.
                const auto middle = [](double a, double b, double d, double e) { return (a + 3 * b + 3 * d + e) / 8; };
                const double x = middle(from.x, element.control1.x, element.control2.x, element.end.x);
                const double y = middle(from.y, element.control1.y, element.control2.y, element.end.y);
                // Dividing by the half axes turns the ellipse into a unit circle, so a point on it
                // has distance 1. This catches curves whose ends are right but which bulge too
                // much or too little.
                EXPECT_NEAR(std::hypot(x / 50, y / 25), 1, 0.001);
            }
            from = element.end;
        }
    }
}

TEST(GuiPath, TurnsItsEllipse)
{
    LGuiPath path;
    // The last argument turns the ellipse round its centre at (50, 25). The 100 by 50 shape then
    // stands upright, from 25 to 75 across and from -25 to 75 down.
    path.AddArc({0, 0, 100, 50}, 0, 360, 90);
    const platform::Rect bounds = path.GetPath().bounds();
    EXPECT_NEAR(bounds.x, 25, 3);
    EXPECT_NEAR(bounds.y, -25, 3);
    EXPECT_NEAR(bounds.width, 50, 6);
}

TEST(GuiPath, WithoutCornersARoundRectangleIsPlain)
{
    LGuiPath path;
    // With no corner selected the radius of 5 has no effect.
    path.AddRoundRect({false, false, false, false}, {10, 20, 30, 40}, 5);
    EXPECT_EQ(Count(path, Kind::Curve), 0);
    EXPECT_EQ(path.GetPath().bounds(), (platform::Rect{10, 20, 30, 40}));
}

TEST(GuiPath, ArcsLookLikeCairos)
{
    Painted painted;
    LPaintContext& context = painted.Context();
    LGuiPath part;
    part.AddArc({5, 5, 60, 30}, 30, 200);
    context.FillPath(LGuiColor{0, 0, 255}, part);
    LGuiPath line;
    line.AddArc({60, 10, 30, 60}, 0, -100);
    context.Canvas().setSquareCaps(false);
    context.Canvas().setStrokeColor({0, 0, 255});
    context.Canvas().setLineWidth(3);
    context.StrokePath(line);
    context.FillRoundRect({255, 0, 0}, {.topLeft = false, .bottomRight = false}, 10, 50, 40, 40, 10);
    const LImageBuffer& picture = painted.picture;
    // The picture is 100 by 100 pixels of 4 bytes, hence 40000. A few pixels along the edges may
    // differ.
    EXPECT_LE(PixelsUnlikeCairo("arcs", {reinterpret_cast<const std::byte*>(picture.GetData()), 40000}), 25);
}

TEST(GuiPath, FlatEllipsesStayFlat)
{
    LGuiPath path;
    // An ellipse without width adds no extent at all, not even a line of its height of 30.
    path.AddArc({10, 20, 0, 30}, 0, 360);
    EXPECT_EQ(path.GetPath().bounds().width, 0);
    EXPECT_EQ(path.GetPath().bounds().height, 0);
}

// A path's texts and a text that is simply drawn, at the same place.
TEST(GuiPath, TextsAreShapes)
{
    LGuiFont font;
    font.Create(30, {.underline = true, .strikeOut = true}, "DejaVu Sans");
    LGuiPath path;
    path.AddText({20, 30}, "Wide\nj", font, platform::TextAlignment::Right);

    Painted drawn, filled, stroked;
    drawn.Context().font = font;
    const platform::Size size = drawn.Context().MeasureText("Wide\nj");
    // The box is exactly as large as the measured text, so aligning to the right moves only the
    // shorter line, as it does in the path.
    drawn.Context().DrawText(
        "Wide\nj", 20, 30, float(size.width), float(size.height), {.align = platform::TextAlignment::Right});
    filled.Context().FillPath(LGuiColor(), path);
    stroked.Context().StrokePath(path);

    const auto expect_near = [](const LRectangle& a, const LRectangle& b) {
        EXPECT_NEAR(a.left, b.left, 2);
        EXPECT_NEAR(a.top, b.top, 2);
        EXPECT_NEAR(a.right, b.right, 2);
        EXPECT_NEAR(a.bottom, b.bottom, 2);
    };
    expect_near(filled.Ink(), drawn.Ink());
    expect_near(stroked.Ink(), drawn.Ink());
    int different = 0;
    // Counts pixels that differ by more than half the range, so softer differences at the edges of
    // letters are ignored.
    for (int32_t y = 0; y < 100; ++y)
        for (int32_t x = 0; x < 100; ++x)
            different += std::abs(int(drawn.At(x, y) & 255) - int(filled.At(x, y) & 255)) > 128;
    EXPECT_LT(different, 40);
}

TEST(GuiPath, TextsTakeEveryBrushAndTheirMatrix)
{
    LGuiFont font;
    font.Create(40, {.bold = true}, "DejaVu Sans");
    LGuiPath path;
    path.AddText({0, 0}, "I", font);
    // The matrix applies to text that was added before it. It scales first and moves second, so x
    // becomes 2x + 10 and y becomes y + 20; the other order would double the offset too.
    path.SetTextMatrix(platform::Transform::scaling(2, 1).then(platform::Transform::translation(10, 20)));
    Painted plain;
    // The gradient runs over a single unit of height and keeps its last colour beyond that, so the
    // lower part of the letter is plain blue.
    plain.Context().FillPath(platform::LinearGradient{{0, 0}, {0, 1}, {{0, {255, 0, 0}}, {1, {0, 0, 255}}}}, path);
    const LRectangle ink = plain.Ink();
    EXPECT_GT(ink.left, 10);
    EXPECT_GT(ink.top, 20);
    // The stem of the letter is about 6.5 wide and doubled by the matrix.
    EXPECT_NEAR(ink.Width(), 2 * 6.5, 3);
    EXPECT_EQ(plain.At((ink.left + ink.right) / 2, ink.bottom - 5), 0xFF0000FF);
}

/*
 * Draws lines, gradients, filled shapes, text and pictures through an LPaintContext and checks the
 * pixels that come out. Painted supplies a fresh picture; a test paints through Context() and then
 * reads single pixels with At() or the bounds of what changed with Ink(). Pixels are read as
 * 0xAARRGGBB, so a shift by 16 gives red and the lowest byte is blue. The right and bottom of
 * Ink() lie one past the last changed pixel, and right is 0 when nothing was painted.
 */
#include "painting/paint_context.h"
#include "windows/painting/painted.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t kWhite = 0xFFFFFFFF;
constexpr uint32_t kRedPixel = 0xFFFF0000;
const LGuiColor kRed{255, 0, 0};
const LGuiColor kBlue{0, 0, 255};

TEST(PaintContext, LinesOfOnePixelCoverWholePixels)
{
    Painted painted;
    painted.target->Context().Canvas().setSquareCaps(false);
    painted.Context().DrawLine(10, 20, 30, 20);
    EXPECT_EQ(painted.Ink().top, 20);
    EXPECT_EQ(painted.Ink().bottom, 21);
    EXPECT_EQ(painted.At(20, 20), 0xFF000000);

    Painted between;
    // Without the offset the line is centred on the border between two rows: at y = 20 it covers
    // 19.5 to 20.5 and so touches rows 19 and 20.
    between.Context().halfPixelOffset = false;
    between.Context().DrawLine(10, 20, 30, 20);
    EXPECT_EQ(between.Ink().top, 19);
    EXPECT_EQ(between.Ink().bottom, 21);
}

TEST(PaintContext, PolylinesJoinTheirPoints)
{
    Painted painted;
    painted.Context().DrawPolyline({});
    EXPECT_EQ(painted.Ink().right, 0);
    const LPixelPoint points[] = {{10, 10}, {50, 10}, {50, 60}};
    painted.Context().DrawPolyline(points);
    // The end points are painted as whole pixels: the largest x is 50 and the largest y is 60, so
    // the bounds end at 51 and 61.
    EXPECT_EQ(painted.Ink(), (LRectangle{10, 10, 51, 61}));
    EXPECT_EQ(painted.At(30, 40), kWhite);
}

TEST(PaintContext, GradientsStayInTheirRectangle)
{
    Painted painted;
    painted.Context().FillAxialGradient(kRed, kBlue, true, 10, 20, 30, 40);
    EXPECT_EQ(painted.Ink(), (LRectangle{10, 20, 40, 60}));
    // The first pixel centre lies half a row inside the gradient. With 40 rows that is 1/80 of the
    // way, where red is about 252, hence a limit of 245 and not a test for 255.
    EXPECT_GT(painted.At(20, 20) >> 16 & 255, 245u);
    EXPECT_GT(painted.At(20, 59) & 255, 245u);
    EXPECT_EQ(painted.At(10, 30), painted.At(39, 30));

    painted.Context().FillAxialGradient(kRed, kBlue, false, 10, 20, 30, 40);
    EXPECT_GT(painted.At(10, 59) >> 16 & 255, 245u);
    EXPECT_EQ(painted.At(20, 20), painted.At(20, 59));
}

TEST(PaintContext, EveryBrushFillsShapes)
{
    LImageBuffer dot(LImageFormat(LPixelFormat::BGRA32, 2, 2));
    dot.FillColor(0xFF00FF00);
    LGuiImage tile;
    ASSERT_TRUE(tile.SetFromImageBuffer(dot));
    struct Case {
        const char* name;
        LGuiBrush brush;
        uint32_t centre;
    };
    // The linear gradient is one unit long, so x = 50 lies far past its end and takes the last
    // colour, blue. The radial one is probed at its own centre, where the colour of the last stop
    // is expected and not the blue of stop 0.
    for (const Case& c : std::vector<Case>{
             {"colour", kRed, 0xFFFF0000},
             {"linear", platform::LinearGradient{{0, 0}, {1, 0}, {{0, kRed}, {1, kBlue}}}, 0xFF0000FF},
             {"radial", platform::RadialGradient{{50, 50}, 40, 20, {{0, kBlue}, {0.5, kRed}, {1, kRed}}}, 0xFFFF0000},
             {"pattern", LGuiPattern{tile, 0.5}, 0xFF00FF00},
         }) {
        SCOPED_TRACE(c.name);
        Painted rectangle;
        rectangle.Context().FillRect(c.brush, 10, 30, 80, 40);
        EXPECT_EQ(rectangle.Ink(), (LRectangle{10, 30, 90, 70}));
        EXPECT_EQ(rectangle.At(50, 50), c.centre);

        Painted ellipse;
        ellipse.Context().FillEllipse(c.brush, 10, 30, 80, 40);
        EXPECT_EQ(ellipse.Ink(), (LRectangle{10, 30, 90, 70}));
        EXPECT_EQ(ellipse.At(50, 50), c.centre);
        // A corner of the bounding box, outside the ellipse: (38/40)² + (18/20)² is about 1.7,
        // more than 1.
        EXPECT_EQ(ellipse.At(12, 32), kWhite);
    }
}

TEST(PaintContext, OnlyNamedCornersAreRound)
{
    Painted painted;
    // The two corners left out of the braces keep their default, which is round. The shape covers
    // x 10 to 69 and y 10 to 49, so the probes are its outermost pixels.
    painted.Context().FillRoundRect(kRed, {.topRight = false, .bottomLeft = false}, 10, 10, 60, 40, 12);
    EXPECT_EQ(painted.At(10, 10), kWhite);
    EXPECT_EQ(painted.At(69, 10), kRedPixel);
    EXPECT_EQ(painted.At(10, 49), kRedPixel);
    EXPECT_EQ(painted.At(69, 49), kWhite);
    EXPECT_EQ(painted.At(40, 10), kRedPixel);
}

TEST(PaintContext, EachPopMatchesItsPush)
{
    Painted painted;
    LPaintContext& context = painted.Context();
    context.PopTransform(); // nothing was pushed
    context.ConcatTranslation(10, 0);
    context.PushTransform();
    // Scaling by zero has no inverse, so a pop can't get back by undoing the matrix; it must bring
    // back the one that was saved.
    context.ConcatMatrix(platform::Transform::scaling(0, 0));
    context.PushTransform(); // one that nothing leads back from
    context.PopTransform();
    EXPECT_EQ(context.GetUserTransform().determinant(), 0);
    context.PopTransform();
    EXPECT_EQ(context.GetUserTransform(), platform::Transform::translation(10, 0));
}

TEST(PaintContext, TextLiesWhereItsFormatSays)
{
    using Align = platform::TextAlignment;
    using VerticalAlign = LDrawTextFormat::VerticalAlign;
    struct Case {
        Align align;
        VerticalAlign vertical;
        int32_t x, y; // of the middle of the ink
    };
    // The box runs from (4, 10) to (196, 90), so centred text has its middle at (100, 50). The
    // other two expect the ink a little inside the corner they are aligned to.
    for (const Case& c : std::vector<Case>{
             {Align::Left, VerticalAlign::Top, 18, 20},
             {Align::Center, VerticalAlign::Centre, 100, 50},
             {Align::Right, VerticalAlign::Bottom, 182, 82},
         }) {
        Painted painted(200, 100);
        painted.Context().DrawText("HHH", 4, 10, 192, 80, {c.align, c.vertical});
        const LRectangle ink = painted.Ink();
        EXPECT_NEAR((ink.left + ink.right) / 2, c.x, 3);
        EXPECT_NEAR((ink.top + ink.bottom) / 2, c.y, 3);
    }
}

TEST(PaintContext, TextTallerThanItsBoxEndsAtTheBottom)
{
    Painted painted(200, 100);
    LPaintContext& context = painted.Context();
    const float height = context.MeasureText("H\nH\nH").height;
    // The box ends at 80 + 10 = 90. Three lines don't fit in 10 pixels, so they must run out over
    // its top and not below it.
    context.DrawText("H\nH\nH", 10, 80, 100, 10, {.verticalAlign = LDrawTextFormat::VerticalAlign::Bottom});
    EXPECT_NEAR(painted.Ink().bottom, 90 - 3, 2);
    EXPECT_NEAR(painted.Ink().top, 90 - height + 3, 2);
}

TEST(PaintContext, NothingIsMeasuredOrDrawnWithoutTextOrRoom)
{
    Painted painted;
    // A width of zero leaves no room, and the next call has room but no text.
    painted.Context().DrawText("text", 10, 10, 0, 20, {});
    painted.Context().DrawTextCentered("", 10, 10, 50, 20);
    EXPECT_EQ(painted.Ink().right, 0);
    EXPECT_EQ(painted.Context().MeasureText(""), platform::Size());
}

TEST(PaintContext, PartsOfPicturesComePixelByPixel)
{
    LImageBuffer picture(LImageFormat(LPixelFormat::RGB24, 20, 20));
    // Each pixel's red value tells where it came from. The largest is 19 * 10 + 19 = 209, so it
    // fits into a byte.
    for (int32_t y = 0; y < 20; ++y)
        for (int32_t x = 0; x < 20; ++x)
            picture.GetRow(y)[x * 3] = uint8_t(x * 10 + y);
    Painted painted;
    painted.Context().DrawImageBuffer(picture, 30, 40, 10, 10, 5, 6);
    EXPECT_EQ(painted.Ink(), (LRectangle{30, 40, 40, 50}));
    // The copy starts at (5, 6) in the picture: 5 * 10 + 6 = 56. Its last pixel comes from (14,
    // 15): 14 * 10 + 15 = 155.
    EXPECT_EQ(painted.At(30, 40) >> 16 & 255, 56u);
    EXPECT_EQ(painted.At(39, 49) >> 16 & 255, 155u);

    picture.FillColor(0xFF000000);
    // Black at half opacity over white gives 128.
    painted.Context().DrawImageBufferScaled(picture, 0, 0, 100, 100, 0.5);
    EXPECT_NEAR(painted.At(90, 90) & 255, 128, 1);
}

} // namespace

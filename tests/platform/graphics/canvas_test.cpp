#include "platform/graphics/canvas.h"
#include "support/cairo.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

using namespace platform;

namespace {

constexpr Color kWhite{255, 255, 255};
constexpr Color kRed{255, 0, 0};
constexpr Color kBlue{0, 0, 255};

struct Drawing {
    explicit Drawing(int width = 100, int height = 100, Color ground = kWhite)
        : width(width), memory(static_cast<size_t>(width * height) * 4), canvas(pixels(height))
    {
        canvas.setFillColor(ground);
        canvas.fill(Rect{0, 0, double(width), double(height)});
        canvas.setFillColor({});
    }

    Pixels pixels(int height) { return {memory.data(), width, height, static_cast<size_t>(width) * 4}; }

    Color at(int x, int y) const
    {
        const auto* pixel = reinterpret_cast<const uint8_t*>(&memory[static_cast<size_t>(y * width + x) * 4]);
        return {pixel[2], pixel[1], pixel[0], pixel[3]};
    }

    int width;
    std::vector<std::byte> memory;
    Canvas canvas;
};

void box(Canvas& canvas)
{
    canvas.setFillColor(kRed);
    canvas.fill(Rect{10, 10, 50, 30});
    canvas.setFillColor({0, 0, 255, 128});
    canvas.fill(Rect{30.5, 20.25, 50, 60});
}

void lines(Canvas& canvas)
{
    canvas.strokeLine({10.5, 10.5}, {90.5, 10.5});
    canvas.setDash(std::vector<double>{8, 4, 2}, 3);
    canvas.setLineWidth(4);
    canvas.strokeLine({10, 30}, {90, 30});
    canvas.setDash({});
    canvas.setSquareCaps(true);
    canvas.strokeLine({20, 50}, {80, 80});
    canvas.setSquareCaps(false);
    canvas.strokeRect({5, 40, 20, 50});
}

void ellipses(Canvas& canvas)
{
    Path path;
    path.addEllipse({10, 10, 80, 40});
    path.addEllipse({30, 20, 40, 60});
    canvas.setFillColor({0, 128, 0});
    canvas.fill(path, FillRule::EvenOdd);
}

void linear(Canvas& canvas)
{
    Path circle;
    circle.addEllipse({10, 10, 80, 80});
    canvas.clip(circle);
    canvas.paint(
        LinearGradient{{20, 20}, {80, 60}, {{0, kRed}, {0.5, {255, 255, 0}}, {0.5, kBlue}, {1, {0, 255, 255, 0}}}});
}

void radial(Canvas& canvas)
{
    canvas.clip(Rect{5, 5, 90, 90});
    canvas.paint(RadialGradient{{50, 40}, 40, 20, {{0, {0, 0, 51}}, {0.25, kRed}, {1, kWhite}}});
}

void transforms(Canvas& canvas)
{
    canvas.setFillColor(kBlue);
    canvas.save();
    canvas.translate(50, 50);
    canvas.concat(Transform::rotation(std::numbers::pi / 6));
    canvas.scale(2, 1);
    canvas.fill(Rect{-15, -15, 30, 30});
    canvas.restore();
    canvas.setFillColor(kRed);
    canvas.setAlpha(0.9);
    canvas.setAlpha(0.4); // not 0.36
    canvas.fill(Rect{0, 0, 50, 50});
}

TEST(Canvas, DrawsWhatCairoDraws)
{
    struct Scene {
        const char* name;
        void (*draw)(Canvas&);
    };
    for (const Scene& scene : std::vector<Scene>{
             {"box", box},
             {"lines", lines},
             {"ellipses", ellipses},
             {"linear", linear},
             {"radial", radial},
             {"transforms", transforms},
         }) {
        SCOPED_TRACE(scene.name);
        Drawing drawing;
        scene.draw(drawing.canvas);

        EXPECT_LE(PixelsUnlikeCairo(scene.name, drawing.memory), 25);
    }
}

TEST(Canvas, StateComesBackWithRestore)
{
    Drawing drawing;
    Canvas& canvas = drawing.canvas;
    canvas.setFillColor(kRed);
    canvas.save();
    canvas.setFillColor(kBlue);
    canvas.setAlpha(0);
    canvas.translate(50, 0);
    canvas.clip(Rect{0, 0, 1, 1});
    canvas.restore();
    canvas.restore(); // one too many does no harm
    canvas.fill(Rect{0, 0, 10, 10});
    EXPECT_EQ(drawing.at(5, 5), kRed);
    EXPECT_EQ(drawing.at(55, 5), kWhite);
}

TEST(Canvas, GradientWithoutRadiusPaintsNothing)
{
    Drawing drawing;
    drawing.canvas.paint(RadialGradient{{50, 50}, 0, 0, {{0, kRed}, {1, kBlue}}});
    drawing.canvas.paint(RadialGradient{{50, 50}, 10, 0, {{0, kRed}, {1, kBlue}}});
    EXPECT_EQ(drawing.at(50, 50), kWhite);
    EXPECT_EQ(drawing.at(10, 10), kWhite);
}

TEST(Canvas, StopsAtOnePositionMakeASharpEdge)
{
    for (const double edge : {0.0, 0.5, 1.0}) {
        SCOPED_TRACE(edge);
        Drawing drawing;
        drawing.canvas.paint(LinearGradient{{10, 0}, {90, 0}, {{0, kRed}, {edge, kRed}, {edge, kBlue}, {1, kBlue}}});
        const int x = static_cast<int>(10 + 80 * edge);
        EXPECT_EQ(drawing.at(x - 2, 50), kRed);
        EXPECT_EQ(drawing.at(x + 2, 50), kBlue);
    }
}

TEST(Canvas, WithoutUsablePixelsNothingHappens)
{
    std::byte memory[64] = {};
    Canvas canvas(Pixels{memory, 4, 4, 4}); // rows that are too short
    EXPECT_FALSE(canvas.isValid());
    canvas.fill(Rect{0, 0, 4, 4});
    for (const std::byte value : memory)
        EXPECT_EQ(value, std::byte{0});
}

TEST(Canvas, ClearMakesTransparent)
{
    Drawing drawing;
    drawing.canvas.clear({0, 0, 50, 100});
    EXPECT_EQ(drawing.at(49, 50), kTransparent);
    EXPECT_EQ(drawing.at(50, 50), kWhite);
}

} // namespace

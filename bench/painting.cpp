// What a painted control does most: texts, small pictures, areas. On memory as windows have it, and on the straight
// alpha of pictures that are burned.

#include "platform/graphics/canvas.h"
#include "platform/graphics/desktop.h"
#include "platform/graphics/program_pictures.h"
#include "platform/graphics/text_layout.h"

#include <benchmark/benchmark.h>

using namespace platform;

namespace {

constexpr int kWidth = 1920;
constexpr int kHeight = 1080;

void Measure(benchmark::State& state)
{
    prepareGraphicsWithoutWindows();
    const Font font;
    for (auto _ : state)
        benchmark::DoNotOptimize(measureText("A track with a title", font));
}
BENCHMARK(Measure);

template<class Work>
void Paint(benchmark::State& state, Work work)
{
    prepareGraphicsWithoutWindows();
    std::vector<std::byte> memory(size_t(kWidth) * kHeight * 4);
    Canvas canvas({memory.data(), kWidth, kHeight, size_t(kWidth) * 4, PixelAlpha(state.range(0))});
    for (auto _ : state)
        work(canvas);
}

void Text(Canvas& canvas)
{
    TextLayout("A track with a title", Font()).draw(canvas, {10, 10}, {});
}

void ToolbarPicture(Canvas& canvas)
{
    canvas.draw(programPicture(372), {10, 10, 32, 32});
}

void WholeScreen(Canvas& canvas)
{
    canvas.setFillColor({200, 200, 200, 100});
    canvas.fill(Rect{0, 0, kWidth, kHeight});
}

// The number after the name says which: 0 for windows, 1 for pictures.
BENCHMARK_CAPTURE(Paint, text, Text)->DenseRange(0, 1);
BENCHMARK_CAPTURE(Paint, toolbar_picture, ToolbarPicture)->DenseRange(0, 1);
BENCHMARK_CAPTURE(Paint, whole_screen, WholeScreen)->DenseRange(0, 1);

} // namespace

#include "image/buffers/image_buffer.h"
#include "image/buffers/smooth_scaling.h"

#include <benchmark/benchmark.h>
#include <libyuv.h>

extern "C" {
#include <libswscale/swscale.h>
}

#include <random>

// Our conversions and scaling beside libyuv and libswscale, each on one thread.

using enum LPixelFormat;

static void FillWithNoise(LImageBuffer& picture)
{
    std::minstd_rand random;
    for (size_t i = 0; i < picture.GetFormat().GetByteSize(); ++i)
        picture.GetData()[i] = random() >> 8;
    if (picture.GetPixelFormat() == BGRA32)
        picture.FlattenAlpha();
}

static void Orvelle(benchmark::State& state, LPixelFormat from, LPixelFormat to)
{
    const int width = state.range(0);
    const int height = state.range(1);
    LImageBuffer source({from, width, height});
    LImageBuffer destination({to, width, height});
    FillWithNoise(source);
    for (auto _ : state)
        destination.ConvertFrom(source);
}

static void OrvelleScale(benchmark::State& state)
{
    LImageBuffer source({BGRA32, int(state.range(0)), int(state.range(1))});
    LImageBuffer destination({BGRA32, int(state.range(2)), int(state.range(3))});
    FillWithNoise(source);
    for (auto _ : state)
        LScaleLanczos(destination, source);
}
BENCHMARK(OrvelleScale)->Args({1920,1080,960,540})->Args({1920,1080,720,576})->Args({3840,2160,1920,1080})->Args({3840,2160,720,576})->Args({720,576,1920,1080})->Unit(benchmark::kMillisecond);
static void SwscaleScale(benchmark::State& state)
{
    LImageBuffer source({BGRA32, int(state.range(0)), int(state.range(1))});
    LImageBuffer destination({BGRA32, int(state.range(2)), int(state.range(3))});
    FillWithNoise(source);
    SwsContext* c = sws_getContext(state.range(0), state.range(1), AV_PIX_FMT_BGRA, state.range(2), state.range(3), AV_PIX_FMT_BGRA, SWS_LANCZOS, nullptr, nullptr, nullptr);
    for (auto _ : state) {
        const uint8_t* from[] = {source.GetData()};
        uint8_t* to[] = {destination.GetData()};
        const int from_stride[] = {int(source.GetStride())};
        const int to_stride[] = {int(destination.GetStride())};
        sws_scale(c, from, from_stride, 0, state.range(1), to, to_stride);
    }
}
BENCHMARK(SwscaleScale)->Args({1920,1080,960,540})->Args({1920,1080,720,576})->Args({3840,2160,1920,1080})->Args({3840,2160,720,576})->Args({720,576,1920,1080})->Unit(benchmark::kMillisecond);

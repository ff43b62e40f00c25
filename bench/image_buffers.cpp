// Conversions and scaling beside libyuv and libswscale, each on one thread. On a busy machine compare the minima:
//
//     bench_image_buffers --benchmark_repetitions=9 --benchmark_report_aggregates_only

#include "image/buffers/image_buffer.h"

#include <benchmark/benchmark.h>
#include <libyuv.h>

extern "C" {
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <functional>
#include <random>

using enum LPixelFormat;

namespace {

// Noise goes over the picture's whole buffer, all planes at once, so the alpha bytes of BGRA32 are
// random too until FlattenAlpha has run. It has to come last.
void FillWithNoise(LImageBuffer& picture)
{
    // Default seed: each picture of one format and size gets the same bytes in every run.
    std::minstd_rand random;
    // The shift drops the lowest eight bits, and storing into a byte keeps the next eight.
    std::generate_n(picture.GetData(), picture.GetFormat().GetByteSize(), [&] { return random() >> 8; });
    picture.FlattenAlpha();
}

// Borrows the picture's plane pointers in the four-entry arrays that sws_scale takes. Entries past
// the plane count stay null and 0. It must not outlive the picture.
struct Planes {
    explicit Planes(LImageBuffer& picture)
    {
        for (int plane = 0; plane < picture.GetFormat().GetPlaneCount(); ++plane) {
            data[plane] = picture.GetData(plane);
            strides[plane] = picture.GetStride(plane);
        }
    }
    uint8_t* data[4] = {};
    int strides[4] = {};
};

// Does the same work again and again, from one picture into another.
using Work = std::function<void(LImageBuffer& to, LImageBuffer& from)>;

void Register(const std::string& name, const LImageFormat& from, const LImageFormat& to, const Work& work)
{
    // Captures by value, since the lambda runs only in RunSpecifiedBenchmarks, when the loop
    // variables in main are gone.
    const auto run = [=](benchmark::State& state) {
        LImageBuffer source(from);
        LImageBuffer destination(to);
        FillWithNoise(source);
        // The destination is written too, so that its memory is already mapped when the timing
        // starts.
        FillWithNoise(destination);
        for (auto _ : state)
            work(destination, source);
    };
    // The smallest of the repetitions' times, for the comparison advised above.
    benchmark::RegisterBenchmark(name.c_str(), run)
        ->Unit(benchmark::kMillisecond)
        ->ComputeStatistics("min", [](const std::vector<double>& times) { return std::ranges::min(times); });
}

// Whatever isn't named here counts as YUV420, so a further format needs its own branch.
AVPixelFormat GetAVPixelFormat(LPixelFormat format)
{
    return format == BGRA32 ? AV_PIX_FMT_BGRA
           : format == YUYV ? AV_PIX_FMT_YUYV422
           : format == NV12 ? AV_PIX_FMT_NV12
                            : AV_PIX_FMT_YUV420P;
}

// The context is made at registration and so isn't timed. It is tied to these two formats and
// sizes. std::function needs something that can be copied, hence the shared_ptr; the last copy
// frees the context.
Work Swscale(const LImageFormat& from, const LImageFormat& to)
{
    const std::shared_ptr<SwsContext> context(
        sws_getContext(from.width, from.height, GetAVPixelFormat(from.pixelFormat), to.width, to.height,
            GetAVPixelFormat(to.pixelFormat), SWS_LANCZOS, nullptr, nullptr, nullptr),
        sws_freeContext);
    return [=](LImageBuffer& destination, LImageBuffer& source) {
        const Planes a(source);
        const Planes b(destination);
        // One slice from row 0 over the full height: the whole picture in one call.
        sws_scale(context.get(), a.data, a.strides, 0, source.GetHeight(), b.data, b.strides);
    };
}

void Convert(LImageBuffer& to, LImageBuffer& from)
{
    to.ConvertFrom(from);
}

void Scale(LImageBuffer& to, LImageBuffer& from)
{
    LImageBuffer::ScaleSmooth(to, from);
}

// The source's format alone picks the function, and the destination must match: BGRA32 for YUYV
// and YUV420, YUV420 for NV12 and BGRA32. libyuv's ARGB is named after the little-endian word, so
// its bytes lie as B, G, R, A.
void YuvConvert(LImageBuffer& destination, LImageBuffer& source)
{
    const Planes a(source);
    const Planes b(destination);
    const int width = source.GetWidth();
    const int height = source.GetHeight();
    if (source.GetPixelFormat() == YUYV)
        libyuv::YUY2ToARGB(a.data[0], a.strides[0], b.data[0], b.strides[0], width, height);
    else if (source.GetPixelFormat() == NV12)
        libyuv::NV12ToI420(a.data[0], a.strides[0], a.data[1], a.strides[1], b.data[0], b.strides[0], b.data[1],
            b.strides[1], b.data[2], b.strides[2], width, height);
    else if (source.GetPixelFormat() == BGRA32)
        libyuv::ARGBToI420(a.data[0], a.strides[0], b.data[0], b.strides[0], b.data[1], b.strides[1], b.data[2],
            b.strides[2], width, height);
    else
        libyuv::I420ToARGB(a.data[0], a.strides[0], a.data[1], a.strides[1], a.data[2], a.strides[2], b.data[0],
            b.strides[0], width, height);
}

} // namespace

int main(int count, char** arguments)
{
    for (const LImageSize size : {LImageSize{1920, 1080}, {3840, 2160}}) {
        const std::string suffix = "/" + std::to_string(size.width) + "x" + std::to_string(size.height);
        const auto at_size = [&](LPixelFormat format) { return LImageFormat(format, size.width, size.height); };
        struct Conversion {
            std::string name;
            LPixelFormat from, to;
        };
        for (const Conversion& c :
            {Conversion{"YUV420 to BGRA32", YUV420, BGRA32}, {"BGRA32 to YUV420", BGRA32, YUV420},
                {"NV12 to YUV420", NV12, YUV420}, {"YUYV to BGRA32", YUYV, BGRA32}}) {
            const LImageFormat from = at_size(c.from);
            const LImageFormat to = at_size(c.to);
            // This only registers; nothing is measured before the end of main.
            Register(c.name + suffix + "/ours", from, to, Convert);
            Register(c.name + suffix + "/libyuv", from, to, YuvConvert);
            Register(c.name + suffix + "/libswscale", from, to, Swscale(from, to));
        }
        // For 1920x1080 the targets are 960x540 and 720x576, for 3840x2160 they are 1920x1080 and
        // 720x576. The last one changes the proportions: 1920 to 720 is a factor of 2.67, 1080 to
        // 576 one of 1.875.
        for (const LImageSize small : {LImageSize{size.width / 2, size.height / 2}, {720, 576}}) {
            const LImageFormat from = at_size(BGRA32);
            const LImageFormat to(BGRA32, small.width, small.height);
            // The target's width is enough to tell the names apart, as in "Scale/1920x1080 to
            // 960/ours".
            const std::string name = "Scale" + suffix + " to " + std::to_string(small.width);
            Register(name + "/ours", from, to, Scale);
            Register(name + "/libswscale", from, to, Swscale(from, to));
        }
    }
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}

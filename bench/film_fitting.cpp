// A film on its way to a DVD, up to a writer that drops it, beside ffmpeg doing the same. Run each by itself to compare
// the memory; the film is yours:
//
//     FILM=film.mp4 bench_film_fitting --benchmark_repetitions=5

#include "media/reader/open_media.h"
#include "video/filters/format_chain.h"
#include "video/filters/parallel_source.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <sys/resource.h>

static std::string Film()
{
    const char* path = getenv("FILM");
    return path ? path : "film.mp4";
}

static void ReportMemory(benchmark::State& state, int whose)
{
    rusage usage;
    getrusage(whose, &usage);
    state.counters["most MB"] = double(usage.ru_maxrss) / 1024;
}

static void Orvelle(benchmark::State& state)
{
    LImageFormat dvd(LPixelFormat::YUV420, 720, 576);
    dvd.SetPixelAspect({64, 45});
    LNullTaskProgress progress;
    for (auto _ : state) {
        const LVideoSource film = OpenVideoSource(progress, Film());
        if (!film.IsValid())
            return state.SkipWithError("no film");
        const LVideoSource fitted = MakeParallelSource(BuildVideoFormatChain(film, dvd, true));
        for (LVideoFrame frame; fitted->ReadFrame(progress, frame, kNoTimeLimit);)
            benchmark::DoNotOptimize(frame);
    }
    ReportMemory(state, RUSAGE_SELF);
}
BENCHMARK(Orvelle)->Unit(benchmark::kMillisecond)->UseRealTime();

static void FFmpeg(benchmark::State& state)
{
    const std::string command =
        "ffmpeg -nostdin -v error -i '" + Film() + "' -vf scale=720:576:flags=lanczos -an -f null -";
    for (auto _ : state) {
        if (std::system(command.c_str()) != 0)
            return state.SkipWithError("no film");
    }
    ReportMemory(state, RUSAGE_CHILDREN);
}
BENCHMARK(FFmpeg)->Unit(benchmark::kMillisecond)->UseRealTime();

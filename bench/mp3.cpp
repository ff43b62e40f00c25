// Ten minutes of stereo at 224 kbit/s: decoded and encoded by us, and by the programs mpg123 and lame.

#include "audioformats/mp3_source.h"
#include "audioformats/mp3_writer.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <numbers>
#include <vector>

namespace {

constexpr int kRate = 44100, kBlock = 8192;
// In frames. Stereo needs twice as many floats: 52,920,000, or about 212 MB in memory.
constexpr int64_t kLength = 600ll * kRate;

std::string Path(const char* name)
{
    return (std::filesystem::temp_directory_path() / name).string();
}

// A few tones and some noise, so that the encoder has to choose.
std::vector<float> Music()
{
    std::vector<float> samples(2 * kLength);
    uint32_t noise = 1;
    for (int64_t i = 0; i < kLength; i++) {
        const double time = double(i) / kRate;
        // Unsigned arithmetic wraps at 2^32, which gives the next pseudo-random number. Read as
        // signed and multiplied by 2^-31 it lies between -1 and 1, so the hiss stays within 0.05
        // and the sum with a tone within 0.35.
        noise = noise * 1664525 + 1013904223;
        const auto hiss = float(int32_t(noise)) * 0x1p-31f * 0.05f;
        const double rising = 200 + 100 * std::sin(time);
        samples[2 * i] = 0.3f * float(std::sin(2 * std::numbers::pi * rising * time)) + hiss;
        // The hiss has the opposite sign here, so it cancels out in the sum of both channels and
        // remains in their difference.
        samples[2 * i + 1] = 0.3f * float(std::sin(2 * std::numbers::pi * 3000 * time)) - hiss;
    }
    return samples;
}

// Expects 2 * kLength floats; Write counts frames. Finish comes after the last Write.
void Save(const std::string& path, const std::vector<float>& samples)
{
    const LPtr<LSoundWriter> writer = LCreateMP3Output(path, {}, kRate, 2, LAudioTags());
    writer->Write(samples.data(), kLength);
    writer->Finish();
}

// Written once.
const std::string& Song()
{
    // The first caller pays for the encoding. The benchmarks call Song before their loops, so it
    // isn't timed.
    static const std::string path = [] {
        Save(Path("orvelle-bench.mp3"), Music());
        return Path("orvelle-bench.mp3");
    }();
    return path;
}

// The shell returns a status other than 0 when it can't find the program, so that case is reported
// as well.
void Run(benchmark::State& state, const std::string& command)
{
    for (auto _ : state) {
        if (std::system(command.c_str()) != 0)
            state.SkipWithError("the program is missing or has failed");
    }
}

} // namespace

static void Open(benchmark::State& state)
{
    const std::string& song = Song();
    for (auto _ : state)
        benchmark::DoNotOptimize(LOpenMP3Source(song, false)->GetLength());
}

static void Decode(benchmark::State& state)
{
    const std::string& song = Song();
    std::vector<float> out(2 * kBlock);
    for (auto _ : state) {
        const LSoundSource source = LOpenMP3Source(song, false);
        // Ends by the source's own position. The last Read may ask for more frames than are left,
        // but out has room for a full block.
        while (source->GetPosition() < source->GetLength())
            source->Read(out.data(), kBlock);
        benchmark::DoNotOptimize(out.data());
    }
}

static void Mpg123(benchmark::State& state)
{
    // With -t mpg123 decodes and throws the samples away, so no sound device takes part.
    Run(state, "mpg123 -q -t " + Song());
}

static void Encode(benchmark::State& state)
{
    // Made before the loop: only encoding and writing the file are timed.
    const std::vector<float> samples = Music();
    for (auto _ : state)
        Save(Path("orvelle-bench-ours.mp3"), samples);
}

static void LameProgram(benchmark::State& state)
{
    const std::string wave = Path("orvelle-bench.wav");
    // lame gets the song decoded again to a wave file, prepared outside the timing.
    if (std::system(("ffmpeg -v error -nostdin -y -i " + Song() + " " + wave).c_str()) != 0)
        state.SkipWithError("ffmpeg is missing");
    Run(state, "lame --quiet -m s -q 2 -b 224 " + wave + " " + Path("orvelle-bench-lame.mp3"));
}

BENCHMARK(Open)->Unit(benchmark::kMillisecond);
// Counts the processor time of all threads of this process. The programs run as children, whose
// time that would miss, so they are measured by the clock.
BENCHMARK(Decode)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK(Mpg123)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Encode)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(LameProgram)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

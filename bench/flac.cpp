// Ten minutes of stereo: decoded by us and by the programs flac and ffmpeg; and places in an hour of it.

#include "audioformats/flac_source.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <filesystem>
#include <vector>

namespace {

// In samples for each channel; a stereo buffer therefore holds 16,384 floats.
constexpr int kBlock = 8192;

void Run(benchmark::State& state, const std::string& command)
{
    for (auto _ : state) {
        if (std::system(command.c_str()) != 0)
            state.SkipWithError("a program is missing or has failed");
    }
}

// Written once.
std::string Song(int seconds)
{
    // The length is part of the name, so the songs of 600 and 3,600 seconds lie side by side. They
    // are kept for later runs.
    const std::string path =
        (std::filesystem::temp_directory_path() / ("orvelle-bench-" + std::to_string(seconds) + ".flac")).string();
    const std::string length = std::to_string(seconds);
    // Pink noise mixed with a tone that rises from 200 to 12,000 Hz, lowered by 8 dB. It goes to
    // flac as raw samples, so flac has to be told their format.
    const std::string command = "sox -n -r 44100 -c 2 -e signed -b 16 -t raw - synth " + length + " pinknoise synth " +
                                length + " sine mix 200-12000 gain -8 | flac -s --force-raw-format --endian=little " +
                                "--sign=signed --channels=2 --bps=16 --sample-rate=44100 -o " + path + " -";
    // A song left half written would be taken for a finished one by the next run, so it is removed
    // after a failure.
    if (!std::filesystem::exists(path) && std::system(command.c_str()) != 0)
        std::filesystem::remove(path);
    return path;
}

} // namespace

static void Decode(benchmark::State& state)
{
    const std::string song = Song(600);
    std::vector<float> out(2 * kBlock);
    for (auto _ : state) {
        const LSoundSource source = LOpenFlacSource(song);
        while (source->GetPosition() < source->GetLength())
            source->Read(out.data(), kBlock);
        benchmark::DoNotOptimize(out.data());
    }
}

static void FlacProgram(benchmark::State& state)
{
    Run(state, "flac -s -t " + Song(600));
}

static void FFmpegProgram(benchmark::State& state)
{
    Run(state, "ffmpeg -v error -nostdin -threads 1 -i " + Song(600) + " -f null -");
}

static void Seek(benchmark::State& state)
{
    // Opened outside the loop, so that only the seek and the first block after it are timed.
    const LSoundSource source = LOpenFlacSource(Song(3600));
    std::vector<float> out(2 * kBlock);
    // A fixed start gives the same row of places in each run.
    uint32_t place = 1;
    for (auto _ : state) {
        place = place * 1664525 + 1013904223;
        // The upper 24 bits of place, divided by 2^24, are a fraction below 1, so the place is
        // always before the end. An hour has 158,760,000 samples; with place at 2^31 the result is
        // half of that, 79,380,000. The product stays below 2^52 and fits into 64 bits.
        source->Seek(source->GetLength() * int64_t(place >> 8) >> 24);
        // Reading belongs to the measurement, as a source may put off work from the seek until
        // then.
        source->Read(out.data(), kBlock);
    }
}

BENCHMARK(Decode)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(FlacProgram)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(FFmpegProgram)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Seek)->Unit(benchmark::kMillisecond)->UseRealTime();

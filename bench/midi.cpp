// Ten seconds of a MIDI file as a track of a disc, beside the synthesizer alone; the song is yours:
//
//     SONG=song.mid bench_midi --benchmark_repetitions=5

#include "foundation/files/file.h"
#include "platform/audio/synthesizer.h"
#include "sound/midi/midi_source.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <vector>

// The division rounds down: 441,000 / 8192 gives 53 blocks, or 434,176 frames, about 9.85 seconds.
static constexpr int kSampleRate = 44'100, kBlock = 8192, kBlocks = 10 * kSampleRate / kBlock;

static std::string Song()
{
    const char* path = getenv("SONG");
    return path ? path : "song.mid";
}

static void Orvelle(benchmark::State& state)
{
    LNullTaskProgress progress;
    // Two floats a frame for stereo, while Read and render count in frames.
    std::vector<float> samples(2 * kBlock);
    for (auto _ : state) {
        // Opened anew in each pass, so the song starts from its beginning and the opening is
        // timed, as it is for the synthesizer below.
        const LSoundSource source = LOpenMidiFileSource(Song(), progress);
        for (int i = 0; i < kBlocks; i++)
            source->Read(samples.data(), kBlock);
    }
}
BENCHMARK(Orvelle)->Unit(benchmark::kMillisecond);

static void FluidSynth(benchmark::State& state)
{
    std::vector<float> samples(2 * kBlock);
    for (auto _ : state) {
        std::string file;
        LReadFileBytes(Song(), file);
        // Takes the file's bytes, not its path; reading them is timed too.
        platform::Synthesizer synthesizer(file, kSampleRate, 0);
        for (int i = 0; i < kBlocks; i++)
            synthesizer.render(samples.data(), kBlock);
    }
}
BENCHMARK(FluidSynth)->Unit(benchmark::kMillisecond);

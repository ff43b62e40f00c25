// The processor time that twenty seconds of music take through the desktop's sound server: ours, with limiter and
// levels, and paplay's.

#include "audioformats/wave_reader.h"
#include "audioformats/wave_writer.h"
#include "platform/base/loop.h"
#include "sound/amplify.h"
#include "sound/sound_player.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <sys/resource.h>
#include <vector>

namespace {

const std::string& Song()
{
    static const std::string path = [] {
        constexpr int kRate = 44100, kSeconds = 20;
        std::vector<float> samples(2 * kRate * kSeconds);
        for (size_t i = 0; i < samples.size(); i++)
            samples[i] = 0.1f * std::sin(float(i % kRate) * 0.05f);
        const std::string file = (std::filesystem::temp_directory_path() / "orvelle-bench.wav").string();
        const LPtr<LSoundWriter> writer = LCreateWavWriter(file, kRate, 2, 16);
        // Write counts frames, half the number of floats in the vector.
        writer->Write(samples.data(), kRate * kSeconds);
        writer->Finish();
        return file;
    }();
    return path;
}

// User and system time together, in seconds. For RUSAGE_CHILDREN the kernel counts only children
// that have ended and been waited for.
double ProcessorTime(int who)
{
    rusage usage;
    getrusage(who, &usage);
    const auto seconds = [](const timeval& time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

} // namespace

static void Player(benchmark::State& state)
{
    // Opened once; each pass puts a new amplifier before it.
    const LSoundSource song = LOpenWaveFile(Song());
    for (auto _ : state) {
        const double before = ProcessorTime(RUSAGE_SELF);
        LSoundPlayer player;
        player.Play(LAmplifyPlugin(1.5f).CreateFilter(song)); // may exceed full scale: so it passes the limiter
        // This thread spends the playing time in the event loop and asks after each return whether
        // the player is done.
        while (player.IsPlaying())
            platform::runOnce(1000);
        // Read while the player still exists, so its destruction isn't counted.
        state.SetIterationTime(ProcessorTime(RUSAGE_SELF) - before);
    }
}

static void Paplay(benchmark::State& state)
{
    for (auto _ : state) {
        const double before = ProcessorTime(RUSAGE_CHILDREN);
        if (std::system(("paplay " + Song()).c_str()) != 0)
            state.SkipWithError("paplay or a sound server is missing");
        state.SetIterationTime(ProcessorTime(RUSAGE_CHILDREN) - before);
    }
}

// Manual time makes the library use SetIterationTime. One pass is fixed, because the little
// processor time used would otherwise make it play the song again and again.
BENCHMARK(Player)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1);
BENCHMARK(Paplay)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1);

// How fast an hour of FLAC is ready for an audio CD, beside another program that makes the same samples of it.

#include "discrec/writejobs/disc_music.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <filesystem>

// The song is made at the first call, and later calls return the same path. The path is empty if
// ffmpeg failed. Both benchmarks call this before their loops, so that making the song is not
// timed.
static const std::string& Hour()
{
    static const std::string path = [] {
        const std::string song = std::filesystem::temp_directory_path() / "orvelle-hour.flac";
        const std::string make = "ffmpeg -loglevel error -y -f lavfi -i anoisesrc=d=3600:c=pink:a=0.4:r=44100 -ac 2 ";
        return system((make + song).c_str()) == 0 ? song : std::string();
    }();
    return path;
}

static void DecodeTracks(benchmark::State& state)
{
    // The duration is in milliseconds: the 3,600 seconds of Hour() are 3,600,000.
    const LAudioCDTrack song{.path = Hour(), .name = {}, .title = {}, .artist = {}, .genre = {}, .duration = 3600000};
    for (auto _ : state) {
        LNullTaskProgress progress;
        DiscMusic music;
        BurnErrorCode error;
        if (DecodeTracks(progress, {song}, {}, music, error) != LTaskResult::Done)
            state.SkipWithError(error.message.c_str());
    }
}
BENCHMARK(DecodeTracks)->Unit(benchmark::kMillisecond)->UseRealTime();

static void OtherProgram(benchmark::State& state)
{
    const std::string raw = Hour() + ".raw";
    for (auto _ : state)
        if (system(("ffmpeg -loglevel error -threads 1 -i " + Hour() + " -f s16le -y " + raw).c_str()) != 0)
            state.SkipWithError("needs the program ffmpeg");
    std::filesystem::remove(raw);
}
// The work is done in a child process, so the processor time of this one would say next to
// nothing; real time is what compares.
BENCHMARK(OtherProgram)->Unit(benchmark::kMillisecond)->UseRealTime();

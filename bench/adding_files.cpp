// How fast 100,000 files, or 1,000 songs with covers inside, enter a compilation.

#include "compilation/adding.h"
#include "compilation/disc_types.h"

#include <benchmark/benchmark.h>
#include <filesystem>
#include <fstream>

// The files are made before the loop and removed after it, so only the work in the loop is timed.
static void AddFolder(benchmark::State& state)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "orvelle-adding-files";
    // The files are spread over 100 folders of 1,000: number 12345 goes to folder 12. They stay
    // empty.
    for (int i = 0; i < 100000; i++) {
        const std::filesystem::path path = folder / std::to_string(i / 1000) / std::to_string(i);
        // This has to come before the file is opened, because an ofstream makes no folders. It
        // does nothing if the folder is there.
        std::filesystem::create_directories(path.parent_path());
        std::ofstream file(path);
    }
    LNobody script;
    for (auto _ : state) {
        // A new compilation in each round, so that no round adds to the files of the one before.
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        AddFiles(script, compilation, {.paths = {folder}});
    }
    std::filesystem::remove_all(folder);
}
BENCHMARK(AddFolder)->Unit(benchmark::kMillisecond);

static void AddSongs(benchmark::State& state)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "orvelle-adding-songs";
    std::filesystem::create_directories(folder);
    const std::string song = folder / "0.mp3";
    // At the 25 pictures a second of testsrc2, 0.04 seconds are a single picture, which becomes
    // the cover. The noise keeps PNG from making it small.
    if (system(("ffmpeg -nostdin -loglevel error -y -f lavfi -i sine=d=60 -f lavfi -i "
                "testsrc2=s=1000x1000:d=0.04,noise=alls=50 -map 0 -map 1 -c:v png "
                "-metadata title=Song -b:a 128k " +
                song)
                   .c_str()) != 0)
        return state.SkipWithError("needs the program ffmpeg");
    // Only the first song is encoded; the other 999 are copies, written over those a broken-off
    // run may have left.
    for (int i = 1; i < 1000; i++)
        std::filesystem::copy_file(
            song, folder / (std::to_string(i) + ".mp3"), std::filesystem::copy_options::overwrite_existing);
    LNobody script;
    for (auto _ : state) {
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kMp3Dvd));
        AddFiles(script, compilation, {.paths = {folder}});
        // The title comes from the tag that ffmpeg wrote, so this also checks that tags have been
        // read when AddFiles returns.
        if (compilation->tracks.size() != 1000 || compilation->tracks[0].title != "Song")
            state.SkipWithError("not all are there");
    }
    std::filesystem::remove_all(folder);
}
BENCHMARK(AddSongs)->Unit(benchmark::kMillisecond);

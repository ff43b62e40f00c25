// How fast 100,000 files enter a compilation.

#include "compilation/adding.h"
#include "compilation/disc_types.h"

#include <benchmark/benchmark.h>
#include <filesystem>
#include <fstream>

static void AddFolder(benchmark::State& state)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "orvelle-adding-files";
    for (int i = 0; i < 100000; i++) {
        const std::filesystem::path path = folder / std::to_string(i / 1000) / std::to_string(i);
        std::filesystem::create_directories(path.parent_path());
        std::ofstream file(path);
    }
    LNobody script;
    for (auto _ : state) {
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        AddFiles(script, compilation, {.paths = {folder}});
    }
    std::filesystem::remove_all(folder);
}
BENCHMARK(AddFolder)->Unit(benchmark::kMillisecond);

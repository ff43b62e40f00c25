// Writes the same compilation as a disc image with our builder and with two others, and copies the finished image as cp
// does. Each is timed until the file is on the disk. The folder of the test is beside the program: it needs 5 GB there.

#include "discrec/filesystems/disc_image.h"
#include "discrec/filesystems/image_file.h"
#include "platform/base/files.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <sys/resource.h>

namespace {

// 20,000 small files and 1 GB in ten large ones.
class Compilation {
public:
    Compilation()
    {
        // Write() appends, so files left by a run that was killed would grow instead of being
        // replaced.
        std::filesystem::remove_all(m_folder);
        std::string noise(2 << 20, '\0');
        // The fixed seed gives the same bytes, offsets and sizes in each run, so that results can
        // be compared.
        std::mt19937_64 random(1);
        for (size_t i = 0; i < noise.size(); i += 8)
            reinterpret_cast<uint64_t&>(noise[i]) = random();

        for (int folder = 0; folder < 200; ++folder) {
            for (int file = 0; file < 100; ++file) {
                // The offset is below 1,000,000 and the length below 20,200, so the piece ends
                // well inside the 2,097,152 bytes of noise. Braces evaluate from left to right,
                // which keeps the order of the two random numbers fixed.
                Write("small " + std::to_string(folder), "file " + std::to_string(file) + ".txt",
                    {noise.data() + random() % 1'000'000, 200 + random() % 20'000});
            }
        }
        for (int file = 0; file < 10; ++file) {
            // Fifty pieces of 2 MiB, appended one after another, make 100 MiB for each file.
            for (int part = 0; part < 50; ++part)
                Write("large", std::to_string(file), noise);
        }
        // The tree takes its sizes from the disk, so it can be built only when all files are
        // complete.
        AddContent(m_tree.GetRoot(), m_folder / "files");
    }
    ~Compilation() { std::filesystem::remove_all(m_folder); }

    // Made at the first call, which the benchmarks do before their loops, and destroyed when the
    // program ends. The images lie in the same folder and go with it.
    static Compilation& Get()
    {
        static Compilation compilation;
        return compilation;
    }

    const LAbstractFileSystem& Tree() const { return m_tree; }
    std::string Path(const char* name) const { return m_folder / name; }

private:
    void Write(const std::string& folder, const std::string& name, std::string_view content)
    {
        std::filesystem::create_directories(m_folder / "files" / folder);
        std::ofstream(m_folder / "files" / folder / name, std::ios::binary | std::ios::app) << content;
    }

    // Goes down into each folder after adding its node, so the tree has the shape of the folder on
    // disk. Folders count as 0 bytes, and all nodes get the same fixed time.
    static void AddContent(LFileSystemNode* folder, const std::filesystem::path& path)
    {
        for (const auto& entry : std::filesystem::directory_iterator(path)) {
            const bool is_folder = entry.is_directory();
            LFileSystemNode* node = folder->AddChild(std::make_unique<LFileSystemNode>(
                entry.path().string(), is_folder, is_folder ? 0 : entry.file_size(), 1'000'000'000));
            if (is_folder)
                AddContent(node, entry.path());
        }
    }

    // Resolved against the working directory once, when the object is made.
    std::filesystem::path m_folder = std::filesystem::absolute("disc_image.tmp");
    LAbstractFileSystem m_tree;
};

bool WriteOurImage(DiskType disc_type, const std::string& path)
{
    LNullTaskProgress progress;
    DiscImageNotes notes;
    DamagedFiles damaged;
    // The stream's function holds references to the image and to the damaged files. Both are
    // declared before the stream and so outlive it.
    DiscImage image;
    // The plan comes first: the byte count and the writing below are taken from the planned image.
    if (image.Plan(progress, Compilation::Get().Tree(), {.disc_type = disc_type}, notes) != LTaskResult::Done)
        return false;
    DiscImageStream stream([&](ImageOutput& out) { image.Write(out, damaged); });
    return platform::replaceAtomically(
        path, [&](int file) { return WriteImageFile(progress, stream, image.ByteCount(), file) == LTaskResult::Done; });
}

void Ours(benchmark::State& state)
{
    const std::string path = Compilation::Get().Path("ours.iso");
    for (auto _ : state) {
        // Deleting a large file takes time of its own, so it is kept out of the measurement.
        state.PauseTiming();
        std::filesystem::remove(path);
        state.ResumeTiming();
        if (!WriteOurImage(DiskType(state.range(0)), path))
            state.SkipWithError("not written");
    }
    // Linux gives the peak of the whole process in kB. It never falls, so a later disc type shows
    // at least the figure of an earlier one.
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    state.counters["MB in memory"] = double(usage.ru_maxrss) / 1024;
}

void Other(benchmark::State& state, const char* command)
{
    const std::string files = Compilation::Get().Path("files");
    const std::string path = Compilation::Get().Path("other.iso");
    // The commands find their paths in the environment, where the quotes around each variable keep
    // a path with spaces in one piece.
    setenv("FILES", files.c_str(), 1);
    setenv("IMAGE", path.c_str(), 1);
    // Only cp reads this. The image has to be there from an earlier run of Ours in the same
    // process, since the folder starts empty.
    setenv("FINISHED", Compilation::Get().Path("ours.iso").c_str(), 1);
    for (auto _ : state) {
        state.PauseTiming();
        std::filesystem::remove(path);
        state.ResumeTiming();
        // Without sync the time would end while data is still in the system's cache. After a
        // failed command it is skipped, and the failure is what system() returns.
        if (system((std::string(command) + " && sync \"$IMAGE\"").c_str()) != 0)
            state.SkipWithError("failed; is the program there?");
    }
}

} // namespace

// Registered first, because benchmarks run in this order and cp needs the ours.iso that the last
// of these leaves.
BENCHMARK(Ours)
    ->Arg(kDataDvdUdf)
    ->Arg(kDataDvdHybrid)
    ->Arg(kDataBluRayUdf)
    ->Arg(kDataCd)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(Other, cp, "cp \"$FINISHED\" \"$IMAGE\"")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Other, genisoimage, "genisoimage -quiet -J -o \"$IMAGE\" \"$FILES\"")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(Other, xorriso, "xorriso -as mkisofs -quiet -J -o \"$IMAGE\" \"$FILES\" 2>/dev/null")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

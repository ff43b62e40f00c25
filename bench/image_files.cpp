// How long a photo of 24 megapixels takes, beside Qt.

#include "image/files/image_files.h"

#include <QImageReader>
#include <benchmark/benchmark.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <random>

namespace {

constexpr int kWidth = 6000;
constexpr int kHeight = 4000;

// Soft shapes with a little noise, as a camera sees them.
void PaintPhoto(LImageBuffer& image)
{
    // Three bytes a pixel: 6000 x 4000 x 3 makes 72 million bytes.
    image.Create({LPixelFormat::BGR24, kWidth, kHeight});
    std::minstd_rand random;
    for (int y = 0; y < kHeight; ++y) {
        // Each row's start is asked for, so padding between rows does no harm.
        uint8_t* pixel = image.GetRow(y);
        for (int x = 0; x < kWidth; ++x, pixel += 3) {
            // Noise is 0 to 7, so a channel stays between 120 - 100 = 20 and 120 + 100 + 7 = 227
            // and never wraps in its byte.
            const int noise = int(random() >> 8 & 7);
            pixel[0] = uint8_t(120 + 100 * std::sin(x * 0.003) + noise);
            pixel[1] = uint8_t(120 + 100 * std::sin(y * 0.004) + noise);
            pixel[2] = uint8_t(120 + 100 * std::sin((x + y) * 0.002) + noise);
        }
    }
}

// Holds one photo for each extension, made when it is first needed, and goes with the program.
struct PhotoFolder {
    // mkdtemp replaces the X's in place. The path is already set then, since member initializers
    // run before the constructor's body.
    PhotoFolder() { mkdtemp(path.data()); }
    ~PhotoFolder() { std::filesystem::remove_all(path); }

    std::string path = std::filesystem::temp_directory_path() / "orvelle-bench-XXXXXX";
};

std::string PhotoPath(const char* extension)
{
    // Made at the first call and removed with its photos when the program exits.
    static const PhotoFolder folder;
    const std::string path = folder.path + "/photo" + extension;
    // The library may call a benchmark several times to find its number of iterations; only the
    // first call paints and saves.
    if (!std::filesystem::exists(path)) {
        LImageBuffer photo;
        PaintPhoto(photo);
        ImageSaveOptions options;
        options.jpegQuality = 90;
        options.bmpMode = BmpMode::Colors24;
        SaveToFile(photo, path, options);
    }
    return path;
}

// The most memory that the program has had at once since the last call, in megabytes.
double TakePeak()
{
    // VmHWM is the peak of resident memory in kB. stod skips the blanks before the number and
    // stops at the unit. Without such a line the result is 0.
    double peak = 0;
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
        if (line.starts_with("VmHWM:"))
            peak = std::stod(line.substr(6)) / 1024;
    }
    // Writing 5 sets the peak back to what is resident now, so it must come after the reading. The
    // temporary stream is flushed and closed at the end of the statement.
    std::ofstream("/proc/self/clear_refs") << "5";
    return peak;
}

template<class Load>
void Run(benchmark::State& state, const char* extension, const Load& load)
{
    const std::string path = PhotoPath(extension);
    // The first call discards the peak left by painting or by earlier benchmarks. The second then
    // gives about the present level, so that the counter shows only what loading adds.
    TakePeak();
    const double before = TakePeak();
    for (auto _ : state) {
        if (!load(path))
            state.SkipWithError("not loaded");
    }
    state.counters["peak MB"] = TakePeak() - before;
}

void Ours(benchmark::State& state, const char* extension)
{
    Run(state, extension, [](const std::string& path) {
        LImageBuffer image;
        return LoadFromFile(image, path) > 0;
    });
}

void WithQt(benchmark::State& state, const char* extension)
{
    Run(state, extension, [](const std::string& path) {
        // 0 lifts Qt's limit on the memory for one picture, so that the size of the photo can't
        // make it refuse.
        QImageReader::setAllocationLimit(0);
        QImageReader reader(QString::fromStdString(path));
        reader.setAutoTransform(true);
        return !reader.read().isNull();
    });
}

} // namespace

BENCHMARK_CAPTURE(Ours, jpeg, ".jpg")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WithQt, jpeg, ".jpg")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Ours, png, ".png")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WithQt, png, ".png")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Ours, bmp, ".bmp")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WithQt, bmp, ".bmp")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Ours, ppm, ".ppm")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WithQt, ppm, ".ppm")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Ours, tiff, ".tif")->Unit(benchmark::kMillisecond);

// Ten seconds of a film in a window of 960 x 540, beside mpv, and the first picture after a click in the timeline,
// beside FFmpeg. They need a display; the film is yours:
//
//     FILM=film.mkv bench_watching_films

#include "films/preview/open_film.h"
#include "films/preview/video_preview_picture.h"
#include "films/preview/video_preview_player.h"
#include "foundation/texts/format.h"
#include "platform/ui/application.h"
#include "platform/ui/window.h"
#include "windows/dialogs/person_at_window.h"
#include "windows/window.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <sys/resource.h>

namespace {

// In milliseconds, like all times of the player here.
constexpr int64_t kPlayed = 10'000;

std::string Film()
{
    const char* path = getenv("FILM");
    return path ? path : "film.mkv";
}

// Opens the window and the film, then waits for the first picture, so a new Viewer is ready to
// play or seek. The player reports to it through OnFrameShown and OnEnded, and WaitFor runs the
// event loop until these have changed shown or is_open.
class Viewer : public LWindow, public FramePresenterListener {
public:
    Viewer()
    {
        platform::Application::shared();
        CreateResizableWindow(960, 540, nullptr);
        CreatePaintControlAt(1, 0, 0, 960, 540, {});
        ShowModeless(nullptr, ShowAt::CentredOnScreen, true);
        picture.Attach(this, 1);
        LPersonAtWindow person(*this);
        LFilmToShow film;
        LOpenFilm(person, "Opening", Film(), film);
        film.sound.Reset(); // mpv gets none, either
        // is_open has no value before this line, and WaitFor reads it. If the film can't be
        // opened, each wait returns at once.
        is_open = player.Open(film.video, film.sound);
        WaitFor(0);
    }

    // Returns when a picture of this time or later has been shown: for 10,000 one at 9,960 isn't
    // enough. The end of the film also stops it, so a shorter film can't hang the benchmark.
    void WaitFor(int64_t time)
    {
        while (is_open && shown < time)
            platform::runOnce(100);
    }

    void OnFrameShown(int64_t time) override
    {
        shown = time;
        pictures++;
    }
    void OnEnded() override { is_open = false; }

    LVideoPreviewPicture picture;
    // Must stay below picture, whose Pictures() it takes when it is built; it is also destroyed
    // first.
    VideoPreviewPlayer player{picture.Pictures(), *this};
    int64_t shown = -1;
    int pictures = 0;
    bool is_open;
};

// Linux gives ru_maxrss in kB. It is the highest value so far, and for children that of the
// largest one, not their sum.
void Report(benchmark::State& state, int who, double before)
{
    rusage usage;
    getrusage(who, &usage);
    const auto seconds = [](const timeval& time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    state.counters["processor s"] = seconds(usage.ru_utime) + seconds(usage.ru_stime) - before;
    state.counters["most MB"] = double(usage.ru_maxrss) / 1024;
}

void TenSeconds(benchmark::State& state)
{
    for (auto _ : state) {
        Viewer viewer;
        viewer.player.Play();
        viewer.WaitFor(kPlayed);
        state.counters["pictures"] = viewer.pictures; // a busy computer leaves some out, and so does mpv
    }
    // 0 as the start counts everything since the program began, including the opening of the film.
    Report(state, RUSAGE_SELF, 0);
}

void TenSecondsOfMpv(benchmark::State& state)
{
    for (auto _ : state)
        if (system(
                ("mpv --no-config --really-quiet --vo=x11 --ao=null --geometry=960x540 --length=10 " + Film()).c_str()))
            return state.SkipWithError("no mpv");
    Report(state, RUSAGE_CHILDREN, 0);
}

void PictureAfterAClick(benchmark::State& state)
{
    Viewer viewer;
    for (auto _ : state) {
        state.PauseTiming();
        viewer.player.Seek(0);
        // Forgets the picture of the last pass. Otherwise 2,500 would still satisfy both waits,
        // and nothing would be measured.
        viewer.shown = -1;
        viewer.WaitFor(0);
        state.ResumeTiming();
        viewer.player.Seek(state.range(0));
        viewer.WaitFor(state.range(0));
    }
}

void PictureByFFmpeg(benchmark::State& state)
{
    // The milliseconds are padded to three digits: 2500 becomes 2.500, and 9050 would become
    // 9.050. With -ss before -i ffmpeg seeks in the input instead of decoding all up to there.
    const std::string command = LFormat("ffmpeg -nostdin -v error -ss %d.%.3d -i '%s' -frames:v 1 -f null -",
        state.range(0) / 1000, state.range(0) % 1000, Film());
    for (auto _ : state)
        if (system(command.c_str()))
            return state.SkipWithError("no ffmpeg");
}

// The order matters: Report takes totals, so the two that use it run before the clicks and before
// ffmpeg's children add to them.
BENCHMARK(TenSeconds)->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();
BENCHMARK(TenSecondsOfMpv)->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();
BENCHMARK(PictureAfterAClick)->Arg(2'500)->Arg(9'500)->Iterations(5)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(PictureByFFmpeg)->Arg(2'500)->Arg(9'500)->Iterations(5)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

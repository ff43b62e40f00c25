// Writes a film as it goes onto a disc, and tells how long that took:
//
//     bench_film film.mp4 VTS_01_1.VOB [pal|ntsc] [4:3|16:9] [average=6000] [maximum=9000] [sound=192] [passes=2]
//     bench_film film.mp4 00001.m2ts [4:3|16:9] [average=20000]
//
// A long film goes on in VTS_01_2.VOB and so forth, in the same folder. The second line is for Blu-ray discs.

#include "foundation/files/paths.h"
#include "media/reader/open_media.h"
#include "video/conversion/film_file.h"
#include "video/sources/constant_frame_rate.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <sys/resource.h>

namespace {

struct Wishes {
    VideoOutputSettings settings;
    int passes = 1;

    bool Take(std::string_view word)
    {
        VideoOutputSettings::Vob& vob = settings.vob;
        const size_t sign = word.find('=');
        const std::string_view name = word.substr(0, sign);
        const int value = sign == word.npos ? 0 : std::atoi(word.data() + sign + 1);
        if (name == "pal" || name == "ntsc")
            vob.pal = name == "pal";
        else if (name == "4:3" || name == "16:9")
            vob.widescreen = settings.m2ts.widescreen = name == "16:9";
        else if (name == "average")
            vob.average_bitrate = settings.m2ts.video.bitrate = value;
        else if (name == "maximum")
            vob.max_bitrate = value;
        else if (name == "sound")
            vob.audio_bitrate = value;
        else if (name == "passes")
            passes = value;
        else
            return false;
        return true;
    }
};

struct Progress : LNullTaskProgress {
    void ShowError(std::string_view text) override { fprintf(stderr, "%.*s\n", int(text.size()), text.data()); }
};

LTaskResult WriteFilm(LTaskProgress& progress, const std::string& film, const std::string& path,
    const VideoOutputSettings& settings, const FilmExtras& extras)
{
    VideoConversionJob job;
    OpenMediaSources(progress, film, job.film.video, job.film.sound);
    const double frame_rate = settings.format == VideoFormat::Vob
                                  ? settings.vob.GetFrameRate()
                                  : settings.m2ts.FindFrameRate(job.film.video->GetDescription().frameRate);
    job.film.video = CreateConstantFrameRateSource(job.film.video, frame_rate);
    LTaskResult result = OpenEncodingPipeline(progress, job, settings, MakeFilmFileOpener(path, extras));
    if (result == LTaskResult::Done)
        result = RunVideoConversion(progress, job);
    if (result == LTaskResult::Failed)
        progress.ShowError(job.failure_reason);
    return result;
}

} // namespace

int main(int count, char** words)
{
    Wishes wishes;
    bool is_clear = count >= 3;
    const bool is_bluray = is_clear && LGetFileExtension(words[2]) == ".m2ts";
    wishes.settings.format = is_bluray ? VideoFormat::M2ts : VideoFormat::Vob;
    wishes.settings.disc_file.vob_mask = "VTS_%.2d_%.1d.VOB";
    wishes.settings.m2ts.video = {.use_quality_scale = false, .bitrate = 10'000};
    for (int i = 3; i < count; i++)
        is_clear = is_clear && wishes.Take(words[i]);
    if (!is_clear) {
        fprintf(stderr, "Which film, where to, and how? See the top of bench/film.cpp.\n");
        return 2;
    }

    const auto start = std::chrono::steady_clock::now();
    Progress progress;
    std::string stats;
    for (int pass = 1; pass <= wishes.passes; pass++) {
        const FilmExtras extras = {.pass = wishes.passes > 1 ? pass : 0, .stats = &stats};
        if (WriteFilm(progress, words[1], words[2], wishes.settings, extras) != LTaskResult::Done)
            return 1;
    }
    const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    printf("%.2f s, %.2f s of processors, at most %ld MB\n", seconds.count(),
        double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
            double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6,
        usage.ru_maxrss / 1024);
}

// Writes a film as it goes onto a disc, and tells how long that took:
//
//     bench_film film.mp4 film.mkv [lossless] [subtitles=text|styled|pictures] [average=2000 passes=2]
//     bench_film film.mp4 film.avi [divx|xvid|huffyuv]
//     bench_film film.mp4 VTS_01_1.VOB [pal|ntsc] [4:3|16:9] [average=6000] [maximum=9000] [sound=192] [passes=2]
//     bench_film film.mp4 00001.m2ts [4:3|16:9] [average=20000]
//
// The first lines are for film files of any format. Lossless leaves the pictures as they are. A long film for a DVD
// goes on in VTS_01_2.VOB and so forth, in the same folder; with the word "ffmpeg" its packs are those of FFmpeg. The
// last line is for Blu-ray discs.
//
// With cancel=1500 it is given up after so many milliseconds, and the time is that from there until all has ended.

#include "films/conversion/encoding_pipeline.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/thread.h"
#include "media/reader/open_media.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <string_view>
#include <sys/resource.h>

namespace {

struct Wishes {
    VideoOutputSettings settings;
    int passes = 1;
    // In milliseconds; 0 lets the film run to its end.
    int cancel_after = 0;
    LPtr<SubtitleTrackSet> subtitles = nullptr;
    bool is_lossless = false;
    bool has_ffmpeg_packs = false;

    // Returns false for a word it does not know, upon which main() explains the usage and stops.
    // Words for other formats are accepted without complaint, since each only fills in its own
    // settings.
    bool Take(std::string_view word)
    {
        VideoOutputSettings::Vob& vob = settings.vob;
        // Without a sign the name is the whole word and the value 0. The subtitles are compared as
        // whole words below, because their value is not a number.
        const size_t sign = word.find('=');
        const std::string_view name = word.substr(0, sign);
        // atoi reads on until a character that is no digit, past the end of the view if need be.
        // That works because the words come from main() and end with a zero.
        const int value = sign == word.npos ? 0 : std::atoi(word.data() + sign + 1);
        if (name == "pal" || name == "ntsc")
            vob.pal = name == "pal";
        else if (name == "4:3" || name == "16:9")
            vob.widescreen = settings.m2ts.widescreen = name == "16:9";
        else if (name == "average")
            SetAverage(value);
        else if (name == "maximum")
            vob.max_bitrate = value;
        else if (name == "sound")
            vob.audio_bitrate = value;
        else if (name == "passes")
            passes = value;
        else if (name == "cancel")
            cancel_after = value;
        else if (name == "divx")
            settings.format = VideoFormat::DivX;
        else if (name == "xvid")
            settings.format = VideoFormat::Xvid;
        else if (name == "huffyuv")
            settings.avi.codec = 1;
        else if (name == "lossless")
            is_lossless = true;
        else if (name == "ffmpeg")
            has_ffmpeg_packs = true;
        else if (word == "subtitles=text")
            AddSubtitles(SubtitleTrack::kText);
        else if (word == "subtitles=styled")
            AddSubtitles(SubtitleTrack::kStyledText);
        else if (word == "subtitles=pictures")
            AddSubtitles(SubtitleTrack::kBitmap);
        else
            return false;
        return true;
    }

    // Sets the bitrate for several formats at once, so that the word works without asking which
    // one is chosen. The quality scale is switched off along with it, so that the bitrate is what
    // counts.
    void SetAverage(int bitrate)
    {
        settings.vob.average_bitrate = settings.m2ts.video.bitrate = bitrate;
        for (QualitySettings* quality : {&settings.generic.video, &settings.avi.h264, &settings.avi.mpeg4})
            *quality = {.use_quality_scale = false, .bitrate = bitrate};
    }

    // One in each second of the first minute.
    void AddSubtitles(SubtitleTrack::Kind kind)
    {
        // One picture serves all sixty subtitles: rows 500 to 539 have the colour index 1, all
        // others 0.
        const auto bar = std::make_shared<LImageBuffer>(LImageFormat(LPixelFormat::Index8, 720, 576));
        for (int y = 0; y < 576; y++)
            std::fill_n(bar->GetRow(y), 720, y >= 500 && y < 540);
        SubtitleTrack track = {.kind = kind, .title = "A track"};
        for (int i = 0; i < 60; i++) {
            const std::string text = "This is subtitle " + std::to_string(i + 1);
            // The fields of an ASS event as FFmpeg passes them: number, layer, style, name, three
            // margins, effect and text. The name and the effect are empty, and {\i1} turns on
            // italics.
            const std::string line = std::to_string(i) + ",0,Default,,0,0,0,,{\\i1}" + text;
            // Shown for 800 ms and then gone for 200: the third one lasts from 2,000 to 2,800.
            // Each item carries both text and picture, whatever the kind of the track.
            track.AddItem({i * 1000, i * 1000 + 800, kind == SubtitleTrack::kStyledText ? line : text, bar});
        }
        // Made with the first track, so it stays null if no subtitles are wished. Several subtitle
        // words put their tracks into the same set.
        if (!subtitles)
            subtitles = new SubtitleTrackSet;
        subtitles->tracks.push_back(track);
    }
};

// By the extension of its file.
VideoFormat FormatOf(const std::string& path)
{
    static const std::map<std::string, VideoFormat> kFormats = {{".avi", VideoFormat::Avi}, {".wmv", VideoFormat::Wmv},
        {".mpg", VideoFormat::Mpg}, {".3gp", VideoFormat::ThreeGp}, {".mp4", VideoFormat::Mp4},
        {".mov", VideoFormat::Mov}, {".flv", VideoFormat::Flv}, {".swf", VideoFormat::Swf}, {".rm", VideoFormat::Rm},
        {".gif", VideoFormat::Gif}, {".dv", VideoFormat::Dv}, {".m2ts", VideoFormat::M2ts}, {".mkv", VideoFormat::Mkv},
        {".ogv", VideoFormat::Ogg}, {".webm", VideoFormat::WebM}, {".m4v", VideoFormat::M4v},
        {".amv", VideoFormat::Amv}, {".vob", VideoFormat::Vob}};
    // In lower case, so that .MKV is found too. An unknown extension gives None, which main()
    // refuses.
    const auto format = kFormats.find(LStrToLower(LGetFileExtension(path)));
    return format != kFormats.end() ? format->second : VideoFormat::None;
}

// Encodes in a thread, because only those can be cancelled without a window.
class Encoding : public LThread {
public:
    Encoding(const char* film, const char* path, const Wishes& wishes) : m_film(film), m_path(path), m_wishes(wishes) {}
    // The thread uses the members of this class and its virtual methods, so it has to end before
    // they are destroyed. The destructor of the base class would be too late for that.
    ~Encoding() override { StopAndWait(); }

    bool IsGood() const { return m_is_good; }

private:
    void ShowError(std::string_view text) override { fprintf(stderr, "%.*s\n", int(text.size()), text.data()); }
    void Run() override;
    bool WriteFilm(const FilmExtras& extras);

    const std::string m_film;
    const std::string m_path;
    const Wishes m_wishes;
    // Written by the thread; main() reads it only after Finished().
    bool m_is_good = false;
};

LTaskResult OpenFilm(LTaskProgress& progress, VideoConversionJob& job, const std::string& film, const std::string& path,
    const VideoOutputSettings& settings, const FilmExtras& extras)
{
    OpenMediaSources(progress, film, job.film.video, job.film.sound);
    return OpenEncodingPipeline(progress, job, settings, path, extras);
}

bool Encoding::WriteFilm(const FilmExtras& extras)
{
    // A new job for each call, so each pass opens the film from its beginning.
    VideoConversionJob job;
    LTaskResult result = m_wishes.is_lossless
                             ? OpenLosslessPipeline(*this, job, m_film, m_path, m_wishes.settings, extras)
                             : OpenFilm(*this, job, m_film, m_path, m_wishes.settings, extras);
    if (result == LTaskResult::Done)
        result = RunVideoConversion(*this, job);
    // Only a failure has a reason to show. A cancelled film ends quietly, but returns false as
    // well.
    if (result == LTaskResult::Failed)
        ShowError(job.failure_reason);
    return result == LTaskResult::Done;
}

void Encoding::Run()
{
    // These two live outside the loop because all passes share them: the second pass is given the
    // same statistics as the first.
    PassStats stats;
    VobuTable vobus;
    m_is_good = true;
    for (int pass = 1; pass <= m_wishes.passes && m_is_good; pass++) {
        // A single pass has the number 0; with passes=2 they are 1 and 2. The table of VOBUs is
        // handed over only for the packs of FFmpeg and is null otherwise.
        const FilmExtras extras = {.pass = m_wishes.passes > 1 ? pass : 0,
            .stats = &stats,
            .subtitles = m_wishes.subtitles,
            .vobus = m_wishes.has_ffmpeg_packs ? &vobus : nullptr};
        m_is_good = WriteFilm(extras);
    }
}

} // namespace

int main(int count, char** words)
{
    Wishes wishes;
    wishes.settings.format = count >= 3 ? FormatOf(words[2]) : VideoFormat::None;
    bool is_clear = wishes.settings.format != VideoFormat::None;
    // The defaults come before the words are taken, which would otherwise be overwritten by them.
    wishes.settings.SetDefaults();
    // Filled with the number of the title and that of the part, as in VTS_01_2.VOB.
    wishes.settings.disc_file.vob_mask = "VTS_%.2d_%.1d.VOB";
    wishes.settings.m2ts.video = {.use_quality_scale = false, .bitrate = 10'000};
    // After the first unknown word no other is taken. With too few words the format is None, so
    // is_clear is false from the start and words[1] is never used.
    for (int i = 3; i < count; i++)
        is_clear = is_clear && wishes.Take(words[i]);
    if (!is_clear) {
        fprintf(stderr, "Which film, where to, and how? See the top of bench/film.cpp.\n");
        return 2;
    }

    using Clock = std::chrono::steady_clock;
    Encoding encoding(words[1], words[2], wishes);
    Clock::time_point start = Clock::now();
    if (!encoding.Start())
        return 1;
    if (wishes.cancel_after > 0) {
        // Returns early if the film is finished before the time is up.
        encoding.Finished().Wait(wishes.cancel_after);
        // The clock starts again just before the request, so that the printed time is only what
        // stopping took.
        start = Clock::now();
        encoding.RequestStop();
    }
    encoding.Finished().Wait(kNoTimeLimit);
    // A cancelled film is not good either, but that was asked for and is no error.
    if (!encoding.IsGood() && wishes.cancel_after == 0)
        return 1;
    const std::chrono::duration<double> seconds = Clock::now() - start;
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // The time of processors adds up all threads, in user and system mode, so it can exceed the
    // first figure. With cancel it still covers the whole run, not just the stopping.
    printf("%.2f s, %.2f s of processors, at most %ld MB\n", seconds.count(),
        double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
            double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6,
        usage.ru_maxrss / 1024);
}

#include "authoring/dvd/encode_title.h"

#include "authoring/dvd/sub_picture_producer.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "video/conversion/film_file.h"
#include "video/sources/constant_frame_rate.h"

static LTaskResult RunPass(LTaskProgress& progress, EncodeTitleJob& job, FilmExtras extras)
{
    constexpr int32_t kSampleRate = 48'000;
    constexpr uint8_t kChannels = 2;
    std::vector<TitleClip> clips;
    int64_t duration = 0;
    for (const TitleItem& item : job.items) {
        clips.push_back(item.clip);
        duration += item.clip.duration;
    }
    const auto contents = std::make_shared<TitleContents>(job.items);
    VideoConversionJob film;
    const LTaskResult opened = MakeClipSequenceSources(progress, std::move(clips), kSampleRate, kChannels, film.film);
    if (opened != LTaskResult::Done)
        return opened;
    film.film.video = CreateConstantFrameRateSource(film.film.video, job.settings.vob.GetFrameRate());
    film.text = LFormat("Encoding Title %d", job.files.title_set);
    film.expected_duration = duration;

    const auto sub_pictures =
        std::make_shared<SubPictureProducer>(contents->GetSubtitles(), contents->FindPictureTracks());
    job.sub_pictures = sub_pictures->GetStreamCount();
    extras.sub_pictures = sub_pictures;

    VideoOutputSettings settings = job.settings;
    settings.disc_file.vob_number = job.files.title_set;
    settings.disc_file.vob_mask = job.files.pattern;
    const std::string path = LMakePath(job.files.folder, LFormat(job.files.pattern, job.files.title_set, 1));
    LTaskResult result = OpenEncodingPipeline(progress, film, settings, MakeFilmFileOpener(path, extras));
    if (result == LTaskResult::Done) {
        film.film.video = MarkChapters(film.film.video, contents);
        result = RunVideoConversion(progress, film);
    }
    job.failure_reason = film.failure_reason;
    job.chapters = contents->GetChapters();
    return result;
}

LTaskResult EncodeTitle(LTaskProgress& progress, EncodeTitleJob& job)
{
    if (!job.settings.vob.two_pass)
        return RunPass(progress, job, {});
    std::string stats;
    const LTaskResult first = RunPass(progress, job, {.pass = 1, .stats = &stats});
    return first == LTaskResult::Done ? RunPass(progress, job, {.pass = 2, .stats = &stats}) : first;
}

void TakeFinishedTitle(EncodeTitleJob& job)
{
    TitleContents contents(job.items);
    int64_t start = 0;
    for (const TitleItem& item : job.items) {
        contents.OnClipStart(start);
        start += item.clip.duration;
    }
    job.chapters = contents.GetChapters();
    job.sub_pictures = int(contents.FindPictureTracks().size());
}

/*
 * Encodes the films of a title into its VOB files, in one pass or two, and leaves in the job the
 * chapters and the number of sub-picture streams that the tables need. For files that exist
 * already, TakeFinishedTitle finds the same facts from the items alone.
 */
#include "authoring/dvd/encode_title.h"

#include "authoring/dvd/sub_picture_producer.h"
#include "authoring/encode_films.h"
#include "authoring/step_progress.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"

// Opens the films anew for each pass, and fills in the job's results each time.
static LTaskResult RunPass(LTaskProgress& progress, EncodeTitleJob& job, FilmExtras extras)
{
    constexpr int32_t kSampleRate = 48'000;
    FilmsToEncode films;
    const LTaskResult opened = OpenFilms(progress, job.items, kSampleRate, films);
    if (opened != LTaskResult::Done)
        return opened;
    films.conversion.text = LFormat("Encoding Title %d", job.files.title_set);
    const auto sub_pictures =
        std::make_shared<SubPictureProducer>(films.contents->GetSubtitles(), films.contents->FindPictureTracks());
    job.sub_pictures = sub_pictures->GetStreamCount();
    extras.sub_pictures = sub_pictures;

    VideoOutputSettings settings = job.settings;
    settings.disc_file.vob_number = job.files.title_set;
    settings.disc_file.vob_mask = job.files.pattern;
    // The path of the title's first file; the pattern takes the title's number and then the
    // file's.
    const std::string path = LMakePath(job.files.folder, LFormat(job.files.pattern, job.files.title_set, 1));
    const LTaskResult result = EncodeFilms(progress, films, path, settings, extras);
    job.failure_reason = films.conversion.failure_reason;
    job.chapters = films.contents->GetChapters();
    return result;
}

LTaskResult EncodeTitle(LTaskProgress& progress, EncodeTitleJob& job)
{
    if (!job.settings.vob.two_pass)
        return RunPass(progress, job, {});
    // Filled by the first pass and read by the second, so it has to outlive both.
    PassStats stats;
    StepProgress look(progress, 0, 0.5);
    StepProgress encode(progress, 0.5, 0.5);
    const LTaskResult first = RunPass(look, job, {.pass = 1, .stats = &stats});
    return first == LTaskResult::Done ? RunPass(encode, job, {.pass = 2, .stats = &stats}) : first;
}

void TakeFinishedTitle(EncodeTitleJob& job)
{
    TitleContents contents(job.items);
    int64_t start = 0;
    for (const TitleItem& item : job.items) {
        // Each clip starts where the durations before it end: clips of 10 and 20 seconds start at
        // 0 and 10. Chapters are asked for only after that.
        contents.OnClipStart(start);
        start += item.clip.duration;
    }
    job.chapters = contents.GetChapters();
    job.sub_pictures = int(contents.FindPictureTracks().size());
}

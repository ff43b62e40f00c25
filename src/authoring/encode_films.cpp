#include "authoring/encode_films.h"

#include "films/conversion/encoding_pipeline.h"
#include "foundation/texts/format.h"

LTaskResult OpenFilms(
    LTaskProgress& progress, const std::vector<TitleItem>& items, int32_t sample_rate, FilmsToEncode& films)
{
    constexpr uint8_t kChannels = 2;
    films.contents = std::make_shared<TitleContents>(items);
    std::vector<TitleClip> clips;
    for (const TitleItem& item : items) {
        clips.push_back(item.clip);
        films.conversion.expected_duration += item.clip.duration;
    }
    films.clips = clips;
    return MakeClipSequenceSources(progress, std::move(clips), sample_rate, kChannels, films.conversion.film);
}

LTaskResult EncodeFilms(LTaskProgress& progress, FilmsToEncode& films, const std::string& path,
    const VideoOutputSettings& settings, const FilmExtras& extras)
{
    const LTaskResult opened = OpenEncodingPipeline(progress, films.conversion, settings, path, extras);
    if (opened != LTaskResult::Done)
        return opened;
    LVideoSource& video = films.conversion.film.video;
    video = MarkChapters(video, films.contents);
    const LTaskResult result = RunVideoConversion(progress, films.conversion);
    if (result == LTaskResult::Cancelled)
        return result;
    for (const TitleClip& clip : films.clips)
        for (const ClipFile& file : clip.files)
            if (FileState(file.path) != file.state) {
                films.conversion.failure_reason = LFormat("%s: It changed while the disc was made", file.path);
                return LTaskResult::Failed;
            }
    return result;
}

#include "authoring/encode_films.h"

#include "films/conversion/encoding_pipeline.h"
#include "foundation/texts/format.h"

#include <algorithm>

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
    const auto changed = std::ranges::find_if(
        films.clips, [](const TitleClip& clip) { return clip.state && !(FileState(clip.path) == *clip.state); });
    if (result == LTaskResult::Cancelled || changed == films.clips.end())
        return result;
    films.conversion.failure_reason = LFormat("%s: It changed while the disc was made", changed->path);
    return LTaskResult::Failed;
}

#include "authoring/encode_films.h"

#include "video/conversion/film_file.h"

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
    return MakeClipSequenceSources(progress, std::move(clips), sample_rate, kChannels, films.conversion.film);
}

LTaskResult EncodeFilms(LTaskProgress& progress, FilmsToEncode& films, const std::string& path,
    const VideoOutputSettings& settings, const FilmExtras& extras)
{
    const LTaskResult opened =
        OpenEncodingPipeline(progress, films.conversion, settings, MakeFilmFileOpener(path, extras));
    if (opened != LTaskResult::Done)
        return opened;
    LVideoSource& video = films.conversion.film.video;
    video = MarkChapters(video, films.contents);
    return RunVideoConversion(progress, films.conversion);
}

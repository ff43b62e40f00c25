#include "authoring/encode_films.h"

#include "films/conversion/encoding_pipeline.h"
#include "foundation/texts/format.h"

#include <cerrno>

// Encoding takes hours, in which people tidy up. Who renames, moves or deletes the film leaves the open file as it was;
// only the further files of a DVD's film are opened on the way.
static bool HasChanged(const TitleClip& clip, const ClipFile& file)
{
    const FileState now(file.path);
    const bool is_moved = now.error == ENOENT && clip.files.size() == 1;
    return now != file.state && !is_moved;
}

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
            if (HasChanged(clip, file)) {
                films.conversion.failure_reason = LFormat("%s: It changed while the disc was made", file.path);
                return LTaskResult::Failed;
            }
    return result;
}

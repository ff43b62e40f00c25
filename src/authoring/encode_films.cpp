#include "authoring/encode_films.h"

#include "films/conversion/encoding_pipeline.h"
#include "foundation/texts/format.h"

#include <cerrno>
#include <filesystem>

// Encoding takes hours, in which people tidy up. Who renames, moves or deletes the film leaves the open file as it was;
// only the further files of a DVD's film are opened on the way.
static bool HasChanged(const TitleClip& clip, const ClipFile& file)
{
    const FileState now(file.path);
    const bool is_moved = now.error == ENOENT && clip.files.size() == 1;
    return now != file.state && !is_moved;
}

// It may have been renamed or moved while the films before it were encoded.
static std::string FindFilm(const TitleClip& clip)
{
    if (clip.files.size() != 1 || FileState(clip.path).error != ENOENT)
        return clip.path;
    const ClipFile& film = clip.files.front();
    std::error_code unknown;
    const std::string moved =
        std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(film.place->number()), unknown);
    return !unknown && FileState(moved) == film.state ? moved : clip.path;
}

LTaskResult OpenFilms(
    LTaskProgress& progress, const std::vector<TitleItem>& items, int32_t sample_rate, FilmsToEncode& films)
{
    constexpr uint8_t kChannels = 2;
    films.contents = std::make_shared<TitleContents>(items);
    std::vector<TitleClip> clips;
    for (const TitleItem& item : items) {
        clips.push_back(item.clip);
        clips.back().path = FindFilm(item.clip);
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
    const bool is_read_again = extras.pass == 1;
    for (const TitleClip& clip : films.clips)
        for (const ClipFile& file : clip.files) {
            if (HasChanged(clip, file)) {
                films.conversion.failure_reason = LFormat("%s: It changed while the disc was made", file.path);
                return LTaskResult::Failed;
            }
            if (!is_read_again)
                file.place->reset(); // its stick can be taken out while the other films are encoded
        }
    return result;
}

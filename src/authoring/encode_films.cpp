#include "authoring/encode_films.h"

#include "films/conversion/encoding_pipeline.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <unistd.h>

static bool HasGone(const TitleClip& clip)
{
    return std::ranges::any_of(clip.files, &LKeptFile::IsGone);
}

// Encoding takes hours, in which people tidy up: the film may have been renamed, moved or deleted while those before it
// were encoded. A folder then leads to what is kept of it. A DVD's film goes on in the files beside it, by their names.
static std::string FindFilm(const TitleClip& clip, std::vector<LWorkFolder>& folders)
{
    const auto has_changed = [](const LKeptFile& file) { return file.FindChange() != nullptr; };
    if (!HasGone(clip) || std::ranges::any_of(clip.files, has_changed))
        return clip.path;
    const LWorkFolder folder = LWorkFolder::Create();
    if (!folder)
        return clip.path;
    const auto find_name = [&](const std::string& path) {
        return LMakePath(folder.Path(), LGetFileNameFromPath(path));
    };
    for (const LKeptFile& file : clip.files)
        if (symlink(file.Place().c_str(), find_name(file.Path()).c_str()) != 0)
            return clip.path;
    folders.push_back(folder);
    return find_name(clip.path);
}

static std::string DescribeChange(const LKeptFile& file, bool may_have_gone)
{
    const FileState now = may_have_gone ? file.FindState() : FileState(file.Path());
    const bool is_same = now == file.Before() || (may_have_gone && now.error == ENOENT);
    if (is_same && !file.HasWriter()) // a recorder may not write for longer than a short film takes
        return {};
    return LFormat("%s: %s", file.Path(),
        is_same     ? kHasWriter
        : now.error ? strerror(now.error)
                    : "It changed while the disc was made");
}

static LTaskResult Open(
    LTaskProgress& progress, const std::vector<TitleItem>& items, int32_t sample_rate, FilmsToEncode& films)
{
    constexpr uint8_t kChannels = 2;
    films.contents = std::make_shared<TitleContents>(items);
    std::vector<TitleClip> clips;
    for (const TitleItem& item : items) {
        clips.push_back(item.clip);
        clips.back().path = FindFilm(item.clip, films.folders);
        films.conversion.expected_duration += item.clip.duration;
    }
    films.clips = clips;
    const LTaskResult result =
        MakeClipSequenceSources(progress, std::move(clips), sample_rate, kChannels, films.conversion.film);
    films.is_open = films.clips.size() == 1 && (!films.folders.empty() || !HasGone(films.clips.front()));
    return result;
}

LTaskResult OpenFilms(
    LTaskProgress& progress, const std::vector<TitleItem>& items, int32_t sample_rate, FilmsToEncode& films)
{
    const LTaskResult result = Open(progress, items, sample_rate, films);
    const bool has_gone_meanwhile = films.folders.empty() && std::ranges::any_of(films.clips, HasGone);
    if (result != LTaskResult::Done || !has_gone_meanwhile)
        return result;
    films = {};
    return Open(progress, items, sample_rate, films);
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
    for (TitleClip& clip : films.clips)
        for (LKeptFile& file : clip.files) {
            // Who moves or deletes an open film leaves it as it was. That of a DVD may have been opened without a file.
            const bool may_have_gone = films.is_open || clip.files.size() == 1;
            if (const std::string change = DescribeChange(file, may_have_gone); !change.empty()) {
                films.conversion.failure_reason = change;
                return LTaskResult::Failed;
            }
            if (!is_read_again)
                file.LetGo(); // its stick can be taken out while the other films are encoded
        }
    return result;
}

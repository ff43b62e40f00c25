/*
 * Provides the mp3 file of a track: the song itself, or a file made in a work folder that Mp3File
 * holds. MakeMp3File measures and encodes a song on a thread that can be left behind, while
 * GiveMp3FileItsTitles copies an mp3 with other tags and doesn't encode. An Mp3File with an empty
 * path means that the song's own file serves, and the functions for path, size and validity rely
 * on this. Both makers set track.mp3 only after success, so a failure leaves the earlier one in
 * use.
 */
#include "discrec/writejobs/mp3_file.h"

#include "audioformats/audio_file_tags.h"
#include "audioformats/mp3_writer.h"
#include "audioformats/open_audio_file.h"
#include "discrec/writejobs/track_source.h"
#include "foundation/files/kept_file.h"
#include "foundation/files/paths.h"
#include "foundation/system/component_download.h"
#include "foundation/system/components.h"
#include "foundation/threads/threaded_task.h"
#include "platform/base/files.h"
#include "platform/optical/drives.h"
#include "sound/normalize.h"
#include "sound/render.h"

#include <cerrno>
#include <cstring>
#include <filesystem>

static MP3EncoderSettings LoadSettings()
{
    MP3EncoderSettings settings;
    settings.Load();
    return settings;
}

// A song without a title is called after its file, also after the one on the disc.
static const std::string& TitleOnDisc(const LAudioCDTrack& track)
{
    return track.title == LGetFileTitle(track.path) ? track.name : track.title;
}

// Needs track.mp3. The comparison is with the titles noted when that file was made, not with the
// tags inside it.
static bool HasOtherTitles(const LAudioCDTrack& track)
{
    const Mp3File& file = *track.mp3;
    return TitleOnDisc(track) != file.title || track.artist != file.artist || track.genre != file.genre;
}

static bool LiesOnDisc(const LAudioCDTrack& track)
{
    return !platform::opticalDriveOf(track.path).empty();
}

static void TakeTitles(Mp3File& file, const LAudioCDTrack& track)
{
    file.title = TitleOnDisc(track);
    file.artist = track.artist;
    file.genre = track.genre;
}

static void SetTitles(LAudioTags& tags, const Mp3File& file)
{
    // An empty text doesn't erase anything: the tag that was read from the song stays.
    for (const auto& [key, text] : {std::pair("TITLE", file.title), {"ARTIST", file.artist}, {"GENRE", file.genre}})
        if (!text.empty())
            tags.Set(key, text);
}

bool HasMp3File(const LAudioCDTrack& track, int level)
{
    if (!track.mp3)
        return level == 0 && track.is_mp3;
    // The encoder's settings matter only for a file that was made. If they change, such a file no
    // longer counts, but an mp3 used as it is still does.
    return track.mp3->level == level && (track.mp3->path.empty() || track.mp3->settings == LoadSettings());
}

bool IsMp3FileUpToDate(const LAudioCDTrack& track)
{
    if (!track.mp3 || !track.mp3->song)
        return true;
    const FileState song(track.path);
    // A song that can't be reached doesn't count as another one, so a file made from it stays
    // usable after its disc or card is gone.
    const bool is_other = song.error == 0 && song != *track.mp3->song;
    if (track.mp3->path.empty())
        return !is_other;
    // New titles ask for a new file only while the song is still the one it was made from;
    // otherwise the lines below decide.
    if (HasOtherTitles(track) && song == *track.mp3->song)
        return false;
    // An older song has its path by now with the next disc or memory card. Who made a younger one may mean that.
    const bool is_meant = is_other && !song.IsOlderThan(track.listed.since) && !LiesOnDisc(track);
    return FileState(track.mp3->path).status.st_size > 0 && !is_meant;
}

const std::string& PathOfMp3(const LAudioCDTrack& track)
{
    return track.mp3 && !track.mp3->path.empty() ? track.mp3->path : track.path;
}

uint64_t SizeOfMp3(const LAudioCDTrack& track)
{
    return track.mp3 && !track.mp3->path.empty() ? track.mp3->size : track.size;
}

static LTaskResult Fail(BurnErrorCode& error, int code, const std::string& reason)
{
    error = BurnErrorCode(code, reason);
    return LTaskResult::Failed;
}

static LTaskResult FailToWrite(BurnErrorCode& error, int reason, const std::string& path)
{
    // A full disk or quota is reported with the temporary folder, whatever path was given, because
    // the made files lie there.
    if (reason == ENOSPC || reason == EDQUOT)
        return Fail(error, kNoHardDriveSpace, LFormat("%s: %s", LGetTempFolder(), strerror(reason)));
    return Fail(error, kAudioConversion, LFormat("%s: %s", path, strerror(reason)));
}

// An empty folder tells the caller of failure, and error then holds the reason. For lack of space
// ENOSPC is named directly, as no call has failed that would have set errno.
static LWorkFolder MakeFolder(int64_t bytes, BurnErrorCode& error)
{
    LWorkFolder folder = LWorkFolder::Create();
    if (!folder)
        Fail(error, kAudioConversion, LFormat("%s: %s", LGetTempFolder(), strerror(errno)));
    else if (platform::freeBytes(folder.Path()) < uint64_t(bytes)) {
        Fail(error, kNoHardDriveSpace, LFormat("%s: %s", LGetTempFolder(), strerror(ENOSPC)));
        folder = {};
    }
    return folder;
}

// The song's own name may be too long there, or hold a "?", which disks of Windows refuse.
static std::string FindPlaceIn(const LWorkFolder& folder)
{
    return LMakePath(folder.Path(), "song", ".mp3");
}

static LTaskResult Encode(LTaskProgress& progress, const LAudioCDTrack& track, const LSoundSource& source,
    LAudioFileTags& tags, Mp3File& file, BurnErrorCode& error)
{
    std::string lame, package;
    if (!LGetComponentPath("lame", lame) && LCanDownloadComponent("lame") &&
        LDownloadAndInstallComponent(progress, "lame") == LTaskResult::Cancelled)
        return LTaskResult::Cancelled;
    // Asked again after the download, whose failure isn't looked at above: it shows here, by the
    // component still not being there.
    if (!LGetComponentPath("lame", lame, &package))
        return Fail(
            error, kAudioConversion, LFormat("That needs the package \"%s\", which is not installed.", package));
    const int kilobits = file.settings.constant_bit_rate ? file.settings.cbr_bit_rate : file.settings.vbr_max_bit_rate;
    // The highest bit rate gives the upper estimate, and the added second makes up for the one cut
    // off by the division. A song of 240000 ms at 192 kilobits needs 241 * 192 * 1000 / 8 =
    // 5784000 bytes.
    file.folder = MakeFolder((track.duration / 1000 + 1) * kilobits * 1000 / 8, error);
    if (!file.folder)
        return LTaskResult::Failed;
    file.path = FindPlaceIn(file.folder);

    // Must come before the writer is made, which gets the tags at its creation.
    SetTitles(tags, file);
    const RenderJob job{.title = "Encoding mp3",
        .source = source,
        .writer = LCreateMP3Output(file.path, file.settings, source->GetSampleRate(), source->GetChannels(), tags)};
    const LTaskResult result = RenderSoundToWriter(progress, job);
    std::error_code unknown;
    file.size = std::filesystem::file_size(file.path, unknown);
    constexpr int kUnknown = 1;
    // A reason of 1 or less isn't taken for an errno, so the failure is told with the track's path
    // instead.
    if (const int reason = job.writer->GetError(); result == LTaskResult::Failed && reason > kUnknown)
        return FailToWrite(error, reason, LGetTempFolder());
    return result == LTaskResult::Failed ? Fail(error, kAudioConversion, track.path) : result;
}

static LTaskResult MakeFrom(LTaskProgress& progress, const LAudioCDTrack& track, Mp3File& file, BurnErrorCode& error)
{
    // Taken before anything is read, so that the check at the end covers the whole time of the
    // work.
    const LKeptFile song(track.path);
    file.song = song.Before();
    LAudioFileTags tags;
    tags.ReadByExtension(track.path); // it may be moved while it is measured
    LSoundSource source;
    LTaskResult result = OpenTrackSource(progress, track, source);
    if (result == LTaskResult::Failed)
        return Fail(error, kAudioUnreadable, LDescribeAudioOpenError(source, track.path));
    if (result == LTaskResult::Cancelled)
        return result;
    // Not every memory stick tells when a song was edited. With other titles it is as long as before.
    const struct stat& now = song.Before().status;
    const bool has_same_size = uint64_t(now.st_size) == track.size;
    const bool has_same_time = track.listed.HasTime(now.st_mtime, has_same_size);
    const bool is_never_edited = song.Before().IsNeverEditedSince(track.listed) || LiesOnDisc(track);
    // Same size and time: it is the listed song. If either differs though it was never edited,
    // another file may lie at its path. Another time then settles it, but with the same time the
    // length is compared: a song that grew from 5000000 to 5002000 bytes by new titles passes if
    // it plays as long as before. Songs on a disc count as never edited.
    const bool may_be_another = !(has_same_size && has_same_time) && is_never_edited;
    if (track.listed.is_gone || (may_be_another && (!has_same_time || HasAnotherLength(source, track))))
        return Fail(error, kAudioUnreadable, LFormat("%s: %s", track.path, song.Before().NameAnother(track.listed)));
    NormalizeJob normalize{.peak_percent = file.level, .source = source};
    const double measuring = file.level > 0 ? 0.1 : 0; // of the time
    if (file.level > 0) {
        LSubTaskProgress part(progress, 0, measuring);
        result = NormalizeSoundSource(part, normalize);
    }
    // When measuring left the source as it was, an mp3 needs no encoding. The path then stays
    // empty, but the level is kept in file, so the song isn't measured again for the same level.
    const bool is_right = track.is_mp3 && normalize.source == source;
    if (result == LTaskResult::Done && !is_right) {
        // With a level, measuring takes the first tenth and encoding the other 0.9; without one,
        // encoding has it all.
        LSubTaskProgress part(progress, measuring, 1 - measuring);
        result = Encode(part, track, normalize.source, tags, file, error);
    }
    if (result == LTaskResult::Cancelled)
        return result;
    // These checks come after the encoding because damage shows only while the song is read. They
    // turn even a finished file into a failure, and replace a less exact reason from Encode.
    if (source->GetError() != kSoundHealthy)
        return Fail(error, kAudioUnreadable, LFormat("%s: It can't be read to its end", track.path));
    if (source->HasGaps())
        return Fail(error, kAudioUnreadable, LFormat("%s: A part of it is damaged", track.path));
    if (const char* const change = song.FindChangeOrWriter())
        return Fail(error, kAudioUnreadable, LFormat("%s: %s", track.path, change));
    return result;
}

LTaskResult MakeMp3File(LTaskProgress& progress, LAudioCDTrack& track, int level, BurnErrorCode& error)
{
    if (HasMp3File(track, level))
        return LTaskResult::Done;
    const auto file = std::make_shared<Mp3File>();
    TakeTitles(*file, track);
    file->level = level;
    file->settings = LoadSettings();
    const auto reason = std::make_shared<BurnErrorCode>(kAudioConversion);
    // The thread may outlive this call, so it shares file and reason and has its own copy of the
    // track instead of references.
    const auto make = [file, reason, track](LTaskProgress& task) { return MakeFrom(task, track, *file, *reason); };
    // An mp3 without a level is used as it is: no thread is started, and file keeps its empty
    // path.
    const LTaskResult result = level == 0 && track.is_mp3 ? LTaskResult::Done : LRunOrLeave(progress, make);
    if (result == LTaskResult::Done)
        track.mp3 = file;
    else
        error = result == LTaskResult::Cancelled ? kCanceled : *reason;
    return result;
}

LTaskResult GiveMp3FileItsTitles(LTaskProgress& progress, LAudioCDTrack& track, BurnErrorCode& error)
{
    const bool is_made = track.mp3 && !track.mp3->path.empty();
    // A made file is copied when its noted titles differ, the song's own file only when the track
    // has texts of its own.
    if (is_made ? !HasOtherTitles(track) : !track.has_own_texts)
        return LTaskResult::Done;
    const std::string old = PathOfMp3(track);
    const LKeptFile kept(old);
    const auto file = std::make_shared<Mp3File>();
    TakeTitles(*file, track);
    // This stays the state of the song, not of the made mp3, because IsMp3FileUpToDate compares it
    // with the file at track.path.
    file->song = is_made ? track.mp3->song : kept.Before();
    file->level = track.mp3 ? track.mp3->level : 0; // else it would be measured and copied again for the next disc
    file->settings = is_made ? track.mp3->settings : LoadSettings();
    // A made file isn't checked here: what was listed describes the song.
    if (!is_made && kept.Before().IsAnotherThan(track.listed, track.size))
        return Fail(error, kAudioUnreadable, LFormat("%s: %s", old, kept.Before().NameAnother(track.listed)));
    LAudioFileTags tags;
    tags.ReadByExtension(old);
    const LAudioTags::Values before = tags.All();
    SetTitles(tags, *file);
    // If the tags already say the same, no copy is needed, and track.mp3 stays as it was.
    if (tags.All() == before)
        return LTaskResult::Done;
    file->folder = MakeFolder(int64_t(SizeOfMp3(track)), error);
    if (!file->folder)
        return LTaskResult::Failed;
    file->path = FindPlaceIn(file->folder);
    if (!LCopyMP3File(progress, old, file->path, tags)) {
        // Saved before the other calls can change it. EILSEQ counts as done without a copy: the
        // track keeps the file it had, with its old titles.
        const int reason = errno;
        return progress.IsCancelled() ? LTaskResult::Cancelled
               : reason == EILSEQ     ? LTaskResult::Done
                                      : FailToWrite(error, reason, old);
    }
    // The file was read during the copying, so a change meanwhile could have left a mixture; the
    // copy is then not used.
    if (const char* const change = kept.FindChange())
        return Fail(error, kAudioUnreadable, LFormat("%s: %s", old, change));
    std::error_code unknown;
    file->size = std::filesystem::file_size(file->path, unknown);
    track.mp3 = file;
    return LTaskResult::Done;
}

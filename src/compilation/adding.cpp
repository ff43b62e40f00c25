/*
 * Turns chosen paths into entries of a compilation: songs, films or data files, depending on the
 * family of the disc. AddFiles examines the paths, then one Adding object walks through them:
 * AddPath takes an item, AddOne picks the method for the family, and AddFolderContent calls
 * AddPath again for what is inside. Songs for MP3 discs wait until the walk is over and are
 * converted then. A question may change the type of the disc on the way, after which the same item
 * is tried again. What was left out is gathered with its reasons and told at the end. Other
 * functions add, measure or reopen single rows.
 */
#include "compilation/adding.h"

#include "audioformats/audio_file_tags.h"
#include "audioformats/mp3_source.h"
#include "audioformats/open_audio_file.h"
#include "audioformats/raw_audio.h"
#include "compilation/disc_types.h"
#include "compilation/file_to_add.h"
#include "compilation/mp3_conversion.h"
#include "compilation/mp3_disc.h"
#include "compilation/renamed_files.h"
#include "discrec/writejobs/mp3_file.h"
#include "discrec/writejobs/track_source.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/listening_progress.h"
#include "foundation/threads/run_or_leave.h"
#include "foundation/threads/threaded_task.h"
#include "media/reader/dvd_film_files.h"
#include "media/reader/film_length.h"
#include "platform/base/descriptor.h"
#include "sound/convert_format.h"
#include "sound/limiter.h"
#include "sound/missing_end.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <map>
#include <set>
#include <unistd.h>
#include <utility>

namespace {

// What the desktop and cameras keep for themselves.
bool IsHidden(std::string_view name, DiscFamily family)
{
    // Data discs keep other names that begin with a dot: ".a.mp3" gets onto a data disc, but not
    // onto a disc of songs or films.
    if (family == DiscFamily::Data)
        return LCompareNoCase(name, ".DS_Store") == 0;
    // Beside each film there may be a small copy for the phone.
    const std::string extension = LStrToLower(LGetFileExtension(std::string(name)));
    return name.starts_with(".") || name.starts_with("__MACOSX") || extension == ".lrv" || extension == ".lrf";
}

constexpr const char* kAddingFilm = "Adding Video File";

using enum LFileKind;

// Whatever is in them, no song and no film.
bool IsNeverPlayed(LFileKind kind)
{
    return kind == Picture || kind == DiscImage || kind == Project || kind == WebFilm || kind == NoMedia;
}

// A film disc doesn't look into them.
bool IsSong(LFileKind kind)
{
    // Recording and RawSound are not among them, because they may hold a film. AddVideoFile tries
    // to measure these, and the audio disc is only offered when that fails.
    return kind == Song || kind == RareSong;
}

// Whether a disc of songs is incomplete without this file, in a folder with others.
bool PromisesSound(LFileKind kind)
{
    // RareSong isn't here: when one can't be opened, it is missed only if it was chosen by name,
    // or if a person is there and the error shows that it is a song.
    return kind == Song || kind == Recording || kind == RawSound || kind == Film;
}

std::string DescribeNoFilm(const std::string& path)
{
    return LFormat(LIsFilmCut(path) ? "A part of this video file is missing: %s"
                                    : "This does not appear to be a valid video file: %s",
        path);
}

// What became of one file that was to be added.
enum class Added { Yes, Skipped, StopAll, TypeChanged };

// Why a disc without the file would be incomplete: it is a song or film, or a person has chosen it all the same.
enum class Missed { No, AsChosen, AsMedia };

// The state of one run: reasons, raw formats that are settled, songs that wait, and the row for
// the next song. The lists aren't emptied once they are told, so each run needs an object of its
// own.
class Adding {
public:
    Adding(LPerson& person, Compilation& compilation, const AddFilesJob& job)
        : m_person(person), m_compilation(compilation), m_job(job), m_row(job.row)
    {
    }

    // The folder counts on data discs only.
    LTaskResult AddPath(LTaskProgress& progress, const FileToAdd& item, LFileSystemNode* parent);
    // A song as the disc wants it, except that it has no MP3 file.
    Added OpenSong(LTaskProgress& progress, const FileToAdd& item, const ProjectSong& told, LAudioCDTrack& track);
    Added AddVideoFile(LTaskProgress& progress, const FileToAdd& item);
    Added AddDataItem(const FileToAdd& item, LFileSystemNode& folder, LFileSystemNode*& node);
    LTaskResult AddWaitingSongs(LTaskProgress& progress); // to an MP3 disc
    void LeaveOut(std::string reason) { m_left_out.push_back(std::move(reason)); }
    void TellWhatWasLeftOut()
    {
        m_person.TellLeftOut(m_left_out, m_not_needed);
        // Files that weren't needed don't make the disc incomplete, so they leave the flag alone.
        // It is only ever set here, and whoever owns it has to clear it before the run.
        if (m_job.has_missing && !m_left_out.empty())
            *m_job.has_missing = true;
    }

private:
    void TellWhereCanceled(const std::string& path);
    LTaskResult AddFolderContent(LTaskProgress& progress, const FileToAdd& folder, LFileSystemNode* node);
    Added AddOne(LTaskProgress& progress, const FileToAdd& item, LFileSystemNode* parent, LFileSystemNode*& node);
    // By its own name. What else lies beside songs and films in a folder, as covers do, isn't missed.
    bool IsChosen(const std::string& path) const
    {
        // What was found inside a chosen folder isn't in the job's paths, so it doesn't count as
        // chosen.
        return !m_job.takes_what_suits && std::ranges::count(m_job.paths, path) > 0;
    }
    bool ChooseRawFormat(std::string_view section); // asked once in a run; false: not this file
    Added OpenTrackSource(LTaskProgress& progress, LAudioCDTrack& track, LSoundSource& source);
    Added AddAudioFile(LTaskProgress& progress, const FileToAdd& item);
    void InsertSong(LAudioCDTrack track);
    Added MeasureFilm(LTaskProgress& progress, VideoTitleEntry& film);
    bool IsChosenAlone(const std::string& path) const; // of its folder
    bool IsPartOfAnotherFilm(LTaskProgress& progress, const std::string& path) const;
    Missed HowIsMissed(const std::string& path, bool is_media) const;
    // Without this file, when it is missed on the disc.
    Added AskWhetherToGoOn(const std::string& text, const char* caption, Missed missed);
    Added AskWhetherToMakeAudioDisc(const std::string& path);
    Added AskAboutLargeFile(const std::string& path);
    Added AskAboutVideoFolder(const std::string& path);

    LPerson& m_person;
    Compilation& m_compilation;
    const AddFilesJob m_job;
    // Where the next song goes; without it, songs go to the end. It moves on with each song, while
    // the job keeps the first row.
    std::optional<size_t> m_row;
    std::vector<LAudioCDTrack> m_waiting;              // for their MP3 files
    std::vector<std::string> m_left_out, m_not_needed; // with the reasons
    // These are views, so the names of the sections have to outlive this object.
    std::set<std::string_view> m_known_raw_formats;    // sections of the settings
    bool m_leaves_songs_out = false;                   // of a film disc, as the person has said
    bool m_is_canceled = false;                        // at the question about this file
};

void Adding::TellWhereCanceled(const std::string& path)
{
    const bool is_alone = m_job.paths.size() == 1 && m_job.paths[0] == path;
    // The exchange comes before the test of is_alone, so the mark is gone in either case and can't
    // be taken for one of the next file. A single path gets no line, as the person has just
    // canceled that very file.
    if (std::exchange(m_is_canceled, false) && !is_alone) // first: a long list isn't shown to its end
        m_left_out.insert(
            m_left_out.begin(), LFormat("%s: canceled here. Neither this nor what follows it was added.", path));
}

// Adds an item and, if it is a folder, what is inside. An item that is skipped or can't be read
// still gives Done, so that its neighbours get their turn. Cancelled ends the whole walk.
LTaskResult Adding::AddPath(LTaskProgress& progress, const FileToAdd& item, LFileSystemNode* parent)
{
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    const bool is_out_of_reach = item.error || !item.withheld.empty();
    if (is_out_of_reach) {
        LeaveOut(LFormat("%s: %s", item.path, FindReasonNotToRead(item)));
        m_compilation.NoteToldMissing(item.path, item.touched);
    }
    if (is_out_of_reach || !item.has_content)
        return LTaskResult::Done;
    // Whoever looks at the list sees what a folder holds, but not that an empty one should hold something.
    const bool is_seen = m_person.IsThere() && !(item.is_folder && item.content.empty());
    if (!item.absent_disk.empty() && !is_seen)
        LeaveOut(LFormat("%s: %s", item.path, item.absent_disk));

    LFileSystemNode* node = nullptr;
    Added added;
    // AddOne asks for the family of the disc each time. A song offered to a film disc gives
    // TypeChanged when the person agrees to an audio disc, and the second round adds it as a song.
    while ((added = AddOne(progress, item, parent, node)) == Added::TypeChanged)
        ;
    // Only for items directly in the folder of the job, so what is nested doesn't replace them.
    // The last one wins, and the value is null when that one was skipped.
    if (m_job.last_added && parent == m_job.folder)
        *m_job.last_added = node;
    TellWhereCanceled(item.path);
    if (added == Added::StopAll || progress.IsCancelled())
        return LTaskResult::Cancelled;
    // On a data disc, a folder without a node was skipped, and its content would have nowhere to
    // go. Other discs have no folders: there the walk goes on with a null node, and songs or films
    // from all depths end up in one list.
    if (!item.is_folder || (m_compilation->Family() == DiscFamily::Data && !node))
        return LTaskResult::Done;
    return AddFolderContent(progress, item, node);
}

LTaskResult Adding::AddFolderContent(LTaskProgress& progress, const FileToAdd& folder, LFileSystemNode* node)
{
    const DiscFamily family = m_compilation->Family();
    // Whatever could be read of the folder before the error is added all the same.
    if (folder.content_error)
        LeaveOut(LFormat("%s: %s", folder.path, strerror(folder.content_error)));
    // This goes by the name on the disc, in large or small letters. The node is null on discs of
    // songs and films.
    const bool is_of_video_disc = node && LCompareNoCase(node->Name(), "VIDEO_TS") == 0;
    for (const FileToAdd& file : folder.content) {
        const std::string name = LGetFileNameFromPath(file.path);
        const bool is_of_mac = name.starts_with("._"); // on shares and memory sticks there is one beside each file
        if (IsHidden(name, family) || (is_of_video_disc && is_of_mac))
            continue;
        progress.SetText(name, 1);
        if (const std::string target = FindDeadLink(file); !target.empty())
            m_not_needed.push_back(
                LFormat("%s: left out, because it is a link to %s, which isn't there.", file.path, target));
        const LTaskResult result = AddPath(progress, file, node);
        if (result != LTaskResult::Done)
            return result;
    }
    return progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
}

Added Adding::AddOne(LTaskProgress& progress, const FileToAdd& item, LFileSystemNode* parent, LFileSystemNode*& node)
{
    const DiscFamily family = m_compilation->Family();
    if (family == DiscFamily::Data)
        return AddDataItem(item, *parent, node);
    // Such discs have no entry for the folder itself. AddPath still looks into it.
    if (item.is_folder)
        return Added::Skipped;
    return family == DiscFamily::Audio ? AddAudioFile(progress, item) : AddVideoFile(progress, item);
}

Missed Adding::HowIsMissed(const std::string& path, bool is_media) const
{
    // Being media goes first: a song that was chosen by name is AsMedia, and so it is reported
    // even after the person wanted to hear no more.
    return is_media ? Missed::AsMedia : IsChosen(path) ? Missed::AsChosen : Missed::No;
}

Added Adding::AskWhetherToGoOn(const std::string& text, const char* caption, Missed missed)
{
    if (missed == Missed::No)
        return Added::Skipped;
    // Whoever wants to hear no more of files that don't suit the disc still learns that a song isn't on it.
    if (missed == Missed::AsMedia && m_job.tell_no_more && *m_job.tell_no_more) {
        LeaveOut(text);
        return Added::Skipped;
    }
    constexpr int kContinue = 0;
    // With nobody there the answer counts as Continue, so a script goes on to the next file. Any
    // answer but Continue, such as closing the question, stops the run.
    const int answer = m_person.Ask({.text = text,
        .caption = caption,
        .buttons = {"Continue", "Cancel"},
        .if_nobody = kContinue,
        .for_script = text,
        .never_again = m_job.tell_no_more});
    // Set here because the text was already shown and doesn't go to m_left_out, which would
    // otherwise set it in TellWhatWasLeftOut. A file that was merely chosen doesn't set it.
    if (missed == Missed::AsMedia && m_job.has_missing)
        *m_job.has_missing = true;
    m_is_canceled = answer != kContinue;
    return answer == kContinue ? Added::Skipped : Added::StopAll;
}

bool Adding::ChooseRawFormat(std::string_view section)
{
    // An empty section means that the file isn't raw sound. Without somebody to choose, the format
    // in the settings is used as it is.
    if (section.empty() || !m_job.choose_raw_format || m_known_raw_formats.contains(section))
        return true;
    if (!m_job.choose_raw_format(section))
        return false;
    // Only a section that was accepted is remembered. After a refusal, the next file of that
    // section leads to the question again.
    m_known_raw_formats.insert(section);
    return true;
}

// What the file tells of its song, for CD-Text and for MP3 discs. What is known already stays when it tells nothing.
void ReadFacts(LAudioCDTrack& track)
{
    track.is_mp3 = LIsMP3File(track.path);
    LAudioFileTags tags;
    tags.LeaveOutMarkers();
    tags.ReadByExtension(track.path);
    // Each tag is paired with the field that it fills. A tag of nothing but spaces counts as
    // empty, so the field keeps its text.
    for (const auto& [tag, text] :
        {std::pair("TITLE", &track.title), std::pair("ARTIST", &track.artist), std::pair("GENRE", &track.genre)})
        if (const std::string told = TrimSpaces(tags.Get(tag)); !told.empty())
            *text = told;
    if (track.title.empty())
        track.title = track.name;
}

// As some servers and phones have it.
bool IsReadOnlyInOrder(const std::string& path, uint64_t size)
{
    char last;
    // With O_NONBLOCK, opening a pipe doesn't wait for a writer; with O_NOCTTY, a terminal doesn't
    // become that of the program.
    const platform::Descriptor file(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    // Tries to read the last byte without reading what comes before it. An empty file has none and
    // is left out. Only the two errors that mean "no jumping here" count, so a damaged sector
    // isn't mistaken for such a file.
    return file && size > 0 && pread(file.number(), &last, 1, off_t(size - 1)) < 0 &&
           (errno == EOPNOTSUPP || errno == ESPIPE);
}

// Readers of songs and films go to and fro in a file. Where that is impossible, they take it for damaged.
LTaskResult OpenFromAnywhere(
    LTaskProgress& progress, const std::string& path, const std::function<LTaskResult(LTaskProgress&)>& open)
{
    // Holds back the reader's own reason until the test below, which may replace it with one that
    // tells the person what to do. Only then is it passed on.
    LListeningProgress listening(progress);
    const LTaskResult result = open(listening);
    const bool may_be_read = LGetFileKind(path) != LFileKind::Unknown; // nobody misses the others
    if (result == LTaskResult::Failed && may_be_read && IsReadOnlyInOrder(path, ExamineFile(path).size))
        listening.reason =
            path + ": it can only be read from its beginning to its end. Copy it to the hard drive first";
    if (!listening.reason.empty())
        progress.ShowError(listening.reason);
    return result;
}

// The sound of a track as an audio CD wants it. The track has its titles then.
Added Adding::OpenTrackSource(LTaskProgress& progress, LAudioCDTrack& track, LSoundSource& source)
{
    constexpr int32_t kSampleRate = 44100;
    constexpr uint8_t kChannels = 2;
    struct Song {
        LAudioCDTrack track;
        LSoundSource source = {};
    };
    // Shared with the task, which may go on reading from a slow drive after the person has left
    // it. It works on its own copy, so the caller's track changes only after Done.
    const auto song = std::make_shared<Song>(track);
    LListeningProgress listening(progress);
    const LTaskResult result = LRunOrLeave(listening, [song](LTaskProgress& task) {
        const LTaskResult result = OpenFromAnywhere(task, song->track.path, [&song](LTaskProgress& opening) {
            return LOpenAudioFileSource(song->source, song->track.path, opening, false, song->track.raw_format);
        });
        if (result == LTaskResult::Done)
            ReadFacts(song->track);
        return result;
    });
    if (result == LTaskResult::Cancelled)
        return Added::StopAll;
    if (result == LTaskResult::Done) {
        if (!listening.reason.empty())
            LeaveOut(listening.reason); // a part of the song
        track = song->track;
        // The limiter comes after the conversion, because a change of sample rate can lift peaks
        // above full level.
        source = LLimiterPlugin().CreateFilter(LConvertSoundFormat(song->source, kSampleRate, kChannels));
        return Added::Yes;
    }
    const uint8_t error = song->source->GetError();
    // Any other error shows that the file was recognised as a song, though it can't be played.
    // This counts only while a person is there; for scripts, the kind of the file decides, or
    // whether it was chosen by name.
    const bool is_song = error != kSoundFailed && error != kSoundMissing; // locked, for example
    const bool is_media = PromisesSound(LGetFileKind(track.path)) || (is_song && m_person.IsThere());
    return AskWhetherToGoOn(listening.reason, "Orvelle Disc Burning", HowIsMissed(track.path, is_media));
}

LTaskResult Adding::AddWaitingSongs(LTaskProgress& progress)
{
    // Has to run after the walk, which fills m_waiting. Songs get their rows only here, once their
    // MP3 files are made, so one that fails leaves no entry behind.
    return ConvertSongs(progress, m_waiting, GetNormalizeLevel(), [&](ConvertedSong& song) {
        if (song.result == LTaskResult::Done) {
            // Its tags may have been corrected while it waited. The burn gives its MP3 file the new ones.
            const auto track = std::make_shared<LAudioCDTrack>(std::move(song.track));
            const auto read_tags = [track](LTaskProgress&) {
                ReadFacts(*track);
                return LTaskResult::Done;
            };
            if (LRunOrLeave(progress, read_tags) == LTaskResult::Cancelled)
                return LTaskResult::Cancelled;
            InsertSong(std::move(*track));
            return LTaskResult::Done;
        }
        const Added answer =
            AskWhetherToGoOn(DescribeFailedConversion(song.track, song.error), "Conversion error", Missed::AsMedia);
        TellWhereCanceled(song.track.path);
        return answer == Added::StopAll ? LTaskResult::Cancelled : LTaskResult::Done;
    });
}

void Adding::InsertSong(LAudioCDTrack track)
{
    // A row behind the end is brought back to it: on a list of 5 songs, row 9 becomes 5.
    const size_t end = m_compilation->tracks.size(), row = std::min(m_row.value_or(end), end);
    m_compilation.InsertTrack(row, std::move(track));
    if (m_row)
        ++*m_row; // files that are added together stay in their order
}

Added Adding::AddAudioFile(LTaskProgress& progress, const FileToAdd& item)
{
    LAudioCDTrack track;
    // The song is opened before the list is checked for room, so a file that is no song doesn't
    // cause the message about a full disc.
    if (const Added opened = OpenSong(progress, item, {}, track); opened != Added::Yes)
        return opened;
    if (IsAudioCdFull(m_compilation.Content()) && !m_job.takes_what_suits) { // else the next click may be "MP3 CD"
        constexpr int kStop = 0, kNobody = -1;
        // A person's answer ends the run, since no later song would fit either. With nobody there
        // the value is -1: this song is skipped and the walk goes on, so that each further song is
        // named as well.
        const int answer = m_person.Ask(
            {.text = LFormat("You have exceeded the maximum number of tracks for an audio CD (99). Please review your "
                             "list.\n\n\"%s\" and the songs after it were not added. An MP3 disc holds more: choose "
                             "it, then add those that are not on your list yet.",
                 LGetFileNameFromPath(item.path)),
                .caption = "Orvelle",
                .if_nobody = kNobody,
                .for_script = LFormat("%s: an audio CD holds at most %d tracks.", item.path, kMostTracks),
                .kind = LQuestion::Kind::Error});
        return answer == kStop ? Added::StopAll : Added::Skipped;
    }
    // An audio CD takes the sound as it is. For the other discs of songs, the track waits for
    // AddWaitingSongs.
    if (m_compilation->disk_type == kAudioCd)
        InsertSong(std::move(track));
    else
        m_waiting.push_back(std::move(track));
    return Added::Yes;
}

Added Adding::OpenSong(LTaskProgress& progress, const FileToAdd& item, const ProjectSong& told, LAudioCDTrack& track)
{
    if (IsNeverPlayed(LGetFileKind(item.path))) {
        // A cover beside the songs of a folder is passed over in silence; the same picture chosen
        // by name is reported.
        if (IsChosen(item.path))
            LeaveOut(LFormat("%s: Unsupported file for this disk type", item.path));
        return Added::Skipped;
    }
    // The task gets a shared place for its answer and a copy of the path, because it may outlive
    // this call when it is left.
    const auto raw_section = std::make_shared<std::string_view>();
    if (LRunOrLeave(progress, [raw_section, path = item.path](LTaskProgress&) {
            *raw_section = LFindRawAudioSection(path);
            return LTaskResult::Done;
        }) == LTaskResult::Cancelled)
        return Added::StopAll;
    // Has to come before the format is loaded below, so that the choice is made by then.
    if (!ChooseRawFormat(*raw_section))
        return Added::Skipped;
    track = {.path = item.path,
        .name = LGetFileTitle(item.path),
        .title = {},
        .artist = {},
        .genre = {},
        .size = item.size,
        .listed = item.listed};
    // The format kept in a project goes before the one in the settings, so a reopened project
    // sounds as it did.
    if (!raw_section->empty())
        track.raw_format = told.raw_format ? *told.raw_format : LLoadRawAudioFormat(*raw_section);
    LSoundSource source;
    if (const Added opened = OpenTrackSource(progress, track, source); opened != Added::Yes)
        return opened;
    // Taken from the converted source: 441000 samples at 44100 a second are 10000 milliseconds.
    track.duration = LSamplesToMs(source->GetLength(), source->GetSampleRate());
    // Each text is decided by itself: one from the project goes before the tag, and an empty one
    // lets the tag through.
    track.SetTexts(told.title.empty() ? track.title : told.title, told.artist.empty() ? track.artist : told.artist,
        told.genre.empty() ? track.genre : told.genre);
    return Added::Yes;
}

// Of a film, which may have to be read for that. How it looks is known then, too.
LTaskResult MeasureLength(LTaskProgress& progress, VideoTitleEntry& film)
{
    // The task fills a copy of its own, which it shares, as it may still be at work when the
    // person has left it.
    const auto measured = std::make_shared<VideoTitleEntry>(film);
    const LTaskResult result = LRunOrLeave(progress, [measured](LTaskProgress& task) {
        const FileToAdd film = ExamineFile(measured->path);
        measured->size = film.size;
        measured->listed = film.listed;
        // An entry that is measured again brings its old list along, which would otherwise be
        // doubled.
        measured->further_files.clear();
        for (const std::string& path : FindFurtherDvdFiles(measured->path)) {
            const FileToAdd file = ExamineFile(path);
            measured->further_files.push_back({path, file.size, file.listed});
        }
        return OpenFromAnywhere(task, measured->path, [&measured](LTaskProgress& opening) {
            return ScanVideoDuration(opening, measured->path, measured->duration, &measured->look);
        });
    });
    // After Cancelled the task may still be writing to the copy, so it isn't touched. After Failed
    // it is taken over: size and further files are known even then.
    if (result != LTaskResult::Cancelled)
        film = *measured;
    return result;
}

Added Adding::MeasureFilm(LTaskProgress& progress, VideoTitleEntry& film)
{
    LListeningProgress listening(progress);
    progress.SetText("Calculating video duration...", 0);
    const LTaskResult result = MeasureLength(listening, film);
    // Measuring showed a text of its own, and perhaps moved the bar. Both are put back for the
    // rest of the walk.
    progress.SetText("Adding files...", 0);
    progress.SetIndeterminate();
    if (result == LTaskResult::Done && !listening.reason.empty())
        LeaveOut(listening.reason); // a part of the film
    if (result != LTaskResult::Failed)
        return result == LTaskResult::Done ? Added::Yes : Added::StopAll;
    const LFileKind kind = LGetFileKind(film.path);
    // These kinds can hold a film or just sound. As no film was found, the file is offered to an
    // audio disc.
    if (kind == Recording || kind == RawSound)
        return AskWhetherToMakeAudioDisc(film.path);
    const bool is_locked_film = !listening.reason.empty(); // or damaged
    // A reason from the reader means that it got far enough to say what is wrong. While a person
    // is there, this makes the file a missed film even when its kind doesn't.
    const bool is_media = kind == Film || (is_locked_film && m_person.IsThere());
    return AskWhetherToGoOn(listening.reason.empty() ? DescribeNoFilm(film.path) : listening.reason, kAddingFilm,
        HowIsMissed(film.path, is_media));
}

bool Adding::IsChosenAlone(const std::string& path) const
{
    // LGetFolderFromPath is applied to each chosen path before comparing. With "/d/a.vob" and
    // "/d/b.vob" chosen the count is 2, so neither is alone.
    return IsChosen(path) && std::ranges::count(m_job.paths, LGetFolderFromPath(path), LGetFolderFromPath) == 1;
}

bool HasFilm(const DiscContent& content, const std::string& path)
{
    return std::ranges::count(content.films, path, &VideoTitleEntry::path) > 0;
}

// Empty also when nobody waits for the folder any longer.
std::string FindFirstPart(LTaskProgress& progress, const std::string& dvd_file)
{
    return LFindOrLeave(progress, [dvd_file](LTaskProgress&) { return FindFirstDvdFile(dvd_file); }).value_or("");
}

bool Adding::IsPartOfAnotherFilm(LTaskProgress& progress, const std::string& path) const
{
    const std::string first = FindFirstPart(progress, path);
    // An empty first part means that the file continues no film. Otherwise it is skipped, unless
    // the person chose it without the first part and that film isn't on the list either: then it
    // becomes a film of its own. So the second file of a DVD film is added when chosen alone, and
    // skipped when the first one is chosen too.
    return !first.empty() && (!IsChosen(path) || IsChosen(first) || HasFilm(m_compilation.Content(), first));
}

// Tests that need only the path come first, and measuring, which may have to read the whole film,
// comes last. The order also decides which question a person gets: songs are offered another disc,
// while other unsuitable files are just named.
Added Adding::AddVideoFile(LTaskProgress& progress, const FileToAdd& item)
{
    const LFileKind kind = LGetFileKind(item.path);
    if (kind == DvdTables)
        return AskWhetherToGoOn(DescribeNoFilm(item.path), kAddingFilm, HowIsMissed(item.path, false));
    if (IsNeverPlayed(kind))
        return AskWhetherToGoOn(
            LFormat("Only video files can be added to a %s, file \"%s\" skipped.",
                GetDiskTypeName(m_compilation->disk_type), item.path),
            "Orvelle Disc Burning", HowIsMissed(item.path, false));
    if (IsSong(kind))
        return AskWhetherToMakeAudioDisc(item.path);
    // Whoever names all files of a DVD misses nothing when its films are there.
    if (IsDvdMenuFile(item.path) && IsChosenAlone(item.path))
        m_not_needed.push_back(LFormat("%s: left out, because it holds a menu.", item.path));
    // The test of the name goes first and spares a menu file the search in its folder, which can
    // be slow.
    if (IsDvdMenuFile(item.path) || IsPartOfAnotherFilm(progress, item.path))
        return Added::Skipped;
    VideoTitleEntry film;
    film.path = item.path;
    if (const Added measured = MeasureFilm(progress, film); measured != Added::Yes)
        return measured;
    film.name = LGetFileTitle(item.path);
    // Films go to the end; the row of the job counts only for songs.
    m_compilation.InsertFilm(m_compilation->films.size(), std::move(film));
    return Added::Yes;
}

Added Adding::AskWhetherToMakeAudioDisc(const std::string& path)
{
    if (m_leaves_songs_out)
        return Added::Skipped;
    constexpr int kChange = 0, kSkip = 1;
    const std::string reason = LFormat(
        "Audio files cannot be added to a %s, file \"%s\"", GetDiskTypeName(m_compilation->disk_type), path);
    // A script hears of the song only if it was chosen by name. Songs found in folders are passed
    // over in silence there.
    if (m_person.Ask({.text = reason + ", change to an Audio Disk or skip?",
            .caption = "Orvelle Disc Burning",
            .buttons = {"Change to Audio", "Skip"},
            .if_nobody = kSkip,
            .for_script = IsChosen(path) ? reason + " skipped." : "",
            .never_again = m_job.tell_no_more}) == kChange)
        ChangeDiscType(m_person, m_compilation, GetLastDiscType(DiscFamily::Audio));
    // What counts is the type that the disc has now, not the button. If it is still no audio disc,
    // the song is skipped.
    const bool has_changed = m_compilation->Family() == DiscFamily::Audio;
    // One refusal stands for all further songs of the run. With nobody there it stays false, so
    // that each song chosen by name gets its own line.
    m_leaves_songs_out = !has_changed && m_person.IsThere();
    return has_changed ? Added::TypeChanged : Added::Skipped;
}

Added Adding::AskAboutLargeFile(const std::string& path)
{
    // Button 1, Cancel, needs no name: like any other answer besides these two, it stops the run.
    constexpr int kConvert = 0, kIgnore = 2;
    const int answer =
        m_person.Ask({.text = LFormat("This file is too large for an ISO data disc. Do you wish to convert "
                                      "this disc to a UDF disc capable of holding it?\n\n%s",
                          path),
            .caption = "File Too Large",
            .buttons = {"Convert to UDF Disc", "Cancel", "Ignore File"},
            .if_nobody = kIgnore,
            .for_script = LFormat("%s: too large for an ISO disc. Choose a UDF disc type, then add it.", path)});
    m_is_canceled = answer != kConvert && answer != kIgnore;
    if (answer != kConvert)
        return answer == kIgnore ? Added::Skipped : Added::StopAll;
    // The class of the disc stays, and only its file system changes.
    ChangeDiscType(
        m_person, m_compilation, GetDataType(GetDiskTypeClass(m_compilation->disk_type), DataFileSystem::Udf));
    // AddPath tries the file again, and this time it is also tested for a VIDEO_TS folder. Should
    // the disc still be an ISO one, the question comes back.
    return Added::TypeChanged;
}

Added Adding::AskAboutVideoFolder(const std::string& path)
{
    constexpr int kIgnore = 0, kCancel = 1, kNobody = -1;
    const int answer = m_person.Ask(
        {.text = LFormat(
             "You are adding an invalid file to a VIDEO_TS folder. It is only valid to store .VOB, .IFO, .BUP "
             "files in this folder. Any other files may make the disc unplayable. Do you wish to ignore the file "
             "or add it anyway?\n\n%s",
             path),
            .caption = "Video DVD File",
            .buttons = {"Ignore", "Cancel", "Add Anyway"},
            .if_nobody = kNobody});
    // Goes to the files that weren't needed, so a script isn't told that its disc is incomplete.
    if (answer == kNobody)
        m_not_needed.push_back(LFormat("%s: left out, because it does not belong in a VIDEO_TS folder.", path));
    m_is_canceled = answer == kCancel;
    return answer == kIgnore || answer == kNobody ? Added::Skipped : answer == kCancel ? Added::StopAll : Added::Yes;
}

Added Adding::AddDataItem(const FileToAdd& item, LFileSystemNode& folder, LFileSystemNode*& node)
{
    Added outcome = Added::Yes;
    const bool suits_video =
        LGetFileKind(item.path) == DvdTables || LCompareNoCase(LGetFileExtension(item.path), ".vob") == 0;
    // A VIDEO_TS folder in the root isn't deep, as the root has no parent; "Backup/VIDEO_TS" is.
    // With nobody there, files for a deep one are added without the question.
    const bool is_deep = folder.Parent() && folder.Parent()->Parent(); // where no player looks for films
    if (GetDiskTypeFacts(m_compilation->disk_type).file_system == DataFileSystem::IsoJoliet &&
        item.size > kLargestIsoFile)
        outcome = AskAboutLargeFile(item.path);
    else if (LCompareNoCase(folder.Name(), "VIDEO_TS") == 0 && !suits_video && (m_person.IsThere() || !is_deep))
        outcome = AskAboutVideoFolder(item.path);
    // So the file doesn't count as missed later: the person decided to leave it out, or nobody was
    // there to want it.
    if (outcome == Added::Skipped)
        m_compilation.NoteNotMissed(item.path);
    if (outcome == Added::Yes) {
        auto added = std::make_unique<LFileSystemNode>(item.path, item.is_folder, item.size, item.time);
        added->SetListed(item.listed);
        // The tree owns the node from here on, and the caller only gets a pointer to it. The
        // pointer is set for Yes alone, and AddPath relies on this to tell a skipped folder.
        node = m_compilation.AddFile(folder, std::move(added));
    }
    return outcome;
}

} // namespace

// Until they are on the list, which a person may not wait for. What can't be read is named at once.
static void NoteUnplayed(Compilation& compilation, const std::vector<FileToAdd>& items)
{
    for (const FileToAdd& item : items) {
        if (IsHidden(LGetFileNameFromPath(item.path), compilation->Family()))
            continue; // as the trash of a memory stick
        // A folder isn't noted itself, but what is inside it is, by the call below. Nothing inside
        // a hidden folder is noted, as that one is left above.
        if (!item.is_folder && FindReasonNotToRead(item).empty())
            compilation.NoteUnplayed({item.path});
        NoteUnplayed(compilation, item.content);
    }
}

// A list has only the paths of its files. Where a card's photos lay, there may be those of the next card, and both
// entries get these.
class FilesAddedBefore {
public:
    // Has to be made before anything is added, because it remembers the list as it was. Made
    // later, it would find the new files on it and compare them with themselves. AddFiles calls
    // FindChanged before the walk and TellChanged after it.
    explicit FilesAddedBefore(const Compilation& compilation) : m_noted(compilation.ChangedFiles())
    {
        // When a path is on the list twice, the first entry is the one that is kept for
        // comparison.
        for (KnownFile& file : FindKnownFiles(compilation.Content()))
            m_known.emplace(file.path, std::move(file));
    }

    void FindChanged(const std::vector<FileToAdd>& items)
    {
        for (const FileToAdd& item : items) {
            if (HasChanged(item))
                m_changed.push_back(item.path);
            FindChanged(item.content);
        }
    }

    void TellChanged(LPerson& person) const
    {
        if (m_changed.empty())
            return;
        const std::string text = LFormat("These files were added before, and have changed since:\n\n%s\n\nThe disc can "
                                         "only get them as they are now. If you want both, they need folders of their "
                                         "own on the hard drive.",
            Shorten(m_changed));
        if (person.IsThere())
            person.Ask({.text = text, .caption = "Files Have Changed", .kind = LQuestion::Kind::Warning});
        else
            person.TellLeftOut({}, {text}); // the disc is made all the same
    }

private:
    bool HasChanged(const FileToAdd& item) const
    {
        const auto known = m_known.find(item.path);
        if (known == m_known.end())
            return false;
        const bool has_same_size = known->second.size == item.size;
        const bool has_same_time = known->second.listed.HasTime(item.listed.changed, has_same_size);
        // A file that was noted as changed earlier counts even if size and time match now, since
        // its entry may have been brought up to date in the meantime.
        return !has_same_size || !has_same_time || m_noted.contains(item.path);
    }

    const std::set<std::string> m_noted; // as changed, before these came
    std::map<std::string, KnownFile> m_known;
    std::vector<std::string> m_changed;
};

// The next letter or scan often has the name that the last one had before it got a proper one.
static bool FollowRenamedBefore(LPerson& person, Compilation& compilation, const std::vector<std::string>& paths)
{
    const std::set<std::string> next(paths.begin(), paths.end());
    const auto is_next = [&next](const KnownFile& file) { return next.contains(file.path); };
    // True means to go on with adding. The search for renamed files only takes place when a path
    // to be added is on the list already.
    return std::ranges::none_of(FindKnownFiles(compilation.Content()), is_next) ||
           FollowRenamedFiles(person, compilation, paths);
}

LTaskResult AddFiles(LPerson& person, Compilation& compilation, const AddFilesJob& given)
{
    if (!FollowRenamedBefore(person, compilation, given.paths))
        return LTaskResult::Cancelled;
    // A copy, as the job that was given is constant and its folder may have to be filled in.
    // Without one, files go to the root.
    AddFilesJob job = given;
    if (!job.folder)
        job.folder = compilation->files.GetRoot();
    Adding adding(person, compilation, job);
    FilesAddedBefore before(compilation);
    const LTaskResult result = person.Watch(
        {.title = job.title, .run = [&](LTaskProgress& progress) {
             progress.SetText("Adding files...", 0);
             progress.SetIndeterminate();
             std::vector<FileToAdd> items = ExamineFiles(progress, job.paths, true);
             before.FindChanged(items);
             // Songs chosen by name go first, so the question about an audio disc comes before
             // hours of film are measured. The rest keeps its order: "a.mp4, b.mp3, c.mp4" becomes
             // "b.mp3, a.mp4, c.mp4". Folders stay among the rest, even if they hold songs.
             if (compilation->Family() == DiscFamily::Video) // songs may make it another disc
                 std::ranges::stable_partition(
                     items, [](const FileToAdd& item) { return !item.is_folder && IsSong(LGetFileKind(item.path)); });
             if (compilation->Family() != DiscFamily::Data)
                 NoteUnplayed(compilation, items);
             LTaskResult added = LTaskResult::Done;
             for (const FileToAdd& item : items) {
                 progress.SetText(LGetFileNameFromPath(item.path), 1);
                 // Only paths that were given directly get this line. Items of folders pass
                 // AddPath without a word when they have no content.
                 if (!item.has_content && !item.error)
                     adding.LeaveOut(LFormat(
                         LFileExists(item.path) ? "%s: neither a file nor a folder." : "%s: there is no such file.",
                         item.path));
                 added = adding.AddPath(progress, item, job.folder);
                 if (added != LTaskResult::Done)
                     break;
             }
             const LTaskResult converted = adding.AddWaitingSongs(progress); // also those before the one that ended it
             // A cancel goes before everything else, then the result of the walk, and that of the
             // conversion last.
             return progress.IsCancelled() ? LTaskResult::Cancelled : added != LTaskResult::Done ? added : converted;
         }});
    // After the progress window, because the list may need a window of its own. It is told after a
    // cancel, too.
    adding.TellWhatWasLeftOut();
    before.TellChanged(person);
    return result;
}

LFileSystemNode* AddNewFolder(LPerson& person, Compilation& compilation, LFileSystemNode& parent)
{
    Adding adding(person, compilation, {});
    LFileSystemNode* created = nullptr;
    // Takes the same way as files do, so a new folder in VIDEO_TS also leads to the question
    // there. If the person declines, nothing is created and the result is null.
    adding.AddDataItem({.path = "Folder", .time = time(nullptr), .is_folder = true}, parent, created);
    return created;
}

bool AddRow(LPerson& person, Compilation& compilation, LTaskProgress& progress, const std::string& path,
    const ProjectSong& song)
{
    const std::vector<FileToAdd> items = ExamineFiles(progress, {path});
    if (items.empty() || items[0].is_folder || !items[0].has_content)
        return false;
    // Another disc in the drive can have a file with the same path, and a different size gives it
    // away. Files that belong to no drive may have changed and are accepted. A size of 0 means
    // that the project doesn't know it.
    if (song.size != 0 && song.size != items[0].size && !items[0].drive.empty())
        return false;
    // Naming the path makes the file a chosen one, so a failure is reported and not passed over as
    // a by-product of a folder.
    Adding adding(person, compilation, {.paths = {path}});
    const bool is_song = compilation->Family() == DiscFamily::Audio;
    LAudioCDTrack track;
    // There is no second round here, so TypeChanged counts as not added.
    const Added added =
        is_song ? adding.OpenSong(progress, items[0], song, track) : adding.AddVideoFile(progress, items[0]);
    // Straight onto the list, also for an MP3 disc: the song doesn't wait for its MP3 file as in
    // AddAudioFile.
    if (is_song && added == Added::Yes)
        compilation.InsertTrack(compilation->tracks.size(), std::move(track));
    adding.TellWhatWasLeftOut();
    return added == Added::Yes;
}

static LTaskResult MeasureSong(LTaskProgress& progress, const LAudioCDTrack& song, int64_t& duration)
{
    LSoundSource source;
    const LTaskResult result = OpenTrackSource(progress, song, source);
    if (result == LTaskResult::Done)
        duration = LSamplesToMs(source->GetLength(), source->GetSampleRate());
    return result;
}

LTaskResult MeasureGrowth(LPerson& person, const DiscContent& content, size_t row, int64_t& growth)
{
    const bool is_song = content.Family() == DiscFamily::Audio;
    const auto measured = std::make_shared<int64_t>(0);
    // The song or the path is copied into the task, which may still run when the person has left
    // it and the content is different or gone.
    const auto measure = [measured, is_song, song = is_song ? content.tracks[row] : LAudioCDTrack(),
                             film = is_song ? std::string() : content.films[row].path](LTaskProgress& progress) {
        LListeningProgress quiet(progress); // the length tells
        return is_song ? MeasureSong(quiet, song, *measured) : ScanVideoDuration(quiet, film, *measured);
    };
    const LTaskResult result = LRunOrLeave(person, "Looking at the files", measure);
    if (result == LTaskResult::Cancelled) // it may go on
        return result;
    // A film listed with 60000 milliseconds that now has 75000 has grown by 15000; one that got
    // shorter gives a negative number. The value is set after Failed as well, so callers have to
    // look at the result first.
    growth = *measured - (is_song ? content.tracks[row].duration : content.films[row].duration);
    if (std::abs(growth) <= kLengthTolerance)
        growth = 0;
    return result;
}

static LTaskResult ReopenTrack(LTaskProgress& progress, Compilation& compilation, size_t row)
{
    // All work is done on a copy. The row is replaced at the very end, so a failure or a cancel
    // leaves the old entry as it was.
    LAudioCDTrack track = compilation->tracks[row];
    LSoundSource source;
    LListeningProgress listening(progress);
    // The task uses local variables by reference, so this call has to wait for its end.
    // LRunOrLeave, which may return earlier, can't take its place here.
    LTaskResult result = LRunThreaded(listening, [&](LTaskProgress& task) {
        if (!track.has_own_texts)
            ReadFacts(track); // its tags may have been corrected
        return LOpenAudioFileSource(source, track.path, task, false, track.raw_format);
    });
    if (result != LTaskResult::Done)
        return result;
    if (!listening.reason.empty()) // its end is missing
        progress.ShowError(listening.reason);
    const FileToAdd song = ExamineFile(track.path);
    track.size = song.size;
    track.listed = song.listed;
    track.duration = LSamplesToMs(source->GetLength(), source->GetSampleRate());
    track.mp3 = nullptr; // made of the old sound
    BurnErrorCode error;
    // A disc that isn't a plain audio CD gets the new MP3 file at once. If that fails, the row
    // isn't replaced.
    if (compilation->disk_type != kAudioCd)
        result = MakeMp3File(progress, track, GetNormalizeLevel(), error);
    if (result == LTaskResult::Done)
        compilation.SetTrack(row, std::move(track));
    return result;
}

static LTaskResult ReopenFilm(LTaskProgress& progress, Compilation& compilation, size_t row)
{
    VideoTitleEntry film = compilation->films[row];
    const LTaskResult result = MeasureLength(progress, film);
    if (result == LTaskResult::Done)
        compilation.SetFilm(row, std::move(film)); // also with chapters behind its end: it may not be whole yet
    return result;
}

LTaskResult ReopenRow(LTaskProgress& progress, Compilation& compilation, size_t row)
{
    const bool is_song = compilation->Family() == DiscFamily::Audio;
    const LTaskResult result =
        is_song ? ReopenTrack(progress, compilation, row) : ReopenFilm(progress, compilation, row);
    // Only after success, when the row holds the new state; the path is therefore read from the
    // list again.
    if (result == LTaskResult::Done)
        compilation.NoteChangedFile(is_song ? compilation->tracks[row].path : compilation->films[row].path);
    return result;
}

bool HasFilmThatGoesOnIn(LTaskProgress& progress, const DiscContent& content, const std::string& dvd_file)
{
    // When the file continues no film, the first part is empty and matches no path on the list.
    return HasFilm(content, FindFirstPart(progress, dvd_file));
}

bool IsAudioCdFull(const DiscContent& content)
{
    // Only a plain audio CD is limited in this way; an MP3 disc is not full here, however many
    // songs it has.
    return content.disk_type == kAudioCd && content.tracks.size() >= kMostTracks;
}

/*
 * Fills a compilation from the XML of a project, and sorts the listed files into those found,
 * missing, unusable or replaced by strangers. The label and the boot file come first, then the way
 * parts by disc family. Songs and films are examined and added row by row, and discs of songs
 * other than audio CDs end with a conversion of their rows. For data discs the paths are collected
 * and examined together, and a second walk in the same order builds the folders. After a cancel,
 * what was added until then stays in the compilation.
 */
#include "compilation/read_project.h"

#include "compilation/adding.h"
#include "compilation/disc_types.h"
#include "compilation/empty_backups.h"
#include "compilation/file_to_add.h"
#include "compilation/mp3_conversion.h"
#include "compilation/mp3_disc.h"
#include "compilation/project_entry.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <optional>
#include <set>
#include <vector>

namespace {

// Chapters are written as frames, so their rate belongs to them. Older projects don't tell it: it is the lowest usual
// one that has all their frames.
double FindFrameRate(const LXmlNode& video)
{
    const double written = LStringToDouble(video.GetAttribute("framerate"));
    if (written >= 1 && written <= 1000)
        return written;
    int64_t last_frame = 0;
    for (LXmlChildIterator point(video, "ChapterPoint"); point; ++point) {
        const std::string time = TrimSpaces(point->GetText());
        // Without a dot, rfind gives npos, and adding 1 makes it 0: the whole text is read as the
        // number.
        last_frame = std::max(last_frame, LStringToInt64(time.substr(time.rfind('.') + 1)));
    }
    // Frames count from 0, so a highest frame of 24 still fits 25 a second, 27 needs 30, and 30
    // needs 60.
    return last_frame < 25 ? 25 : last_frame < 30 ? 30 : 60;
}

void ReadChapters(const LXmlNode& video, ChapterList& chapters)
{
    // This has to come before the points, whose frames are read and compared at this rate.
    chapters.SetFrameRate(FindFrameRate(video));
    for (LXmlChildIterator point(video, "ChapterPoint"); point; ++point) {
        const std::string frame = TrimSpaces(point->GetText());
        const auto exact = ChapterList::ParseTimeMillis(point->GetAttribute("time")); // older projects don't have it
        // The exact time counts if it falls on the frame that is written beside it. Where the two
        // differ, the frame decides, and a point of which neither can be read is left out.
        if (exact && chapters.FormatTimeFrames(*exact) == frame)
            chapters.Add(*exact);
        else if (const auto time = chapters.ParseTimeFrames(frame))
            chapters.Add(*time);
    }
}

// Projects may nest folders deeply; the XML reader has a limit for that, and so nothing here needs one.
void CollectPaths(const LXmlNode& folder, std::vector<std::string>& paths)
{
    // This must stay the same walk as that of ReadProjectFolder, depth first with one path for
    // each "File", since the examined files are matched to the entries by position alone.
    for (const LXmlNode* child = folder.FirstChild(); child; child = child->NextSibling()) {
        if (child->Name() == "File") {
            paths.push_back(PathOfFile(*child));
        } else if (child->Name() == "Folder") {
            CollectPaths(*child, paths);
        }
    }
}

std::unique_ptr<LFileSystemNode> FolderFromProject(const LXmlNode& element)
{
    const LDateTime written = LStringToInt64(element.GetAttribute("time"));
    const std::string name = FolderNameFromProject(element);
    // Without a path, the bare name stands in for the source. WriteProjectFolder tells the two
    // apart by the slash at the front, and writes no path for such a folder.
    auto folder = std::make_unique<LFileSystemNode>(
        element.GetAttribute("path", name), true, 0, written > 0 ? written : time(nullptr));
    folder->Rename(name);
    return folder;
}

// next: what is known of the files, in the same order.
void ReadProjectFolder(LTaskProgress& progress, const LXmlNode& element, Compilation& compilation,
    LFileSystemNode& folder, std::vector<FileToAdd>::const_iterator& next, FoundFiles& files)
{
    for (const LXmlNode* child = element.FirstChild(); child && !progress.IsCancelled(); child = child->NextSibling()) {
        if (child->Name() == "File") {
            files.all++;
            // The step forward comes before the checks that leave a file out. Otherwise the next
            // "File" would get the size and time of this one.
            const FileToAdd& item = *next++;
            if (item.is_folder || !item.has_content) {
                files.missing.push_back(item.path);
                continue;
            }
            const std::string size = child->GetAttribute("size"); // older projects don't tell it
            // A file listed with 5000 bytes that has none now is suspicious. One listed with 0
            // bytes was empty when the project was saved, and 0 < 0 lets it through.
            const bool is_smaller = size.empty() || item.size < uint64_t(LStringToInt64(size));
            if (is_smaller && (IsEmptyDump(item.path) || (item.size == 0 && LHasAlwaysContent(item.path)))) {
                files.unusable.push_back(item.path + ": this file is empty now. What made it may have failed.");
                continue;
            }
            // What FindStranger claims gets no node, and isn't noted as found.
            if (files.FindStranger(*child, item.path, item.size, item.listed))
                continue;
            auto file = std::make_unique<LFileSystemNode>(item.path, false, item.size, item.time);
            file->SetListed(item.listed);
            // Without a usable name, the node keeps the one that it got from its path.
            if (const std::string name = NameFromProject(child->GetAttribute("name")); !name.empty())
                file->Rename(name);
            compilation.AddFile(folder, std::move(file));
            files.NoteFound(*child, item.path, item.size, item.listed);
        } else if (child->Name() == "Folder") {
            // The folder is added first and filled in the place that AddFile answers. As next is a
            // reference, the walk goes on behind the files of the subfolder when this returns.
            ReadProjectFolder(
                progress, *child, compilation, *compilation.AddFile(folder, FolderFromProject(*child)), next, files);
        }
    }
}

// Nothing when the project doesn't tell it.
std::optional<LRawAudioFormat> ReadRawFormat(const std::string& text)
{
    int rate = 0, channels = 0, codec = 0;
    // The number of channels is kept in a uint8_t, where 256 would turn into 0. An empty text
    // gives no three numbers, and so no format.
    if (sscanf(text.c_str(), "%d %d %d", &rate, &channels, &codec) != 3 || rate < 1 || channels < 1 || channels > 255)
        return std::nullopt;
    return LRawAudioFormat{.sample_rate = rate, .channels = uint8_t(channels), .codec = codec};
}

// Once all of them have their texts. Those that have none yet when the person gives up go: they would count as larger
// than they become.
LTaskResult ConvertRows(LNobody& person, LTaskProgress& progress, Compilation& compilation, FoundFiles& files)
{
    // Both the number of finished songs and the row of the one that comes next. If the second of
    // three fails, row 1 is removed, the third moves up to row 1, and converted is still 1 when
    // its turn comes.
    size_t converted = 0;
    const LTaskResult result =
        ConvertSongs(progress, compilation->tracks, GetNormalizeLevel(), [&](ConvertedSong& song) {
            if (song.result == LTaskResult::Done) {
                compilation.SetMp3File(converted++, song.track.mp3);
                return LTaskResult::Done;
            }
            person.missing.push_back(DescribeFailedConversion(song.track, song.error));
            compilation.RemoveRow(converted);
            // ReadRows has counted the song as found already.
            files.found--;
            // A failed song answers Done, too, so that the others are still converted.
            return LTaskResult::Done;
        });
    // The rows behind move up with each removal, so the index stays the same until none is left
    // there.
    while (compilation->tracks.size() > converted)
        compilation.RemoveRow(converted);
    return result;
}

// Else those of the file count, whose tags may have been corrected. Older projects don't tell it; their discs got MP3
// files as they were.
bool HasOwnTexts(const LXmlNode& song, const std::string& path)
{
    const bool is_mp3 = LStrToLower(LGetFileExtension(path)) == ".mp3";
    // Without the attribute, "a.MP3" gets the texts of its tags, and "a.wav" those of the project.
    return song.GetAttribute("own_texts", is_mp3 ? "0" : "1") != "0";
}

LTaskResult ReadRows(
    LNobody& person, LTaskProgress& progress, const LXmlNode& root, Compilation& compilation, FoundFiles& files)
{
    const bool is_audio = compilation->Family() == DiscFamily::Audio;
    const LXmlNode* const list = root.FindChild(is_audio ? "TrackList" : "VideoList");
    if (!list)
        return LTaskResult::Done;
    for (LXmlChildIterator entry(*list, is_audio ? "Audiotrack" : "Video"); entry; ++entry) {
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        files.all++;
        // Other programs get it, too, to whom "-x.wav" would be an option.
        const std::string path = FindWholePath(entry->GetAttribute("file"));
        // AddRow answers only yes or no. Whether it has told the person something shows in whether
        // these lists have grown.
        const size_t told = person.missing.size(), not_needed = person.not_needed.size();
        const std::vector<FileToAdd> found = ExamineFiles(progress, {path});
        // A path without content goes on to AddRow, whose refusal is sorted below.
        if (!found.empty() && found[0].has_content && files.FindStranger(*entry, path, found[0].size, found[0].listed))
            continue;
        ProjectSong song = {.raw_format = ReadRawFormat(entry->GetAttribute("raw")),
            .size = uint64_t(LStringToInt64(entry->GetAttribute("size")))};
        if (HasOwnTexts(*entry, path)) {
            song.title = entry->GetAttribute("song");
            song.artist = entry->GetAttribute("artist");
            song.genre = entry->GetAttribute("genre");
        }
        if (!AddRow(person, compilation, progress, path, song)) {
            // A film that isn't needed, or that is part of another one, was found all the same. A
            // refusal that the person was told about isn't listed as missing a second time.
            if (person.not_needed.size() > not_needed || HasFilmThatGoesOnIn(progress, compilation.Content(), path))
                files.found++; // of the files of a DVD not all are films
            else if (person.missing.size() == told)
                files.missing.push_back(path);
            continue;
        }
        const size_t row = compilation->RowCount() - 1;
        if (is_audio)
            files.NoteFound(*entry, path, compilation->tracks[row].size, compilation->tracks[row].listed);
        else
            files.NoteFound(*entry, path, compilation->films[row].size, compilation->films[row].listed);
        // Tags may have been corrected since then. Older projects of audio CDs don't tell whose the texts are.
        const bool is_cd = compilation->disk_type == kAudioCd;
        // The default differs from that in HasOwnTexts: on an audio CD of an older project, even
        // an MP3 file keeps the texts that are written there.
        const bool has_new_tags = is_cd && entry->GetAttribute("own_texts", "1") == "0";
        const std::string title = has_new_tags ? "" : entry->GetAttribute(is_audio ? "title" : "name");
        // WriteSongs leaves out the name of an audio CD track where it equals the title. With
        // title="Intro" alone, the row is called "Intro", too.
        if (const std::string name = entry->GetAttribute("name", title); !name.empty())
            compilation.RenameRow(row, name);
        if (is_cd && !has_new_tags) {
            // The copy is taken after RenameRow; an earlier one would bring back the old name with
            // SetTrack.
            LAudioCDTrack track = compilation->tracks[row];
            const std::string genre = entry->GetAttribute("genre", track.genre); // older projects don't have it
            track.SetTexts(title, entry->GetAttribute("artist"), genre);
            compilation.SetTrack(row, std::move(track));
        } else if (!is_audio) {
            VideoTitleEntry film = compilation->films[row];
            ReadChapters(*entry, film.chapters);
            compilation.SetFilm(row, std::move(film));
        }
    }
    return progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
}

// The menu's photo is taken by its path.
void LookAtMenu(LTaskProgress& progress, const LXmlNode& root, FoundFiles& files)
{
    const LXmlNode* const menu = root.FindChild("MenuTemplate");
    if (!menu)
        return;
    std::set<std::string> known; // pages often share it
    ForEachFile(*menu, [&](const LXmlNode& background, const std::string& path) {
        if (!known.insert(path).second)
            return;
        const std::vector<FileToAdd> photo = ExamineFiles(progress, {path});
        // Such a photo is left out of the counts, and isn't noted as missing here.
        if (photo.empty() || !photo[0].has_content)
            return;
        if (files.FindStranger(background, path, photo[0].size, photo[0].listed)) {
            files.lost_photos.insert(path);
        } else { // it is burned as it is now
            files.all++;
            files.found++;
        }
    });
}

void ReadAlbumTexts(const LXmlNode& root, Compilation& compilation)
{
    const auto text_of = [&root](const char* name) {
        const LXmlNode* const text = root.FindChild(name);
        return text ? std::string(text->GetText()) : std::string();
    };
    compilation.SetAlbum(text_of("AlbumTitle"), text_of("AlbumArtist"));
}

} // namespace

LTaskResult ReadProject(
    LNobody& person, LTaskProgress& progress, const LXmlNode& root, Compilation& compilation, FoundFiles& files)
{
    if (const LXmlNode* label = root.FindChild("DiskLabel"); label && !label->GetText().empty())
        compilation.SetLabel(label->GetText());
    if (const LXmlNode* const boot = root.FindChild("BootFile")) {
        const std::string path = FindWholePath(std::string(boot->GetText()));
        // The path is set even if the file turns out to be missing, so the project keeps it.
        compilation.SetBootFile(path);
        const std::vector<FileToAdd> items = ExamineFiles(progress, {path});
        // One path gives one item unless the examination was cancelled.
        if (items.empty())
            return LTaskResult::Cancelled;
        files.all++;
        if (items[0].has_content && !items[0].is_folder)
            files.found++;
        else
            files.missing.push_back(path);
    }
    if (compilation->Family() == DiscFamily::Audio)
        ReadAlbumTexts(root, compilation);
    if (compilation->Family() != DiscFamily::Data) {
        const LTaskResult read = ReadRows(person, progress, root, compilation, files);
        LookAtMenu(progress, root, files);
        if (compilation->Family() == DiscFamily::Video || compilation->disk_type == kAudioCd)
            return read;
        // This runs after a cancelled ReadRows, too, as rows without their MP3 file have to go.
        // The answer is still that of the reading then.
        const LTaskResult converted = ConvertRows(person, progress, compilation, files);
        return read == LTaskResult::Done ? converted : read;
    }
    std::vector<std::string> paths;
    CollectPaths(root, paths);
    const std::vector<FileToAdd> items = ExamineFiles(progress, paths);
    // ReadProjectFolder takes one item for each path without looking for the end, so a shorter
    // list must not reach it.
    if (items.size() < paths.size())
        return LTaskResult::Cancelled;
    auto next = items.begin();
    // The root element stands for the root folder of the disc. Its other children, such as the
    // label, are passed over by their names.
    ReadProjectFolder(progress, root, compilation, *compilation->files.GetRoot(), next, files);
    return progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
}

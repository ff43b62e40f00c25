#include "compilation/project.h"

#include "authoring/current_template.h"
#include "authoring/menus/template_values.h"
#include "compilation/adding.h"
#include "compilation/disc_names.h"
#include "compilation/disc_settings.h"
#include "compilation/disc_types.h"
#include "compilation/empty_backups.h"
#include "compilation/file_to_add.h"
#include "compilation/late_files.h"
#include "compilation/moved_project.h"
#include "compilation/mp3_conversion.h"
#include "compilation/mp3_disc.h"
#include "compilation/prepare_menus.h"
#include "compilation/project_entry.h"
#include "compilation/renamed_files.h"
#include "discrec/drives/drive_list.h"
#include "discrec/drives/drive_question.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/file_locks.h"
#include "foundation/files/folder_iterator.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/system/unattended.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/run_or_leave.h"
#include "foundation/xml/xml_node.h"
#include "platform/base/files.h"
#include "platform/optical/tray.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <utility>

namespace {

constexpr const char* kRoot = "OrvelleProject";

// Of a folder that files of a project lie in: how they are since it was saved.
struct FolderOfProject {
    int same = 0;
    int as_large = 0; // and written since then, or copied
    int others = 0;
    std::set<uint64_t> sizes = {};
    LListedFile file = {}; // one of them then
    std::string photo;     // or scan, that isn't as it was

    // Copies may have new times. But the next scans are as large as the last ones, and so are the photos of many a
    // camera.
    int CountOthers() const
    {
        const bool size_tells = sizes.size() * 2 > size_t(same + as_large + others);
        return size_tells ? others : others + as_large;
    }
    bool IsMostlyOthers() const { return CountOthers() * 2 > same + as_large + others; }
};

// What a project names, and what of it is still there.
struct ProjectFiles {
    int all = 0;
    int found = 0;
    std::vector<std::string> missing = {};  // of which nobody has told yet
    std::vector<std::string> unusable = {}; // the same, with the reasons
    std::set<const LXmlNode*> taken = {};   // files that are gone, and whose name another one of the project has
    std::set<uint64_t> ids = {};            // of all, as they were listed
    std::map<std::string, FolderOfProject> folders = {};
    std::vector<std::string> changed = {}; // since the project was saved

    // Photos may have got new numbers, and songs, too. Then the path is that of another one. Backups and recordings put
    // the older one aside each night.
    bool IsStranger(const LXmlNode& entry, const std::string& path, uint64_t size, const LListedFile& listed) const
    {
        if (taken.contains(&entry))
            return true;
        const std::optional<LListedFile> saved = ReadListed(entry);
        const bool has_same_size = size == uint64_t(LStringToInt64(entry.GetAttribute("size")));
        const LFileKind kind = LGetFileKind(path);
        const bool is_numbered = kind != LFileKind::Film && (LMayComeFromCamera(path) || kind == LFileKind::Song);
        const bool is_same = listed.id == 0 || !saved || listed.id == saved->id; // or nobody knows
        if (!is_numbered || is_same || (has_same_size && saved->HasTime(listed.changed, true)))
            return false;
        const FileState file(path);
        if (file.made >= saved->since || ids.contains(file.id))
            return false; // a new version, or one of a list whose names count
        return !file.FindRenamed(*saved).empty() || LFindNameOfId(LGetFolderFromPath(path), saved->id).empty();
    }

    bool FindStranger(const LXmlNode& entry, const std::string& path, uint64_t size, const LListedFile& listed)
    {
        if (!IsStranger(entry, path, size, listed))
            return false;
        unusable.push_back(path + ": another file has this name now.");
        return true;
    }

    void NoteFound(const LXmlNode& entry, const std::string& path, uint64_t size, const LListedFile& listed)
    {
        found++;
        const std::optional<LListedFile> saved = ReadListed(entry);
        if (!saved)
            return;
        FolderOfProject& folder = folders[LGetFolderFromPath(path)];
        const bool has_same_size = size == uint64_t(LStringToInt64(entry.GetAttribute("size")));
        const bool is_same = has_same_size && saved->HasTime(listed.changed, true);
        (is_same ? folder.same : has_same_size ? folder.as_large : folder.others)++;
        if (!is_same)
            changed.push_back(path);
        if (!is_same && LMayBeScan(path))
            folder.photo = path;
        folder.sizes.insert(size);
        folder.file = *saved;
    }
};

void WriteProjectFolder(const LFileSystemNode& folder, LXmlNode& element)
{
    for (const auto& child : folder.GetChildren()) {
        if (child->IsFolder()) {
            LXmlNode& sub_folder = element.AddChild("Folder");
            sub_folder.SetAttribute("name", child->Name()); // the text would lose line feeds at its ends
            sub_folder.SetAttribute("time", LFormat("%d", child->Time()));
            if (child->SourcePath().starts_with("/")) // when the project is opened again, more may lie in it
                sub_folder.SetAttribute("path", child->SourcePath());
            sub_folder.AddTextChild(child->Name());
            WriteProjectFolder(*child, sub_folder);
        } else {
            LXmlNode& file = element.AddChild("File");
            file.SetAttribute("name", child->Name());
            WriteListed(file, child->Size(), child->Listed());
            file.AddTextChild(child->SourcePath());
            if (child->SourcePath().find('\r') != std::string::npos) // in a text it would become a line feed
                file.SetAttribute("path", child->SourcePath());
        }
    }
}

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
        last_frame = std::max(last_frame, LStringToInt64(time.substr(time.rfind('.') + 1)));
    }
    return last_frame < 25 ? 25 : last_frame < 30 ? 30 : 60;
}

void ReadChapters(const LXmlNode& video, ChapterList& chapters)
{
    chapters.SetFrameRate(FindFrameRate(video));
    for (LXmlChildIterator point(video, "ChapterPoint"); point; ++point) {
        const std::string frame = TrimSpaces(point->GetText());
        const auto exact = ChapterList::ParseTimeMillis(point->GetAttribute("time")); // older projects don't have it
        if (exact && chapters.FormatTimeFrames(*exact) == frame)
            chapters.Add(*exact);
        else if (const auto time = chapters.ParseTimeFrames(frame))
            chapters.Add(*time);
    }
}

// Names such as ".config" or "12:30.log" came from files and go to the disc as they are.
std::string NameFromProject(std::string_view name)
{
    const bool is_name = !name.empty() && name != "." && name != ".." && name.find('/') == std::string_view::npos;
    return is_name ? std::string(name) : LMakeValidFileName(name);
}

std::string FolderNameFromProject(const LXmlNode& folder)
{
    // Older projects have only the text. The lines of the file are laid out around it; its blanks are its own.
    constexpr std::string_view kLayout = "\t\r\n";
    std::string_view text = folder.GetText();
    text.remove_prefix(std::min(text.find_first_not_of(kLayout), text.size()));
    text = text.substr(0, text.find_last_not_of(kLayout) + 1);
    const std::string name = NameFromProject(folder.GetAttribute("name", text));
    return name.empty() ? "Folder" : name;
}

// Projects may nest folders deeply; the XML reader has a limit for that, and so nothing here needs one.
void CollectPaths(const LXmlNode& folder, std::vector<std::string>& paths)
{
    for (const LXmlNode* child = folder.FirstChild(); child; child = child->NextSibling()) {
        if (child->Name() == "File") {
            paths.push_back(PathOfFile(*child));
        } else if (child->Name() == "Folder") {
            CollectPaths(*child, paths);
        }
    }
}

std::vector<std::string> PathsOf(const LXmlNode& root)
{
    std::vector<std::string> paths;
    ForEachFile(root, [&paths](const LXmlNode&, const std::string& file) { paths.push_back(FindWholePath(file)); });
    return paths;
}

// Nothing of a disc is there while it isn't mounted. Whoever has deleted or renamed a file isn't to wait for drives.
bool MayLieOnDisc(const std::string& path)
{
    std::error_code is_gone;
    return !LFileExists(path) && std::filesystem::directory_iterator(LGetFolderFromPath(path), is_gone) ==
                                     std::filesystem::directory_iterator();
}

// Files may lie on a disc that the desktop mounts in some seconds, or only after a click. They would count as missing,
// and nothing would tell later that they lie on the disc that is to be erased.
void MountDiscsWithFiles(LPerson& person, const LXmlNode& root)
{
    LRunOrLeave(person, "Looking for the project's files", [paths = PathsOf(root)](LTaskProgress&) {
        if (std::ranges::any_of(paths, MayLieOnDisc))
            for (const LDriveInfo& drive : ScanDrives())
                if (platform::discMountPoint(drive.device).empty() &&
                    !std::ranges::all_of(ReadDiscState(drive.device).state.tracks, &platform::DiscTrack::isAudio))
                    platform::mountDisc(drive.device);
        return LTaskResult::Done;
    });
}

// Older projects don't tell which folders they took. What lies in them does, unless they were renamed.
std::string FindPathOfOlderFolder(LXmlNode& folder)
{
    std::string found;
    for (LXmlNode* child = folder.FirstChild(); child; child = child->NextSibling()) {
        const std::string path = child->Name() == "File"     ? PathOfFile(*child)
                                 : child->Name() == "Folder" ? FindPathOfOlderFolder(*child)
                                                             : std::string();
        const std::string above = LGetFolderFromPath(path);
        if (found.empty() && LGetFileNameFromPath(above) == FolderNameFromProject(folder))
            found = above;
    }
    if (!found.empty())
        folder.SetAttribute("path", found);
    return found;
}

std::unique_ptr<LFileSystemNode> FolderFromProject(const LXmlNode& element)
{
    const LDateTime written = LStringToInt64(element.GetAttribute("time"));
    const std::string name = FolderNameFromProject(element);
    auto folder = std::make_unique<LFileSystemNode>(
        element.GetAttribute("path", name), true, 0, written > 0 ? written : time(nullptr));
    folder->Rename(name);
    return folder;
}

// next: what is known of the files, in the same order.
void ReadProjectFolder(LTaskProgress& progress, const LXmlNode& element, Compilation& compilation,
    LFileSystemNode& folder, std::vector<FileToAdd>::const_iterator& next, ProjectFiles& files)
{
    for (const LXmlNode* child = element.FirstChild(); child && !progress.IsCancelled(); child = child->NextSibling()) {
        if (child->Name() == "File") {
            files.all++;
            const FileToAdd& item = *next++;
            if (item.is_folder || !item.has_content) {
                files.missing.push_back(item.path);
                continue;
            }
            const std::string size = child->GetAttribute("size"); // older projects don't tell it
            const bool is_smaller = size.empty() || item.size < uint64_t(LStringToInt64(size));
            if (is_smaller && (IsEmptyDump(item.path) || (item.size == 0 && LHasAlwaysContent(item.path)))) {
                files.unusable.push_back(item.path + ": this file is empty now. What made it may have failed.");
                continue;
            }
            if (files.FindStranger(*child, item.path, item.size, item.listed))
                continue;
            auto file = std::make_unique<LFileSystemNode>(item.path, false, item.size, item.time);
            file->SetListed(item.listed);
            if (const std::string name = NameFromProject(child->GetAttribute("name")); !name.empty())
                file->Rename(name);
            compilation.AddFile(folder, std::move(file));
            files.NoteFound(*child, item.path, item.size, item.listed);
        } else if (child->Name() == "Folder") {
            ReadProjectFolder(
                progress, *child, compilation, *compilation.AddFile(folder, FolderFromProject(*child)), next, files);
        }
    }
}

// Nothing when there is none. Numbers that were never used count as data CDs.
std::optional<DiskType> FindProjectType(const LXmlNode& root)
{
    const int64_t type = LStringToInt64(root.GetAttribute("type"));
    if (type < 0 || type >= kDiskTypeNumbers)
        return std::nullopt;
    return FindDiskType(type).value_or(kDataCd);
}

// Plasma shows shares and phones to programs in a folder that has another name after each login.
std::string FollowShare(const std::string& path)
{
    const size_t start = path.find("/kio-fuse-"), end = path.find('/', start + 1);
    if (start == path.npos || end == path.npos || LFileExists(path.substr(0, end)))
        return path;
    LFolderIterator entry;
    for (bool more = entry.Open(path.substr(0, start), "kio-fuse-*"); more; more = entry.Next())
        if (const std::string there = entry.Path() + path.substr(end); LFileExists(there))
            return there;
    return path;
}

// Null when the file is no project; then error may tell why. With a project it tells what is damaged.
LXmlNode* LoadProject(const std::string& path, LXmlNode& document, std::string& error)
{
    LNullTaskProgress no_progress;
    if (document.LoadFile(no_progress, path, error) != LTaskResult::Done)
        return nullptr;
    LXmlNode* const root = document.FindChild(kRoot);
    return root && FindProjectType(*root) ? root : nullptr;
}

// False when the menu of the disc can't be read.
bool WriteProject(LXmlNode& root, const Compilation& compilation)
{
    const DiscContent& content = compilation.Content();
    root.SetAttribute("type", LFormat("%d", int(content.disk_type)));
    if (content.disk_type != kAudioCd)
        root.AddChild("DiskLabel").SetText(content.files.Label());
    if (!content.boot_file.empty())
        root.AddChild("BootFile").SetText(content.boot_file);
    WriteDiscSettings(root, content);
    for (const std::string& path : compilation.Unplayed())
        root.AddChild("Unplayed").SetAttribute("path", path);
    for (const std::string& path : compilation.ChangedFiles())
        root.AddChild("Changed").SetAttribute("path", path);
    switch (content.Family()) {
    case DiscFamily::Audio: {
        root.AddChild("AlbumTitle").SetText(content.album_title);
        root.AddChild("AlbumArtist").SetText(content.album_artist);
        LXmlNode& list = root.AddChild("TrackList");
        for (const LAudioCDTrack& track : content.tracks) {
            LXmlNode& element = list.AddChild("Audiotrack");
            element.SetAttribute("file", track.path);
            WriteListed(element, track.size, track.listed);
            element.SetAttribute("title", content.disk_type == kAudioCd ? track.title : track.name);
            if (content.disk_type == kAudioCd && track.name != track.title)
                element.SetAttribute("name", track.name); // of its file, should it become an MP3 disc
            element.SetAttribute("artist", track.artist);
            element.SetAttribute("genre", track.genre);
            element.SetAttribute("own_texts", track.has_own_texts ? "1" : "0");
            if (const auto& raw = track.raw_format)
                element.SetAttribute("raw", LFormat("%d %d %d", raw->sample_rate, int(raw->channels), raw->codec));
            if (content.disk_type != kAudioCd)
                element.SetAttribute("song", track.title); // the row is the name of the file
        }
        break;
    }
    case DiscFamily::Video: {
        LXmlNode& list = root.AddChild("VideoList");
        for (const VideoTitleEntry& film : content.films) {
            LXmlNode& element = list.AddChild("Video");
            element.SetAttribute("name", film.name);
            element.SetAttribute("file", film.path);
            WriteListed(element, film.size, film.listed);
            // The first one is where every film begins.
            const ChapterList& chapters = film.chapters;
            if (chapters.GetCount() > 1)
                element.SetAttribute("framerate", LFormat("%g", chapters.GetFrameRate()));
            for (size_t i = 1; i < chapters.GetCount(); i++) {
                LXmlNode& point = element.AddChild("ChapterPoint");
                point.SetText(chapters.FormatTimeFrames(chapters.At(i)));
                // Whole frames may be too close to each other where the chapters aren't.
                point.SetAttribute("time", ChapterList::FormatTimeMillis(chapters.At(i)));
            }
        }
        if (content.menu_template == LMovieManager::MenuMode::NotChosen)
            break;
        LXmlNode document;
        if (!LReadCurrentTemplate(document))
            return false;
        root.AddChild("MenuTemplate").AddChild("template") = *document.FindChild("template");
        break;
    }
    case DiscFamily::Data:
        WriteProjectFolder(*content.files.GetRoot(), root);
        for (const auto& [path, changed] : compilation.NotMissed()) {
            if (!path.starts_with("/")) // it was one of the disc's own folders
                continue;
            LXmlNode& entry = root.AddChild("NotMissed");
            entry.SetAttribute("path", path);
            entry.SetAttribute("changed", LFormat("%d", changed));
        }
        break;
    }
    return true;
}

// Nothing when the project doesn't tell it.
std::optional<LRawAudioFormat> ReadRawFormat(const std::string& text)
{
    int rate = 0, channels = 0, codec = 0;
    if (sscanf(text.c_str(), "%d %d %d", &rate, &channels, &codec) != 3 || rate < 1 || channels < 1 || channels > 255)
        return std::nullopt;
    return LRawAudioFormat{.sample_rate = rate, .channels = uint8_t(channels), .codec = codec};
}

// Once all of them have their texts. Those that have none yet when the person gives up go: they would count as larger
// than they become.
LTaskResult ConvertRows(LNobody& person, LTaskProgress& progress, Compilation& compilation, ProjectFiles& files)
{
    size_t converted = 0;
    const LTaskResult result =
        ConvertSongs(progress, compilation->tracks, GetNormalizeLevel(), [&](ConvertedSong& song) {
            if (song.result == LTaskResult::Done) {
                compilation.SetMp3File(converted++, song.track.mp3);
                return LTaskResult::Done;
            }
            person.missing.push_back(DescribeFailedConversion(song.track, song.error));
            compilation.RemoveRow(converted);
            files.found--;
            return LTaskResult::Done;
        });
    while (compilation->tracks.size() > converted)
        compilation.RemoveRow(converted);
    return result;
}

// Else those of the file count, whose tags may have been corrected. Older projects don't tell it; their discs got MP3
// files as they were.
bool HasOwnTexts(const LXmlNode& song, const std::string& path)
{
    const bool is_mp3 = LStrToLower(LGetFileExtension(path)) == ".mp3";
    return song.GetAttribute("own_texts", is_mp3 ? "0" : "1") != "0";
}

LTaskResult ReadRows(
    LNobody& person, LTaskProgress& progress, const LXmlNode& root, Compilation& compilation, ProjectFiles& files)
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
        const size_t told = person.missing.size(), not_needed = person.not_needed.size();
        const std::vector<FileToAdd> found = ExamineFiles(progress, {path});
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
        const bool has_new_tags = is_cd && entry->GetAttribute("own_texts", "1") == "0";
        const std::string title = has_new_tags ? "" : entry->GetAttribute(is_audio ? "title" : "name");
        if (const std::string name = entry->GetAttribute("name", title); !name.empty())
            compilation.RenameRow(row, name);
        if (is_cd && !has_new_tags) {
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

LTaskResult ReadProject(
    LNobody& person, LTaskProgress& progress, const LXmlNode& root, Compilation& compilation, ProjectFiles& files)
{
    if (const LXmlNode* label = root.FindChild("DiskLabel"); label && !label->GetText().empty())
        compilation.SetLabel(label->GetText());
    if (const LXmlNode* const boot = root.FindChild("BootFile")) {
        const std::string path = FindWholePath(std::string(boot->GetText()));
        compilation.SetBootFile(path);
        const std::vector<FileToAdd> items = ExamineFiles(progress, {path});
        if (items.empty())
            return LTaskResult::Cancelled;
        files.all++;
        if (items[0].has_content && !items[0].is_folder)
            files.found++;
        else
            files.missing.push_back(path);
    }
    if (compilation->Family() != DiscFamily::Data) {
        const LTaskResult read = ReadRows(person, progress, root, compilation, files);
        if (compilation->Family() == DiscFamily::Video || compilation->disk_type == kAudioCd)
            return read;
        const LTaskResult converted = ConvertRows(person, progress, compilation, files);
        return read == LTaskResult::Done ? converted : read;
    }
    std::vector<std::string> paths;
    CollectPaths(root, paths);
    const std::vector<FileToAdd> items = ExamineFiles(progress, paths);
    if (items.size() < paths.size())
        return LTaskResult::Cancelled;
    auto next = items.begin();
    ReadProjectFolder(progress, root, compilation, *compilation->files.GetRoot(), next, files);
    return progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
}

void ReadAlbumTexts(const LXmlNode& root, Compilation& compilation)
{
    const auto text_of = [&root](const char* name) {
        const LXmlNode* const text = root.FindChild(name);
        return text ? std::string(text->GetText()) : std::string();
    };
    compilation.SetAlbum(text_of("AlbumTitle"), text_of("AlbumArtist"));
}

// False when the project has a menu template that cannot be had any more.
bool RestoreMenuTemplate(LPerson& person, const LXmlNode& root, Compilation& compilation, ProjectFiles& files)
{
    const LXmlNode* const document = root.FindChild("MenuTemplate");
    const LXmlNode* const menu_template = document ? document->FindChild("template") : nullptr;
    if (!menu_template || !menu_template->FindChild("BaseFolder")) {
        LDeleteFolder(LGetCurrentTemplateFolder());
        return true;
    }
    const auto is_gone = std::make_shared<bool>(false);
    const auto restore = [saved = *menu_template, is_gone](LTaskProgress& progress) {
        const std::string base = LFindBaseFolder(saved);
        *is_gone = base.empty();
        return *is_gone ? LTaskResult::Failed : LSaveCurrentTemplate(progress, saved, base);
    };
    const LTaskResult restored = LRunOrLeave(person, "Loading files", restore);
    if (restored != LTaskResult::Done)
        LDeleteFolder(LGetCurrentTemplateFolder());
    if (restored == LTaskResult::Failed && *is_gone) {
        person.Ask({.text = "Please choose a different menu template.",
            .caption = "Template Doesn't Exist",
            .for_script = "The folder of the project's menu template does not exist.",
            .kind = LQuestion::Kind::Error});
    } else if (restored == LTaskResult::Failed) {
        const std::string text = LFormat("The menu can't be saved in %s.", LGetCurrentTemplateFolder());
        person.Ask({.text = text, .caption = "Disc Menu", .for_script = text, .kind = LQuestion::Kind::Error});
    }
    if (restored != LTaskResult::Done)
        return false;
    const LXmlNode* const type = menu_template->FindChild("type");
    compilation.SetMenuTemplate(ReadMenuMode(type ? type->GetText() : ""));
    for (const std::string& picture : LFindMissingBackgrounds()) {
        files.all++;
        files.missing.push_back(picture);
    }
    return true;
}

void TellHowManyWereFound(LPerson& person, const std::string& project, DiskType disk_type, const ProjectFiles& files)
{
    std::string for_script = LFormat("%s: %d of %d files could be opened.", project, files.found, files.all);
    for (const std::string& path : files.missing)
        for_script += LFormat("\n%s: missing", path);
    std::vector<std::string> lines = files.missing;
    for (const std::string& line : files.unusable) {
        lines.push_back(line);
        for_script += "\n" + line;
    }
    const std::string missing = LFormat(
        "\n\nThese are missing:\n%s\n\nIf they lie on a memory stick or a share, connect it and open the project "
        "again. If they were moved or changed, add them again. The project file stays as it is. What you save now gets "
        "a new name.",
        Shorten(lines));
    if (files.found == 0)
        person.Ask({.text = "Project opened, but none of the referenced files were found on this computer." + missing,
            .caption = "Project Files Not Found",
            .for_script = for_script,
            .kind = LQuestion::Kind::Error});
    else
        person.Ask({.text = LFormat("%s project opened, found %d of %d files.%s", GetDiskTypeName(disk_type),
                        files.found, files.all, missing),
            .caption = "Project Files Found",
            .for_script = for_script});
}

// Answers whether the files beside a project are meant that was moved or copied, not those in the old place. Nothing
// when the person doesn't want to open it.
std::optional<bool> AskWhichFilesAreMeant(LPerson& person, const std::string& project, const MovedProject& moved)
{
    std::vector<std::string> folders, old_folders;
    for (const auto& [folder, old_folder] : moved.UnclearFolders()) {
        folders.push_back(folder);
        old_folders.push_back(old_folder);
    }
    if (folders.empty())
        return false;
    const std::string places = LFormat("%s\n\nor those in the old place:\n%s", Shorten(folders), Shorten(old_folders));
    if (!person.IsThere()) {
        if (!moved.IsSameDiscEitherWay())
            person.TellLeftOut({LFormat("%s was moved or copied. Its files may be those beside it:\n%s\nOpen it in the "
                                        "window, choose which are meant, and save it.",
                                   project, places)},
                {});
        return false;
    }
    constexpr int kBesideIt = 0, kOldPlace = 1;
    const int answer =
        person.Ask({.text = LFormat("The project was moved or copied. Do you mean the files beside it now:\n%s\n\nSave "
                                    "the project after your choice, and it keeps to them.",
                        places),
            .caption = "Project Files",
            .buttons = {"Beside It", "Old Place", "Cancel"}});
    return answer == kBesideIt || answer == kOldPlace ? std::optional(answer == kBesideIt) : std::nullopt;
}

// Where a folder was renamed, there is soon the next "New Folder", and the next memory card of a camera has the path of
// the last one, or is copied into the same folder. Files that were edited lie in the same folder as before.
bool MayBeAnotherFolder(const std::string& path, const FolderOfProject& folder)
{
    if (!folder.IsMostlyOthers())
        return false;
    if (!folder.photo.empty() && platform::birthTime(folder.photo) > folder.file.since)
        return true;
    const LFolderMark now = LFindFolderMark(path);
    // Many sticks and shares don't tell it. Who has one letter there, and edits it each week, isn't asked each week.
    const bool is_known = now.made != 0 && folder.file.folder.made != 0;
    return !folder.file.folder.MayBe(now) || (!is_known && folder.CountOthers() > 1);
}

void TellChange(LPerson& person, const char* text, const std::vector<std::string>& paths)
{
    if (paths.empty())
        return;
    constexpr const char* kCaption = "Project Files Changed";
    const std::string told = LFormat(text, Shorten(paths));
    if (person.IsThere())
        person.Ask({.text = told, .caption = kCaption, .kind = LQuestion::Kind::Warning});
    else
        LTellUnattended(kCaption, told); // which a script may mean: its disc is no failure
}

void TellOtherFolders(LPerson& person, const ProjectFiles& files)
{
    const auto find = [folders = files.folders](LTaskProgress&) {
        std::vector<std::string> others;
        for (const auto& [path, folder] : folders)
            if (MayBeAnotherFolder(path, folder))
                others.push_back(path);
        return others;
    };
    const std::vector<std::string> others =
        LFindOrLeave(person, "Looking for the project's files", find).value_or(std::vector<std::string>());
    TellChange(person,
        "Since the project was saved, most of its files in these folders have changed:\n%s\n\nIf you have edited them, "
        "all is well. If a folder was renamed or another memory card is there now, they are other files: remove them "
        "from the list and add the right ones.",
        others);
}

// Its folder may have another name since the project was opened; saved there, it is to find its files. False when the
// person didn't want to wait.
bool FollowRenamedFolders(LPerson& person, Compilation& compilation, const std::string& path)
{
    const auto find = [=, project = compilation.Project()](LTaskProgress&) { return project.FindRenamedFolders(path); };
    const std::optional<std::vector<RenamedFolder>> renamed = LFindOrLeave(person, "Saving the project", find);
    if (!renamed)
        return false;
    for (const RenamedFolder& folder : *renamed) {
        compilation.FollowRenamedFolder(folder.old_path, folder.path);
        LFollowFilesOfCurrentTemplate(folder.old_path, folder.path);
    }
    return true;
}

// A link on the desktop only leads to the project, which lies beside its files.
std::string FollowLinkToProject(const std::string& path)
{
    std::error_code failed;
    if (!std::filesystem::is_symlink(path, failed))
        return path;
    const std::filesystem::path project = std::filesystem::canonical(path, failed);
    return failed ? path : project.string();
}

// Who saves isn't kept waiting by a slow share: a project can do with what was known of its files.
class Hurry : public LNobody {
public:
    LTaskResult Watch(const LLongTask& task) override
    {
        struct Progress : LNullTaskProgress {
            LWaitResult WaitForSignalForever(const LSignalObject& signal) override
            {
                constexpr uint32_t kPatience = 2000;
                return WaitForSignal(signal, kPatience);
            }
        } progress;
        return task.run(progress);
    }
};

} // namespace

bool SaveProject(LPerson& person, Compilation& compilation, const std::string& path)
{
    struct Saving {
        LXmlNode document;
        ProjectFile file;
        int error = 0;
    };
    if (!FollowRenamedFolders(person, compilation, path)) {
        errno = ECANCELED;
        return false;
    }
    Hurry hurry;
    TakeFilesAsTheyAre(hurry, compilation); // by which it knows its files when it is opened
    const auto saving = std::make_shared<Saving>();
    saving->document.AddChild("?xml").SetAttribute("version", "1.0");
    LXmlNode& root = saving->document.AddChild(kRoot);
    if (!WriteProject(root, compilation)) {
        // A project without its menu must not take the place of the whole one.
        TellWhatMenuLacks(person, LMakePath(LGetCurrentTemplateFolder(), "template.xml"));
        errno = ECANCELED; // the person knows
        return false;
    }
    const auto save = [saving, given_path = path](LTaskProgress& task) {
        const std::string path = FollowLinkToProject(given_path);
        LXmlNode& root = *saving->document.FindChild(kRoot);
        root.SetAttribute("path", path);
        root.SetAttribute("folder", IdentifyFoldersAbove(path));
        const bool is_locked = LIsFileLocked(path);
        // A slow disk may take it long after the person has given up, and has saved again.
        const auto write = [&](LFile& file) {
            const LFolderMark folder = LFindFolderMark(LGetFolderFromPath(path));
            const uint64_t id = LFindFileId(LFormat("/proc/self/fd/%d", file.Descriptor()), folder);
            root.SetAttribute("id", LFormat("%d", int64_t(id)));
            return saving->document.SaveToFile(file) && file.Flush() && !task.IsCancelled();
        };
        if (is_locked || !LReplaceFile(path, write)) {
            saving->error = is_locked ? EBUSY : errno;
            return LTaskResult::Failed;
        }
        saving->file = ProjectFile(path);
        return LTaskResult::Done;
    };
    const LTaskResult result = LRunOrLeave(person, "Saving the project", save);
    if (result != LTaskResult::Done) {
        errno = result == LTaskResult::Cancelled ? ECANCELED : saving->error;
        return false;
    }
    compilation.SetProject(saving->file);
    return true;
}

LTaskResult OpenProject(LPerson& person, Compilation& compilation, const std::string& path)
{
    struct Loaded {
        ProjectFile file;
        LXmlNode document;
        std::string error;
        LXmlNode* root = nullptr;
        std::optional<MovedProject> moved = {};
        std::set<const LXmlNode*> taken = {};
        std::vector<std::string> followed = {}, renamed_away = {}; // that had other names when it was saved
    };
    const auto loaded = std::make_shared<Loaded>();
    const LTaskResult read = LRunOrLeave(person, "Opening the project", [loaded, given_path = path](LTaskProgress&) {
        const std::string path = FollowLinkToProject(FindWholePath(given_path));
        loaded->file = ProjectFile(path); // somebody may save it while its songs are opened
        if (LXmlNode* const root = LoadProject(path, loaded->document, loaded->error)) {
            const bool is_older = !root->HasAttribute("folder");
            for (LXmlNode* entry = root->FirstChild(); is_older && entry; entry = entry->NextSibling())
                if (entry->Name() == "Folder")
                    FindPathOfOlderFolder(*entry);
            ChangePaths(*root, FollowShare);
            loaded->moved.emplace(*root, path);
            loaded->root = root;
        }
        return LTaskResult::Done;
    });
    if (read != LTaskResult::Done)
        return read;
    const LXmlNode* const root = loaded->root;
    const std::string& error = loaded->error;
    if (!root) {
        person.Ask({.text = error.empty() ? "This file is not a valid Orvelle Project."
                                          : LFormat("This file is not a valid Orvelle Project.\n\n%s", error),
            .caption = "Invalid File",
            .for_script = LFormat("%s is not a valid Orvelle Project. %s", path, error),
            .kind = LQuestion::Kind::Error});
        return LTaskResult::Failed;
    }

    const std::optional<bool> takes_files_beside_it = AskWhichFilesAreMeant(person, path, *loaded->moved);
    if (!takes_files_beside_it)
        return LTaskResult::Cancelled;
    const bool is_chosen = person.IsThere() || GetDiscFamily(*FindProjectType(*root)) != DiscFamily::Data;
    const LTaskResult followed = LRunOrLeave(person, "Opening the project", [=](LTaskProgress&) {
        loaded->moved->FollowFiles(*loaded->root, *takes_files_beside_it);
        if (is_chosen) {
            loaded->followed = FindRenamedAway(*loaded->root);
            loaded->taken = FollowRenamedFiles(*loaded->root);
        }
        loaded->renamed_away = FindRenamedAway(*loaded->root);
        std::erase_if(loaded->followed,
            [&](const std::string& path) { return std::ranges::count(loaded->renamed_away, path) > 0; });
        return LTaskResult::Done;
    });
    if (followed != LTaskResult::Done)
        return followed;

    MountDiscsWithFiles(person, *root);
    Compilation next;
    next.Replace(CreateEmptyDisc(*FindProjectType(*root)));
    UseDiscSettings(*root, next->Family());
    ProjectFiles files{.taken = loaded->taken};
    ForEachFile(*root, [&files](const LXmlNode& entry, const std::string&) {
        files.ids.insert(ReadListed(entry).value_or(LListedFile()).id);
    });
    LNobody quiet(&person); // is told of all files at once
    const LTaskResult result = person.Watch({.title = "Loading files", .run = [&](LTaskProgress& progress) {
                                                 progress.SetText("Loading files", 0);
                                                 progress.SetIndeterminate();
                                                 return ReadProject(quiet, progress, *root, next, files);
                                             }});
    if (next->Family() == DiscFamily::Audio)
        ReadAlbumTexts(*root, next);
    const bool has_template = next->Family() != DiscFamily::Video || RestoreMenuTemplate(person, *root, next, files);
    compilation.Replace(next.Take());
    for (const std::string& file : files.changed)
        compilation.NoteChangedFile(file);
    for (LXmlChildIterator file(*root, "Changed"); file; ++file)
        compilation.NoteChangedFile(file->GetAttribute("path"));
    for (LXmlChildIterator file(*root, "NotMissed"); file; ++file)
        compilation.NoteNotMissed(file->GetAttribute("path"), LStringToInt64(file->GetAttribute("changed")));
    for (LXmlChildIterator file(*root, "Unplayed"); file; ++file)
        compilation.NoteUnplayed({file->GetAttribute("path")});
    compilation.NoteNotMissed(loaded->file.Path()); // it may lie in a folder of its own list
    RememberDiscType(compilation->disk_type);

    // What is there now may be less than the project. Then it must not take its place: the next Save asks for another.
    const bool is_whole = result == LTaskResult::Done && error.empty() && files.found == files.all && has_template;
    const bool has_answered = person.IsThere() && !loaded->moved->UnclearFolders().empty(); // which is to be kept
    compilation.SetProject(is_whole ? loaded->file : ProjectFile(), result == LTaskResult::Cancelled || has_answered);
    if (!error.empty())
        person.Ask(
            {.text = LFormat("This project file is damaged, so a part of the project may be missing.\n\n%s", error),
                .caption = "Invalid File",
                .for_script = LFormat("%s is damaged. %s", path, error),
                .kind = LQuestion::Kind::Warning});
    person.TellLeftOut(quiet.missing, quiet.not_needed);
    const bool person_knows = person.IsThere() && files.missing.empty() && files.unusable.empty();
    if (result == LTaskResult::Done && files.found < files.all && !person_knows)
        TellHowManyWereFound(person, path, compilation->disk_type, files);
    if (result != LTaskResult::Done)
        return result;
    TellOtherFolders(person, files);
    TellChange(person,
        "These files of the project have other names now. The list keeps to them, and not to what has their old "
        "names:\n\n%s",
        loaded->followed);
    TellChange(person,
        "These files of the project have other names now, and others have theirs. Add them if they are to be "
        "burned:\n\n%s",
        loaded->renamed_away);
    return result;
}

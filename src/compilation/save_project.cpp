#include "compilation/project.h"

#include "authoring/current_template.h"
#include "authoring/menus/template_values.h"
#include "compilation/disc_settings.h"
#include "compilation/disc_types.h"
#include "compilation/late_files.h"
#include "compilation/prepare_menus.h"
#include "compilation/project_entry.h"
#include "foundation/files/file_locks.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/threads/run_or_leave.h"
#include "foundation/xml/listed_file.h"
#include "foundation/xml/xml_node.h"

#include <cerrno>
#include <memory>
#include <optional>

namespace {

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

void WriteSongs(LXmlNode& root, const DiscContent& content)
{
    const bool is_cd = content.disk_type == kAudioCd;
    root.AddChild("AlbumTitle").SetText(content.album_title);
    root.AddChild("AlbumArtist").SetText(content.album_artist);
    LXmlNode& list = root.AddChild("TrackList");
    for (const LAudioCDTrack& track : content.tracks) {
        LXmlNode& element = list.AddChild("Audiotrack");
        element.SetAttribute("file", track.path);
        WriteListed(element, track.size, track.listed);
        element.SetAttribute("title", is_cd ? track.title : track.name);
        if (is_cd && (track.name != track.title || !track.has_own_texts)) // the title may be that of new tags then
            element.SetAttribute("name", track.name);                     // of its file, should it become an MP3 disc
        element.SetAttribute("artist", track.artist);
        element.SetAttribute("genre", track.genre);
        element.SetAttribute("own_texts", track.has_own_texts ? "1" : "0");
        if (const auto& raw = track.raw_format)
            element.SetAttribute("raw", LFormat("%d %d %d", raw->sample_rate, int(raw->channels), raw->codec));
        if (!is_cd)
            element.SetAttribute("song", track.title); // the row is the name of the file
    }
}

void WriteFilms(LXmlNode& root, const DiscContent& content)
{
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
}

// False when it can't be read.
bool WriteMenu(LXmlNode& root)
{
    LXmlNode document;
    if (!LReadCurrentTemplate(document))
        return false;
    root.AddChild("MenuTemplate").AddChild("template") = *document.FindChild("template");
    return true;
}

void WriteFiles(LXmlNode& root, const Compilation& compilation)
{
    WriteProjectFolder(*compilation->files.GetRoot(), root);
    for (const auto& [path, changed] : compilation.NotMissed()) {
        if (!path.starts_with("/")) // it was one of the disc's own folders
            continue;
        LXmlNode& entry = root.AddChild("NotMissed");
        entry.SetAttribute("path", path);
        entry.SetAttribute("changed", LFormat("%d", changed));
    }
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
    case DiscFamily::Audio:
        WriteSongs(root, content);
        return true;
    case DiscFamily::Video:
        WriteFilms(root, content);
        return content.menu_template == LMovieManager::MenuMode::NotChosen || WriteMenu(root);
    case DiscFamily::Data:
        WriteFiles(root, compilation);
        return true;
    }
    return true;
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
    LXmlNode& root = saving->document.AddChild(kProjectRoot);
    if (!WriteProject(root, compilation)) {
        // A project without its menu must not take the place of the whole one.
        TellWhatMenuLacks(person, LMakePath(LGetCurrentTemplateFolder(), "template.xml"));
        errno = ECANCELED; // the person knows
        return false;
    }
    const auto save = [saving, given_path = path](LTaskProgress& task) {
        const std::string path = FollowLinkToProject(given_path);
        LXmlNode& root = *saving->document.FindChild(kProjectRoot);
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

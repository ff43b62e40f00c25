#include "compilation/project.h"

#include "authoring/current_template.h"
#include "authoring/menus/template_values.h"
#include "compilation/disc_names.h"
#include "compilation/disc_settings.h"
#include "compilation/disc_types.h"
#include "compilation/file_to_add.h"
#include "compilation/found_files.h"
#include "compilation/moved_project.h"
#include "compilation/prepare_menus.h"
#include "compilation/project_entry.h"
#include "compilation/read_project.h"
#include "compilation/renamed_files.h"
#include "discrec/drives/drive_list.h"
#include "discrec/drives/drive_question.h"
#include "foundation/files/folder_iterator.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/run_or_leave.h"
#include "foundation/xml/xml_node.h"
#include "platform/optical/tray.h"

#include <algorithm>
#include <filesystem>
#include <memory>
#include <optional>
#include <set>
#include <utility>

namespace {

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
    LXmlNode* const root = document.FindChild(kProjectRoot);
    return root && FindProjectType(*root) ? root : nullptr;
}

// Of a menu. The template looks for their names in its own folder then, where there are none.
LXmlNode WithoutPhotos(LXmlNode menu_template, const std::set<std::string>& photos)
{
    for (LXmlChildIterator menu(menu_template, "menu"); menu; ++menu)
        if (LXmlNode* const photo = menu->FindChild("background");
            photo && photos.contains(photo->GetAttribute("file")))
            photo->SetAttribute("file", LGetFileNameFromPath(photo->GetAttribute("file")));
    return menu_template;
}

// False when the project has a menu template that cannot be had any more.
bool RestoreMenuTemplate(LPerson& person, const LXmlNode& root, Compilation& compilation, FoundFiles& files)
{
    const LXmlNode* const document = root.FindChild("MenuTemplate");
    const LXmlNode* const menu_template = document ? document->FindChild("template") : nullptr;
    if (!menu_template || !menu_template->FindChild("BaseFolder")) {
        LDeleteFolder(LGetCurrentTemplateFolder());
        return true;
    }
    const auto is_gone = std::make_shared<bool>(false);
    const auto restore = [saved = WithoutPhotos(*menu_template, files.lost_photos), is_gone](LTaskProgress& progress) {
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
        const auto is_it = [&picture](const std::string& photo) { return LGetFileNameFromPath(photo) == picture; };
        if (std::ranges::none_of(files.lost_photos, is_it)) // else it is told already
            files.missing.push_back(picture);
    }
    return true;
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

struct LoadedProject {
    ProjectFile file;
    LXmlNode document;
    std::string error; // why it is no project, or what is damaged
    LXmlNode* root = nullptr;
    std::optional<MovedProject> moved = {};
    std::set<const LXmlNode*> taken = {};                      // see FoundFiles
    std::vector<std::string> followed = {}, renamed_away = {}; // that had other names when it was saved
};

void Load(LoadedProject& project, const std::string& path)
{
    project.file = ProjectFile(path); // somebody may save it while its songs are opened
    LXmlNode* const root = LoadProject(path, project.document, project.error);
    if (!root)
        return;
    const bool is_older = !root->HasAttribute("folder");
    for (LXmlNode* entry = root->FirstChild(); is_older && entry; entry = entry->NextSibling())
        if (entry->Name() == "Folder")
            FindPathOfOlderFolder(*entry);
    ChangePaths(*root, FollowShare);
    project.moved.emplace(*root, path);
    project.root = root;
}

void FollowFiles(LoadedProject& project, bool takes_files_beside_it, bool names_count)
{
    project.moved->FollowFiles(*project.root, takes_files_beside_it);
    project.followed = FindRenamedAway(*project.root);
    project.taken = FollowRenamedFiles(*project.root, names_count);
    project.renamed_away = FindRenamedAway(*project.root);
    std::erase_if(
        project.followed, [&](const std::string& path) { return std::ranges::count(project.renamed_away, path) > 0; });
}

// What the person has been told of, and isn't to hear again.
void ReadWhatIsKnown(const LXmlNode& root, const FoundFiles& files, Compilation& compilation)
{
    for (const std::string& file : files.changed)
        compilation.NoteChangedFile(file);
    for (LXmlChildIterator file(root, "Changed"); file; ++file)
        compilation.NoteChangedFile(file->GetAttribute("path"));
    for (LXmlChildIterator file(root, "NotMissed"); file; ++file)
        compilation.NoteNotMissed(file->GetAttribute("path"), LStringToInt64(file->GetAttribute("changed")));
    for (LXmlChildIterator file(root, "Unplayed"); file; ++file)
        compilation.NoteUnplayed({file->GetAttribute("path")});
}

void TellWhatHasChanged(LPerson& person, const FoundFiles& files, const LoadedProject& project)
{
    TellOtherFolders(person, files);
    TellChange(person,
        "These files of the project have other names now. The list keeps to them, and not to what has their old "
        "names:\n\n%s",
        project.followed);
    TellChange(person,
        "These files of the project have other names now, and others have theirs. Add them if they are to be "
        "burned:\n\n%s",
        project.renamed_away);
}

} // namespace

LTaskResult OpenProject(LPerson& person, Compilation& compilation, const std::string& path)
{
    const auto project = std::make_shared<LoadedProject>();
    const LTaskResult loaded = LRunOrLeave(person, "Opening the project", [=](LTaskProgress&) {
        Load(*project, FollowLinkToProject(FindWholePath(path)));
        return LTaskResult::Done;
    });
    if (loaded != LTaskResult::Done)
        return loaded;
    const LXmlNode* const root = project->root;
    const std::string& error = project->error;
    if (!root) {
        person.Ask({.text = error.empty() ? "This file is not a valid Orvelle Project."
                                          : LFormat("This file is not a valid Orvelle Project.\n\n%s", error),
            .caption = "Invalid File",
            .for_script = LFormat("%s is not a valid Orvelle Project. %s", path, error),
            .kind = LQuestion::Kind::Error});
        return LTaskResult::Failed;
    }

    const std::optional<bool> takes_files_beside_it = AskWhichFilesAreMeant(person, path, *project->moved);
    if (!takes_files_beside_it)
        return LTaskResult::Cancelled;
    // A script's data disc goes by the names: logs are numbered anew each night.
    const bool names_count = !person.IsThere() && GetDiscFamily(*FindProjectType(*root)) == DiscFamily::Data;
    const LTaskResult followed = LRunOrLeave(person, "Opening the project", [=](LTaskProgress&) {
        FollowFiles(*project, *takes_files_beside_it, names_count);
        return LTaskResult::Done;
    });
    if (followed != LTaskResult::Done)
        return followed;

    MountDiscsWithFiles(person, *root);
    Compilation next;
    next.Replace(CreateEmptyDisc(*FindProjectType(*root)));
    UseDiscSettings(*root, next->Family());
    FoundFiles files(*root);
    files.taken = project->taken;
    LNobody quiet(&person); // is told of all files at once
    const LTaskResult result = person.Watch({.title = "Loading files", .run = [&](LTaskProgress& progress) {
                                                 progress.SetText("Loading files", 0);
                                                 progress.SetIndeterminate();
                                                 return ReadProject(quiet, progress, *root, next, files);
                                             }});
    const bool has_template = next->Family() != DiscFamily::Video || RestoreMenuTemplate(person, *root, next, files);
    compilation.Replace(next.Take());
    ReadWhatIsKnown(*root, files, compilation);
    compilation.NoteNotMissed(project->file.Path()); // it may lie in a folder of its own list
    RememberDiscType(compilation->disk_type);

    // What is there now may be less than the project. Then it must not take its place: the next Save asks for another.
    const bool is_whole = result == LTaskResult::Done && error.empty() && files.found == files.all && has_template;
    const bool has_answered = person.IsThere() && !project->moved->UnclearFolders().empty(); // which is to be kept
    compilation.SetProject(is_whole ? project->file : ProjectFile(), result == LTaskResult::Cancelled || has_answered);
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
    if (result == LTaskResult::Done)
        TellWhatHasChanged(person, files, *project);
    return result;
}

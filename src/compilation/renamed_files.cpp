/*
 * Finds out where the listed files lie now, and gives their entries the new paths, be it in an
 * open compilation or in the XML of a project. Paths and file ids are gathered in one flat list,
 * FindPathsNow answers it, and the answers are handed out by position. Gathering and handing out
 * must therefore keep the same order. FindRenamedAway changes nothing and answers paths.
 */
#include "compilation/renamed_files.h"

#include "compilation/disc_types.h"
#include "compilation/file_to_add.h"
#include "compilation/paths_now.h"
#include "compilation/project_entry.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/file_state.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "foundation/threads/run_or_leave.h"
#include "foundation/xml/listed_file.h"

#include <algorithm>
#include <map>
#include <string>
#include <vector>

namespace {

// Whether what has the path is the next photo or chapter, which moved up when this one was deleted: it was there
// before, and is no copy. Of programs that count their backups, it is the next one of these.
bool HasNextNumber(const std::string& path, const LListedFile& listed, uint64_t size)
{
    const std::string name = LGetFileTitle(path); // of "mp4" the number says nothing
    const FileState next(path);
    // Size and time as listed speak for the same content under a new id.
    const bool is_copy = uint64_t(next.status.st_size) == size && listed.HasTime(next.status.st_mtime, true);
    // If 12.jpg is deleted and 13.jpg takes its name, the title has a digit, the file is older
    // than the entry's "since", and its size or time differs. A file made later counts as a new
    // version, not as the next number.
    return std::ranges::any_of(name, [](char c) { return c >= '0' && c <= '9'; }) && next.id != 0 &&
           next.made < listed.since && !is_copy && !LIsBackup(path);
}

bool IsGone(const PathNow& now, const LListedFile& listed, uint64_t size)
{
    const bool is_found = now.state == PathNow::Found || now.state == PathNow::Replaced;
    const bool is_next = now.state == PathNow::Gone && HasNextNumber(now.path, listed, size);
    // Once an entry is marked as gone, it stays so until its file is found or replaced. The state
    // Gone alone doesn't mark it: a file with the next number must lie at its path.
    return !is_found && (listed.is_gone || now.state == PathNow::Taken || is_next);
}

void FollowFiles(Compilation& compilation, const std::vector<LFileSystemNode*>& files, const std::vector<PathNow>& now)
{
    std::map<LFileSystemNode*, std::string> renamed;
    for (size_t i = 0; i < files.size(); i++) {
        LFileSystemNode& file = *files[i];
        LListedFile listed = file.Listed();
        if (now[i].path != file.SourcePath())
            renamed[&file] = now[i].path;
        // For a new version, size and state are read afresh before IsGone is asked. Replaced
        // counts as found there, so an old mark goes away.
        if (now[i].state == PathNow::Replaced) {
            const FileToAdd next = ExamineFile(now[i].path);
            file.SetSize(next.size);
            listed = next.listed;
        }
        listed.is_gone = IsGone(now[i], listed, file.Size());
        file.SetListed(listed);
    }
    compilation.FollowRenamedFiles(renamed);
}

// Answers whether anything is new.
bool FollowRow(std::string& path, LListedFile& listed, uint64_t size, const PathNow& now)
{
    // Both comparisons are made before the assignments below, after which they would find no
    // difference.
    const bool is_gone = IsGone(now, listed, size), has_changed = now.path != path || is_gone != listed.is_gone;
    path = now.path;
    listed.is_gone = is_gone;
    return has_changed;
}

// What is called like its file stays so.
std::string FollowName(const std::string& name, const std::string& old_path, const std::string& path)
{
    // A song "03 Rain" from "03 Rain.wav" is called "04 Rain" once the file is "04 Rain.wav"; one
    // called "Finale" keeps its name.
    return name == LGetFileTitle(old_path) ? LGetFileTitle(path) : name;
}

void FollowRows(Compilation& compilation, std::vector<PathNow>::const_iterator now)
{
    for (size_t row = 0; row < compilation->tracks.size(); row++) {
        LAudioCDTrack track = compilation->tracks[row];
        const std::string old_path = track.path;
        // The answer is taken for unchanged rows, too; otherwise the rows behind would get those
        // of others. The old path was copied before, as this call overwrites it.
        if (!FollowRow(track.path, track.listed, track.size, *now++))
            continue;
        track.name = FollowName(track.name, old_path, track.path);
        track.title = FollowName(track.title, old_path, track.path);
        compilation.SetTrack(row, std::move(track));
    }
    for (size_t row = 0; row < compilation->films.size(); row++) {
        VideoTitleEntry film = compilation->films[row];
        const std::string old_path = film.path;
        bool has_changed = FollowRow(film.path, film.listed, film.size, *now++);
        film.name = FollowName(film.name, old_path, film.path);
        // With || in place of |=, a change found earlier would skip the call, and with it the step
        // of now to the next answer.
        for (VideoTitleEntry::FurtherFile& file : film.further_files)
            has_changed |= FollowRow(file.path, file.listed, file.size, *now++);
        if (has_changed)
            compilation.SetFilm(row, std::move(film));
    }
}

// Both lists have the same length and order: paths[i] is that of nodes[i]. The nodes belong to the
// project, which has to outlive this.
struct ProjectEntries {
    std::vector<const LXmlNode*> nodes = {};
    std::vector<ListedPath> paths = {};
};

ProjectEntries FindEntries(const LXmlNode& project, bool of_media)
{
    ProjectEntries entries;
    ForEachFile(project, [&](const LXmlNode& entry, const std::string& path) {
        if (of_media && !LNameRecurs(path))
            return;
        entries.nodes.push_back(&entry);
        // An entry without listed details takes its place with a default id, so that the positions
        // still agree.
        entries.paths.push_back({path, ReadListed(entry).value_or(LListedFile()).id});
    });
    return entries;
}

// Else a person has given it a name on the disc.
bool IsCalledLikeFile(const LXmlNode& entry)
{
    // Songs, films and photos answer false, as does a "File" without a name. FollowRenamedFiles
    // counts them as having a name of their own.
    return entry.Name() == "File" && entry.GetAttribute("name") == LGetFileNameFromPath(PathOfFile(entry));
}

void TakeNewPaths(LXmlNode& node, const std::map<const LXmlNode*, std::string>& paths)
{
    // The names come first: FollowName and IsCalledLikeFile compare with the old path, which is
    // still read from the node.
    if (const auto renamed = paths.find(&node); renamed != paths.end()) {
        const bool is_file = node.Name() == "File";
        for (const char* const name : {"name", "title"}) // of a song or film
            if (!is_file && node.HasAttribute(name))
                node.SetAttribute(
                    name, FollowName(node.GetAttribute(name), node.GetAttribute("file"), renamed->second));
        if (IsCalledLikeFile(node))
            node.SetAttribute("name", LGetFileNameFromPath(renamed->second));
        if (is_file)
            node.SetText(renamed->second);
        // PathOfFile prefers the attribute to the text, so an old one left here would hide the new
        // path.
        if (!is_file || node.HasAttribute("path"))
            node.SetAttribute(is_file ? "path" : "file", renamed->second);
    }
    for (LXmlNode* child = node.FirstChild(); child; child = child->NextSibling())
        TakeNewPaths(*child, paths);
}

void CollectFolders(const LXmlNode& node, std::set<std::string>& folders)
{
    if (node.Name() == "Folder")
        folders.insert(node.GetAttribute("path"));
    for (const LXmlNode* child = node.FirstChild(); child; child = child->NextSibling())
        CollectFolders(*child, folders);
}

} // namespace

bool FollowRenamedFiles(LPerson& person, Compilation& compilation, const std::vector<std::string>& next)
{
    const std::vector<LFileSystemNode*> files = FilesBelow(*compilation->files.GetRoot());
    // The order is that in which FollowFiles and FollowRows take the answers: files, songs, then
    // each film with its further files behind it.
    std::vector<ListedPath> listed;
    for (const LFileSystemNode* file : files)
        listed.push_back({file->SourcePath(), file->Listed().id});
    for (const LAudioCDTrack& track : compilation->tracks)
        listed.push_back({track.path, track.listed.id});
    for (const VideoTitleEntry& film : compilation->films) {
        listed.push_back({film.path, film.listed.id});
        for (const VideoTitleEntry::FurtherFile& file : film.further_files)
            listed.push_back({file.path, file.listed.id});
    }
    // Works on copies, and so needs nothing of the compilation while it runs.
    const auto find = [listed, next](LTaskProgress&) {
        std::vector<ListedPath> all = listed;
        // These stand at the end, behind what FollowRows reads. They take part in the search, but
        // their answers aren't used here.
        for (const std::string& path : next)
            all.push_back({path, FileState(path).id});
        return FindPathsNow(all);
    };
    const std::optional<std::vector<PathNow>> now = LFindOrLeave(person, "Looking at the files", find);
    if (!now)
        return false;
    FollowFiles(compilation, files, *now);
    FollowRows(compilation, now->begin() + files.size());
    return true;
}

std::set<const LXmlNode*> FollowRenamedFiles(LXmlNode& project, bool names_count)
{
    const ProjectEntries entries = FindEntries(project, true);
    const std::vector<PathNow> found = FindPathsNow(entries.paths);
    std::set<const LXmlNode*> taken;
    std::map<const LXmlNode*, std::string> paths;
    const auto has_own_name = [](const LXmlNode* entry) { return !IsCalledLikeFile(*entry); };
    // If all entries are files called as on the disk, the project stays as it is, and none is
    // reported as taken.
    if (names_count && std::ranges::none_of(entries.nodes, has_own_name))
        return taken;
    for (size_t i = 0; i < entries.nodes.size(); i++) {
        const PathNow& now = found[i];
        if (now.state == PathNow::Taken)
            taken.insert(entries.nodes[i]);
        if (now.path != entries.paths[i].path)
            paths[entries.nodes[i]] = now.path;
    }
    // The entries are recognized by their addresses, so the project must still be the same tree
    // that was searched.
    TakeNewPaths(project, paths);
    return taken;
}

std::vector<std::string> FindRenamedAway(const LXmlNode& project)
{
    const ProjectEntries entries = FindEntries(project, false);
    std::set<std::string> told; // what is on the list, or missed in its folder
    CollectFolders(project, told);
    for (const ListedPath& file : entries.paths)
        told.insert(file.path);
    const std::vector<PathNow> found = FindPathsNow(entries.paths);
    std::vector<std::string> away;
    for (size_t i = 0; i < entries.paths.size(); i++) {
        const PathNow& now = found[i];
        // Where an old version was put aside, old_file tells its place, and that one is meant
        // instead of the path now.
        const std::string& path = now.old_file.empty() ? now.path : now.old_file;
        const bool is_told = told.contains(path) || told.contains(LGetFolderFromPath(path));
        // If the listed log.1 is now log.2, and another file is called log.1, log.2 is answered,
        // unless it or its folder is in the project.
        if (!is_told && LFileExists(entries.paths[i].path)) // else the old one is missing, which is told, too
            away.push_back(path);
    }
    return away;
}

/*
 * Holds the content of the disc being put together and makes the changes to it, telling a
 * CompilationWatcher about most of them. Files form a tree of nodes, while tracks or films form
 * rows addressed by index. The watcher hears of a file's removal while the node is still in place,
 * but of additions and of changes to rows once they are done. Some notes about files are kept by
 * path beside the content, so they have to be cleared with it and follow renamed folders.
 * SetProject records the state against which HasChanged compares.
 */
#include "compilation/compilation.h"

#include "compilation/disc_settings.h"
#include "foundation/files/paths.h"

#include <algorithm>
#include <utility>

void Compilation::Replace(DiscContent content)
{
    m_content = std::move(content);
    // These notes belong to the former content and would otherwise be applied to the same paths in
    // the new one. They go before the watcher is told, so that it never meets the new content with
    // old notes.
    m_not_missed.clear();
    m_unplayed.clear();
    m_told_missing.clear();
    m_changed_files.clear();
    Tell(&CompilationWatcher::ContentReplaced);
}

DiscContent Compilation::Take()
{
    // Leaves fresh, empty content behind, where a mere move would leave it in an unspecified
    // state. The watcher is not told.
    return std::exchange(m_content, {});
}

void Compilation::SetDiskType(DiskType disk_type)
{
    // The exchange stores the new type and yields the old one, so setting the same type again
    // tells nobody.
    if (std::exchange(m_content.disk_type, disk_type) != disk_type)
        Tell(&CompilationWatcher::DiscChanged);
}

void Compilation::SetLabel(std::string_view label)
{
    if (label == m_content.files.Label())
        return;
    m_content.files.SetLabel(label);
    Tell(&CompilationWatcher::DiscChanged);
}

void Compilation::SetAlbum(std::string_view title, std::string_view artist)
{
    m_content.album_title = title;
    m_content.album_artist = artist;
    RecordChange();
}

void Compilation::SetMenuTemplate(LMovieManager::MenuMode type)
{
    m_content.menu_template = type;
    RecordChange();
}

void Compilation::SetBootFile(const std::string& path)
{
    // Compared before the path is overwritten; an earlier change stays recorded even if this path
    // is the same.
    m_has_changed |= path != m_content.boot_file;
    m_content.boot_file = path;
}

// Takes over the file and returns where it now is, or null if the folder did not accept it, in
// which case the watcher hears nothing. The path is read first because the pointer is empty after
// the move.
LFileSystemNode* Compilation::AddFile(LFileSystemNode& folder, std::unique_ptr<LFileSystemNode> file)
{
    m_unplayed.erase(file->SourcePath());
    LFileSystemNode* const added = folder.AddChild(std::move(file));
    if (added)
        Tell(&CompilationWatcher::FileAdded, *added);
    return added;
}

LFileSystemNode* Compilation::MoveFile(LFileSystemNode& file, LFileSystemNode& folder)
{
    // Walks from the target up to the root, so a folder can't be moved into itself or into
    // anything below it: for a into a/b the walk meets b, then a, and refuses. This also refuses
    // the root, which has no parent to be detached from.
    for (const LFileSystemNode* above = &folder; above; above = above->Parent())
        if (above == &file)
            return nullptr;
    if (!folder.IsFolder())
        return nullptr;
    // Told only after all checks, as a refused move must leave the list alone, and before
    // detaching, while the node still has its old place.
    Tell(&CompilationWatcher::FileRemoved, file);
    return AddFile(folder, file.Parent()->DetachChild(&file));
}

void Compilation::RenameFile(LFileSystemNode& file, std::string_view name)
{
    file.Rename(name);
    Tell(&CompilationWatcher::FilesRenamed, std::vector{&file});
}

// What was moved into it from other folders, which may stay on the list.
void Compilation::NoteRemovedWith(const LFileSystemNode& folder)
{
    for (const auto& child : folder.GetChildren()) {
        // For a folder from /m/a, its child /m/a/1.wav is passed over but /x/2.wav is noted. Every
        // child is compared with the folder directly above it, at any depth.
        if (LGetFolderFromPath(child->SourcePath()) != folder.SourcePath())
            NoteNotMissed(child->SourcePath(), child->Listed().changed);
        NoteRemovedWith(*child);
    }
}

void Compilation::RemoveFile(LFileSystemNode& file)
{
    // The watcher and the notes still read the node and what is below it, so it leaves the tree
    // last.
    Tell(&CompilationWatcher::FileRemoved, file);
    NoteNotMissed(file.SourcePath(), file.Listed().changed);
    NoteRemovedWith(file);
    file.Parent()->RemoveChild(&file);
}

// Changes where files are read from and not their names on the disc.
void Compilation::FollowRenamedFolder(const std::string& old_path, const std::string& path)
{
    const auto follow = [&](std::string& file) { file = LReplaceFolder(file, old_path, path); };
    std::vector<LFileSystemNode*> nodes = {m_content.files.GetRoot()};
    // Goes by index because the vector grows during the loop, which would invalidate iterators.
    for (size_t i = 0; i < nodes.size(); i++) {
        nodes[i]->SetSourcePath(LReplaceFolder(nodes[i]->SourcePath(), old_path, path));
        for (const auto& child : nodes[i]->GetChildren())
            nodes.push_back(child.get());
    }
    for (LAudioCDTrack& track : m_content.tracks)
        follow(track.path);
    for (VideoTitleEntry& film : m_content.films) {
        follow(film.path);
        for (VideoTitleEntry::FurtherFile& file : film.further_files)
            follow(file.path);
    }
    follow(m_content.boot_file);
    // Keys of a set or map can't be changed in place, so both collections are built anew.
    std::set<std::string> unplayed;
    for (const std::string& file : m_unplayed)
        unplayed.insert(LReplaceFolder(file, old_path, path));
    m_unplayed = std::move(unplayed);
    std::map<std::string, time_t> not_missed;
    for (const auto& [file, changed] : m_not_missed)
        not_missed.emplace(LReplaceFolder(file, old_path, path), changed);
    m_not_missed = std::move(not_missed);
    for (size_t row = 0; row < m_content.RowCount(); row++)
        Tell(&CompilationWatcher::RowChanged, row);
}

void Compilation::FollowRenamedFiles(const std::map<LFileSystemNode*, std::string>& paths)
{
    std::map<LFileSystemNode*, std::string> names;
    for (const auto& [file, path] : paths) {
        // A name follows only if it was still that of the source file: 01.mp3 from /m/01.mp3
        // becomes 02.mp3 with /m/02.mp3, but one called Intro.mp3 stays. This has to be tested
        // before the source path is replaced.
        if (file->Name() == LGetFileNameFromPath(file->SourcePath()))
            names[file] = LGetFileNameFromPath(path);
        file->SetSourcePath(path);
    }
    std::map<LFileSystemNode*, std::string> gone; // which get a number behind the names that others have now
    std::set<const LFileSystemNode*> full; // folders in which a person has given one of the names to another file
    for (const auto& [file, name] : names) {
        // Whoever holds the wanted name may be about to give it up, which is no obstacle. A file
        // that is gone has to yield; any other one keeps all names in that folder as they are,
        // though the source paths have already changed.
        LFileSystemNode* const other = file->Parent()->FindChild(name);
        if (other && !names.contains(other) && other->Listed().is_gone)
            gone[other] = name;
        else if (other && !names.contains(other))
            full.insert(file->Parent());
    }
    std::vector<LFileSystemNode*> renamed;
    for (auto* const part : {&names, &gone}) {
        std::erase_if(*part, [&full](const auto& file) { return full.contains(file.first->Parent()); });
        // Temporary names .0, .1 and so on free all the old names first. When 1 becomes 2 and 2
        // becomes 3, a direct rename could meet a neighbour still called 2, and the map's order by
        // address gives no help.
        for (const auto& [file, name] : *part) { // many take the name of the next one
            file->Rename(LFormat(".%d", renamed.size()));
            renamed.push_back(file);
        }
    }
    // The files that exist come first and get the exact names, the gone ones after them.
    for (const auto* const part : {&names, &gone})
        for (const auto& [file, name] : *part)
            file->Rename(name);
    // One message once all names are final, so the watcher never sees the temporary ones.
    if (!renamed.empty())
        Tell(&CompilationWatcher::FilesRenamed, renamed);
}

void Compilation::InsertTrack(size_t row, LAudioCDTrack track)
{
    // The path has to be read before the track is moved from. The row may equal the number of
    // tracks, which appends.
    m_unplayed.erase(track.path);
    m_content.tracks.insert(m_content.tracks.begin() + row, std::move(track));
    Tell(&CompilationWatcher::RowAdded, row);
}

void Compilation::InsertFilm(size_t row, VideoTitleEntry film)
{
    m_unplayed.erase(film.path);
    for (const VideoTitleEntry::FurtherFile& file : film.further_files)
        m_unplayed.erase(file.path);
    m_content.films.insert(m_content.films.begin() + row, std::move(film));
    Tell(&CompilationWatcher::RowAdded, row);
}

void Compilation::SetTrack(size_t row, LAudioCDTrack track)
{
    m_content.tracks[row] = std::move(track);
    Tell(&CompilationWatcher::RowChanged, row);
}

void Compilation::SetMp3File(size_t row, std::shared_ptr<const Mp3File> file)
{
    // Unlike SetTrack, this tells the watcher nothing.
    m_content.tracks[row].mp3 = std::move(file);
}

void Compilation::SetFilm(size_t row, VideoTitleEntry film)
{
    // Done before storing, so the watcher finds the chapters already spaced.
    film.chapters.EnforceSpacing(ChapterList::kAnyLength);
    m_content.films[row] = std::move(film);
    Tell(&CompilationWatcher::RowChanged, row);
}

// Rows are films as soon as there is one, otherwise tracks; MoveRow and RemoveRow choose alike.
void Compilation::RenameRow(size_t row, std::string_view name)
{
    (m_content.films.empty() ? m_content.tracks[row].name : m_content.films[row].name) = name;
    Tell(&CompilationWatcher::RowChanged, row);
}

// The target counts in the list without the moved row: in A, B, C, moving 0 to 2 gives B, C, A.
// The kind is chosen before removing, since taking out the only film would make the rows look like
// tracks. The watcher sees a removal and an addition.
void Compilation::MoveRow(size_t from, size_t to)
{
    if (m_content.films.empty()) {
        LAudioCDTrack track = m_content.tracks[from];
        RemoveRow(from);
        InsertTrack(to, std::move(track));
    } else {
        VideoTitleEntry film = m_content.films[from];
        RemoveRow(from);
        InsertFilm(to, std::move(film));
    }
}

void Compilation::RemoveRow(size_t row)
{
    if (m_content.films.empty())
        m_content.tracks.erase(m_content.tracks.begin() + row);
    else
        m_content.films.erase(m_content.films.begin() + row);
    Tell(&CompilationWatcher::RowRemoved, row);
}

void Compilation::SetProject(ProjectFile project, bool has_changed)
{
    m_project = std::move(project);
    NoteNotMissed(ProjectPath());
    // A snapshot of the present settings, so the project's content has to be in place before this
    // is called.
    m_project_settings = DescribeDiscSettings(m_content);
    m_has_changed = has_changed;
    if (m_watcher)
        m_watcher->ProjectChanged();
}

bool Compilation::HasChanged() const
{
    // Settings that were changed and set back compare equal again, whereas the flag stays set once
    // something has raised it, until SetProject gives it a new value.
    return m_has_changed || DescribeDiscSettings(m_content) != m_project_settings;
}

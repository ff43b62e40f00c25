#include "compilation/moved_project.h"

#include "compilation/project_entry.h"
#include "foundation/files/file_state.h"
#include "foundation/files/folder_iterator.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/xml/listed_file.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <optional>
#include <set>

struct MovedProject::File {
    std::string path, there;                 // where it was, and would be now
    std::optional<LListedFile> saved = {};   // older projects don't tell it,
    std::optional<uint64_t> size = {};       // nor this
    FileState old_state{path}, state{there}; // now

    bool HasMoved() const { return saved && saved->id != 0 && state.id == saved->id && old_state.id != saved->id; }
    bool HasStayed() const { return saved && saved->id != 0 && old_state.id == saved->id && state.id != saved->id; }
    bool IsThere() const { return state.error == 0; }
    bool IsTheOne() const { return !saved || saved->id == 0 || state.id == 0 || state.id == saved->id; } // or may be
    bool MayBeEdited() const { return IsThere() && !state.IsOlderThan(Since()); } // and no older backup
    bool HasItsSize() const { return !size || uint64_t(state.status.st_size) == *size; }
    time_t Since() const { return saved ? saved->since : 0; }
};

// That files of the project lay in.
struct MovedProject::Folder {
    bool has_moved = false;                              // itself
    bool has_moved_files = false, has_old_files = false; // for certain
    bool may_be_copied = false;
};

namespace {

std::string Above(const std::string& path)
{
    return path.substr(0, path.rfind('/'));
}

bool HoldsMoreThanProjects(const std::string& folder)
{
    LFolderIterator entry;
    for (bool more = entry.Open(folder); more; more = entry.Next())
        if (LStrToLower(LGetFileExtension(entry.Path())) != ".ovp")
            return true;
    return false;
}

// Memory sticks tell when a folder was made, or at least which stick it is.
bool IsFolder(const LFolderMark& saved, const LFolderMark& place)
{
    const bool is_known = (saved.made != 0 && place.made != 0) || (saved.stick != 0 && place.stick != 0);
    return is_known && saved.MayBe(place);
}

} // namespace

MovedProject::MovedProject(const LXmlNode& root, const std::string& path)
{
    const std::string old_path = root.GetAttribute("path");
    std::error_code none;
    const bool has_old_project = std::filesystem::exists(old_path, none);
    const bool is_link = has_old_project && std::filesystem::equivalent(old_path, path, none);
    if (old_path.empty() || Above(old_path) == Above(path) || is_link)
        return;
    m_renamed = FindRenamedFolders(old_path, root.GetAttribute("folder"), path);
    m_old_folder = Above(old_path);
    m_folder = Above(path);
    while (!m_folder.empty() && LGetFileNameFromPath(m_old_folder) == LGetFileNameFromPath(m_folder)) {
        m_old_folder = Above(m_old_folder);
        m_folder = Above(m_folder);
    }
    if (std::filesystem::equivalent(m_old_folder, m_folder, none)) // through a link
        m_folder = m_old_folder;
    m_folder_of_project = Above(path);
    const FileState project(path);
    const uint64_t id = LStringToInt64(root.GetAttribute("id"));
    m_is_copy = id != 0 && project.id != 0 ? id != project.id : has_old_project;
    m_moved_at = project.status.st_ctime;

    std::vector<File> files;
    ForEachFile(root, [&](const LXmlNode& entry, const std::string& file) {
        const std::string there = Move(file), size = entry.GetAttribute("size");
        if (there != file)
            files.push_back({.path = file,
                .there = there,
                .saved = ReadListed(entry),
                .size = size.empty() ? std::nullopt : std::optional<uint64_t>(LStringToInt64(size))});
    });
    if (m_is_copy)
        FindWhenFilesCame(files, project.touched);
    FindPlaces(files);
}

// What is copied together is written one file after the other, without a long break.
void MovedProject::FindWhenFilesCame(const std::vector<File>& files, time_t came)
{
    static constexpr time_t kBreak = 60, kLongest = 3600; // seconds; a file that is touched much later was edited
    struct Copy {
        time_t begin, end;
    };
    std::vector<Copy> copies;
    const auto add = [&copies](time_t begin, time_t end) {
        if (begin != 0)
            copies.push_back({begin, end});
    };
    const auto add_file = [&add](const FileState& file) {
        add(file.made, file.touched - file.made < kLongest ? file.touched : file.made);
        add(file.touched, file.touched); // over an older copy perhaps
    };
    bool has_names = false; // else the folder of the project may be made for it alone
    for (const File& file : files) {
        const bool has_folder = Above(file.there) != m_folder_of_project && LIsFolder(Above(file.there));
        has_names |= file.IsThere() || has_folder;
        if (has_folder)
            add(file.state.folder.made, file.state.folder.made);
        if (file.IsThere())
            add_file(file.state);
    }
    if (!has_names)
        return;
    const time_t folder_made = LFindFolderMark(m_folder_of_project).made;
    add(folder_made, folder_made);
    LFolderIterator other; // may have taken its time between them
    for (bool more = other.Open(m_folder_of_project); more; more = other.Next())
        if (LStrToLower(LGetFileExtension(other.Path())) != ".ovp")
            add_file(FileState(other.Path()));
    std::ranges::sort(copies, std::greater(), &Copy::begin);
    time_t since = came;
    for (const Copy& copy : copies)
        if (copy.begin <= came + kBreak && copy.end + kBreak >= since)
            m_copied_since = since = std::min(since, copy.begin);
}

// The folder that is there of those above a file.
std::string MovedProject::FindFolderAbove(const std::string& path) const
{
    std::string folder = Above(path);
    while (folder.size() > m_folder.size() && !LIsFolder(folder))
        folder = Above(folder);
    return folder;
}

// A file that was deleted in the copy counts, too, also with its folder.
bool MovedProject::CameWithProject(const File& file) const
{
    if (m_copied_since == 0)
        return false;
    return file.IsThere() ? std::max(file.state.touched, file.state.folder.made) >= m_copied_since
                          : LFindFolderMark(FindFolderAbove(file.there)).made >= m_copied_since;
}

void MovedProject::FindPlaces(const std::vector<File>& files)
{
    std::map<std::string, Folder> folders;
    for (const File& file : files) {
        const auto [entry, is_new] = folders.try_emplace(Above(file.path));
        Folder& folder = entry->second;
        const std::string place = Above(file.there);
        const LFolderMark& mark = file.state.folder;
        if (is_new) {
            folder.has_moved = file.saved && IsFolder(file.saved->folder, mark) &&
                               !IsFolder(file.saved->folder, file.old_state.folder);
            folder.may_be_copied = m_is_copy && LIsFolder(place) && (mark.made == 0 || mark.made >= file.Since()) &&
                                   (place != m_folder_of_project || HoldsMoreThanProjects(place));
        }
        folder.has_moved_files |= file.HasMoved();
        folder.has_old_files |= file.HasStayed();
    }
    std::set<std::string> copies; // folders with a file that may be an older one
    for (const File& file : files) {
        const Place place = FindPlace(file, folders[Above(file.path)]);
        m_places[file.path] = place;
        if (place != Place::Unclear)
            continue;
        m_unclear[Above(file.there)] = Above(file.path);
        m_have_changed |= !file.IsThere() || !(file.state == file.old_state);
        if (file.IsThere())
            copies.insert(Above(file.there));
    }
    // Who says which are meant means all of such a folder, also what seems to have come with the project.
    for (const File& file : files)
        if (copies.contains(Above(file.there)) && file.old_state.error == 0 && !file.HasMoved())
            m_places[file.path] = Place::Unclear;
}

MovedProject::Place MovedProject::FindPlace(const File& file, const Folder& folder) const
{
    if (file.HasMoved() || folder.has_moved || HasRenamedFolder(file.path))
        return Place::New;
    if (file.HasStayed() && !m_is_copy)
        return Place::Old;
    const bool is_gone = file.old_state.error == ENOENT; // else its share may only be away
    // It was edited, and is another file to the disk. The others of its folder tell where it is.
    if (file.MayBeEdited() && folder.has_moved_files && !folder.has_old_files)
        return Place::New;
    if (!m_is_copy && !is_gone && folder.has_old_files && !folder.has_moved_files && !file.MayBeEdited())
        return Place::Old;
    if (CameWithProject(file))
        return Place::New;
    if (file.old_state.error == 0) {
        const bool may_be_deleted = // from a copy that is older, and was written over
            m_copied_since != 0 && (FindFolderAbove(file.there) + "/").starts_with(m_folder_of_project + "/");
        return file.IsThere() || folder.may_be_copied || may_be_deleted ? Place::Unclear : Place::Old;
    }

    // Nothing is in the old place. What is here may be the file, a newer version of it, or an old backup.
    if (!file.IsThere())
        return Place::Old;
    const bool has_its_place = !is_gone || LIsFolder(Above(file.path));
    const time_t written = file.state.status.st_mtime;
    if (file.saved && !file.saved->HasTime(written, true) && written < file.saved->changed)
        return Place::Old;
    if (file.HasItsSize() && (m_is_copy || file.IsTheOne() || !has_its_place))
        return Place::New;
    if (written < file.Since())
        return Place::Old;
    constexpr time_t kAtOnce = 2;                                                   // seconds
    const bool has_come = !m_is_copy && file.state.touched + kAtOnce >= m_moved_at; // or was edited after that
    return has_its_place && !has_come ? Place::Unclear : Place::New;
}

bool MovedProject::HasRenamedFolder(const std::string& path) const
{
    return std::ranges::any_of(m_renamed,
        [&path](const RenamedFolder& above) { return LReplaceFolder(path, above.old_path, above.path) != path; });
}

std::string MovedProject::Move(const std::string& path) const
{
    for (const RenamedFolder& above : m_renamed)
        if (const std::string there = LReplaceFolder(path, above.old_path, above.path); there != path)
            return there;
    return m_folder == m_old_folder ? path : LReplaceFolder(path, m_old_folder, m_folder);
}

MovedProject::Place MovedProject::FindPlaceByOthers(const std::string& path) const
{
    if (HasRenamedFolder(path))
        return Place::New;
    bool has_old = false, has_new = false, has_unclear = false;
    const bool is_folder = LIsFolder(path) || LIsFolder(Move(path));
    const std::string start = (is_folder ? path : Above(path)) + "/";
    for (auto file = m_places.lower_bound(start); file != m_places.end() && file->first.starts_with(start); ++file)
        (file->second == Place::Old ? has_old : file->second == Place::New ? has_new : has_unclear) = true;
    if (has_old || has_new || has_unclear)
        return has_old ? Place::Old : has_unclear ? Place::Unclear : Place::New;
    return LFileExists(path) && !CameWithProject({.path = path, .there = Move(path)}) ? Place::Old : Place::New;
}

void MovedProject::FollowFiles(LXmlNode& root, bool takes_unclear) const
{
    ChangePaths(root, [&](const std::string& path) {
        const std::string there = Move(path);
        if (there == path)
            return path;
        const auto file = m_places.find(path);
        const Place place = file == m_places.end() ? FindPlaceByOthers(path) : file->second;
        const bool is_new = place == Place::New || (place == Place::Unclear && takes_unclear);
        return is_new && (file != m_places.end() || LFileExists(there)) ? there : path;
    });
}

#include "compilation/renamed_files.h"

#include "compilation/disc_types.h"
#include "compilation/file_to_add.h"
#include "compilation/project_entry.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/file_state.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "foundation/threads/run_or_leave.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

namespace {

struct ListedPath {
    std::string path;
    uint64_t id;         // of the file that was meant; 0: nobody knows
    uint64_t id_now = 0; // of the one that has the path
    bool IsThere() const { return id == 0 || id == id_now; }
};

struct PathNow {
    enum State {
        Found,    // the file has this path now
        Gone,     // what has the path may be a new version
        Aside,    // the same, but the old one lies beside it
        Taken,    // it is gone, and another one of the list has its name
        Replaced, // the list has it under its new name, too, and means the one with the old name
    };
    std::string path;
    State state = Found;
};

// The new version of a file that was renamed and edited after that, when editors have kept the old one beside it.
std::string WithoutBackup(const std::string& path)
{
    for (const std::string_view ending : {"~", "_original"})
        if (const std::string newer = path.substr(0, path.size() - ending.size());
            path.ends_with(ending) && LFileExists(newer))
            return newer;
    return path;
}

class RenamedFiles {
public:
    explicit RenamedFiles(std::vector<ListedPath> listed) : m_listed(std::move(listed)), m_now(m_listed.size())
    {
        std::map<std::string, LFolderMark> folders;
        for (size_t i = 0; i < m_listed.size(); i++) {
            ListedPath& file = m_listed[i];
            m_now[i].path = file.path;
            if (file.id == 0)
                continue;
            m_by_id.emplace(file.id, i);
            const auto [folder, is_new] = folders.try_emplace(LGetFolderFromPath(file.path));
            if (is_new)
                folder->second = LFindFolderMark(folder->first);
            file.id_now = LFindFileId(file.path, folder->second);
        }
        for (size_t i = 0; i < m_listed.size(); i++)
            if (!m_listed[i].IsThere())
                Follow(i);
        while (StayWithOthers())
            continue;
        for (size_t i = 0; i < m_listed.size(); i++)
            if ((m_now[i].state == PathNow::Gone || m_now[i].state == PathNow::Aside) &&
                HasEntry(m_listed[i].id_now,
                    [&](size_t other) { return HasMoved(other) && m_now[other].path == m_listed[i].path; }))
                m_now[i].state = PathNow::Taken;
    }

    const std::vector<PathNow>& Now() const { return m_now; }

private:
    bool HasMoved(size_t i) const { return m_now[i].path != m_listed[i].path; }

    template<class Test>
    bool HasEntry(uint64_t id, Test test) const
    {
        const auto [begin, end] = m_by_id.equal_range(id);
        return std::any_of(begin, end, [&test](const auto& entry) { return test(entry.second); });
    }

    void Follow(size_t i)
    {
        const ListedPath& file = m_listed[i];
        m_now[i].state = PathNow::Gone;
        const std::string folder = LGetFolderFromPath(file.path), name = LFindNameOfId(folder, file.id);
        std::error_code none;
        if (name.empty() || std::filesystem::is_symlink(file.path, none)) // which leads to the newest one, for example
            return;
        m_now[i].state = PathNow::Aside;
        const std::string path = WithoutBackup(LMakePath(folder, name));
        const bool is_listed_there = HasEntry(file.id, [&](size_t other) { return m_listed[other].path == path; });
        const std::string old_name = LGetFileNameFromPath(file.path);
        const bool has_other_of_list = m_by_id.contains(file.id_now) && !LIsPutAside(old_name, name);
        const bool is_renamed = file.id_now == 0 || has_other_of_list || LHasOtherNumber(old_name, name);
        if (is_listed_there && file.id_now != 0)
            m_now[i].state = PathNow::Replaced;
        else if (!is_listed_there && is_renamed)
            m_now[i] = {path, PathNow::Found};
    }

    // Nobody leaves his name to a file that is called otherwise on the list, and stays so.
    bool StayWithOthers()
    {
        bool has_changed = false;
        for (size_t i = 0; i < m_listed.size(); i++) {
            const ListedPath& file = m_listed[i];
            if (!HasMoved(i) || !m_by_id.contains(file.id_now) ||
                HasEntry(file.id_now, [&](size_t other) { return m_now[other].path == file.path; }))
                continue;
            m_now[i] = {file.path, PathNow::Aside};
            has_changed = true;
        }
        return has_changed;
    }

    std::vector<ListedPath> m_listed;
    std::vector<PathNow> m_now;
    std::unordered_multimap<uint64_t, size_t> m_by_id; // that was meant
};

// Whether what has the path is the next photo or chapter, which moved up when this one was deleted: it was there
// before.
bool HasNextNumber(const std::string& path, const LListedFile& listed)
{
    const std::string name = LGetFileNameFromPath(path);
    const FileState next(path);
    return std::ranges::any_of(name, [](char c) { return c >= '0' && c <= '9'; }) && next.id != 0 &&
           next.made < listed.since;
}

struct ProjectEntries {
    std::vector<const LXmlNode*> nodes = {};
    std::vector<ListedPath> paths = {};
};

ProjectEntries FindEntries(const LXmlNode& project, bool of_media)
{
    ProjectEntries entries;
    ForEachFile(project, [&](const LXmlNode& entry, const std::string& path) {
        if (of_media && !LMayComeFromCamera(path) && LGetFileKind(path) != LFileKind::Song)
            return;
        entries.nodes.push_back(&entry);
        entries.paths.push_back({path, ReadListed(entry).value_or(LListedFile()).id});
    });
    return entries;
}

void TakeNewPaths(LXmlNode& node, const std::map<const LXmlNode*, std::string>& paths)
{
    if (const auto renamed = paths.find(&node); renamed != paths.end()) {
        const bool is_file = node.Name() == "File";
        if (is_file && node.GetAttribute("name") == LGetFileNameFromPath(PathOfFile(node)))
            node.SetAttribute("name", LGetFileNameFromPath(renamed->second));
        if (is_file)
            node.SetText(renamed->second);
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

bool FollowRenamedFiles(LPerson& person, Compilation& compilation)
{
    const std::vector<LFileSystemNode*> files = FilesBelow(*compilation->files.GetRoot());
    std::vector<ListedPath> listed;
    for (const LFileSystemNode* file : files)
        listed.push_back({file->SourcePath(), file->Listed().id});
    const auto find = [listed](LTaskProgress&) { return RenamedFiles(listed).Now(); };
    const std::optional<std::vector<PathNow>> now = LFindOrLeave(person, "Looking at the files", find);
    if (!now)
        return false;
    std::map<LFileSystemNode*, std::string> renamed;
    for (size_t i = 0; i < files.size(); i++) {
        LFileSystemNode& file = *files[i];
        const PathNow& place = (*now)[i];
        LListedFile facts = file.Listed();
        if (place.path != file.SourcePath())
            renamed[&file] = place.path;
        if (place.state == PathNow::Replaced) {
            const FileToAdd next = ExamineFile(place.path);
            file.SetSize(next.size);
            facts = next.listed;
        }
        const bool is_found = place.state == PathNow::Found || place.state == PathNow::Replaced;
        facts.is_gone = !is_found && (facts.is_gone || place.state == PathNow::Taken ||
                                         (place.state == PathNow::Gone && HasNextNumber(place.path, facts)));
        file.SetListed(facts);
    }
    compilation.FollowRenamedFiles(renamed);
    return true;
}

std::set<const LXmlNode*> FollowRenamedFiles(LXmlNode& project)
{
    const ProjectEntries entries = FindEntries(project, true);
    const RenamedFiles files(entries.paths);
    std::set<const LXmlNode*> taken;
    std::map<const LXmlNode*, std::string> paths;
    for (size_t i = 0; i < entries.nodes.size(); i++) {
        const PathNow& now = files.Now()[i];
        if (now.state == PathNow::Taken)
            taken.insert(entries.nodes[i]);
        if (now.path != entries.paths[i].path)
            paths[entries.nodes[i]] = now.path;
    }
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
    const RenamedFiles files(entries.paths);
    std::vector<std::string> away;
    for (size_t i = 0; i < entries.paths.size(); i++) {
        const std::string& path = files.Now()[i].path;
        const bool is_told = told.contains(path) || told.contains(LGetFolderFromPath(path));
        if (!is_told && LFileExists(entries.paths[i].path)) // else the old one is missing, which is told, too
            away.push_back(path);
    }
    return away;
}

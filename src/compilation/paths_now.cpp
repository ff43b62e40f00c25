/*
 * Compares the id each path was listed with to the id it has now, and searches the same folder for
 * files that no longer match. Three passes gather ids, follow mismatches, and check Gone and Aside
 * entries against those that moved. Each pass needs the one before it finished for the whole list,
 * since entries are judged by one another.
 */
#include "compilation/paths_now.h"

#include "foundation/files/file_state.h"
#include "foundation/files/paths.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <system_error>
#include <unordered_map>

namespace {

class PathFinder {
public:
    explicit PathFinder(const std::vector<ListedPath>& listed)
        : m_listed(listed), m_ids_now(listed.size()), m_now(listed.size())
    {
        std::map<std::string, LFolderMark> folders;
        for (size_t i = 0; i < m_listed.size(); i++) {
            const ListedPath& file = m_listed[i];
            m_now[i].path = file.path;
            // Its id now stays 0 too, so the second pass sees no difference and it remains Found
            // under its own path.
            if (file.id == 0)
                continue;
            m_by_id.emplace(file.id, i);
            const auto [folder, is_new] = folders.try_emplace(LGetFolderFromPath(file.path));
            if (is_new)
                folder->second = LFindFolderMark(folder->first);
            m_ids_now[i] = LFindFileId(file.path, folder->second);
        }
        for (size_t i = 0; i < m_listed.size(); i++)
            if (m_ids_now[i] != m_listed[i].id)
                Follow(i);
        // Say a.jpg (id 1) is Gone and b.jpg (id 2) was followed to a.jpg: the id at a.jpg is 2
        // now, whose entry moved to this very path, so a.jpg becomes Taken.
        for (size_t i = 0; i < m_listed.size(); i++)
            if ((m_now[i].state == PathNow::Gone || m_now[i].state == PathNow::Aside) &&
                HasEntry(m_ids_now[i],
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
        const uint64_t id_now = m_ids_now[i];
        PathNow& now = m_now[i];
        now.state = PathNow::Gone;
        const std::string folder = LGetFolderFromPath(file.path);
        const std::string name =
            LFindNewVersion(folder, LFindNameOfId(folder, file.id), LGetFileNameFromPath(file.path));
        std::error_code none;
        if (name.empty() || std::filesystem::is_symlink(file.path, none)) // which leads to the newest one, for example
            return;
        now.state = PathNow::Aside;
        const std::string path = LMakePath(folder, name);
        if (path == file.path) // an editor has put the old one aside
            return;
        const bool is_listed_there = HasEntry(file.id, [&](size_t other) { return m_listed[other].path == path; });
        // If two listed files swapped names, each old path has an id that the list knows. Both
        // then count as renamed and are Found under their new paths.
        const bool is_renamed =
            id_now == 0 || m_by_id.contains(id_now) || LHasOtherNumber(LGetFileNameFromPath(file.path), name);
        // If the list has the new name but nothing has the old one, neither branch fits: it stays
        // Aside, with old_file set.
        if (is_listed_there && id_now != 0)
            now.state = PathNow::Replaced;
        else if (!is_listed_there && is_renamed)
            now = {path, PathNow::Found};
        else
            now.old_file = path;
    }

    const std::vector<ListedPath>& m_listed;
    std::vector<uint64_t> m_ids_now; // of what has the paths
    std::vector<PathNow> m_now;
    std::unordered_multimap<uint64_t, size_t> m_by_id; // that was meant
};

} // namespace

std::vector<PathNow> FindPathsNow(const std::vector<ListedPath>& listed)
{
    return PathFinder(listed).Now();
}

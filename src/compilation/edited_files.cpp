#include "compilation/edited_files.h"

#include "compilation/disc_types.h"
#include "foundation/files/file_state.h"
#include "foundation/files/paths.h"

#include <utility>

// The new versions of files, by the ids of the old ones.
struct EditedFiles::Edited {
    struct Version {
        uint64_t id = 0;
        time_t made = 0; // 0: it is an old one that was put back
    };
    std::map<uint64_t, Version> files = {};

    bool Take(LListedFile& listed) const
    {
        const auto file = files.find(listed.id);
        if (file == files.end() || (file->second.made != 0 && file->second.made < listed.since))
            return false;
        listed.id = file->second.id;
        return true;
    }
};

EditedFiles::Edited EditedFiles::FindEdited(const Compilation& compilation, const std::set<std::string>& paths)
{
    std::set<uint64_t> listed;
    std::map<std::string, uint64_t> ids;
    for (const KnownFile& file : FindKnownFiles(compilation.Content())) {
        listed.insert(file.listed.id);
        ids.emplace(file.path, file.listed.id);
    }
    Edited edited;
    std::map<std::string, std::map<uint64_t, std::string>> folders; // read once: a tool may just change thousands there
    for (const std::string& path : paths) {
        const FileState now(path);
        const uint64_t last = std::exchange(m_ids[path], now.id);
        if (now.id == 0 || listed.contains(now.id)) // it was only renamed
            continue;
        const uint64_t old = last != 0 && listed.contains(last) ? last : ids[path];
        if (old == 0)
            continue;
        const std::string folder = LGetFolderFromPath(path);
        const auto [names, is_new] = folders.try_emplace(folder);
        if (is_new)
            names->second = LFindNamesById(folder);
        const std::string name = LFindNewVersion(folder, names->second[old], LGetFileNameFromPath(path));
        if (name.empty() || name == LGetFileNameFromPath(path)) // else that lies beside it
            edited.files[old] = {now.id, m_old_versions.contains(now.id) ? 0 : now.made};
    }
    return edited;
}

void EditedFiles::Follow(Compilation& compilation, const std::set<std::string>& paths)
{
    const Edited edited = FindEdited(compilation, paths);
    if (edited.files.empty())
        return;
    for (const auto& [old, now] : edited.files)
        m_old_versions.insert(old);
    for (LFileSystemNode* file : FilesBelow(*compilation->files.GetRoot()))
        if (LListedFile listed = file->Listed(); edited.Take(listed))
            file->SetListed(listed);
    for (size_t row = 0; row < compilation->tracks.size(); row++)
        if (LAudioCDTrack track = compilation->tracks[row]; edited.Take(track.listed))
            compilation.SetTrack(row, std::move(track));
    for (size_t row = 0; row < compilation->films.size(); row++)
        if (VideoTitleEntry film = compilation->films[row]; edited.Take(film.listed))
            compilation.SetFilm(row, std::move(film));
}

#pragma once

#include "authoring/movie_manager.h"
#include "authoring/video_title.h"
#include "compilation/project_file.h"
#include "discrec/drives/media_types.h"
#include "discrec/filesystems/abstract_file_system.h"
#include "discrec/writejobs/audio_track.h"

#include <ctime>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// What goes on a disc. Row i of the list is track or film i.
struct DiscContent {
    DiskType disk_type = kAudioCd;
    LAbstractFileSystem files{"Label"}; // of data discs; the label of all
    std::vector<LAudioCDTrack> tracks;
    std::vector<VideoTitleEntry> films;
    std::string album_title, album_artist;
    std::string boot_file;                      // with the boot sectors; empty: no computer starts from the disc
    LMovieManager::MenuMode menu_template = {}; // type of the one that is chosen, see authoring/current_template.h

    // There are templates without a menu, too.
    bool HasMenu() const { return menu_template > LMovieManager::MenuMode::None; }

    DiscFamily Family() const { return GetDiscFamily(disk_type); }
    size_t RowCount() const { return tracks.size() + films.size(); } // there are only ever one kind
    const std::string& RowName(size_t row) const { return films.empty() ? tracks[row].name : films[row].name; }
    bool IsEmpty() const { return RowCount() == 0 && files.GetRoot()->GetChildren().empty(); }
};

// Is told of each change: the window.
class CompilationWatcher {
public:
    virtual ~CompilationWatcher() = default;
    virtual void ContentReplaced() = 0;                  // all of it
    virtual void DiscChanged() = 0;                      // its type, within the family, or its name
    virtual void FileAdded(LFileSystemNode& file) = 0;   // with all below it
    virtual void FileRemoved(LFileSystemNode& file) = 0; // before it goes
    virtual void FilesRenamed(const std::vector<LFileSystemNode*>& files) = 0;
    virtual void RowAdded(size_t row) = 0;
    virtual void RowRemoved(size_t row) = 0;
    virtual void RowChanged(size_t row) = 0;
    virtual void ProjectChanged() = 0; // the file in which it is kept
};

// Everybody reads the content; it is changed here only, so that what a window shows is what will be burned.
class Compilation {
public:
    explicit Compilation(CompilationWatcher* watcher = nullptr) : m_watcher(watcher) {}

    const DiscContent& Content() const { return m_content; }
    const DiscContent* operator->() const { return &m_content; }
    void Replace(DiscContent content);
    DiscContent Take(); // nobody is told: the compilation is at its end

    void SetDiskType(DiskType disk_type); // of the same family; see disc_types.h for others
    void SetLabel(std::string_view label);
    void SetAlbum(std::string_view title, std::string_view artist);
    void SetMenuTemplate(LMovieManager::MenuMode type);
    void SetBootFile(const std::string& path);

    // Null when the folder is none.
    LFileSystemNode* AddFile(LFileSystemNode& folder, std::unique_ptr<LFileSystemNode> file);
    // The same; also when the folder lies in what is to be moved. Everything stays as it is then.
    LFileSystemNode* MoveFile(LFileSystemNode& file, LFileSystemNode& folder);
    void RenameFile(LFileSystemNode& file, std::string_view name);
    void RemoveFile(LFileSystemNode& file);
    void FollowRenamedFolder(const std::string& old_path, const std::string& path); // the files that lie in it
    // With their new paths. Their names on the disc follow, too, unless a person has given them others.
    void FollowRenamedFiles(const std::map<LFileSystemNode*, std::string>& paths);

    // Paths that nobody misses on the list: of what was taken off it, or made of it, as its image. When a file that was
    // taken off had changed last; else 0. The next card has photos of the same names.
    const std::map<std::string, time_t>& NotMissed() const { return m_not_missed; }
    void NoteNotMissed(const std::string& path, time_t changed = 0) { m_not_missed.insert_or_assign(path, changed); }
    void ForgetNotMissed(const std::string& path) { m_not_missed.erase(path); }

    // Files that have changed since they came onto the list, or that others have taken the place of. A reopened song
    // and a project know them only as they are now.
    const std::set<std::string>& ChangedFiles() const { return m_changed_files; }
    void NoteChangedFile(const std::string& path) { m_changed_files.insert(path); }

    // When each was touched of which a person has read that it isn't there. It is missed again once it has changed, or
    // with the next disc.
    const std::map<std::string, time_t>& ToldMissing() const { return m_told_missing; }
    void NoteToldMissing(const std::string& path, time_t touched) { m_told_missing.insert_or_assign(path, touched); }

    // Files that a disc of songs or films had no use for. A data disc made of it misses them until they are added.
    const std::set<std::string>& Unplayed() const { return m_unplayed; }
    void NoteUnplayed(const std::set<std::string>& paths) { m_unplayed.insert(paths.begin(), paths.end()); }

    void InsertTrack(size_t row, LAudioCDTrack track);
    void InsertFilm(size_t row, VideoTitleEntry film);
    void SetTrack(size_t row, LAudioCDTrack track);
    void SetMp3File(size_t row, std::shared_ptr<const Mp3File> file); // no change that a project would keep
    void SetFilm(size_t row, VideoTitleEntry film);                   // without chapters that players would miss
    void RenameRow(size_t row, std::string_view name);
    void MoveRow(size_t from, size_t to);
    void RemoveRow(size_t row);

    // The project that it is kept in; none until it was saved or opened.
    const ProjectFile& Project() const { return m_project; }
    const std::string& ProjectPath() const { return m_project.Path(); }
    void SetProject(ProjectFile project, bool has_changed = false);
    bool HasChanged() const; // also by what a person has chosen in the settings for this disc

    // Whether a person has put something together that isn't saved. What only scripts have added goes with the next
    // one.
    bool HasPersonsWork() const { return HasChanged() && !m_is_of_scripts && !m_content.IsEmpty(); }
    void LeaveToScripts() { m_is_of_scripts = true; } // until the next change

private:
    template<class Function, class... Arguments>
    void Tell(Function function, Arguments&&... arguments)
    {
        RecordChange();
        if (m_watcher)
            (m_watcher->*function)(std::forward<Arguments>(arguments)...);
    }

    void NoteRemovedWith(const LFileSystemNode& folder);
    void RecordChange()
    {
        m_has_changed = true;
        m_is_of_scripts = false;
    }

    CompilationWatcher* m_watcher;
    DiscContent m_content;
    std::map<std::string, time_t> m_not_missed;
    std::set<std::string> m_unplayed, m_changed_files;
    std::map<std::string, time_t> m_told_missing;
    ProjectFile m_project;
    std::string m_project_settings; // see disc_settings.h
    bool m_has_changed = false;
    bool m_is_of_scripts = false;
};

#pragma once

#include "compilation/project_file.h"
#include "foundation/xml/xml_node.h"

#include <ctime>
#include <map>
#include <string>
#include <vector>

// Where the files of a project are that lies elsewhere than it was saved. They may have come with it, or be where they
// were. What has their names beside it may also be an older backup of them, and what has them in the old place the next
// photos of a camera.
class MovedProject {
public:
    MovedProject(const LXmlNode& root, const std::string& path);

    // The folders beside the project that its files may be in, with those in the old place that they may be in, too:
    // nothing tells which of them are meant.
    const std::map<std::string, std::string>& UnclearFolders() const { return m_unclear; }
    bool IsSameDiscEitherWay() const { return !m_have_changed; }

    void FollowFiles(LXmlNode& root, bool takes_unclear) const;

private:
    enum class Place { Old, New, Unclear };
    struct File;
    struct Folder;

    std::string Move(const std::string& path) const; // to where it would be now
    bool HasRenamedFolder(const std::string& path) const;
    void FindWhenFilesCame(const std::vector<File>& files, time_t came);
    std::string FindFolderAbove(const std::string& path) const;
    bool CameWithProject(const File& file) const;
    void FindPlaces(const std::vector<File>& files);
    Place FindPlace(const File& file, const Folder& folder) const;
    Place FindPlaceByOthers(const std::string& path) const; // of what the project tells the path only

    std::vector<RenamedFolder> m_renamed; // above the project; of them only the path is another one
    std::string m_old_folder, m_folder;   // the outermost above it that differ
    std::string m_folder_of_project;
    bool m_is_copy = false;                // else it was moved
    time_t m_moved_at = 0;                 // when it isn't a copy
    time_t m_copied_since = 0;             // together with files; 0: alone, as far as anybody knows
    std::map<std::string, Place> m_places; // of its files, by their old paths
    std::map<std::string, std::string> m_unclear;
    bool m_have_changed = false; // the unclear ones
};

#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

// What the folders above a file keep when they are renamed, its own one first, with commas between them. Nothing stands
// there for one of which it isn't known.
std::string IdentifyFoldersAbove(const std::string& path);

struct RenamedFolder {
    std::string old_path;
    std::string path;
};

// The folders above a project that have another path than when it was saved, the innermost first. identities: theirs.
std::vector<RenamedFolder> FindRenamedFolders(
    const std::string& old_path, const std::string& identities, const std::string& path);

// A link on the desktop only leads to the project, which lies beside its files.
std::string FollowLinkToProject(const std::string& path);

// Where a compilation is kept, and how the file was when it was last read or written here.
class ProjectFile {
public:
    ProjectFile() = default; // none
    explicit ProjectFile(const std::string& path);

    const std::string& Path() const { return m_path; }
    bool WasReplaced() const; // by somebody else, since then
    bool HasMoved() const;    // with its folder, and another one has taken the place of that

    // The folders above it that were renamed since then, as far as this path leads through them. The outermost comes
    // first; the old paths of the others are those that they have after it.
    std::vector<RenamedFolder> FindRenamedFolders(const std::string& path) const;

private:
    std::string m_path;
    std::string m_folders; // above it, as IdentifyFoldersAbove tells them
    std::filesystem::file_time_type m_time;
    uintmax_t m_size = 0;
};

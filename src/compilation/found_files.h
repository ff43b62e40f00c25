#pragma once

#include "compilation/disc_types.h"
#include "foundation/files/file_state.h"
#include "foundation/person.h"
#include "foundation/xml/xml_node.h"

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

// Of a folder that files of a project lie in: how they are since it was saved.
struct FolderOfProject {
    int same = 0;
    int as_large = 0; // and written since then, or copied
    int others = 0;
    std::set<uint64_t> sizes = {};
    LListedFile file = {};  // one of them then
    std::string photo;      // or scan, or song, that isn't as it was
    bool has_older = false; // others that were written before the project was saved: nobody has edited these

    // Copies may have new times. But the next scans are as large as the last ones, and so are the photos of many a
    // camera.
    int CountOthers() const
    {
        const bool size_tells = sizes.size() * 2 > size_t(same + as_large + others);
        return size_tells ? others : others + as_large;
    }
    bool IsMostlyOthers() const { return CountOthers() * 2 > same + as_large + others; }
};

// What a project names, and what of it is still there.
struct FoundFiles {
    explicit FoundFiles(const LXmlNode& project);

    // Whether another file has the name of this entry's by now; then it counts as unusable.
    bool FindStranger(const LXmlNode& entry, const std::string& path, uint64_t size, const LListedFile& listed);
    void NoteFound(const LXmlNode& entry, const std::string& path, uint64_t size, const LListedFile& listed);

    int all = 0;
    int found = 0;
    std::vector<std::string> missing = {};  // of which nobody has told yet
    std::vector<std::string> unusable = {}; // the same, with the reasons
    std::set<std::string> lost_photos = {}; // behind the menu; others have their paths now
    std::set<const LXmlNode*> taken = {};   // files that are gone, and whose name another one of the project has
    std::set<uint64_t> ids = {};            // of all, as they were listed
    std::map<std::string, FolderOfProject> folders = {};
    std::vector<std::string> changed = {}; // since the project was saved

private:
    bool IsStranger(const LXmlNode& entry, const std::string& path, uint64_t size, const LListedFile& listed) const;
};

void TellHowManyWereFound(LPerson& person, const std::string& project, DiskType disk_type, const FoundFiles& files);

// Which folders may be others by now.
void TellOtherFolders(LPerson& person, const FoundFiles& files);

// text: with a place for the paths; nothing is told when there are none.
void TellChange(LPerson& person, const char* text, const std::vector<std::string>& paths);

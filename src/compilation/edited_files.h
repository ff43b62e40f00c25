#pragma once

#include "compilation/compilation.h"

#include <cstdint>
#include <map>
#include <set>
#include <string>

// Many editors write a new file in place of the old one. The list has to know it soon: the file may get another name
// next, and the next letter its old one.
class EditedFiles {
public:
    // paths: which files have got in a folder of the list.
    void Follow(Compilation& compilation, const std::set<std::string>& paths);

private:
    struct Edited;
    Edited FindEdited(const Compilation& compilation, const std::set<std::string>& paths);

    std::map<std::string, uint64_t> m_ids; // of the files that have got these paths since the program began
    std::set<uint64_t> m_old_versions;     // which a person may put back
};

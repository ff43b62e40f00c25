#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct ListedPath {
    std::string path;
    uint64_t id; // of the file that was meant, as LFindFileId tells it; 0: nobody knows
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
    std::string old_file = {}; // where that lies when another one has its name, and nothing tells which is meant
};

// Where the files of a list are now, in their order. They may have got other names in their folder, and others theirs.
std::vector<PathNow> FindPathsNow(const std::vector<ListedPath>& listed);

#pragma once

#include <cstdint>
#include <string>
#include <vector>

// One film of a video disc.
struct VideoTitleEntry {
    std::string path;
    uint64_t size = 0;                   // of the file
    std::vector<int64_t> chapters = {0}; // milliseconds from the film's beginning
};

#pragma once

#include <cstdint>
#include <string>

// One track of an audio CD or MP3 disc.
struct LAudioCDTrack {
    std::string path;
    std::string title;
    std::string artist;
    std::string genre;
    int64_t duration = 0; // milliseconds
    uint64_t size = 0;    // of the file
};

#pragma once

#include <cstdint>
#include <vector>

// What a playlist has to say of a clip, once that is written. Times are 45,000ths of a second on the clip's own clock.
struct BlurayClip {
    uint8_t video_format = 0;       // picture size and frame rate, as playlists and clip information code them
    uint32_t begin = 0;             // of its first picture
    uint32_t end = 0;               // of its last one
    std::vector<uint32_t> chapters; // the pictures that asked for a key frame, in their order
};

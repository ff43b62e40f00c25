#pragma once

#include <algorithm>
#include <cstdint>

// What is left of a run of pixels, wanted from one place to another, inside both pictures.
struct LOverlap {
    int32_t from = 0;
    int32_t to = 0;
    int32_t length = 0; // 0 when nothing is left

    LOverlap(int64_t from_start, int64_t from_size, int64_t to_start, int64_t to_size, int64_t wanted)
    {
        const int64_t begin = std::max({int64_t(0), -from_start, -to_start});
        const int64_t end = std::min({wanted, from_size - from_start, to_size - to_start});
        if (begin >= end)
            return;
        from = from_start + begin;
        to = to_start + begin;
        length = end - begin;
    }
};

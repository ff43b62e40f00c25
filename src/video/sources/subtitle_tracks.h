#pragma once

#include "foundation/containers/ptr.h"
#include "image/buffers/image_buffer.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// One subtitle, shown from start to end (milliseconds).
struct SubtitleItem {
    int64_t start = 0;
    int64_t end = 0;
    std::string text; // of styled text: order, layer, style, name, three margins, effect and text, with commas between
    std::shared_ptr<const LImageBuffer> image = nullptr; // with indexed colours; the tracks of clip and title share it
};

struct SubtitleTrack {
    enum Kind { kBitmap = 1, kText = 2, kStyledText = 3 };

    Kind kind = kBitmap;
    std::string language; // two letters
    std::string title;
    std::string header;                   // of styled text
    std::vector<SubtitleItem> items = {}; // in the order of their starts

    void AddItem(SubtitleItem item) // behind those that start at the same time
    {
        const auto later = std::upper_bound(items.begin(), items.end(), item.start,
            [](int64_t start, const SubtitleItem& other) { return start < other.start; });
        items.insert(later, std::move(item));
    }
};

// The subtitles of a film. Its title, the encoder's thread and the writer share them.
struct SubtitleTrackSet : LReferenceCounted {
    std::vector<SubtitleTrack> tracks;
};

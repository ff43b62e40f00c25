#pragma once

#include <cstdint>
#include <string>

namespace platform {
class View;
}

struct LTrashContent {
    int things = 0;     // that were thrown away, on all volumes
    uint64_t bytes = 0; // that they take on one of them
};

// Looks under a progress window. False when that was cancelled.
bool LMeasureTrash(platform::View* parent, const std::string& path_on_volume, LTrashContent& content);

// Deletes for good what the person has thrown away, on all volumes, under a progress window. False when something is
// left.
bool LEmptyTrash(platform::View* parent);

#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {
class View;
}

enum class LLowDiskSpaceAnswer { GiveUp = 0, TryAgain = 1, TryAgainAfterDeleting = 2, ChooseAnotherPlace = 3 };

// What to do when something doesn't fit on the volume of path: asks, and makes room in the way that the person has
// chosen. The caller then looks at the free space again. The second one doesn't offer another place.
LLowDiskSpaceAnswer LHandleLowDiskSpace(platform::View* parent, const std::string& path,
    std::string_view title = "Save Failed", std::string_view message = "Save failed due to insufficient free space.");
LLowDiskSpaceAnswer LHandleLowDiskSpaceNoRelocate(platform::View* parent, const std::string& path,
    std::string_view title = "Save Failed", std::string_view message = "Save failed due to insufficient free space.");

// The usual message, and how much more room the folder needs.
std::string LDescribeLowDiskSpace(const std::string& folder, uint64_t needed_bytes, uint64_t free_bytes);

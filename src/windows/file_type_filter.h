#pragma once

#include "platform/ui/file_panel.h"

#include <cstdint>
#include <string_view>
#include <vector>

// The kinds of files that a filter text names (see file_panels.h). A group below 0 becomes that of the default
// extension, or the first.
std::vector<platform::FileType> LParseFileTypeFilter(
    std::string_view filter, std::string_view default_extension, int32_t& group);

#pragma once

#include <cstdint>
#include <string>

namespace platform {
class View;
}

// Shows a film in a window of its own, until that is closed. The length is what is known of it already, in
// milliseconds; 0: the film tells.
void ShowVideoPreview(platform::View* parent, const std::string& path, int64_t length);

#pragma once

#include <string>

namespace platform {

class Window;

// What screen readers say of a window as it opens, when none of its labels tells them more.
void setSpokenText(Window& window, const std::string& text);

} // namespace platform

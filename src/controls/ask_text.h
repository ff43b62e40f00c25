#pragma once

#include <string>
#include <string_view>

namespace platform {
class View;
}

// Asks for one line of text, over the window of the given view. True when it ended with OK: the text is what was
// entered then. A help topic adds a Help button.
bool LAskText(std::string& text, std::string_view caption, platform::View* parent, std::string_view prompt,
    std::string_view help_topic = {}, std::string_view ok_title = "OK");

#pragma once

#include <string>
#include <string_view>

namespace platform {
class View;
}

// Gives a file to another of our programs that runs already. False when it doesn't run, or doesn't take the file: the
// caller then starts it with the file. With wait, a window of this title stays until the program has ended.
bool HandFileToRunningProgram(
    platform::View* parent, const std::string& program, const std::string& path, bool wait, std::string_view title);

#pragma once

#include "platform/base/child_process.h"

#include <string>

// Applications as the desktop knows them: files that end in .desktop, in the user's folders and in the system's.
namespace platform {

// The desktop entry with this file name or title, or else the program of this name in PATH. Empty when there is none.
std::string findApplication(const std::string& name);

// What the person calls the application.
std::string applicationTitle(const std::string& path);

// How to start the application with these files or addresses; path is a desktop entry or a program. Empty for an entry
// that can't be started.
Arguments applicationCommand(const std::string& path, const Arguments& files);

// What stands for a program in the key "Exec" of an entry. Empty when desktops wouldn't find it: they don't with a "%"
// in its path, even when it is doubled.
std::string entryCommandFor(const std::string& program);

} // namespace platform

#pragma once

#include <string>

// What the desktop does for other programs. Without a desktop these end at once.
namespace platform {

// Opens an address or a file with the application that the person has chosen for it. Returns at once; false when
// there is no desktop.
bool openWithDesktop(const std::string& address);

// Has the file manager show the file, selected in its folder, or at least open that folder. Returns at once.
bool showInFileManager(const std::string& path);

} // namespace platform

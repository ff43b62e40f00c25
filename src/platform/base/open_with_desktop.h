#pragma once

#include <functional>
#include <string>

// What the desktop does for other programs. Without a desktop these end at once.
namespace platform {

// Opens an address or a file with the application that the person has chosen for it. Returns at once; false when
// there is no desktop. When it turns out that no application opens it, `failed` is called on the main thread.
bool openWithDesktop(const std::string& address, std::function<void()> failed = {});

// Has the file manager show the file, selected in its folder, or at least open that folder. Answers in the same way.
bool showInFileManager(const std::string& path, std::function<void()> failed = {});

} // namespace platform

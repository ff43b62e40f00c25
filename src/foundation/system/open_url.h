#pragma once

#include <functional>
#include <string>
#include <string_view>

// Both hand over to the desktop and return at once. When nothing can open it, the person is told.

// Opens a web address (http:// may be missing), a file:// address or an absolute path with the person's own programs.
void LOpenURL(std::string_view text);

// Shows the file in the file manager, or for a folder the first file in it.
void LShowInFileManager(const std::string& path);

// How the person is told: called on the main thread with the address or path.
void LSetOpeningFailed(std::function<void(const std::string& address)> tell);

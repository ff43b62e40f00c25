#pragma once

#include <string>
#include <string_view>

// Both hand over to the desktop and return at once; without a desktop nothing happens.

// Opens a web address (http:// may be missing), a file:// address or an absolute path with the person's own programs.
void LOpenURL(std::string_view text);

// Shows the file in the file manager, or for a folder the first file in it.
void LShowInFileManager(const std::string& path);

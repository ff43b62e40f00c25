#pragma once

#include <string>

namespace platform {

// Of a file's content, as 64 small hexadecimal digits. Empty when it can't be read.
std::string sha256OfFile(const std::string& path);

} // namespace platform

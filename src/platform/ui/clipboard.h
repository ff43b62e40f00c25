/*
 * Lets code that includes no Qt headers put text on the clipboard.
 */
#pragma once

#include <string>

namespace platform {

void copyToClipboard(const std::string& text);

} // namespace platform

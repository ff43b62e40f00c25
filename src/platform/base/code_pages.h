#pragma once

#include <string>

namespace platform {

// The name under which iconv knows a Windows code page (1252: "CP1252"); empty when it doesn't know it.
std::string codePageName(int code_page);

} // namespace platform

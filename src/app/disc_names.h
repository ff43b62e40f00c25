#pragma once

#include <string>
#include <string_view>

// The name that new discs of this type get: the one given last, or one of ours. Audio CDs have none.
std::string GetDefaultDiscName(int disk_type);
void SetDefaultDiscName(int disk_type, std::string_view name);

inline constexpr size_t kLongestDiscName = 16; // characters
inline constexpr const char* kForbiddenInDiscNames =
    "The following characters are not allowed in the name:\n\\ / : * ? \" < > | . ; ^ , & + = [ ] % '.";

// Why the name cannot be used, as a sentence for the person; empty when it can.
std::string CheckDiscName(std::string_view name);

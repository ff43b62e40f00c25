#pragma once

#include "discrec/types/disk_type.h"

#include <string>
#include <string_view>

// The name that is proposed for new discs of this type: the one given last, or one of ours. Audio CDs have none. What a
// disc is called stands in its compilation.
std::string GetDefaultDiscName(DiskType disk_type);
void SetDefaultDiscName(DiskType disk_type, std::string_view name);
bool HaveSameDefaultDiscName(DiskType a, DiskType b); // as discs that differ in their file systems only

inline constexpr size_t kLongestDiscName = 16; // characters
inline constexpr const char* kForbiddenInDiscNames =
    "The following characters are not allowed in the name:\n\\ / : * ? \" < > | . ; ^ , & + = [ ] % '.";

// Why the name cannot be used, as a sentence for the person; empty when it can.
std::string CheckDiscName(std::string_view name);

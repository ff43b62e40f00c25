#pragma once

#include <string>

// Packed, nothing has a size, too, and so has an archive of a folder that isn't there.
bool HoldsNothing(const std::string& path);

// An export or an archive, too. They are never empty by intention.
bool IsEmptyDump(const std::string& path);

// Why a folder or a dump that a script has named would leave a backup without what belongs there. "": it may be as it
// is.
std::string FindReasonAgainstEmpty(const std::string& path);

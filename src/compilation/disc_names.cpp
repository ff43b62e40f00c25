/*
 * Default names for new discs are kept in the settings, under the key that the facts of a disc
 * type give. A type without a key has no default: reading gives an empty text, and storing does
 * nothing.
 */
#include "compilation/disc_names.h"

#include "discrec/drives/media_types.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/encodings.h"

#include <algorithm>

std::string GetDefaultDiscName(DiskType disk_type)
{
    const UsualDiscName& name = GetDiskTypeFacts(disk_type).usual_name;
    return name.key ? LSettings::GetString("Settings", name.key, name.ours) : std::string();
}

void SetDefaultDiscName(DiskType disk_type, std::string_view name)
{
    if (const char* const key = GetDiskTypeFacts(disk_type).usual_name.key)
        LSettings::SetString("Settings", key, name);
}

bool HaveSameDefaultDiscName(DiskType a, DiskType b)
{
    // Two types without a key count as the same, too.
    return GetDiskTypeFacts(a).usual_name.key == GetDiskTypeFacts(b).usual_name.key;
}

std::string CheckDiscName(std::string_view name)
{
    if (name.empty())
        return "The name must not be empty.";
    // Characters count here, not bytes: 16 letters of two bytes each pass with 32 bytes.
    if (LUTF8CharCount(name) > kLongestDiscName)
        return "The name must not be longer than 16 characters.";
    if (!std::all_of(name.begin(), name.end(), IsValidDiscLabelChar))
        return kForbiddenInDiscNames;
    return {};
}

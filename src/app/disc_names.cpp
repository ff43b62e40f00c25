/*
 * Ties each disc type to a settings key and a fallback name, so that reading and writing the
 * default disc name share one lookup and cannot drift apart. A separate check tells why a given
 * name is refused; the setter does not call it, so callers must check first.
 */
#include "app/disc_names.h"

#include "discrec/driver/media_types.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/encodings.h"

#include <algorithm>

struct NameSetting {
    const char* key;
    const char* otherwise;
};

static NameSetting SettingOf(int disk_type)
{
    if (disk_type == kVideoDvd)
        return {"VideoDVD", "DVDVideo"};
    if (disk_type == kVideoBluRay)
        return {"VideoBD", "BDVideo"};
    if (disk_type == kMp3Cd)
        return {"MP3CD", "CDMP3"};
    if (disk_type == kMp3Dvd)
        return {"MP3DVD", "DVDMP3"};
    // Only numbers in the data range may go on to the class lookup; others get a null key, which
    // makes the getter return an empty string and the setter do nothing.
    if (disk_type < kDataCd || disk_type > kDataBluRayHybrid)
        return {};
    switch (GetDiskTypeClass(disk_type)) {
    case DiscClass::Cd:
        return {"DataCD", "CDData"};
    case DiscClass::Dvd:
        return {"DataDVD", "DVDData"};
    case DiscClass::BluRay:
        return {"DataBD", "BDData"};
    case DiscClass::HdDvd:
        break;
    }
    return {};
}

std::string GetDefaultDiscName(int disk_type)
{
    const NameSetting setting = SettingOf(disk_type);
    return setting.key ? LSettings::GetString("Settings", setting.key, setting.otherwise) : std::string();
}

void SetDefaultDiscName(int disk_type, std::string_view name)
{
    if (const NameSetting setting = SettingOf(disk_type); setting.key)
        LSettings::SetString("Settings", setting.key, name);
}

std::string CheckDiscName(std::string_view name)
{
    if (name.empty())
        return "The name must not be empty.";
    // Counts characters, not bytes: 16 umlauts take 32 bytes in UTF-8 and still pass.
    if (LUTF8CharCount(name) > kLongestDiscName)
        return "The name must not be longer than 16 characters.";
    if (!std::all_of(name.begin(), name.end(), IsValidDiscLabelChar))
        return kForbiddenInDiscNames;
    return {};
}

#include "compilation/disc_names.h"

#include "discrec/driver/media_types.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/encodings.h"

#include <algorithm>

struct NameSetting {
    const char* key;
    const char* otherwise;
};

static NameSetting SettingOf(DiskType disk_type)
{
    switch (disk_type) {
    case kAudioCd:
    case kDiscImage:
        return {};
    case kVideoDvd:
        return {"VideoDVD", "DVDVideo"};
    case kVideoBluRay:
        return {"VideoBD", "BDVideo"};
    case kMp3Cd:
        return {"MP3CD", "CDMP3"};
    case kMp3Dvd:
        return {"MP3DVD", "DVDMP3"};
    default:
        static constexpr NameSetting kOfData[] = {
            {"DataCD", "CDData"}, {"DataDVD", "DVDData"}, {"DataHDDVD", "HDDVDData"}, {"DataBD", "BDData"}};
        return kOfData[int(GetDiskTypeClass(disk_type))];
    }
}

std::string GetDefaultDiscName(DiskType disk_type)
{
    const NameSetting setting = SettingOf(disk_type);
    return setting.key ? LSettings::GetString("Settings", setting.key, setting.otherwise) : std::string();
}

void SetDefaultDiscName(DiskType disk_type, std::string_view name)
{
    if (const NameSetting setting = SettingOf(disk_type); setting.key)
        LSettings::SetString("Settings", setting.key, name);
}

bool HaveSameDefaultDiscName(DiskType a, DiskType b)
{
    return SettingOf(a).key == SettingOf(b).key;
}

std::string CheckDiscName(std::string_view name)
{
    if (name.empty())
        return "The name must not be empty.";
    if (LUTF8CharCount(name) > kLongestDiscName)
        return "The name must not be longer than 16 characters.";
    if (!std::all_of(name.begin(), name.end(), IsValidDiscLabelChar))
        return kForbiddenInDiscNames;
    return {};
}

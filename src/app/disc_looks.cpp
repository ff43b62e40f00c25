/*
 * Keeps one row for each kind of disc the person can choose, and finds the row for a disk type.
 * DiscLooks gives the whole table for filling lists, in the order shown. Rows are static, so
 * pointers to them stay valid and nobody frees them.
 */
#include "app/disc_looks.h"

#include "app/commands.h"

#include <algorithm>
#include <iterator>

static constexpr DiscLook kLooks[] = {
    {kAudioCd, kMakeAudioCd, "Audio CD", "Burn a standard audio CD playable in a stereo/CD Player"},
    {kMp3Cd, kMakeMp3Cd, "MP3 CD", "Burn a CD of MP3 audio files playable on a device supporting MP3 playback."},
    {kMp3Dvd, kMakeMp3Dvd, "MP3 DVD", "Burn a DVD of MP3 audio files playable on a device supporting MP3 playback."},
    {kDataCd, kMakeDataCd, "Data CD",
        "Burn a data CD for files readable on a PC. You can also create a MP3 CD this way"},
    {kVideoDvd, kMakeVideoDvd, "Video DVD",
        "Burn a video DVD for a movie playable on a standalone DVD player. This does not author the video files"},
    {kDataDvd, kMakeDataDvd, "Data DVD",
        "Burn a data DVD for files readable on a PC or even a DVD Player. This does not create DVD Videos"},
    {kVideoBluRay, kMakeVideoBluRay, "Video Blu-ray (BD)",
        "Burn a video Blu-ray for a movie playable on a standalone Blu-ray player."},
    {kDataBluRay, kMakeDataBluRay, "Data Blu-ray (BD)",
        "Burn a data Blu-ray for files readable on a PC or a Blu-ray Player."},
};

std::span<const DiscLook> DiscLooks()
{
    return kLooks;
}

// The table has data discs with ISO+Joliet only, so any other file system is exchanged for it
// first, with the class of disc kept: a UDF data DVD finds the row "Data DVD". A type without a
// row gives null, which callers must expect.
const DiscLook* FindDiscLook(DiskType type)
{
    if (GetDiscFamily(type) == DiscFamily::Data)
        type = GetDataType(GetDiskTypeClass(type), DataFileSystem::IsoJoliet);
    const auto found = std::ranges::find(kLooks, type, &DiscLook::type);
    return found == std::end(kLooks) ? nullptr : found;
}

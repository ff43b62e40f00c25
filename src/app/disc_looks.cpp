#include "app/disc_looks.h"

#include "app/commands.h"

#include <algorithm>
#include <iterator>

static constexpr DiscLook kLooks[] = {
    {kAudioCd, kMakeAudioCd, "Burn Audio CD", "Burn to Audio CD", "Audio CD",
        "Burn a standard audio CD playable in a stereo/CD Player"},
    {kMp3Cd, kMakeMp3Cd, "Burn MP3 CD", "Burn to MP3 CD or Create an Image File", "MP3 CD",
        "Burn a CD of MP3 audio files playable on a device supporting MP3 playback."},
    {kMp3Dvd, kMakeMp3Dvd, "Burn MP3 DVD", "Burn to MP3 DVD or Create an Image File", "MP3 DVD",
        "Burn a DVD of MP3 audio files playable on a device supporting MP3 playback."},
    {kDataCd, kMakeDataCd, "Burn Data CD", "Burn Data CD or Create an Image File", "Data CD",
        "Burn a data CD for files readable on a PC. You can also create a MP3 CD this way"},
    {kVideoDvd, kMakeVideoDvd, "Burn Video DVD", "Burn Video DVD or Create an Image File", "Video DVD",
        "Burn a video DVD for a movie playable on a standalone DVD player. This does not author the video files"},
    {kDataDvd, kMakeDataDvd, "Burn Data DVD", "Burn Data DVD or Create an Image File", "Data DVD",
        "Burn a data DVD for files readable on a PC or even a DVD Player. This does not create DVD Videos"},
    {kVideoBluRay, kMakeVideoBluRay, "Burn Video Blu-ray", "Burn Video Blu-ray or Create an Image File",
        "Video Blu-ray (BD)", "Burn a video Blu-ray for a movie playable on a standalone Blu-ray player."},
    {kDataBluRay, kMakeDataBluRay, "Burn Data Blu-ray", "Burn Data Blu-ray or Create an Image File",
        "Data Blu-ray (BD)", "Burn a data Blu-ray for files readable on a PC or a Blu-ray Player."},
    // What isn't offered comes last.
    {kDataHdDvd, 0, "Burn Data HD DVD", "Burn Data HD DVD or Create an Image File", nullptr, nullptr},
};

std::span<const DiscLook> DiscLooks()
{
    return kLooks;
}

std::span<const DiscLook> OfferedNewDiscs()
{
    return {kLooks, std::ranges::find(kLooks, nullptr, &DiscLook::new_disc_text)};
}

const DiscLook& GetDiscLook(DiskType type)
{
    if (GetDiscFamily(type) == DiscFamily::Data)
        type = GetDataType(GetDiskTypeClass(type), DataFileSystem::IsoJoliet);
    const auto found = std::ranges::find(kLooks, type, &DiscLook::type);
    return found == std::end(kLooks) ? kLooks[0] : *found;
}

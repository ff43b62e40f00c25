#pragma once

#include "app/commands.h"
#include "discrec/types/disk_type.h"

#include <algorithm>
#include <iterator>

// What the window offers for a disc. Lists and dialogs are filled from these tables, and a row that the menu or the
// toolbar lacks doesn't compile.

// Data discs of all file systems look alike.
struct DiscLook {
    DiskType type;   // of data discs the one with ISO 9660
    int32_t command; // of the menu item and the toolbar button
    const char* title;
    const char* tip; // in the dialog for a new disc
};

inline constexpr DiscLook kDiscLooks[] = {
    {kAudioCd, kMakeAudioCd, "Audio CD", "Burn a standard audio CD playable in a stereo/CD Player"},
    {kMp3Cd, kMakeMp3Cd, "MP3 CD", "Burn a CD of MP3 audio files playable on a device supporting MP3 playback."},
    {kMp3Dvd, kMakeMp3Dvd, "MP3 DVD", "Burn a DVD of MP3 audio files playable on a device supporting MP3 playback."},
    {kDataCd, kMakeDataCd, "Data CD",
        "Burn a data CD for files readable on a PC. You can also create a MP3 CD this way"},
    {kVideoDvd, kMakeVideoDvd, "Video DVD", "Burn a video DVD for a movie playable on a standalone DVD player."},
    {kDataDvd, kMakeDataDvd, "Data DVD",
        "Burn a data DVD for files readable on a PC or even a DVD Player. This does not create DVD Videos"},
    {kVideoBluRay, kMakeVideoBluRay, "Video Blu-ray (BD)",
        "Burn a video Blu-ray for a movie playable on a standalone Blu-ray player."},
    {kDataBluRay, kMakeDataBluRay, "Data Blu-ray (BD)",
        "Burn a data Blu-ray for files readable on a PC or a Blu-ray Player."},
};

// Null: only command lines and projects know it.
inline const DiscLook* FindDiscLook(DiskType type)
{
    if (GetDiscFamily(type) == DiscFamily::Data)
        type = GetDataType(GetDiskTypeClass(type), DataFileSystem::IsoJoliet);
    const auto found = std::ranges::find(kDiscLooks, type, &DiscLook::type);
    return found == std::end(kDiscLooks) ? nullptr : found;
}

struct FileSystemLook {
    DataFileSystem file_system;
    const char* title;
    const char* tip;
};

inline constexpr FileSystemLook kFileSystemLooks[] = {
    {DataFileSystem::IsoJoliet, "ISO+Joliet", "Use an ISO+Joliet Filesystem"},
    {DataFileSystem::Hybrid, "Hybrid", "Use an Hybrid UDF + ISO+Joliet Filesystem"},
    {DataFileSystem::Udf, "UDF", "Use a UDF Filesystem"},
};

// The television's shape, for films.
inline constexpr const char* kStandardTv = "Standard TV (4:3)";
inline constexpr const char* kWidescreenTv = "Widescreen TV (16:9)";

// How loud songs can be made. Other levels are possible, and have no row.
struct NormalizeLook {
    int percent;
    int32_t command; // of the menu item
    const char* title;
};

inline constexpr NormalizeLook kNormalizeLooks[] = {
    {0, kNormalizeOff, "Disabled"},
    {80, kNormalize80, "80%"},
    {90, kNormalize90, "90%"},
    {95, kNormalize95, "95%"},
    {100, kNormalize100, "100%"},
};

#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// What a compilation is to become. The numbers stand in settings and projects: a new type takes one that was never
// used.
enum DiskType : int {
    kAudioCd = 0,
    kVideoDvd = 1,
    kVideoBluRay = 2,
    kDataCd = 3,
    kDataCdUdf = 5,
    kDataCdHybrid = 6,
    kDataDvd = 7,
    kDataDvdUdf = 9,
    kDataDvdHybrid = 11,
    kDataHdDvd = 12,
    kDataHdDvdUdf = 13,
    kDataHdDvdHybrid = 15,
    kDataBluRay = 16,
    kDataBluRayUdf = 17,
    kDataBluRayHybrid = 19,
    kDiscImage = 20, // an image file that goes to a disc of any kind
    kMp3Cd = 25,
    kMp3Dvd = 26,
};
inline constexpr int kDiskTypeNumbers = 28; // larger ones are no project of ours

enum class DiscFamily { Audio, Video, Data };
enum class DiscClass { Cd = 0, Dvd = 1, HdDvd = 2, BluRay = 3 };
enum class DataFileSystem : int32_t { IsoJoliet, Hybrid, Udf };

// The file systems of a disc, and how it is written.
struct DiscFormat {
    bool iso9660 = false;
    bool joliet = false;
    unsigned udf_revision = 0;   // 0x102, 0x250 or none
    bool is_dvd_video = false;   // players look for the files of VIDEO_TS at fixed places
    bool is_bluray_video = false;
    uint32_t file_alignment = 1; // in sectors
    uint32_t write_unit = 1;     // sectors that the drive writes at once; the image ends with a whole unit
};

// The name that is proposed for a new disc: the one given last, under this key of the settings, or ours.
struct UsualDiscName {
    const char* key = nullptr;
    const char* ours = "";
};

// What there is to know of a disc type: a new one is a row of the table in disk_type.cpp. The window offers those that
// have a row in app/disc_looks.h.
struct DiskTypeFacts {
    DiskType type;
    const char* name;             // for the person; of data discs that of the disc
    std::string_view keywords[2]; // of the command line
    const char* kind;             // of counters: "audio", "video", "data", "mp3" or "null"
    DiscFamily family;
    DiscClass disc;
    DataFileSystem file_system; // of data discs, as the person chooses it
    DiscFormat format;
    UsualDiscName usual_name = {}; // none for audio CDs
};

const DiskTypeFacts& GetDiskTypeFacts(DiskType type);

// By the number of a setting or a project. A few numbers between those of data discs were never used: they count as ISO
// discs of the kind. Nothing for one that is no compilation's.
std::optional<DiskType> FindDiskType(int64_t number);
std::optional<DiskType> FindDiskTypeByKeyword(std::string_view keyword); // in lower case
DiskType GetDataType(DiscClass disc, DataFileSystem file_system);

inline DiscFamily GetDiscFamily(DiskType type)
{
    return GetDiskTypeFacts(type).family;
}
inline DiscClass GetDiskTypeClass(DiskType type)
{
    return GetDiskTypeFacts(type).disc;
}
inline const DiscFormat& GetDiscFormat(DiskType type)
{
    return GetDiskTypeFacts(type).format;
}
inline const char* GetDiskTypeName(DiskType type)
{
    return GetDiskTypeFacts(type).name;
}
std::string GetBurnTitle(DiskType type); // "Burn Data DVD"

// What is known of the discs themselves.
struct DiscClassFacts {
    const char* name;
    uint32_t blocks;             // of the discs that are sold
    uint32_t dual_layer_blocks;  // that each of those with two layers holds; 0: there are none
    int likely_megabytes;        // an image beyond this will hardly fit one
    double single_speed;         // in thousands of bytes a second
    std::span<const int> speeds; // that drives and discs are sold with, as multiples of it
};
const DiscClassFacts& GetDiscClassFacts(DiscClass disc);

// Of a CD.
inline constexpr size_t kMostTracks = 99;
inline constexpr int64_t kShortestTrack = 300; // blocks, or 4 seconds: players skip shorter ones, or stop there

// Of an ISO 9660 file system with Joliet.
inline constexpr uint64_t kLargestIsoFile = 0xffffffff;
inline constexpr size_t kLongestJolietName = 64; // in units of UTF-16

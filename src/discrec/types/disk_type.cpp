#include "discrec/types/disk_type.h"

#include <algorithm>
#include <iterator>

namespace {

using enum DiscFamily;
using enum DiscClass;
using enum DataFileSystem;

constexpr DiskTypeFacts kTypes[] = {
    {kAudioCd, "Audio CD", {"audio"}, "audio", Audio, Cd, IsoJoliet},
    {kVideoDvd, "Video DVD", {"videodvd"}, "video", Video, Dvd, IsoJoliet},
    {kVideoBluRay, "Video Blu-ray", {"videobluray"}, "video", Video, BluRay, IsoJoliet},
    {kDataCd, "CD", {"datacd"}, "data", Data, Cd, IsoJoliet},
    {kDataCdUdf, "CD", {}, "data", Data, Cd, Udf},
    {kDataCdHybrid, "CD", {}, "data", Data, Cd, Hybrid},
    {kDataDvd, "DVD", {"datadvd", "dvd"}, "data", Data, Dvd, IsoJoliet},
    {kDataDvdUdf, "DVD", {"udfdvd"}, "data", Data, Dvd, Udf},
    {kDataDvdHybrid, "DVD", {}, "data", Data, Dvd, Hybrid},
    {kDataHdDvd, "HD DVD", {"datahddvd", "hddvd"}, "data", Data, HdDvd, IsoJoliet},
    {kDataHdDvdUdf, "HD DVD", {"udfhddvd"}, "data", Data, HdDvd, Udf},
    {kDataHdDvdHybrid, "HD DVD", {}, "data", Data, HdDvd, Hybrid},
    {kDataBluRay, "Blu-ray", {"databluray", "bluray"}, "data", Data, BluRay, IsoJoliet},
    {kDataBluRayUdf, "Blu-ray", {"udfbluray"}, "data", Data, BluRay, Udf},
    {kDataBluRayHybrid, "Blu-ray", {}, "data", Data, BluRay, Hybrid},
    {kDiscImage, "ISO Image", {}, "null", Data, Cd, IsoJoliet},
    {kMp3Cd, "MP3 CD", {}, "mp3", Audio, Cd, IsoJoliet},
    {kMp3Dvd, "MP3 DVD", {}, "mp3", Audio, Dvd, IsoJoliet},
};

constexpr DiscClassFacts kClasses[] = {
    {"CD", 358400, 798}, {"DVD", 2294920, 4482}, {"HD DVD", 4150389, 15360}, {"Blu-ray", 12207030, 25600}};

} // namespace

const DiskTypeFacts& GetDiskTypeFacts(DiskType type)
{
    return *std::ranges::find(kTypes, type, &DiskTypeFacts::type);
}

std::optional<DiskType> FindDiskType(int64_t number)
{
    if (number < 0 || number == kDiscImage)
        return std::nullopt;
    const auto found = std::ranges::find_if(kTypes, [number](const DiskTypeFacts& row) { return row.type >= number; });
    if (found == std::end(kTypes) || (found->type != number && found->family != DiscFamily::Data))
        return std::nullopt;
    return found->type == number ? found->type : GetDataType(found->disc, IsoJoliet);
}

std::optional<DiskType> FindDiskTypeByKeyword(std::string_view keyword)
{
    const auto found = std::ranges::find_if(kTypes, [keyword](const DiskTypeFacts& row) {
        return !keyword.empty() && std::ranges::find(row.keywords, keyword) != std::end(row.keywords);
    });
    return found == std::end(kTypes) ? std::nullopt : std::optional(found->type);
}

DiskType GetDataType(DiscClass disc, DataFileSystem file_system)
{
    return std::ranges::find_if(kTypes, [=](const DiskTypeFacts& row) {
        return row.family == DiscFamily::Data && row.disc == disc && row.file_system == file_system;
    })->type;
}

const DiscClassFacts& GetDiscClassFacts(DiscClass disc)
{
    return kClasses[int(disc)];
}

/*
 * Keeps the facts about types and classes of discs in constant tables and answers lookups from
 * them. A row of kTypes joins a type to its family, its class and the format of its image, and the
 * class leads on to a row of kClasses. The lookups search kTypes from the top, so they depend on
 * the order of its rows; checks at compile time guard that order and the combinations that
 * GetDataType counts on.
 */
#include "discrec/types/disk_type.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace {

using enum DiscFamily;
using enum DiscClass;
using enum DataFileSystem;

// In sectors: 16 are one block of error correction on a DVD, 32 one cluster on a Blu-ray disc.
constexpr uint32_t kCdUnit = 1, kDvdUnit = 16, kBluRayUnit = 32;

constexpr DiscFormat Iso(uint32_t write_unit)
{
    return {.iso9660 = true, .joliet = true, .write_unit = write_unit};
}

// Fields that aren't named keep their defaults, so ISO 9660 and Joliet aren't asked for here.
constexpr DiscFormat UdfOnly(unsigned revision, uint32_t write_unit)
{
    return {.udf_revision = revision, .write_unit = write_unit};
}

// The UDF beside ISO 9660 has revision 1.02 on every class of disc, even where the type with UDF
// alone has 2.50.
constexpr DiscFormat Both(uint32_t write_unit)
{
    return {.iso9660 = true, .joliet = true, .udf_revision = 0x102, .write_unit = write_unit};
}

constexpr DiscFormat kDvdVideo = {.iso9660 = true, .udf_revision = 0x102, .is_dvd_video = true, .write_unit = kDvdUnit};
constexpr DiscFormat kBluRayVideo = {
    .udf_revision = 0x250, .is_bluray_video = true, .file_alignment = kBluRayUnit, .write_unit = kBluRayUnit};

// Data discs that differ in their file systems only share one.
constexpr UsualDiscName kCdName = {"DataCD", "CDData"};
constexpr UsualDiscName kDvdName = {"DataDVD", "DVDData"};
constexpr UsualDiscName kHdDvdName = {"DataHDDVD", "HDDVDData"};
constexpr UsualDiscName kBluRayName = {"DataBD", "BDData"};

// The first row also stands in for types that aren't found. A new row goes where its number
// belongs, and a data class needs all three of its file systems.
constexpr DiskTypeFacts kTypes[] = {
    {kAudioCd, "Audio CD", {"audio"}, "audio", Audio, Cd, IsoJoliet, Iso(kCdUnit)},
    {kVideoDvd, "Video DVD", {"videodvd"}, "video", Video, Dvd, IsoJoliet, kDvdVideo, {"VideoDVD", "DVDVideo"}},
    {kVideoBluRay, "Video Blu-ray", {"videobluray"}, "video", Video, BluRay, IsoJoliet, kBluRayVideo,
        {"VideoBD", "BDVideo"}},
    {kDataCd, "CD", {"datacd"}, "data", Data, Cd, IsoJoliet, Iso(kCdUnit), kCdName},
    {kDataCdUdf, "CD", {}, "data", Data, Cd, Udf, UdfOnly(0x102, kCdUnit), kCdName},
    {kDataCdHybrid, "CD", {}, "data", Data, Cd, Hybrid, Both(kCdUnit), kCdName},
    {kDataDvd, "DVD", {"datadvd", "dvd"}, "data", Data, Dvd, IsoJoliet, Iso(kDvdUnit), kDvdName},
    {kDataDvdUdf, "DVD", {"udfdvd"}, "data", Data, Dvd, Udf, UdfOnly(0x102, kDvdUnit), kDvdName},
    {kDataDvdHybrid, "DVD", {}, "data", Data, Dvd, Hybrid, Both(kDvdUnit), kDvdName},
    {kDataHdDvd, "HD DVD", {"datahddvd", "hddvd"}, "data", Data, HdDvd, IsoJoliet, Iso(kDvdUnit), kHdDvdName},
    {kDataHdDvdUdf, "HD DVD", {"udfhddvd"}, "data", Data, HdDvd, Udf, UdfOnly(0x250, kBluRayUnit), kHdDvdName},
    {kDataHdDvdHybrid, "HD DVD", {}, "data", Data, HdDvd, Hybrid, Both(kDvdUnit), kHdDvdName},
    {kDataBluRay, "Blu-ray", {"databluray", "bluray"}, "data", Data, BluRay, IsoJoliet, Iso(kBluRayUnit), kBluRayName},
    {kDataBluRayUdf, "Blu-ray", {"udfbluray"}, "data", Data, BluRay, Udf, UdfOnly(0x250, kBluRayUnit), kBluRayName},
    {kDataBluRayHybrid, "Blu-ray", {}, "data", Data, BluRay, Hybrid, Both(kBluRayUnit), kBluRayName},
    {kDiscImage, "ISO Image", {}, "null", Data, Cd, IsoJoliet, Iso(kCdUnit)},
    {kMp3Cd, "MP3 CD", {}, "mp3", Audio, Cd, IsoJoliet, Iso(kCdUnit), {"MP3CD", "CDMP3"}},
    {kMp3Dvd, "MP3 DVD", {}, "mp3", Audio, Dvd, IsoJoliet, Iso(kDvdUnit), {"MP3DVD", "DVDMP3"}},
};

// Counts the data rows that share the class of the given one. The disc image is left out, since it
// is a data row for CD with IsoJoliet too and would make that count 2.
constexpr bool HasEachFileSystemOnce(const DiskTypeFacts& disc)
{
    return std::ranges::all_of(std::to_array({IsoJoliet, Hybrid, Udf}), [&disc](DataFileSystem file_system) {
        return 1 == std::ranges::count_if(kTypes, [&](const DiskTypeFacts& row) {
            return row.family == Data && row.disc == disc.disc && row.file_system == file_system &&
                   row.type != kDiscImage;
        });
    });
}

// FindDiskType takes the first row whose number isn't smaller, which is the nearest one only while
// the rows are sorted.
static_assert(
    std::ranges::is_sorted(kTypes, {}, &DiskTypeFacts::type), "The rows stand in the order of their numbers.");
static_assert(std::rbegin(kTypes)->type < kDiskTypeNumbers, "Projects with the new number would be refused.");
static_assert(std::ranges::all_of(kTypes, HasEachFileSystemOnce),
    "The person chooses a class of data discs, and one of three file systems: together they name the type.");

// Fastest first, as in the other two lists.
constexpr int kCdSpeeds[] = {52, 48, 40, 32, 24, 16, 10, 8, 4, 2};
constexpr int kDvdSpeeds[] = {18, 16, 12, 8, 6, 4, 2, 1};
constexpr int kBluRaySpeeds[] = {16, 14, 12, 10, 8, 6, 4, 2, 1};

// GetDiscClassFacts uses the class as an index, so the rows must stand in the order of DiscClass.
// The check below finds a missing row at the end, but not two that are swapped.
constexpr DiscClassFacts kClasses[] = {
    {"CD", 358400, 0, 798, 176.4, kCdSpeeds},
    {"DVD", 2294920, 4171712, 4482, 1385, kDvdSpeeds},
    {"HD DVD", 4150389, 0, 15360, 1385, kDvdSpeeds},
    {"Blu-ray", 12207030, 23652352, 25600, 4495.5, kBluRaySpeeds},
};

static_assert(
    std::ranges::all_of(kTypes, [](const DiskTypeFacts& row) { return size_t(row.disc) < std::size(kClasses); }),
    "A new class of discs has a row here.");

} // namespace

// An unknown type gets the facts of the audio CD instead of an error. The reference stays valid,
// as the table is constant and static.
const DiskTypeFacts& GetDiskTypeFacts(DiskType type)
{
    const auto found = std::ranges::find(kTypes, type, &DiskTypeFacts::type);
    return found == std::end(kTypes) ? kTypes[0] : *found;
}

// Accepts the number of a row, except that of the disc image. A number without a row is judged by
// the next row after it: if that is a data disc, the answer is the ISO 9660 and Joliet type of the
// same class, so one just below kDataDvd, if no row has it, becomes kDataDvd. Before an audio or
// video row, or behind the last one, there is no answer.
std::optional<DiskType> FindDiskType(int64_t number)
{
    if (number < 0 || number == kDiscImage)
        return std::nullopt;
    const auto found = std::ranges::find_if(kTypes, [number](const DiskTypeFacts& row) { return row.type >= number; });
    if (found == std::end(kTypes) || (found->type != number && found->family != DiscFamily::Data))
        return std::nullopt;
    return found->type == number ? found->type : GetDataType(found->disc, IsoJoliet);
}

// The whole keyword must match, in the same case. An empty one finds nothing, even in rows that
// have no keywords.
std::optional<DiskType> FindDiskTypeByKeyword(std::string_view keyword)
{
    const auto found = std::ranges::find_if(kTypes, [keyword](const DiskTypeFacts& row) {
        return !keyword.empty() && std::ranges::find(row.keywords, keyword) != std::end(row.keywords);
    });
    return found == std::end(kTypes) ? std::nullopt : std::optional(found->type);
}

// The result is used without a check for the end, which HasEachFileSystemOnce allows for the
// classes in the table. For a CD with IsoJoliet the disc image would match as well, but kDataCd
// stands before it.
DiskType GetDataType(DiscClass disc, DataFileSystem file_system)
{
    return std::ranges::find_if(kTypes, [=](const DiskTypeFacts& row) {
        return row.family == DiscFamily::Data && row.disc == disc && row.file_system == file_system;
    })->type;
}

// Data rows such as "DVD" don't say in their names that they are for data, while "Audio CD" says
// what it is for; so the word is added for that family.
std::string GetBurnTitle(DiskType type)
{
    const std::string title = GetDiscFamily(type) == DiscFamily::Data ? "Burn Data " : "Burn ";
    return title + GetDiskTypeName(type);
}

// There is no check of the range: the class must be one that has a row.
const DiscClassFacts& GetDiscClassFacts(DiscClass disc)
{
    return kClasses[int(disc)];
}

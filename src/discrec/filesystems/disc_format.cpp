#include "discrec/filesystems/disc_format.h"

namespace {

constexpr uint32_t kCd = 1;
constexpr uint32_t kDvd = 16;
constexpr uint32_t kBluRay = 32;

constexpr DiscFormat IsoAndJoliet(uint32_t write_unit)
{
    return {.iso9660 = true, .joliet = true, .write_unit = write_unit};
}

constexpr DiscFormat Udf(unsigned revision, uint32_t write_unit)
{
    return {.udf_revision = revision, .write_unit = write_unit};
}

constexpr DiscFormat Hybrid(uint32_t write_unit)
{
    return {.iso9660 = true, .joliet = true, .udf_revision = 0x102, .write_unit = write_unit};
}

} // namespace

DiscFormat GetDiscFormat(int disc_type)
{
    switch (disc_type) {
    case 1: // DVD-Video
        return {.iso9660 = true, .udf_revision = 0x102, .is_dvd_video = true, .write_unit = kDvd};
    case 2: // Blu-ray video
        return {.udf_revision = 0x250, .file_alignment = kBluRay, .write_unit = kBluRay};
    case 5:
        return Udf(0x102, kCd);
    case 6:
        return Hybrid(kCd);
    case 7:
    case 12:
    case 26:
        return IsoAndJoliet(kDvd);
    case 9:
        return Udf(0x102, kDvd);
    case 11:
    case 15:
        return Hybrid(kDvd);
    case 13:
        return Udf(0x250, kBluRay);
    case 16:
        return IsoAndJoliet(kBluRay);
    case 17:
        return Udf(0x250, kBluRay);
    case 19:
        return Hybrid(kBluRay);
    default:
        return IsoAndJoliet(kCd);
    }
}

#include "discrec/drives/media_types.h"

#include "foundation/texts/format.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <ranges>

namespace {

using enum MediaType;
using enum DiscClass;
using enum platform::DiscProfile;

enum class Use { ReadOnly, WriteOnce, Rewritable };
using enum Use;

struct Media {
    MediaType type;
    const char* key;
    std::optional<DiscClass> disc = {};
    Use use = ReadOnly;
};

constexpr Media kMedia[] = {
    {NoDisc, "none"}, // and what nobody knows
    {CdR, "cdr", Cd, WriteOnce},
    {CdRw, "cdrw", Cd, Rewritable},
    {CdRom, "cdrom", Cd},
    {DvdR, "dvdr", Dvd, WriteOnce},
    {DvdRw, "dvdrw", Dvd, Rewritable},
    {DvdRDualLayer, "dvdrdl", Dvd, WriteOnce},
    {DvdPlusR, "dvdplusr", Dvd, WriteOnce},
    {DvdPlusRDualLayer, "dvdplusrdl", Dvd, WriteOnce},
    {DvdPlusRw, "dvdplusrw", Dvd, Rewritable},
    {DvdPlusRwDualLayer, "dvdplusrwdl", Dvd, Rewritable},
    {DvdRam, "dvdram", Dvd, Rewritable},
    {DvdRom, "dvdrom", Dvd},
    {HdDvdRom, "hddvdrom", HdDvd},
    {HdDvdR, "hddvdr", HdDvd, WriteOnce},
    {HdDvdRam, "hddvdram", HdDvd, WriteOnce}, // is never erased here
    {BdRom, "bdrom", BluRay},
    {BdR, "bdr", BluRay, WriteOnce},
    {BdRe, "bdre", BluRay, Rewritable},
    {ImageFile, "image"},
};

// Without a default: the compiler names a new profile that is forgotten here.
constexpr MediaType FindMediaType(platform::DiscProfile profile)
{
    switch (profile) {
    case cdR:
        return CdR;
    case cdRw:
        return CdRw;
    case cdRom:
        return CdRom;
    case dvdR:
        return DvdR;
    case dvdRw:
    case dvdRwOverwrite:
        return DvdRw;
    case dvdRDualLayer:
    case dvdRDualLayerJump:
        return DvdRDualLayer;
    case dvdPlusR:
        return DvdPlusR;
    case dvdPlusRDualLayer:
        return DvdPlusRDualLayer;
    case dvdPlusRw:
        return DvdPlusRw;
    case dvdPlusRwDualLayer:
        return DvdPlusRwDualLayer;
    case dvdRam:
        return DvdRam;
    case dvdRom:
        return DvdRom;
    case hdDvdRom:
        return HdDvdRom;
    case hdDvdR:
        return HdDvdR;
    case hdDvdRam:
        return HdDvdRam;
    case bdRom:
        return BdRom;
    case bdR:
    case bdRRandom:
        return BdR;
    case bdRe:
        return BdRe;
    case none:
        break;
    }
    return NoDisc;
}

constexpr bool HasRow(int profile)
{
    return std::ranges::find(kMedia, FindMediaType(platform::DiscProfile(profile)), &Media::type) != std::end(kMedia);
}
static_assert(std::ranges::all_of(std::views::iota(0, 0x100), HasRow), "Each disc that a drive names has a row.");

const Media& Find(MediaType type)
{
    const auto found = std::ranges::find(kMedia, type, &Media::type);
    return found == std::end(kMedia) ? kMedia[0] : *found;
}

} // namespace

MediaType MediaTypeOf(platform::DiscProfile profile)
{
    return FindMediaType(profile);
}

bool IsErasableMedia(MediaType media)
{
    return Find(media).use == Rewritable;
}

const char* GetMediaTypeKey(MediaType media)
{
    return Find(media).key;
}

std::optional<DiscClass> GetMediaClass(MediaType media)
{
    return Find(media).disc;
}

std::optional<DiscClass> GetWritableClass(MediaType media)
{
    return Find(media).use == ReadOnly ? std::nullopt : GetMediaClass(media);
}

bool IsPressedMedia(MediaType media)
{
    return GetMediaClass(media) && !GetWritableClass(media);
}

bool IsMediaForDiskType(MediaType media, DiskType disk_type)
{
    if (media == ImageFile)
        return disk_type != kAudioCd;
    const std::optional<DiscClass> disc = GetWritableClass(media);
    return disc && (disk_type == kDiscImage || *disc == GetDiskTypeClass(disk_type));
}

BurnErrorCode FindReasonAgainstMedia(MediaType media, DiskType disk_type)
{
    if (IsPressedMedia(media) || IsMediaForDiskType(media, disk_type))
        return kNoErrors;
    const char* const needed = GetDiscClassFacts(GetDiskTypeClass(disk_type)).name;
    return BurnErrorCode(kWrongDisc, disk_type == kDiscImage ? "" : LFormat("use a %s", needed));
}

bool IsValidDiscLabelChar(char character)
{
    return static_cast<unsigned char>(character) >= ' ' && !strchr("|\"%&'*+,./:;<=>?[\\]^", character);
}

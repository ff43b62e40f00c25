#include "discrec/drives/media_types.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace {

using enum MediaType;
using enum DiscClass;
using enum platform::DiscProfile;

struct Media {
    MediaType type;
    platform::DiscProfile profile;
    const char* key;
    std::optional<DiscClass> written_as = {};
    bool is_erasable = false;
    platform::DiscProfile other_profile = profile; // the same disc, written in another way
};

constexpr Media kMedia[] = {
    {NoDisc, none, "none"}, // and what nobody knows
    {CdR, cdR, "cdr", Cd},
    {CdRw, cdRw, "cdrw", Cd, true},
    {CdRom, cdRom, "cdrom"},
    {DvdR, dvdR, "dvdr", Dvd},
    {DvdRw, dvdRw, "dvdrw", Dvd, true, dvdRwOverwrite},
    {DvdRDualLayer, dvdRDualLayer, "dvdrdl", Dvd, false, dvdRDualLayerJump},
    {DvdPlusR, dvdPlusR, "dvdplusr", Dvd},
    {DvdPlusRDualLayer, dvdPlusRDualLayer, "dvdplusrdl", Dvd},
    {DvdPlusRw, dvdPlusRw, "dvdplusrw", Dvd, true},
    {DvdPlusRwDualLayer, dvdPlusRwDualLayer, "dvdplusrwdl", Dvd, true},
    {DvdRam, dvdRam, "dvdram", Dvd, true},
    {DvdRom, dvdRom, "dvdrom"},
    {HdDvdRom, hdDvdRom, "hddvdrom"},
    {HdDvdR, hdDvdR, "hddvdr", HdDvd},
    {HdDvdRam, hdDvdRam, "hddvdram", HdDvd},
    {BdRom, bdRom, "bdrom"},
    {BdR, bdR, "bdr", BluRay, false, bdRRandom},
    {BdRe, bdRe, "bdre", BluRay, true},
    {ImageFile, none, "image"},
};

const Media& Find(MediaType type)
{
    const auto found = std::ranges::find(kMedia, type, &Media::type);
    return found == std::end(kMedia) ? kMedia[0] : *found;
}

} // namespace

MediaType MediaTypeOf(platform::DiscProfile profile)
{
    const auto found = std::ranges::find_if(
        kMedia, [profile](const Media& media) { return media.profile == profile || media.other_profile == profile; });
    return found == std::end(kMedia) ? NoDisc : found->type;
}

bool IsErasableMedia(MediaType media)
{
    return Find(media).is_erasable;
}

const char* GetMediaTypeKey(MediaType media)
{
    return Find(media).key;
}

std::optional<DiscClass> GetWritableClass(MediaType media)
{
    return Find(media).written_as;
}

bool IsMediaForDiskType(MediaType media, DiskType disk_type)
{
    if (media == ImageFile)
        return disk_type != kAudioCd;
    const std::optional<DiscClass> disc = GetWritableClass(media);
    return disc && (disk_type == kDiscImage || *disc == GetDiskTypeClass(disk_type));
}

bool IsValidDiscLabelChar(char character)
{
    return static_cast<unsigned char>(character) >= ' ' && !strchr("|\"%&'*+,./:;<=>?[\\]^", character);
}

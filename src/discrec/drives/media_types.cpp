#include "discrec/drives/media_types.h"

#include <cstring>

using platform::DiscProfile;

MediaType MediaTypeOf(DiscProfile profile)
{
    switch (profile) {
    case DiscProfile::cdR:
        return MediaType::CdR;
    case DiscProfile::cdRw:
        return MediaType::CdRw;
    case DiscProfile::cdRom:
        return MediaType::CdRom;
    case DiscProfile::dvdR:
        return MediaType::DvdR;
    case DiscProfile::dvdRwOverwrite:
    case DiscProfile::dvdRw:
        return MediaType::DvdRw;
    case DiscProfile::dvdRDualLayer:
    case DiscProfile::dvdRDualLayerJump:
        return MediaType::DvdRDualLayer;
    case DiscProfile::dvdPlusR:
        return MediaType::DvdPlusR;
    case DiscProfile::dvdPlusRDualLayer:
        return MediaType::DvdPlusRDualLayer;
    case DiscProfile::dvdPlusRw:
        return MediaType::DvdPlusRw;
    case DiscProfile::dvdPlusRwDualLayer:
        return MediaType::DvdPlusRwDualLayer;
    case DiscProfile::dvdRam:
        return MediaType::DvdRam;
    case DiscProfile::dvdRom:
        return MediaType::DvdRom;
    case DiscProfile::hdDvdRom:
        return MediaType::HdDvdRom;
    case DiscProfile::hdDvdR:
        return MediaType::HdDvdR;
    case DiscProfile::hdDvdRam:
        return MediaType::HdDvdRam;
    case DiscProfile::bdRom:
        return MediaType::BdRom;
    case DiscProfile::bdR:
    case DiscProfile::bdRRandom:
        return MediaType::BdR;
    case DiscProfile::bdRe:
        return MediaType::BdRe;
    case DiscProfile::none:
        break;
    }
    return MediaType::NoDisc;
}

bool IsErasableMedia(MediaType media)
{
    switch (media) {
    case MediaType::CdRw:
    case MediaType::DvdRw:
    case MediaType::DvdPlusRw:
    case MediaType::DvdPlusRwDualLayer:
    case MediaType::DvdRam:
    case MediaType::BdRe:
        return true;
    default:
        return false;
    }
}

const char* GetMediaTypeKey(MediaType media)
{
    static const char* const kKeys[] = {"cdr", "cdrw", "cdrom", "dvdr", "dvdrw", "dvdrdl", "dvdplusr", "dvdplusrdl",
        "dvdplusrw", "dvdplusrwdl", "dvdram", "dvdrom", "hddvdrom", "hddvdr", "hddvdram", "bdrom", "bdr", "bdre",
        "image", "none"};
    return kKeys[int(media)];
}

bool IsMediaForDiskType(MediaType media, DiskType disk_type)
{
    if (media == MediaType::ImageFile)
        return disk_type != kAudioCd;
    bool is_cd = media == MediaType::CdR || media == MediaType::CdRw;
    bool is_dvd = media >= MediaType::DvdR && media <= MediaType::DvdRam;
    bool is_hd_dvd = media == MediaType::HdDvdR || media == MediaType::HdDvdRam;
    bool is_blu_ray = media == MediaType::BdR || media == MediaType::BdRe;
    if (disk_type == kDiscImage)
        return is_cd || is_dvd || is_hd_dvd || is_blu_ray;
    switch (GetDiskTypeClass(disk_type)) {
    case DiscClass::Cd:
        return is_cd;
    case DiscClass::Dvd:
        return is_dvd;
    case DiscClass::HdDvd:
        return is_hd_dvd;
    case DiscClass::BluRay:
        return is_blu_ray;
    }
    return false;
}

bool IsValidDiscLabelChar(char character)
{
    return static_cast<unsigned char>(character) >= ' ' && !strchr("|\"%&'*+,./:;<=>?[\\]^", character);
}

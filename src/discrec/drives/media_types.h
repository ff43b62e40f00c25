#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/types/disk_type.h"
#include "platform/optical/disc_state.h"

#include <optional>

// What lies in the drive. The numbers are stored and shown, so they stay. A new one begins as a platform::DiscProfile:
// the compiler then names what it needs in media_types.cpp.
enum class MediaType {
    CdR = 0,
    CdRw = 1,
    CdRom = 2,
    DvdR = 3,
    DvdRw = 4,
    DvdRDualLayer = 5,
    DvdPlusR = 6,
    DvdPlusRDualLayer = 7,
    DvdPlusRw = 8,
    DvdPlusRwDualLayer = 9,
    DvdRam = 10,
    DvdRom = 11,
    HdDvdRom = 12,
    HdDvdR = 13,
    HdDvdRam = 14,
    BdRom = 15,
    BdR = 16,
    BdRe = 17,
    ImageFile = 18,
    NoDisc = 19,
};

MediaType MediaTypeOf(platform::DiscProfile profile);
bool IsErasableMedia(MediaType media);
const char* GetMediaTypeKey(MediaType media); // "cdr", "dvdrw" ...: names of counters

std::optional<DiscClass> GetMediaClass(MediaType media);    // also of bought discs
std::optional<DiscClass> GetWritableClass(MediaType media); // none: it can only be read, or is no disc
bool IsPressedMedia(MediaType media); // bought: makes room for an empty one, as a burned disc does

// Whether a compilation of this type can go on a disc of this kind.
bool IsMediaForDiskType(MediaType media, DiskType disk_type);
// Why the disc in the drive can't be used. A bought one isn't of the wrong kind, but not empty.
BurnErrorCode FindReasonAgainstMedia(MediaType media, DiskType disk_type);

bool IsValidDiscLabelChar(char character);

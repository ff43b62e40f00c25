#pragma once

#include "platform/optical/disc_state.h"

#include <string>

// What lies in the drive. The numbers are stored and shown, so they stay.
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

// What a compilation is to become. These numbers stand in settings and on command lines.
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

enum class DiscClass { Cd = 0, Dvd = 1, HdDvd = 2, BluRay = 3 };

DiscClass GetDiskTypeClass(int disk_type);
const char* GetDiscClassName(DiscClass disc_class);
const char* GetDiskTypeName(int disk_type); // "Audio CD", "DVD" (data), "MP3 CD" ...
const char* GetDiskTypeKind(int disk_type); // "audio", "video", "data", "mp3" or "null"

// Whether a compilation of this type can go on a disc of this kind.
bool IsMediaForDiskType(MediaType media, int disk_type);

bool IsValidDiscLabelChar(char character);

#pragma once

#include "platform/optical/scsi.h"

#include <cstdint>
#include <string>
#include <vector>

namespace platform {

// What a drive says its disc is.
enum class DiscProfile : uint16_t {
    none = 0,
    cdRom = 0x08,
    cdR = 0x09,
    cdRw = 0x0a,
    dvdRom = 0x10,
    dvdR = 0x11,
    dvdRam = 0x12,
    dvdRwOverwrite = 0x13,
    dvdRw = 0x14,
    dvdRDualLayer = 0x15,
    dvdRDualLayerJump = 0x16,
    dvdPlusRw = 0x1a,
    dvdPlusR = 0x1b,
    dvdPlusRwDualLayer = 0x2a,
    dvdPlusRDualLayer = 0x2b,
    bdRom = 0x40,
    bdR = 0x41,
    bdRRandom = 0x42,
    bdRe = 0x43,
    hdDvdRom = 0x50,
    hdDvdR = 0x51,
    hdDvdRam = 0x52,
};

bool isOverwritable(DiscProfile profile); // any block, any time

struct DiscTrack {
    int number = 0;
    int session = 1;
    int64_t start = 0; // blocks
    int64_t length = 0;
    bool isAudio = false;
    bool hasEmphasis = false; // sound with more treble, which players take back
};

struct DiscState {
    DiscProfile profile = DiscProfile::none; // none: no disc
    bool isBlank = false;                    // for discs that can be overwritten: nothing but zeros at their beginning
    bool isAppendable = false;
    bool isErasable = false;
    bool isOverwritable = false; // any block, any time: DVD+RW, DVD-RAM, BD-RE
    bool needsFormat = false;    // before the first block can be written
    bool isCopyProtected = false;
    int64_t capacity = 0; // blocks of 2048 bytes that the empty disc holds
    int64_t free = 0;     // blocks that can still be written without erasing
    int64_t used = 0;     // blocks up to the end of the last track
    std::vector<DiscTrack> tracks;
    int64_t lastSession = 0;     // where it begins: there stands the list of all files
    bool hasMoreTracks = false;  // which the drive doesn't list, because their session was never closed
    std::vector<uint8_t> cdText; // packs of 18 bytes
};

enum class DriveAnswer {
    answered,
    noDisc,
    unreadable, // there is a disc, but the drive makes nothing of it
    noDrive,    // gone, or it doesn't answer
    noRight,    // for this user to ask it
    isWritten,  // by another program, which a question could disturb
};

// May take many seconds while a disc spins up.
DriveAnswer askForDisc(const std::string& device, DiscState& out, SenseData* sense = nullptr);

} // namespace platform

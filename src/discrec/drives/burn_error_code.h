#pragma once

#include "platform/optical/scsi.h"

#include <string>
#include <string_view>
#include <vector>

// What can go wrong, and what to tell the person. The numbers are known outside; the texts are in burn_error_code.cpp.
enum BurnError : int {
    kNoErrors = 0,
    kCanceled = 1,
    kDiscNotEmpty = 2,
    kDriveNotOpened = 3,
    kNoBootSectors = 4,
    kEraseFailed = 5,
    kWrongDrive = 11,
    kWrongDisc = 12,
    kNoDisc = 14,
    kDriveNotResponding = 15,
    kDoesNotFit = 16,
    kFileUnreadable = 17,
    kFileChanged = 18,
    kImageNotCreated = 19,
    kImageNotWritten = 20,
    kImageNotRead = 21,
    kImageIsSource = 22,
    kDiscRemoved = 23,
    kNotRewritable = 24,
    kDiscInUse = 25,
    kAudioConversion = 26,
    kAudioUnreadable = 27,
    kTooManyTracks = 28,
    kDiscAlreadyBurned = 29,
    kVerificationFailed = 30,
    kBootFileUnreadable = 31,
    kWriteFailed = 32,
    kBootSectorsNotSaved = 33,
    kNameChanged = 34,
    kCopyProtected = 35,
    kMixedDisc = 36,
    kNoHardDriveSpace = 37,
    kTextsMissing = 39,
    kDvdAuthoringFailed = 40,
    kNothingToBurn = 41,
    kDiscUnreadable = 42,
    kBlockUnreadable = 44,
    kHdDvdDrive = 46,
    kNoRightToDrive = 47,
    kBluRayAuthoringFailed = 48,
};

struct BurnErrorEntry {
    int code = kNoErrors;
    std::string message; // what it is about: a file, the drive's own words
    platform::SenseData sense;
};

// The outcome of a job: its main error, and what else was noticed on the way.
class BurnErrorCode : public BurnErrorEntry {
public:
    BurnErrorCode(int error = kNoErrors, std::string_view about = {}, platform::SenseData reason = {})
        : BurnErrorEntry{error, std::string(about), reason}
    {
    }

    std::vector<BurnErrorEntry> entries;

    bool operator==(int other) const { return code == other; }

    static const char* GetCodeMessage(int code);
};

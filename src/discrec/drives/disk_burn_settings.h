#pragma once

#include "discrec/drives/drive_list.h"
#include "discrec/types/disk_type.h"

#include <cstdint>
#include <optional>
#include <string>

// What is chosen for one disc and would spoil the next: it is never stored.
struct LOneDiscChoices {
    static constexpr int kMostCopies = 99;

    bool EraseCDRW = false; // a rewritable disc that is not empty
    bool Overburn = false;  // try to write more than the disc promises to hold
    int Copies = 1;
    bool Finalize = true; // see CanStayOpen
    bool Bootable = false;
};

// The drive that the person chose. Only that one counts, whatever number it has by now: another one's disc isn't meant.
struct LDriveChoice {
    void ChooseDrive(int drive);
    bool FindChosenDrive(); // it may have been plugged in or out; true when it has changed its place

    bool IsAt(const std::string& device) const; // which another drive may have by now

    int CDDrive = kImageFileDrive;

    // Its number before, while it isn't connected: an image file is only its stand-in then, and not stored. Until
    // another one is chosen, the program returns to it.
    std::optional<int> AbsentDrive = {};
    std::optional<LDriveIdentity> Identity = {}; // settings of earlier versions have only the number
};

// False when the drive is only the first of several.
bool HasChosenDrive();

int GetSpeed(DiscClass disc, int multiple); // in thousands of bytes a second

// How to burn, as the person last chose it. A project may have some of its own.
struct LStoredChoices {
    static constexpr int kUsualPause = 2, kLongestPause = 60; // seconds between the tracks of an audio CD

    bool FullErase = false; // every block instead of the quick way
    bool CDLoadEject = true;
    bool Verify = false;
    int Speed = 0; // in thousands of bytes a second, for the kind of disc that it was chosen for; 0: the highest
    int AudioPause = kUsualPause;
    bool SAO = true; // an audio CD in one session instead of track by track
    bool CDText = true;
    bool UnderrunProtection = true;
    std::string BootFile; // the boot sectors

    // What the person sees and the drive is told. One that was chosen for another kind of disc counts as the highest.
    int SpeedFor(std::optional<DiscClass> disc) const;
};

struct LDiskBurnSettings : LOneDiscChoices, LStoredChoices, LDriveChoice {
    LDiskBurnSettings();
    void Load(); // what others have stored meanwhile, except for their drive
    void Save() const;
    int PauseBetweenTracks() const { return SAO ? AudioPause : 2; } // seconds; the drive makes that of single tracks
    void BeginNextDisc() { static_cast<LOneDiscChoices&>(*this) = {}; }
};

// While it lives, no drive is stored: one that is chosen then, to be copied for example, isn't to become the burner of
// other starts of the program.
class LDriveForOneJob {
public:
    LDriveForOneJob();
    ~LDriveForOneJob();
    LDriveForOneJob(const LDriveForOneJob&) = delete;
    LDriveForOneJob& operator=(const LDriveForOneJob&) = delete;
};

// So that more can be added. Players need closed discs.
inline bool CanStayOpen(DiskType disk_type)
{
    return GetDiscFamily(disk_type) == DiscFamily::Data;
}

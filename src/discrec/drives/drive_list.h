#pragma once

#include <string>
#include <string_view>
#include <vector>

class LPerson;

// The computer's drives by index, as dialogs and jobs know them. That is the drive's own number, not its place in the
// list: when a drive is plugged in or out, what was meant for one disc must not reach another.
inline constexpr int kImageFileDrive = 255; // not a drive: writes an image file

// What a drive keeps when it is plugged in again and gets another number.
struct LDriveIdentity {
    std::string name;      // "VENDOR PRODUCT"
    std::string serial;    // empty when it tells none
    std::string place;     // where it is plugged in
    bool has_twin = false; // then only its place tells it from the other one
    bool operator==(const LDriveIdentity&) const = default;
};

struct LDriveInfo {
    int index = 0;
    std::string device;
    std::string vendor;
    std::string product;
    std::string serial;
    std::string place;
    bool only_reads = false;
    std::string Name() const; // "VENDOR PRODUCT"
    LDriveIdentity Identity() const { return {Name(), serial, place}; }
};

std::vector<LDriveInfo> ScanDrives();

int GetFirstDrive();                        // 0 when there is none
bool OnlyReads(int index);                  // as a DVD-ROM drive
int FindDriveToWrite(int index);            // another drive, if any, when this one only reads
std::string GetDriveName(int index);        // empty when there is no such drive
std::string GetDriveLabel(int index);       // its name, and its device where several are called so
std::string GetDriveDevice(int index);      // "/dev/sr0", or empty
LDriveIdentity IdentifyDrive(int index);    // empty when there is none
int FindDrive(const LDriveIdentity& drive); // -1 when it isn't there, or could be one of two

inline constexpr int kSeveralDrives = -2;   // have the same name
int FindDriveByName(std::string_view name); // or by its device; -1 when there is none
// What is named may also be an image file, whose folder doesn't answer. -1, too, when the person gives up.
int FindDriveByName(LPerson& person, const std::string& name);

// Open or close the tray and, when asked to, wait until a disc can be used. False when the drive cannot.
bool EjectOrCloseTray(int index, bool close, bool wait);

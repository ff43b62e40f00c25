/*
 * Answers questions about the computer's drives by number, name or identity, and moves their
 * trays. No list is kept here: each lookup scans again, so a number can stop being valid between
 * two calls. Lookups by number go through DriveAt, whose empty entry for an unknown number becomes
 * the empty name or device that callers test for.
 */
#include "discrec/drives/drive_list.h"

#include "foundation/texts/format.h"
#include "foundation/threads/run_or_leave.h"
#include "platform/optical/drives.h"
#include "platform/optical/scsi.h"
#include "platform/optical/tray.h"

#include <algorithm>
#include <filesystem>

static constexpr int kSpinUpSeconds = 30;

std::string LDriveInfo::Name() const
{
    return vendor.empty() || product.empty() ? vendor + product : vendor + " " + product;
}

std::vector<LDriveInfo> ScanDrives()
{
    std::vector<LDriveInfo> drives;
    for (platform::OpticalDrive& drive : platform::opticalDrives())
        drives.push_back(
            {drive.number, drive.device, drive.vendor, drive.product, drive.serial, drive.place, drive.onlyReads});
    return drives;
}

static LDriveInfo DriveAt(int index)
{
    const std::vector<LDriveInfo> drives = ScanDrives();
    const auto found = std::ranges::find(drives, index, &LDriveInfo::index);
    return found == drives.end() ? LDriveInfo() : *found;
}

int GetFirstDrive()
{
    const std::vector<LDriveInfo> drives = ScanDrives();
    return drives.empty() ? 0 : drives.front().index;
}

bool OnlyReads(int index)
{
    return DriveAt(index).only_reads;
}

int FindDriveToWrite(int index)
{
    const std::vector<LDriveInfo> drives = ScanDrives();
    const auto recorder = std::ranges::find(drives, false, &LDriveInfo::only_reads);
    // When no drive can write, the given number comes back unchanged, so the result may still be a
    // drive that only reads.
    return OnlyReads(index) && recorder != drives.end() ? recorder->index : index;
}

std::string GetDriveName(int index)
{
    return DriveAt(index).Name();
}

std::string GetDriveLabel(int index)
{
    const LDriveInfo drive = DriveAt(index);
    // FindDriveByName doubles as the test for equal names; only then is the device added.
    const bool is_unique = FindDriveByName(drive.Name()) != kSeveralDrives;
    return is_unique ? drive.Name() : LFormat("%s (%s)", drive.Name(), drive.device);
}

std::string GetDriveDevice(int index)
{
    return DriveAt(index).device;
}

// With the same name and serial number, if any.
static std::vector<LDriveInfo> FindEqualDrives(const LDriveIdentity& drive)
{
    std::vector<LDriveInfo> drives = ScanDrives();
    std::erase_if(drives,
        [&drive](const LDriveInfo& other) { return other.Name() != drive.name || other.serial != drive.serial; });
    return drives;
}

int FindDrive(const LDriveIdentity& drive)
{
    std::vector<LDriveInfo> drives = FindEqualDrives(drive);
    // With a twin, name and serial number prove nothing, so the place must match too. If one of
    // two equal drives is unplugged, the other one stands elsewhere and is dropped: the result is
    // -1, not the wrong drive. An unknown place matches none.
    if (drive.has_twin || drives.size() > 1)
        std::erase_if(
            drives, [&drive](const LDriveInfo& other) { return drive.place.empty() || other.place != drive.place; });
    return drives.size() == 1 ? drives.front().index : -1;
}

LDriveIdentity IdentifyDrive(int index)
{
    LDriveIdentity drive = DriveAt(index).Identity();
    // The drive finds itself as well, hence more than one.
    drive.has_twin = FindEqualDrives(drive).size() > 1;
    return drive;
}

int FindDriveByName(std::string_view name)
{
    // With the error code, canonical doesn't throw when the name is no path, as with "VENDOR
    // PRODUCT"; the name is then compared as it stands.
    std::error_code no_such_path;
    const std::string target = std::filesystem::canonical(name, no_such_path); // "/dev/cdrom" is a link
    const std::string_view device = no_such_path ? name : target;
    int found = -1;
    for (const LDriveInfo& drive : ScanDrives()) {
        if (drive.device == device)
            return drive.index;
        // A second match turns the index into kSeveralDrives, and a third leaves it so. The loop
        // still runs on, since a later drive may match by device, which outranks names.
        if (drive.Name() == name)
            found = found == -1 ? drive.index : kSeveralDrives;
    }
    return found;
}

int FindDriveByName(LPerson& person, const std::string& name)
{
    return LFindOrLeave(person, "Looking for the drive", [name](LTaskProgress&) {
        return FindDriveByName(name);
    }).value_or(-1);
}

bool EjectOrCloseTray(int index, bool close, bool wait)
{
    std::string device = GetDriveDevice(index);
    if (device.empty())
        return false;
    if (!(close ? platform::closeTray(device) : platform::openTray(device)))
        return false;
    platform::ScsiDevice drive;
    // Only a closed tray is worth waiting for; otherwise the drive isn't even opened here.
    return !wait || !close || (drive.open(device) && drive.waitUntilReady(kSpinUpSeconds));
}

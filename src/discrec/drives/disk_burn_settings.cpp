/*
 * Keeps the burn settings and the chosen drive, and carries them to and from the stored section.
 * Fields pass through ForEachField in both directions, whereas the drive has its own path:
 * LoadDrive reads it once at construction, and Load afterwards only looks where it is now.
 * FindChosenDrive follows the drive by its identity, because its number can change.
 */
#include "discrec/drives/disk_burn_settings.h"

#include "foundation/settings/settings.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string>

static constexpr const char* kSection = "CDRecorder";

static void LoadValue(const char* key, bool& value)
{
    // The present value serves as the default, so a missing key leaves the field as it was.
    value = LSettings::GetInt32(kSection, key, value) != 0;
}

static void LoadValue(const char* key, int& value)
{
    value = LSettings::GetInt32(kSection, key, value);
}

static void LoadValue(const char* key, std::string& value)
{
    value = LSettings::GetString(kSection, key, value);
}

// One list of the fields for both directions.
template<class Settings, class Visit>
static void ForEachField(Settings& settings, Visit visit)
{
    visit("FullErase", settings.FullErase);
    visit("CDLoadEject", settings.CDLoadEject);
    visit("Verify", settings.Verify);
    visit("Speed", settings.Speed);
    visit("AudioPause", settings.AudioPause);
    visit("SAO", settings.SAO);
    visit("CDText", settings.CDText);
    visit("UnderrunProtection", settings.UnderrunProtection);
    visit("BootFile", settings.BootFile);
}

void LDriveChoice::ChooseDrive(int drive)
{
    if (drive != CDDrive)
        AbsentDrive.reset();
    // An image file has no identity, so the one of the last real drive stays.
    if (drive != kImageFileDrive)
        Identity = IdentifyDrive(drive);
    CDDrive = drive;
}

bool LDriveChoice::FindChosenDrive()
{
    const int number = AbsentDrive.value_or(CDDrive), before = CDDrive;
    // Nothing to look for: an image file was chosen on purpose, or the drive is still at its
    // number.
    if (number == kImageFileDrive || (!AbsentDrive && Identity == IdentifyDrive(number)))
        return false;
    // Without an identity the number is all there is, and it counts if some drive has it.
    const int found = Identity ? FindDrive(*Identity) : GetDriveDevice(number).empty() ? -1 : number;
    if (found >= 0) {
        const bool had_twin = Identity && Identity->has_twin; // which may come back alone
        ChooseDrive(found);
        // ChooseDrive has just made a new identity, which sees no twin while that one is
        // unplugged. Once known, the twin is remembered, so that the place goes on deciding.
        Identity->has_twin |= had_twin;
    } else {
        AbsentDrive = number;
        CDDrive = kImageFileDrive;
    }
    return CDDrive != before;
}

bool LDriveChoice::IsAt(const std::string& device) const
{
    // The search runs on a copy, so asking doesn't move the choice itself.
    LDriveChoice now(*this);
    now.FindChosenDrive();
    return !Identity || GetDriveDevice(now.CDDrive) == device;
}

bool HasChosenDrive()
{
    return LSettings::FindString(kSection, "CDDrive") || ScanDrives().size() < 2;
}

int GetSpeed(DiscClass disc, int multiple)
{
    return int(std::lround(GetDiscClassFacts(disc).single_speed * multiple));
}

int LStoredChoices::SpeedFor(std::optional<DiscClass> disc) const
{
    const auto is_chosen = [&](int multiple) { return GetSpeed(*disc, multiple) == Speed; };
    // An empty disc must be ruled out first, as is_chosen dereferences it. Both sides of the
    // comparison were rounded by GetSpeed, so exact equality works.
    return disc && std::ranges::any_of(GetDiscClassFacts(*disc).speeds, is_chosen) ? Speed : 0;
}

using Texts = std::map<std::string, std::string>; // by key

static Texts DriveTexts(const LDriveChoice& choice)
{
    Texts texts = {{"CDDrive", std::to_string(choice.AbsentDrive.value_or(choice.CDDrive))}};
    if (choice.Identity) {
        texts["DriveName"] = choice.Identity->name;
        texts["DriveSerial"] = choice.Identity->serial;
        texts["DrivePlace"] = choice.Identity->place;
        texts["DriveHasTwin"] = std::to_string(choice.Identity->has_twin);
    }
    return texts;
}

static LDriveChoice LoadDrive()
{
    LDriveChoice choice;
    const bool is_chosen = LSettings::FindString(kSection, "CDDrive").has_value();
    const int drive = LSettings::GetInt32(kSection, "CDDrive", FindDriveToWrite(GetFirstDrive()));
    if (drive == kImageFileDrive)
        return choice;
    const auto name = LSettings::FindString(kSection, "DriveName");
    if (name)
        choice.Identity = LDriveIdentity{*name, LSettings::GetString(kSection, "DriveSerial"),
            LSettings::GetString(kSection, "DrivePlace"), LSettings::GetInt32(kSection, "DriveHasTwin") != 0};
    // Marking it absent makes FindChosenDrive search by identity instead of trusting the stored
    // number. If it isn't found, the mark stays and CDDrive remains the image file.
    choice.AbsentDrive = drive; // until it is found
    choice.FindChosenDrive();
    if (is_chosen && !name)
        LSettings::SetStrings(kSection, DriveTexts(choice)); // the number alone counts only once
    return choice;
}

LDiskBurnSettings::LDiskBurnSettings() : LDriveChoice(LoadDrive())
{
    Load();
}

void LDiskBurnSettings::Load()
{
    static_cast<LStoredChoices&>(*this) = {}; // where nothing is stored, those of a project end with it
    ForEachField(*this, [](const char* key, auto& value) { LoadValue(key, value); });
    // Stored values may be out of range: a speed of -5 becomes 0, the highest, and a pause of 75
    // becomes 60.
    Speed = std::max(0, Speed);
    AudioPause = std::clamp(AudioPause, 0, kLongestPause);
    FindChosenDrive();
}

// A count instead of a flag, so that the end of one object doesn't lift the ban while another
// still lives.
static int g_drives_for_one_job = 0;

LDriveForOneJob::LDriveForOneJob()
{
    g_drives_for_one_job++;
}

LDriveForOneJob::~LDriveForOneJob()
{
    g_drives_for_one_job--;
}

void LDiskBurnSettings::Save() const
{
    Texts texts = g_drives_for_one_job > 0 ? Texts() : DriveTexts(*this);
    ForEachField(*this, [&texts](const char* key, const auto& value) {
        // Only strings have empty(); numbers and bools go through to_string, so true is stored as
        // "1", which LoadValue reads back as not zero.
        if constexpr (requires { value.empty(); })
            texts[key] = value;
        else
            texts[key] = std::to_string(value);
    });
    LSettings::SetStrings(kSection, texts);
}

#include "discrec/drives/disk_burn_settings.h"

#include "discrec/drives/drive_list.h"
#include "foundation/settings/settings.h"

#include <algorithm>

static constexpr const char* kSection = "CDRecorder";

static void LoadValue(const char* key, bool& value)
{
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
    visit("CDDrive", settings.CDDrive);
    visit("CDLoadEject", settings.CDLoadEject);
    visit("Verify", settings.Verify);
    visit("Speed", settings.Speed);
    visit("AudioPause", settings.AudioPause);
    visit("SAO", settings.SAO);
    visit("CDText", settings.CDText);
    visit("UnderrunProtection", settings.UnderrunProtection);
    visit("BootFile", settings.BootFile);
}

LDiskBurnSettings::LDiskBurnSettings() : CDDrive(GetFirstDrive())
{
    Load();
}

void LDiskBurnSettings::Load()
{
    CDDrive = AbsentDrive.value_or(CDDrive);
    AbsentDrive.reset();
    ForEachField(*this, [](const char* key, auto& value) { LoadValue(key, value); });
    Speed = std::max(0, Speed);
    AudioPause = std::clamp(AudioPause, 0, kLongestPause);
    if (CDDrive != kImageFileDrive && GetDriveDevice(CDDrive).empty()) {
        AbsentDrive = CDDrive;
        CDDrive = kImageFileDrive;
    }
}

void LDiskBurnSettings::ChooseDrive(int drive)
{
    if (drive != CDDrive)
        AbsentDrive.reset();
    CDDrive = drive;
}

void LDiskBurnSettings::Save() const
{
    LDiskBurnSettings stored = *this;
    if (CDDrive == kImageFileDrive)
        stored.CDDrive = AbsentDrive.value_or(kImageFileDrive);
    ForEachField(stored, [](const char* key, const auto& value) {
        if constexpr (requires { value.empty(); })
            LSettings::SetString(kSection, key, value);
        else
            LSettings::SetInt(kSection, key, value);
    });
}

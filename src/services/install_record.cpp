/*
 * Compares the running program with the version and date in the settings, and writes both anew
 * after an installation.
 */
#include "services/install_record.h"

#include "foundation/files/standard_folders.h"
#include "foundation/program_version.h"
#include "foundation/settings/settings.h"
#include "platform/base/files.h"

#include <ctime>

bool IsFirstRunAfterInstall()
{
    const int64_t installed = LSettings::GetInt("Settings", "InstallDate", -1);
    if (installed == -1 || LSettings::GetString("Settings", "CurrentVersion") != kProgramVersion)
        return true;
    // The same version, but a file made after the recorded date: a new copy. RecordInstall then
    // stores the present time, so the next start gives false.
    return platform::birthTime(LGetProgramPath()) > installed;
}

void RecordInstall()
{
    for (const char* of_old_version : {"VersionCheckAfterCrash", "LastCrashCheck", "OSCheck", "NewerVersion", "Thanks"})
        LSettings::DeleteValue("Settings", of_old_version);

    const std::string old = LSettings::GetString("Settings", "CurrentVersion");
    const std::string now = std::to_string(time(nullptr));
    std::map<std::string, std::string> values = {
        {"InstallDate", now}, {"RunsSinceLastInstall", "0"}, {"CurrentVersion", kProgramVersion}};
    if (LSettings::GetInt("Settings", "InstallDateFirst") == 0)
        values["InstallDateFirst"] = now;
    // Installing the same version again leaves this alone: after 1, 2 and 2 it still says 1.
    if (!old.empty() && old != kProgramVersion)
        values["PreviousVersion"] = old;
    LSettings::SetStrings("Settings", values);
}

/*
 * Keeps counts of runs and of days with a run in the settings, works out the age of the
 * installation, and draws a usage value at random for those who report one. CountRun is meant to
 * be called once for each run; the other functions can be called at any time.
 */
#include "services/usage.h"

#include "foundation/counters.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/dates.h"

#include <ctime>
#include <vector>

void SetUsageChoice(std::string_view name, int value)
{
    LSettings::SetInt("UsageStatsChoice", name, value);
}

static void CountDayOfUse()
{
    // Compares calendar dates, not spans of time: runs just before and just after midnight count
    // as two days. Despite its name the setting moves on with each new day counted.
    const LDateTime now = time(nullptr);
    if (LFormatDate(LSettings::GetInt("Settings", "DayFirstRunDate")) == LFormatDate(now))
        return;
    LSettings::SetInt("Settings", "DaysUsedProgram", GetDaysUsedProgram() + 1);
    LSettings::SetInt("Settings", "DayFirstRunDate", now);
}

void CountRun()
{
    CountDayOfUse();
    for (const char* counter : {"Runs", "RunsSinceLastInstall"})
        LSettings::SetInt("Settings", counter, LSettings::GetInt("Settings", counter) + 1);
}

int GetDaysUsedProgram()
{
    return LSettings::GetInt32("Settings", "DaysUsedProgram");
}

bool GetDaysSinceInstall(int& days)
{
    const LDateTime installed = LSettings::GetInt("Settings", "InstallDateFirst");
    // Rounds to the nearest day: 36 hours give 1.5 + 0.5, so 2 days, and 10 hours give 0. A
    // missing date gives 0 days, too, and only the result tells the two apart.
    days = installed == 0 ? 0 : int(double(time(nullptr) - installed) / 86400 + 0.5);
    return installed != 0;
}

std::string PickRandomUsageValue(std::string_view section)
{
    std::vector<std::string> names;
    size_t index = 0;
    for (std::optional<std::string> name; (name = LSettings::EnumSubKeys(index, section)); index++) {
        // These two are never drawn, but the index still moves past them.
        if (*name != "LastFailed" && *name != "LastFailedReason")
            names.push_back(*name);
    }
    return names.empty() ? "" : names[size_t(LRandom()) % names.size()];
}

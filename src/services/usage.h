#pragma once

#include <string>
#include <string_view>

// How the program is used, as the settings keep it. See also IncrementUsageStat and SetLastFailure in
// foundation/settings/usage_stats.h.

void SetUsageChoice(std::string_view name, int value);

void CountRun(); // and the day, when it is the first run of the day
int GetDaysUsedProgram();
bool GetDaysSinceInstall(int& days); // false when nobody knows

// The name of one of the counters or choices in this section, drawn at random; empty when there is none.
std::string PickRandomUsageValue(std::string_view section);

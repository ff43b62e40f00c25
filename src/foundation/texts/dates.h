#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Seconds since 1 January 1970 UTC; 0 is "no time". Every date and time of day below is local.
using LDateTime = int64_t;

std::string LFormatDate(LDateTime time);      // 2026-12-25; empty for 0
std::string LFormatTimeOfDay(LDateTime time); // 09-05-00, as part of a file name; empty for 0

// "2026-12-25" and "9:05:00"; a year below 70 means 20xx. 0 for an empty date, false when it is none.
bool LParseDateTime(std::string_view date, std::string_view time, LDateTime& out);
LDateTime LMakeTime(int year, int month, int day, int hour, int minute, int second); // -1 when there is none
int LDaysInMonth(int year, int month);

// The same time of day, months later or earlier; 31 January and one month is the last day of February.
LDateTime LAddMonths(LDateTime time, int months);

LDateTime LGetBuildDate();

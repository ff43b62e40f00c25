#include "foundation/texts/dates.h"

#include "foundation/texts/format.h"

#include <algorithm>
#include <cstdio>
#include <ctime>

namespace {

std::tm ToLocal(LDateTime time)
{
    const time_t seconds = time;
    std::tm local{};
    localtime_r(&seconds, &local);
    return local;
}

// -1 when there is no such time.
LDateTime FromLocal(std::tm local)
{
    local.tm_isdst = -1; // the calendar knows whether it is summer time
    return mktime(&local);
}

std::tm MakeLocal(int year, int month, int day, int hour, int minute, int second)
{
    std::tm local{};
    local.tm_year = year < 70 ? year + 100 : year >= 1900 ? year - 1900 : year;
    local.tm_mon = month - 1;
    local.tm_mday = day;
    local.tm_hour = hour;
    local.tm_min = minute;
    local.tm_sec = second;
    return local;
}

} // namespace

std::string LFormatDate(LDateTime time)
{
    if (time == 0)
        return {};
    const std::tm local = ToLocal(time);
    return LFormat("%.4d-%.2d-%.2d", local.tm_year + 1900, local.tm_mon + 1, local.tm_mday);
}

std::string LFormatTimeOfDay(LDateTime time)
{
    if (time == 0)
        return {};
    const std::tm local = ToLocal(time);
    return LFormat("%.2d-%.2d-%.2d", local.tm_hour, local.tm_min, local.tm_sec);
}

bool LParseDateTime(std::string_view date, std::string_view time, LDateTime& out)
{
    if (date.empty()) {
        out = 0;
        return true;
    }
    int year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0;
    if (std::sscanf(std::string(date).c_str(), "%9d-%9d-%9d", &year, &month, &day) < 1)
        return false;
    std::sscanf(std::string(time).c_str(), "%9d:%9d:%9d", &hour, &minute, &second);

    const LDateTime result = FromLocal(MakeLocal(year, month, day, hour, minute, second));
    if (result == -1)
        return false;
    out = result;
    return true;
}

LDateTime LMakeTime(int year, int month, int day, int hour, int minute, int second)
{
    return FromLocal(MakeLocal(year, month, day, hour, minute, second));
}

int LDaysInMonth(int year, int month)
{
    constexpr int kDays[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    const bool leap_year = (year % 4 == 0 && year % 100 != 0) || year % 400 == 0;
    if (month < 1 || month > 12)
        return 0;
    return kDays[month - 1] + (month == 2 && leap_year);
}

LDateTime LAddMonths(LDateTime time, int months)
{
    std::tm local = ToLocal(time);
    const int64_t month = (local.tm_year + 1900) * int64_t(12) + local.tm_mon + months; // since the year 0
    const int year = int(month / 12);
    local.tm_year = year - 1900;
    local.tm_mon = int(month % 12);
    local.tm_mday = std::min(local.tm_mday, LDaysInMonth(year, local.tm_mon + 1));
    return FromLocal(local);
}

LDateTime LGetBuildDate()
{
    constexpr std::string_view kDate = __DATE__; // "Dec 25 2026"
    constexpr std::string_view kMonths = "JanFebMarAprMayJunJulAugSepOctNovDec";
    int day = 0, year = 0;
    std::sscanf(kDate.data() + 3, "%d %d", &day, &year);
    return LMakeTime(year, int(kMonths.find(kDate.substr(0, 3)) / 3) + 1, day, 0, 0, 0);
}

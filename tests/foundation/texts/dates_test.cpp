/*
 * Checks the conversion between texts and time stamps in a fixed Central European time zone, which
 * the fixture sets before each test and removes afterwards. Most tests turn a date into a number
 * with Parse and format that number again, so reading and writing are checked as a pair. The first
 * test compares both directions with the date command.
 */
#include "foundation/texts/dates.h"

#include "foundation/texts/format.h"
#include "support/command.h"

#include <cstdlib>
#include <ctime>
#include <gtest/gtest.h>

namespace {

// Local time with summer time, written out so that no time zone files are needed.
class Dates : public testing::Test {
protected:
    void SetUp() override
    {
        // In a POSIX zone the sign counts westwards, so CET-1 is one hour ahead of UTC. Summer
        // time runs from the last Sunday in March to the last in October. The C library takes a
        // changed TZ over at tzset.
        setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
        tzset();
    }
    void TearDown() override
    {
        unsetenv("TZ");
        tzset();
    }
};

LDateTime Parse(std::string_view date, std::string_view time = {})
{
    // A failed parse shows as -1 here and can't be taken for the 0 that an empty text gives.
    LDateTime result = -1;
    LParseDateTime(date, time, result);
    return result;
}

} // namespace

TEST_F(Dates, AgreeWithTheSystemsProgram)
{
    for (const char* time :
        {"2026-12-25 9:05:00", "2026-07-01 23:59:59", "2024-02-29 0:00:00", "1999-12-31 12:00:00"}) {
        SCOPED_TRACE(time);
        const std::string_view text = time;
        const LDateTime parsed = Parse(text.substr(0, 10), text.substr(11));
        // The doubled percent signs come out of LFormat as single ones, which the date command
        // then reads.
        const std::string judged = OutputOf(LFormat("date -d '%s' '+%%s %%Y-%%m-%%d %%H-%%M-%%S'", time));
        EXPECT_EQ(LFormat("%d %s %s\n", parsed, LFormatDate(parsed), LFormatTimeOfDay(parsed)), judged);
    }
}

TEST_F(Dates, ReadShortAndEmptyTexts)
{
    EXPECT_EQ(LFormatDate(Parse("24-2-29")), "2024-02-29");
    EXPECT_EQ(LFormatDate(Parse("99-2")), "1999-02-01");
    EXPECT_EQ(Parse(""), 0);
    EXPECT_EQ(LFormatDate(0), "");
    EXPECT_EQ(LFormatTimeOfDay(0), "");

    LDateTime kept = 5;
    EXPECT_FALSE(LParseDateTime("soon", "", kept));
    EXPECT_EQ(kept, 5);
}

TEST_F(Dates, AddMonths)
{
    // The day is cut to the length of the new month: January 31 plus one month gives February 28.
    // Months carry into the year both ways, so 13 months before 2024-01 is 2022-12.
    const struct {
        const char* from;
        int months;
        const char* to;
    } cases[] = {
        {"2025-01-31", 1, "2025-02-28"},
        {"2024-03-31", -1, "2024-02-29"},
        {"2024-03-31", -3, "2023-12-31"},
        {"2024-11-30", 1, "2024-12-30"},
        {"2024-12-15", 1, "2025-01-15"},
        {"2024-01-15", -13, "2022-12-15"},
        {"2024-05-31", 18, "2025-11-30"},
    };
    for (const auto& c : cases) {
        const LDateTime time = LAddMonths(Parse(c.from, "9:05:07"), c.months);
        EXPECT_EQ(LFormatDate(time), c.to) << c.from << " " << c.months;
        EXPECT_EQ(LFormatTimeOfDay(time), "09-05-07");
    }
}

TEST_F(Dates, KnowTheLengthOfMonths)
{
    EXPECT_EQ(LDaysInMonth(2000, 2), 29);
    EXPECT_EQ(LDaysInMonth(1900, 2), 28);
    EXPECT_EQ(LDaysInMonth(2026, 11), 30);
    EXPECT_EQ(LDaysInMonth(2026, 13), 0);
}

TEST_F(Dates, KnowWhenTheProgramWasBuilt)
{
    const LDateTime built = LGetBuildDate();
    EXPECT_EQ(LFormatTimeOfDay(built), "00-00-00");
    // A day of slack allows for a build in a time zone ahead of the one set here.
    EXPECT_LE(built, time(nullptr) + 86400);
    EXPECT_GT(built, LMakeTime(2026, 1, 1, 0, 0, 0));
}

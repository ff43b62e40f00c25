/*
 * Checks the conversion between milliseconds and frames, the texts made from a time and the times
 * read from a text, mostly at the edges: huge times, impossible rates, negative times and rounding
 * limits.
 */
#include "sound/sound_time.h"

#include <gtest/gtest.h>

TEST(SoundTime, CountsFramesAndMilliseconds)
{
    EXPECT_EQ(LMsToSamples(1500, 44100), 66150);
    EXPECT_EQ(LSamplesToMs(66150, 44100), 1500);
    constexpr LSoundTime kManyYears = LSoundTime(1) << 50; // times the rate, this would overflow
    EXPECT_EQ(LSamplesToMs(LMsToSamples(kManyYears, 192000), 192000), kManyYears);
    EXPECT_EQ(LMsToSamples(1500, 0), 0);
    EXPECT_EQ(LSamplesToMs(66150, -1), 0);
}

TEST(SoundTime, IsWrittenForPeople)
{
    // The time is 3.999 s past 1:02, so the plain form cuts it to 3 while tenths round it up to
    // 4.0.
    EXPECT_EQ(LFormatTimeHMS(3723999), "1:02:03");
    EXPECT_EQ(LFormatTimeHMSTenths(3723999), "1:02:04.0");
    EXPECT_EQ(LFormatTimeHMSTenths(-1040), "-0:00:01.0");
    EXPECT_EQ(LFormatTimeHMSRounded(3723499), "1:02:03");
    EXPECT_EQ(LFormatTimeHMSRounded(3723500), "1:02:04");
    EXPECT_EQ(LFormatTimeHMSRounded(-1600), "-0:00:02");
    EXPECT_EQ(LFormatTimeHMSMillis(-61001), "-0:01:01.001");
    EXPECT_EQ(LFormatTimeHMSMillis(360000000), "100:00:00.000");
}

TEST(SoundTime, IsReadAsPeopleWriteIt)
{
    struct Case {
        const char* text;
        LSoundTime milliseconds;
    };
    // Digits beyond milliseconds are dropped, a second point is passed over, so 1.5.5 reads as
    // 1.55, and a fourth part counts as the fraction.
    for (const Case& c : {Case{"1:02:03.5", 3723500}, {"90", 90000}, {"-0:30", -30000}, {"1 : 00", 60000},
             {"0:00:01.2345", 1234}, {"1.5.5", 1550}, {"1:02:03:5", 3723500}, {"", 0}, {"soon", 0}})
        EXPECT_EQ(LParseTime(c.text), c.milliseconds) << c.text;
    EXPECT_GT(LParseTime("99999999999999999999999:0:0:0:0:0:0:0:0"), 0);
}

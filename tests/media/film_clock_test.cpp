#include "media/reader/film_clock.h"

#include <gtest/gtest.h>

static constexpr int64_t kSecond = 1000000;

// The time in the film of a packet that lasts a second.
static int64_t TimeOf(FilmClock& clock, int64_t seconds, int stream = 0, int64_t position = -1)
{
    return seconds + clock.GetOffset({stream, seconds * kSecond, kSecond, position}) / kSecond;
}

TEST(FilmClock, GoesOnAfterJumpsButKeepsPauses)
{
    struct Case {
        const char* about;
        bool is_recording;
        int64_t step_back; // allowed, in seconds
        int64_t next;      // after a packet at 100 s
        int64_t time;      // what the film makes of it
    };
    for (const Case& c : {
             Case{"no jump", true, 0, 101, 101},
             {"a pause", false, 0, 3700, 3700},
             {"the next recording, an hour later", true, 0, 3700, 101},
             {"a short gap in a recording", true, 0, 108, 108},
             {"a step back that is none", false, 10, 95, 95},
             {"the same where times are exact", false, 0, 95, 101},
             {"a joint in any film", false, 10, 2, 101},
         }) {
        SCOPED_TRACE(c.about);
        FilmClock clock({0, c.is_recording, c.step_back * kSecond});
        EXPECT_EQ(TimeOf(clock, 100), 100);
        EXPECT_EQ(TimeOf(clock, c.next), c.time);
        EXPECT_EQ(TimeOf(clock, c.next + 1), c.time + 1);
    }
}

TEST(FilmClock, BeginsAtItsFirstPacketWhenThatIsFarAway)
{
    for (const auto& [first, time] : {std::pair(26000, 0), {9, 9}, {-11, 0}}) {
        FilmClock clock({});
        EXPECT_EQ(TimeOf(clock, first), time);
    }
    FilmClock clock({20 * kSecond, false, 0});
    EXPECT_EQ(TimeOf(clock, 50), 30) << "the file knows better";
}

TEST(FilmClock, KeepsPicturesAndSoundTogetherAtAJoint)
{
    FilmClock clock({0, true, 0});
    EXPECT_EQ(TimeOf(clock, 10, 0, 0), 10);
    EXPECT_EQ(TimeOf(clock, 8, 1, 100), 8) << "the sound ends earlier";
    EXPECT_EQ(TimeOf(clock, 500, 0, 200), 11);
    EXPECT_EQ(TimeOf(clock, 500, 1, 300), 11) << "and begins with the pictures again";

    clock.Seek(5 * kSecond);
    EXPECT_EQ(clock.GetFileTime(5 * kSecond), 5 * kSecond);
    EXPECT_EQ(clock.GetFileTime(12 * kSecond), 501 * kSecond);
    EXPECT_EQ(TimeOf(clock, 501, 0, 250), 12) << "by its place in the file it belongs to the second part";
    EXPECT_EQ(TimeOf(clock, 6, 1, 50), 6);
}

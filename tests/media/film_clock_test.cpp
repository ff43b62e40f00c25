/*
 * Feeds FilmClock with packets that last one second and checks which time in the film they get.
 * The clock answers with an offset, which TimeOf adds to the packet's own time. It remembers where
 * the film has got to, so the order of the calls matters in every test. Where recordings are
 * joined, the position in the file tells after a seek to which of them a packet belongs.
 */
#include "media/reader/film_clock.h"

#include <gtest/gtest.h>

static constexpr int64_t kSecond = 1000000;

// The time in the film of a packet that lasts a second.
static int64_t TimeOf(FilmClock& clock, int64_t seconds, int stream = 0, int64_t position = -1)
{
    // For example 3700 with an offset of -3649 seconds becomes 51. A packet without an offset
    // seems to keep its time, so a refusal has to be asked of the clock itself.
    return seconds + clock.GetOffset({stream, seconds * kSecond, kSecond, position}).value_or(0) / kSecond;
}

TEST(FilmClock, GoesOnAfterJumpsButKeepsPauses)
{
    struct Case {
        const char* about;
        bool is_recording;
        int64_t step_back; // allowed, in seconds
        int64_t next;      // after a packet at 50 s
        int64_t time;      // what the film makes of it
    };
    // The packet at 50 ends at 51. A jump that counts as a joint goes on there, while a pause
    // keeps its time. 45 passes as it is when ten seconds back are allowed, and becomes 51 when
    // none are.
    for (const Case& c : {
             Case{"no jump", true, 0, 51, 51},
             {"a pause", false, 0, 3700, 3700},
             {"the next recording, an hour later", true, 0, 3700, 51},
             {"a short gap in a recording", true, 0, 58, 58},
             {"a step back that is none", false, 10, 45, 45},
             {"the same where times are exact", false, 0, 45, 51},
             {"a joint in any film", false, 10, 2, 51},
         }) {
        SCOPED_TRACE(c.about);
        FilmClock clock({0, c.is_recording, c.step_back * kSecond});
        EXPECT_EQ(TimeOf(clock, 50), 50);
        EXPECT_EQ(TimeOf(clock, c.next), c.time);
        // An offset stays in use for what follows the jump.
        EXPECT_EQ(TimeOf(clock, c.next + 1), c.time + 1);
    }
}

// As a station sends no sound of six channels with its advertisements.
TEST(FilmClock, KeepsAPauseOfTheSoundWhileThePicturesGoOn)
{
    FilmClock clock({0, true});
    constexpr int kPictures = 0, kSound = 1;
    for (int second = 0; second <= 60; second++) {
        EXPECT_EQ(TimeOf(clock, second, kPictures), second);
        // The sound is away for 25 seconds, but the clock has moved on with the pictures, so its
        // return at 46 is no jump.
        if (second < 20 || second > 45)
            EXPECT_EQ(TimeOf(clock, second, kSound), second);
    }
}

TEST(FilmClock, BeginsAtItsFirstPacketWhenThatIsFarAway)
{
    // A first packet at 26000 seconds moves the film to 0, one at 9 keeps its gap, and one before
    // 0 is moved up to it.
    for (const auto& [first, time] : {std::pair(26000, 0), {9, 9}, {-11, 0}}) {
        FilmClock clock({});
        EXPECT_EQ(TimeOf(clock, first), time);
    }
    // Here the start is given as 20 seconds, so it is simply taken off.
    FilmClock clock({20 * kSecond, false, 0});
    EXPECT_EQ(TimeOf(clock, 50), 30) << "the file knows better";
}

TEST(FilmClock, KeepsPicturesAndSoundTogetherAtAJoint)
{
    FilmClock clock({0, true, 0});
    EXPECT_EQ(TimeOf(clock, 10, 0, 0), 10);
    EXPECT_EQ(TimeOf(clock, 8, 1, 100), 8) << "the sound ends earlier";
    // The film goes on where its longest stream has ended, at 11 with the pictures and not at 9
    // with the sound.
    EXPECT_EQ(TimeOf(clock, 500, 0, 200), 11);
    EXPECT_EQ(TimeOf(clock, 500, 1, 300), 11) << "and begins with the pictures again";

    // After a seek the old offsets are found by position: 250 lies behind the joint at 200, so 501
    // becomes 12, while 50 lies in the first recording.
    clock.Seek(5 * kSecond);
    EXPECT_EQ(TimeOf(clock, 501, 0, 250), 12);
    EXPECT_EQ(TimeOf(clock, 6, 1, 50), 6);
}

TEST(FilmClock, LetsLateSoundBeginWhereThePicturesAre)
{
    struct Case {
        const char* about;
        int64_t sound, picture; // the next ones after a picture at 49 s
        int64_t time;           // what the film makes of the sound
    };
    for (const Case& c : {
             Case{"in the recording", 49, 50, 49},
             Case{"with the next recording", 2, 2, 50},
             Case{"a little before its pictures", 2, 3, 50},
         }) {
        SCOPED_TRACE(c.about);
        FilmClock clock({.start = 0, .isRecording = true, .stepBack = 0, .lateStream = 1});
        EXPECT_EQ(TimeOf(clock, 49, 0, 100), 49);
        EXPECT_EQ(TimeOf(clock, c.sound, 1, 200), c.time);
        // Pictures and sound keep their distance across the joint: in the last case 50 + 3 - 2
        // makes 51.
        EXPECT_EQ(TimeOf(clock, c.picture, 0, 300), c.time + c.picture - c.sound);
        EXPECT_EQ(TimeOf(clock, c.sound + 1, 1, 400), c.time + 1);
    }
}

TEST(FilmClock, DoesNotBelieveADamagedFirstPacket)
{
    FilmClock clock({0, true, 0});
    EXPECT_EQ(TimeOf(clock, 0, 0), 0);
    // No offset means that the packet is dropped. It must leave no trace in the clock, so the next
    // sound still gets its own time.
    EXPECT_FALSE(clock.GetOffset({1, 70000 * kSecond, kSecond, -1}));
    EXPECT_EQ(TimeOf(clock, 1, 1), 1);
}

/*
 * Checks the sorted list of chapter times, which are kept in milliseconds: adding and removing,
 * conversion to and from text and frame numbers, chapter files, and the distance between chapters.
 * A list made without a rate counts 25 frames per second, so a frame lasts 40 ms in most of the
 * examples. Input that can't be used shows up as a false or empty result.
 */
#include "authoring/chapter_list.h"

#include "foundation/files/file.h"
#include "support/temporary_folder.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

using testing::ElementsAre;

static ChapterList ListOf(std::initializer_list<int64_t> times)
{
    ChapterList list;
    for (int64_t time : times)
        list.Add(time);
    return list;
}

TEST(ChapterList, HoldsEachTimeOnceInOrder)
{
    ChapterList list = ListOf({5000, 1000, 3000});
    EXPECT_FALSE(list.Add(3000));
    EXPECT_FALSE(list.Add(-1));
    EXPECT_THAT(list.GetTimes(), ElementsAre(1000, 3000, 5000));
    // Neither the time 4000 nor the index 3 exists in a list of three, and both calls leave it as
    // it is.
    list.Remove(4000);
    list.RemoveAt(3);
    list.RemoveAt(0);
    list.Remove(5000);
    EXPECT_THAT(list.GetTimes(), ElementsAre(3000));
}

TEST(ChapterList, HoldsNoMoreThanADisc)
{
    ChapterList list;
    for (int64_t time = 1; time <= 99; time++)
        EXPECT_TRUE(list.Add(time * 1000));
    // 0 is a valid time that the list doesn't hold yet, so it is the limit of 99 that refuses it.
    EXPECT_FALSE(list.Add(0));
    EXPECT_EQ(list.GetCount(), 99u);
}

TEST(ChapterList, WritesTimesAsFrames)
{
    const ChapterList list;
    EXPECT_EQ(list.FormatTimeFrames(3723480), "1:02:03.12");
    // 500 ms are 12.5 frames, which round away from zero to 13.
    EXPECT_EQ(list.FormatTimeFrames(-1500), "-0:00:01.13");
    EXPECT_EQ(list.FormatTimeFrames(59999), "0:01:00.00"); // there is no frame 25
    EXPECT_EQ(list.FormatFrameNumber(3723480), "93087");
    EXPECT_EQ(list.ParseFrameNumber("93087"), 3723480);
}

TEST(ChapterList, EveryFrameSurvivesBeingWrittenAndRead)
{
    for (double rate : {23.976, 25.0, 29.97, 60.0, 240.0}) {
        const ChapterList list(rate);
        for (int64_t time = 0; time < 2000; time++) {
            const auto read = list.ParseTimeFrames(list.FormatTimeFrames(time));
            ASSERT_TRUE(read) << time << " at " << rate;
            // Half a frame in milliseconds, and one more for rounding to whole milliseconds: 21 at
            // 25 frames per second.
            ASSERT_NEAR(double(*read), double(time), 500 / rate + 1);
            ASSERT_EQ(list.FormatTimeFrames(*read), list.FormatTimeFrames(time));
        }
    }
}

TEST(ChapterList, ReadsOnlyWholeTimes)
{
    const ChapterList list;
    EXPECT_EQ(list.ParseTimeFrames("0:00:10.24"), 10960);
    EXPECT_EQ(list.ParseTimeFrames("10:59:10.00"), 39550000);
    for (const char* text : {"0:00:10.25", "0:60:00.00", "0:00:60.00", "0:00:10.2", "100:00:10.00", "0:00:10:00",
             "a:00:10.00", "0:00:10.000", ""})
        EXPECT_FALSE(list.ParseTimeFrames(text)) << text;

    EXPECT_EQ(ChapterList::ParseTimeMillis("12:00:00.000"), 43200000);
    EXPECT_EQ(ChapterList::ParseTimeMillis("1:02:03.480"), 3723480);
    for (const char* text : {"0:00:00.00", "0:00:00,000", " 0:00:00.000"})
        EXPECT_FALSE(ChapterList::ParseTimeMillis(text)) << text;
}

TEST(ChapterList, ReadsAndWritesChapterFiles)
{
    const TemporaryFolder folder;
    const std::string path = folder / "chapters.txt";
    // The same time twice, a broken line, one before the beginning, and two on each side of the end.
    ASSERT_TRUE(LReplaceFile(path, "0:00:30.000\r\n750\n0:0x:10.000\n-50\n0:01:00.020\n0:01:00.021\n1500\n1501\n"));
    // The file replaces what the list held before: the 7 is gone afterwards.
    ChapterList list = ListOf({7});
    EXPECT_TRUE(list.LoadFromFile(path, 60000));
    // Frame 750 is the same 30 seconds as the first line. Frame 1500 is the end itself, and 1501
    // would be 60040, past the half frame of tolerance.
    EXPECT_THAT(list.GetTimes(), ElementsAre(0, 30000, 60000, 60020));

    EXPECT_TRUE(list.SaveToFile(path));
    std::string text;
    EXPECT_TRUE(LReadTextFile(path, text));
    EXPECT_EQ(text, "0:00:00.000\n0:00:30.000\n0:01:00.000\n0:01:00.020\n");

    ASSERT_TRUE(LReplaceFile(folder / "long.txt", std::string(2'000'000, '\0')));
    // Nobody writes to this pipe, so an ordinary open for reading would wait forever.
    ASSERT_EQ(mkfifo((folder / "pipe.txt").c_str(), 0600), 0);
    for (const std::string& name : {folder / "missing", folder / "long.txt", folder / "pipe.txt"})
        EXPECT_FALSE(list.LoadFromFile(name, 60000)) << name;
    EXPECT_EQ(list.GetCount(), 0u);
}

TEST(ChapterList, KeepsChaptersApart)
{
    ChapterList list = ListOf({0, 1500, 2000, 4000, 57000, 58000});
    EXPECT_FALSE(list.CheckSpacing(60000));
    list.EnforceSpacing(60000);
    // 1500 is too near to 0 and 58000 to 57000. 2000 goes as well, while 4000 stays.
    EXPECT_THAT(list.GetTimes(), ElementsAre(0, 4000, 57000));
    EXPECT_TRUE(list.CheckSpacing(60000));
    EXPECT_TRUE(ListOf({0}).CheckSpacing(0));
}

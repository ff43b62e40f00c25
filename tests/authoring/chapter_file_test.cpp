/*
 * Checks which chapter files are taken for a film of 60 seconds at 25 frames per second, and what
 * is said about them. The return value tells whether the file is taken, and LNobody collects the
 * messages, which can also come with a file that is taken.
 */
#include "authoring/chapter_file.h"

#include "foundation/files/file.h"
#include "support/temporary_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;

TEST(ChapterFile, IsTakenForAFilmThatItFits)
{
    const TemporaryFolder folder;
    const std::string path = folder / "chapters.txt";
    constexpr const char* kTooLate = "behind the end of the film.";
    constexpr const char* kNone = "no chapters in this file.";
    struct Case {
        const char* lines;
        const char* refusal;
    };
    // Half a frame of 40 ms is tolerated behind the end: 60.020 s passes and 60.021 s doesn't.
    // Frame 1502 would be at 60.080 s.
    for (const Case& c : {Case{"0:00:30.000\n0:01:00.020\n750\n", nullptr}, {"0:00:30.000\n0:01:00.021\n", kTooLate},
             {"1502\n750\n", kTooLate}, {"0:0x:10.000\n", kNone}, {"", kNone}, {"Dear Anna,\n", kNone}}) {
        SCOPED_TRACE(c.lines);
        ASSERT_TRUE(LReplaceFile(path, c.lines));
        LNobody script;
        EXPECT_EQ(ValidateChapterFile(script, path, 60000, 25, ChapterList()), !c.refusal);
        if (c.refusal)
            EXPECT_THAT(script.missing, ElementsAre(EndsWith(c.refusal)));
        else
            EXPECT_THAT(script.missing, IsEmpty());
    }
    LNobody script;
    // The second time lacks its milliseconds. One good line is enough for the file to be taken.
    ASSERT_TRUE(LReplaceFile(path, "0:00:30.000\n0:00:40\n"));
    EXPECT_TRUE(ValidateChapterFile(script, path, 60000, 25, ChapterList()));
    EXPECT_THAT(script.missing, ElementsAre(EndsWith("lines were left out.")));

    script.missing.clear();
    std::string frames;
    // One line more than kMaxCount, 10 frames apart, so that the times still lie inside the film
    // and just their number matters.
    for (size_t number = 0; number <= ChapterList::kMaxCount; number++)
        frames += std::to_string(number * 10) + "\n";
    ASSERT_TRUE(LReplaceFile(path, frames));
    EXPECT_TRUE(ValidateChapterFile(script, path, 60000, 25, ChapterList()));
    EXPECT_THAT(script.missing, ElementsAre(EndsWith("there are more than 99 chapters in this file.")));
}

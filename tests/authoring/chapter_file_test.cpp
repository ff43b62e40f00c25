#include "authoring/chapter_file.h"

#include "foundation/files/file.h"
#include "support/temporary_folder.h"
#include "windows/unattended.h"

#include <gmock/gmock.h>

TEST(ChapterFile, IsTakenForAFilmThatItFits)
{
    const TemporaryFolder folder;
    const std::string path = folder / "chapters.txt";
    LSetUnattended(true); // who isn't there answers "Cancel"
    struct Case {
        const char* lines;
        bool is_taken;
        const char* message;
    };
    for (const Case& c : {Case{"0:00:30.000\n0:01:00.020\n750\n", true, ""},
             {"0:00:30.000\n0:01:00.021\n", false, "exceed the length"}, {"1502\n750\n", false, "exceed the length"},
             {"0:0x:10.000\n", false, "no valid chapter"}, {"", false, "no valid chapter"}}) {
        SCOPED_TRACE(c.lines);
        ASSERT_TRUE(LReplaceFile(path, c.lines));
        testing::internal::CaptureStderr();
        EXPECT_EQ(ValidateChapterFile(nullptr, path, 60000, 25, ChapterList()), c.is_taken);
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_THAT(told, testing::HasSubstr(c.message));
        EXPECT_EQ(told.empty(), c.is_taken);
    }
    LSetUnattended(false);
}

#include "authoring/movie_author.h"

#include "platform/base/files.h"
#include "support/other_user.h"
#include "support/temporary_folder.h"

#include <gtest/gtest.h>

// As after a "sudo" that has made the folder for temporary files.
TEST(MovieAuthor, TellsThatAFolderBelongsToSomebodyElse)
{
    const TemporaryFolder folder;
    LMovieAuthor author;
    uint64_t room = 0;
    const bool is_somebody_else = RunAsOtherUser([&] {
        room = platform::freeBytes(folder / "films");
        author.Create(LMovieAuthor::Kind::Dvd, folder / "films", "Holiday", "Settings");
    });
    if (!is_somebody_else)
        GTEST_SKIP() << "needs the rights of root";
    EXPECT_GT(room, 0);
    EXPECT_EQ(author.result.code, kDvdAuthoringFailed);
    EXPECT_EQ(author.result.message, (folder / "films") + ": Permission denied");
}

/*
 * Makes whole discs in temporary folders, disturbs the work from outside and checks that the
 * author fails with a message that names the cause. The progress object is the way in:
 * RunAuthoring calls it with the step and the share done, and the tests' own versions delete a
 * file or add a broken link at that moment. Create comes first, then the titles get their films,
 * then RunAuthoring runs; result holds the code and the message afterwards.
 */
#include "authoring/authored_disc.h"
#include "platform/base/files.h"
#include "support/other_user.h"
#include "support/temporary_folder.h"

#include <filesystem>
#include <gmock/gmock.h>

// As after a "sudo" that has made the folder for temporary files.
TEST(MovieAuthor, TellsThatAFolderBelongsToSomebodyElse)
{
    const TemporaryFolder folder;
    LMovieAuthor author;
    uint64_t room = 0;
    const bool is_somebody_else = RunAsOtherUser([&] {
        // Asked before Create and for a folder that doesn't exist yet, which must still give the
        // room on its disk. The outer folder belongs to the user who runs the test, so the other
        // user can't make "films" in it.
        room = platform::freeBytes(folder / "films");
        author.Create(LMovieAuthor::Kind::Dvd, folder / "films", "Holiday", "Settings");
    });
    // False means that the lambda could not run as another user, so there is nothing to judge.
    if (!is_somebody_else)
        GTEST_SKIP() << "needs the rights of root";
    EXPECT_GT(room, 0);
    EXPECT_EQ(author.result.code, kDvdAuthoringFailed);
    EXPECT_EQ(author.result.message, (folder / "films") + ": Permission denied");
}

// Who needs room on the disk may empty the caches while the next film is encoded for hours.
TEST(MovieAuthor, MissesAFilmThatIsDeletedBeforeTheDiscIsComplete)
{
    struct Case {
        LMovieAuthor::Kind kind;
        std::string name;
        std::string step = {}; // when it is deleted; else in the second half
    };
    for (const auto& [kind, name, step] : {Case{LMovieAuthor::Kind::Dvd, "VTS_01_1.VOB"},
             Case{LMovieAuthor::Kind::Dvd, "VTS_02_1.VOB", "Updating VOB NAV Packs"},
             Case{LMovieAuthor::Kind::BluRay, "00001.m2ts"},
             Case{LMovieAuthor::Kind::BluRay, "00002.m2ts", "Assembling Blu-ray file system"}}) {
        SCOPED_TRACE(name + step);
        const TemporaryFolder folder;
        // A local struct can't use the variables of the function around it, so folder, name and
        // step are copied into members before the run.
        struct : LNullTaskProgress {
            void SetText(std::string_view text, int line) override
            {
                current = text;
                if (line == 0) // some steps tell no progress
                    SetProgress(0);
            }
            void SetProgress(double done) override
            {
                std::error_code gone;
                // Without a step the share done decides, with one the text shown last. Later calls
                // search again and find nothing, which does no harm.
                if (step.empty() ? done > 0.6 : current == step)
                    for (const auto& file : std::filesystem::recursive_directory_iterator(folder, gone))
                        if (file.path().filename() == name)
                            std::filesystem::remove(file.path(), gone);
            }
            std::string folder, name, step, current;
        } progress;
        progress.folder = folder.Path();
        progress.name = name;
        progress.step = step;
        LMovieAuthor author;
        author.Create(kind, folder.Path(), "FILMS", "VideoOutput");
        for (const int title : {1, 2})
            author.movie.GetTitleSet(title).items = {MakeFilm({.size = {192, 108}})};
        EXPECT_EQ(RunAuthoring(progress, author), LTaskResult::Failed);
        // The quotation mark belongs to the message, which puts the path in quotes; so the path
        // must end in this very file.
        EXPECT_THAT(author.result.message, testing::HasSubstr(name + "\" was deleted before"));
    }
}

// As on a share that breaks off. Without its error the disc would lack films.
TEST(MovieAuthor, MakesNoDiscOfAFolderInWhichAFileDoesNotAnswer)
{
    const TemporaryFolder folder;
    struct : LNullTaskProgress {
        void SetText(std::string_view text, int) override
        {
            std::error_code is_there;
            if (text == "Authoring Video DVD")
                for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
                    if (entry.path().filename() == "VTS_01_1.VOB")
                        std::filesystem::create_symlink("itself", entry.path().parent_path() / "itself", is_there);
        }
        std::string folder;
    } progress;
    progress.folder = folder.Path();
    LMovieAuthor author;
    author.Create(LMovieAuthor::Kind::Dvd, folder.Path(), "FILMS", "VideoOutput");
    author.movie.GetTitleSet(1).items = {MakeFilm({.size = {192, 108}})};
    EXPECT_EQ(RunAuthoring(progress, author), LTaskResult::Failed);
    EXPECT_THAT(author.result.message, testing::HasSubstr("Too many levels of symbolic links"));
}

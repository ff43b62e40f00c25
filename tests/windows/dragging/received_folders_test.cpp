/*
 * Checks which received folders outlive a cleanup: those that a saved project names and those
 * whose files were changed after they arrived. The others go, including those of a process that
 * was killed, which the tests play with fork and SIGKILL. All tests share one parent folder and
 * count or list what lies in it, so each must leave it empty.
 */
#include "windows/dragging/received_folders.h"

#include "foundation/files/file.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "support/temporary_folder.h"

#include <csignal>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

static std::string ReceiveSong()
{
    const std::string folder = LCreateReceivedFolder();
    // Written before the folder is reported as received, since a later change counts as somebody's
    // work.
    std::ofstream(folder + "/song.wav") << "song";
    LHaveReceivedFolder(folder);
    return folder;
}

TEST(ReceivedFolders, StayWhenAProjectNamesThemOrSomebodyHasWorkedThere)
{
    const std::string saved = ReceiveSong(), edited = ReceiveSong(), other = ReceiveSong();
    // Sets the time a second ahead, so that the change shows however coarse the clock of the file
    // system is.
    fs::last_write_time(edited + "/song.wav", fs::file_time_type::clock::now() + std::chrono::seconds(1));
    const std::vector<std::string> project = {"/elsewhere/film", saved + "/song.wav"};
    // The save fails, so naming the song here must not keep its folder.
    EXPECT_FALSE(LSaveWithReceivedFolders({other + "/song.wav"}, [] { return false; }));
    EXPECT_TRUE(LSaveWithReceivedFolders(project, [] { return true; }));
    LDeleteReceivedFolders();
    EXPECT_TRUE(LFileExists(saved + "/song.wav"));
    EXPECT_TRUE(LFileExists(edited + "/song.wav"));
    EXPECT_FALSE(LIsFolder(other));
    for (const fs::path& left : fs::directory_iterator(LGetFolderFromPath(saved)))
        EXPECT_TRUE(left == saved || left == edited) << left;
    LDeleteFolder(saved);
    LDeleteFolder(edited);
}

TEST(ReceivedFolders, StayWhenTheProgramIsKilledOnceTheProjectIsThere)
{
    const TemporaryFolder projects;
    const pid_t process = fork();
    if (process == 0) {
        const std::string folder = ReceiveSong();
        // The project's content is the folder's path, which tells the parent where to look.
        // SIGKILL strikes inside the callback, when the project is written but the save hasn't
        // returned.
        LSaveWithReceivedFolders(
            {folder + "/song.wav"}, [&] { return LReplaceFile(projects / "project", folder) && raise(SIGKILL) == 0; });
    }
    int status = 0;
    waitpid(process, &status, 0);
    LDeleteReceivedFolders();
    std::string folder;
    ASSERT_TRUE(LReadFileBytes(projects / "project", folder));
    EXPECT_TRUE(LFileExists(folder + "/song.wav"));
    fs::remove_all(folder);
    // This mark of the interrupted save lies beside the folder and would upset the counts of the
    // next test.
    fs::remove(folder + ".saving");
}

TEST(ReceivedFolders, GoWithTheNextOneOrTheNextWindowWhenTheProgramWasKilled)
{
    const std::string in = LGetFolderFromPath(ReceiveSong());
    const auto leave_a_song_behind = [] {
        const pid_t process = fork();
        if (process == 0) {
            ReceiveSong();
            raise(SIGKILL);
        }
        int status = 0;
        waitpid(process, &status, 0);
    };
    const auto count = [&in] { return std::distance(fs::directory_iterator(in), fs::directory_iterator()); };
    leave_a_song_behind();
    EXPECT_EQ(count(), 4); // a folder and its mark each
    const std::string next = LCreateReceivedFolder();
    // The dead process's folder and mark went as the new pair came: 4 - 2 + 2.
    EXPECT_EQ(count(), 4);
    leave_a_song_behind();
    LDeleteReceivedFolders();
    EXPECT_EQ(count(), 0);
}

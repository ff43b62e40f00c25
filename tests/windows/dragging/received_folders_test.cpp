#include "windows/dragging/received_folders.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"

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
    std::ofstream(folder + "/song.wav") << "song";
    LHaveReceivedFolder(folder);
    return folder;
}

TEST(ReceivedFolders, StayWhenAProjectNamesThemOrSomebodyHasWorkedThere)
{
    const std::string saved = ReceiveSong(), edited = ReceiveSong(), other = ReceiveSong();
    fs::last_write_time(edited + "/song.wav", fs::file_time_type::clock::now() + std::chrono::seconds(1));
    LKeepReceivedFolders({"/elsewhere/film", saved + "/song.wav"});
    LDeleteReceivedFolders();
    EXPECT_TRUE(LFileExists(saved + "/song.wav"));
    EXPECT_TRUE(LFileExists(edited + "/song.wav"));
    EXPECT_FALSE(LIsFolder(other));
    for (const fs::path& left : fs::directory_iterator(LGetFolderFromPath(saved)))
        EXPECT_TRUE(left == saved || left == edited) << left;
    LDeleteFolder(saved);
    LDeleteFolder(edited);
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
    EXPECT_EQ(count(), 4);
    leave_a_song_behind();
    LDeleteReceivedFolders();
    EXPECT_EQ(count(), 0);
}

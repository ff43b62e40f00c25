/*
 * Checks the private folders in which programs keep unfinished work, and how those of killed
 * programs are cleared away. A lock tells a folder in use from an abandoned one, so the tests fork
 * real processes, kill them and count what is left in the temporary folder. flock is replaced here
 * and goes on to the kernel unless g_has_locks is false. The fixture points the TempFolder setting
 * to a folder of its own, so nothing real is touched.
 */
#include "foundation/files/work_folder.h"

#include "foundation/files/folders.h"
#include "foundation/settings/settings.h"
#include "support/small_volume.h"
#include "support/temporary_folder.h"

#include <cerrno>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

static bool g_has_locks = true;

// Stands before that of the system, so that a test can be on a file system without locks.
extern "C" int flock(int file, int operation) noexcept
{
    if (g_has_locks)
        return int(syscall(SYS_flock, file, operation));
    errno = ENOLCK;
    return -1;
}

namespace {

class WorkFolder : public testing::Test {
protected:
    // m_temp is ready by now, as members come before the body. On the way out the setting goes
    // first, so it never names a folder already deleted.
    WorkFolder() { LSettings::SetString("Settings", "TempFolder", m_temp.Path()); }
    ~WorkFolder() override { LSettings::DeleteValue("Settings", "TempFolder"); }

    // Files and folders, those in folders, too.
    int Count() const
    {
        return int(std::distance(fs::recursive_directory_iterator(m_temp.Path()), fs::recursive_directory_iterator()));
    }

    const TemporaryFolder m_temp;
};

// _exit leaves out the destructors and exit handlers that the child has inherited from the test
// program. The result travels as exit status, 0 for true.
pid_t StartProcess(const std::function<bool()>& body)
{
    const pid_t process = fork();
    if (process == 0)
        _exit(body() ? 0 : 1);
    return process;
}

// As a program that is killed in the middle of its work.
void LeaveWorkBehind()
{
    // SIGKILL lets no destructor run, so the folder stays with its film. The unnamed stream is
    // closed at the end of its line, so "half" is on disk by then.
    const pid_t process = StartProcess([] {
        const LWorkFolder folder = LWorkFolder::Create();
        std::ofstream(folder.Path() + "/film") << "half";
        return raise(SIGKILL) == 0;
    });
    int status = 0;
    waitpid(process, &status, 0);
    ASSERT_TRUE(WIFSIGNALED(status));
}

} // namespace

TEST_F(WorkFolder, IsPrivateAndGoesWithItsLastOwner)
{
    LWorkFolder folder = LWorkFolder::Create();
    const LWorkFolder other = LWorkFolder::Create();
    ASSERT_TRUE(folder && other);
    EXPECT_NE(folder.Path(), other.Path());
    struct stat facts;
    ASSERT_EQ(stat(folder.Path().c_str(), &facts), 0);
    EXPECT_EQ(facts.st_mode & 0777, 0700u);
    const std::string path = folder.Path();
    fs::create_directory(path + "/below");
    // Copies share one folder, so giving up the first owner must not delete it.
    LWorkFolder copy = folder;
    folder = {};
    EXPECT_TRUE(LIsFolder(path));
    copy = {};
    EXPECT_FALSE(LIsFolder(path));
    EXPECT_TRUE(LIsFolder(other.Path()));
}

TEST_F(WorkFolder, ANewOneTakesAwayWhatAKilledProgramHasLeft)
{
    // These two only have names like those of work folders and must survive each tidying up.
    fs::create_directory(m_temp / "orvelle-work");
    std::ofstream(m_temp / "orvelle-work-plan.txt") << "mine";
    LeaveWorkBehind();
    // The two from above and three left by the killed program, film included. A new folder without
    // a film adds two, so after the next Create, which clears the three, there are four.
    EXPECT_EQ(Count(), 5);
    LWorkFolder folder = LWorkFolder::Create();
    EXPECT_EQ(Count(), 4);
    LeaveWorkBehind(); // finds ours in use
    EXPECT_TRUE(LIsFolder(folder.Path()));
    folder = {};
    LDeleteAbandonedWork();
    EXPECT_EQ(Count(), 2);
}

TEST_F(WorkFolder, NothingOfOthersIsDeletedWhereThereAreNoLocks)
{
    LeaveWorkBehind();
    // Without locks, work in use looks like abandoned work, so all of it must stay: the three left
    // entries and the two new ones make five.
    g_has_locks = false;
    {
        const LWorkFolder folder = LWorkFolder::Create();
        EXPECT_TRUE(folder);
        EXPECT_EQ(Count(), 5);
    }
    g_has_locks = true;
    // Its own folder still goes with its owner, as no lock is needed to know whose it is.
    EXPECT_EQ(Count(), 3);
}

TEST_F(WorkFolder, IsThereAgainAfterSomebodyHasCleanedUp)
{
    const LWorkFolder lost = LWorkFolder::Create();
    // Deletes everything in there while "lost" still stands for its folder, so the next Create
    // cannot rely on anything made earlier.
    for (const auto& entry : fs::directory_iterator(m_temp.Path()))
        fs::remove_all(entry);
    EXPECT_TRUE(LWorkFolder::Create());
}

TEST(NoWorkFolder, TellsWhy)
{
    const auto mount_read_only = [](const std::string& home) {
        return mount("none", home.c_str(), "tmpfs", MS_RDONLY, nullptr) == 0;
    };
    OnVolume(mount_read_only, [](const std::string& home) {
        EXPECT_FALSE(LWorkFolder::Create(home + "/.cache/orvelle"));
        // Create must leave the errno of its failure, with no later call changing it, so that
        // callers can name the reason.
        EXPECT_EQ(errno, EROFS);
    });
}

TEST_F(WorkFolder, IsNotTidiedUpWhileItIsUsed)
{
    const LWorkFolder folder = LWorkFolder::Create();
    const std::string file = folder.Path() + "/film";
    std::ofstream(file) << "all";
    LNullTaskProgress progress;
    // By this age everything counts as old, so only being in use can save the film.
    EXPECT_EQ(LDeleteOldFiles(progress, m_temp.Path(), -60), LTaskResult::Done);
    EXPECT_TRUE(LFileExists(file));
}

// Each takes what it finds without a lock for abandoned, also what another has made a moment ago.
TEST_F(WorkFolder, ManyProgramsCanStartAtOnce)
{
    std::vector<pid_t> processes;
    for (int i = 0; i < 8; i++)
        processes.push_back(StartProcess([] {
            for (int round = 0; round < 200; round++) {
                const LWorkFolder folder = LWorkFolder::Create();
                // Flushing makes the text reach the file now, so the state of the stream tells
                // whether the folder was still there.
                if (!folder || !(std::ofstream(folder.Path() + "/film") << "all" << std::flush))
                    return false;
                LDeleteAbandonedWork();
                // Seven other processes are tidying up at the same moment; none may have taken
                // this folder for abandoned.
                if (!LFileExists(folder.Path() + "/film"))
                    return false;
            }
            return true;
        }));
    for (const pid_t process : processes) {
        // Starts at -1, so a waitpid that fails does not pass for a process that ended well.
        int status = -1;
        waitpid(process, &status, 0);
        EXPECT_EQ(status, 0);
    }
    EXPECT_EQ(Count(), 0);
}

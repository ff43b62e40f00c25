/*
 * Checks how long the wait for promised files lasts: until the giving process has closed its
 * files, the expected number has come, or the saving flag has changed. Each test hands in a
 * progress object whose Wait plays the other program, creating files or changing the flag at
 * chosen looks, so the sequence hangs on the count of looks and not on a clock. syncfs and fchown
 * are replaced for the whole test program, to count flushes and to hold up copies. The last test
 * covers copies given up halfway.
 */
#include "windows/dragging/promised_files.h"

#include "platform/base/child_process.h"
#include "platform/base/system_facts.h"
#include "platform/ui/drag.h"
#include "support/temporary_folder.h"
#include "support/viewer.h"
#include "windows/dragging/received_folders.h"

#include <atomic>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

static std::atomic<int> g_times_flushed = 0;

// Stands before that of the system, so that a test can tell whether a power cut would leave empty files.
extern "C" int syncfs(int volume) noexcept
{
    // The definition in the program is found before the one in the C library, so calls end up
    // here. The raw system call does the real work; calling syncfs by name would recurse.
    g_times_flushed++;
    return int(syscall(SYS_syncfs, volume));
}

// Atomic because the test's thread switches it while a copying thread spins on it in fchown.
static std::atomic<bool> g_is_slow = false;

// The same for a file that takes long to be copied.
extern "C" int fchown(int file, uid_t user, gid_t group) noexcept
{
    while (g_is_slow)
        std::this_thread::yield();
    return int(syscall(SYS_fchown, file, user, group));
}

namespace {

// Rests in the middle of a file, and while its unpacker or it itself looks for the next one.
class ArchiveManager : public LNullTaskProgress {
public:
    explicit ArchiveManager(const TemporaryFolder& folder) : m_folder(folder) {}
    // "tail -f" doesn't end by itself, so it is killed here too in case the wait ended before look
    // 20.
    ~ArchiveManager() override { m_unpacker.kill(); }

    bool Wait(uint32_t) override
    {
        ++m_looks;
        if (m_looks == 1) {
            m_file.open(m_folder / "first");
            m_file << "one" << std::flush;
        } else if (m_looks == 10) {
            m_file << "more";
            m_file.close();
            // From here on another process has "first" open, though this one has closed it. The
            // loop keeps look 10 from returning before the child has really opened the file.
            EXPECT_TRUE(m_unpacker.start({"tail", "-f", m_folder / "first"}, {}, platform::Output::discard));
            while (!platform::isWorkedIn(m_folder.Path()))
                std::this_thread::yield();
        } else if (m_looks == 20) {
            std::ofstream(m_folder / "second") << "two";
            // Any file will do: it only raises this process's count of open files above that in
            // the promise, so the pause after the unpacker's end doesn't look like the end of the
            // work.
            m_archive.open("/proc/self/exe");
            m_unpacker.kill();
            while (platform::isWorkedIn(m_folder.Path()))
                std::this_thread::yield();
        } else if (m_looks == 25) { // one program makes room for the next
            m_archive.close();
        } else if (m_looks == 26) {
            m_archive.open("/proc/self/exe");
        } else if (m_looks == 30) {
            std::ofstream(m_folder / "third") << "three";
            m_archive.close();
        } else if (m_looks > 30 && m_looks <= 34) { // small ones, each of which is there at once
            std::ofstream(m_folder / std::to_string(m_looks)) << "small";
        }
        return false;
    }

    int Looks() const { return m_looks; }

private:
    // A reference, so the folder must be declared before its manager.
    const TemporaryFolder& m_folder;
    std::ofstream m_file;
    std::ifstream m_archive;
    platform::ChildProcess m_unpacker;
    int m_looks = 0;
};

TEST(PromisedFiles, AreWaitedForUntilAllAreWhole)
{
    const TemporaryFolder folder;
    ArchiveManager manager(folder);
    // This process plays the giver, so its own number is used. Its open files are counted before
    // the first look opens anything, so those opened later come on top. The flag is done from the
    // start and thus tells nothing about the files.
    const LPromise promise{folder.Path(), getpid(), platform::countOpenFiles(getpid()),
        std::make_shared<std::atomic<platform::Saving>>(platform::Saving::done)};
    EXPECT_EQ(LWaitForPromisedFiles(manager, promise), LTaskResult::Done);
    // "one" and "more" make 7 bytes; 3 would mean that the wait was content with the half-written
    // file.
    EXPECT_EQ(std::filesystem::file_size(folder / "first"), 7u);
    EXPECT_TRUE(std::filesystem::exists(folder / "second"));
    EXPECT_TRUE(std::filesystem::exists(folder / "third"));
    EXPECT_TRUE(std::filesystem::exists(folder / "34"));
    // The last file comes at look 34, so at most five more looks may pass before the wait ends.
    EXPECT_LT(manager.Looks(), 40);
    // One flush covers all the files. The counter is never reset, so no test that flushes may run
    // earlier in the same process.
    EXPECT_EQ(g_times_flushed, 1);
}

// Shotwell writes photos of the same name over each other.
TEST(PromisedFiles, AreCounted)
{
    class PhotoManager : public LNullTaskProgress {
    public:
        std::string folder, error;
        int looks = 0;

        bool Wait(uint32_t) override
        {
            // True at looks 1, 11 and 21, so exactly three photos come, ten looks apart.
            if (++looks % 10 == 1 && looks < 30) // some photos take long
                std::ofstream(folder + "/" + std::to_string(looks)) << "sea";
            return false;
        }
        void ShowError(std::string_view text) override { error = text; }
    };
    const auto done = std::make_shared<std::atomic<platform::Saving>>(platform::Saving::done);
    for (const auto& [count, error] : {std::pair(3, ""), {4, "Only 3 of 4 files have arrived."}}) {
        // The data holds 8 bytes for each photo: 32 bytes announce 4, of which 3 come, hence "Only
        // 3 of 4". The wait still ends as done; the shortfall is only told.
        const platform::Drag drag{{}, {}, {}, {"shotwell/media-id-atom"},
            [count = count](const std::string&) { return std::string(count * 8, '\0'); },
            [done](const std::string&) { return done; }};
        const LPromise promise = LAcceptPromisedFiles(drag);
        PhotoManager manager;
        manager.folder = promise.folder;
        EXPECT_EQ(LWaitForPromisedFiles(manager, promise), LTaskResult::Done);
        EXPECT_EQ(manager.error.substr(0, std::string_view(error).size()), error);
        // The line before compares just the beginning, which is equal for any text when no error
        // is expected, so emptiness is checked as well.
        EXPECT_EQ(manager.error.empty(), std::string_view(error).empty());
        EXPECT_GE(manager.looks, 21);
        LDeleteReceivedFolder(promise.folder);
    }
}

TEST(PromisedFiles, AreWholeOnlyWhenTheManagerSaysSo)
{
    class AskedForAPassword : public LNullTaskProgress {
    public:
        explicit AskedForAPassword(platform::Saving end) : m_end(end) {}
        const std::shared_ptr<std::atomic<platform::Saving>> saving =
            std::make_shared<std::atomic<platform::Saving>>(platform::Saving::underway);
        int looks = 0;

        bool Wait(uint32_t) override
        {
            if (++looks == 100)
                *saving = m_end;
            // Ends a wait that has missed the change at look 100, which would otherwise go on for
            // ever.
            return looks > 200;
        }

    private:
        platform::Saving m_end;
    };
    const TemporaryFolder folder;
    // The song is complete before the first look, so only the flag can hold the wait until look
    // 100.
    std::ofstream(folder / "song") << "la";
    for (const auto& [end, result] :
        {std::pair(platform::Saving::done, LTaskResult::Done), {platform::Saving::failed, LTaskResult::Failed}}) {
        AskedForAPassword manager(end);
        EXPECT_EQ(LWaitForPromisedFiles(manager, {.folder = folder.Path(), .saving = manager.saving}), result);
        EXPECT_GE(manager.looks, 100);
    }
}

TEST(PassingFiles, LeaveNothingBehindWhenThePersonDoesNotWaitForTheirCopies)
{
    const TemporaryFolder folder;
    std::vector<std::string> files;
    for (const std::string& place : {folder / "dnd_file", folder / "dnd_file-1"}) {
        std::filesystem::create_directory(place);
        std::ofstream(files.emplace_back(place + "/film.mp4")) << "film";
    }
    // Made only to learn where received folders lie; it is deleted at once so that the place
    // starts empty.
    const std::string received = LCreateReceivedFolder();
    LDeleteReceivedFolders();
    struct : Viewer {
        LTaskResult Watch(const LLongTask&) override { return LTaskResult::Cancelled; }
    } impatient;
    const auto count_threads = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}); };
    const auto threads = count_threads();
    // Holds the copying thread in fchown, so that the cancellation surely comes while a copy is
    // underway.
    g_is_slow = true;
    EXPECT_FALSE(LKeepPassingFiles(impatient, files));
    g_is_slow = false;
    // The copying thread clears up after itself once it is let go, so the folder is looked at only
    // when the number of threads is back to what it was.
    while (count_threads() > threads)
        std::this_thread::yield();
    EXPECT_TRUE(std::filesystem::is_empty(std::filesystem::path(received).parent_path()));
}

} // namespace

/*
 * Checks how FileState tells an edited file from another one that has taken its name. The tests
 * write real files to a temporary folder, describe in an LListedFile what was known when the file
 * was listed, and ask IsAnotherThan or FindRenamed. Definitions of stat, statx and ioctl in this
 * program take the place of the system's and pass calls on to the kernel, altering the answers as
 * two globals tell them. These globals are shared by all tests, so a test has to leave both of
 * them cleared.
 */
#include "foundation/files/file_state.h"

#include "support/temporary_folder.h"

#include <cstdarg>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <linux/msdos_fs.h>
#include <sys/ioctl.h>
#include <sys/syscall.h>
#include <unistd.h>

static bool g_remembers_wrong_time = false;
static uint32_t g_stick = 0; // that is plugged in

// These stand before those of the system, so that a test can be on a share whose times this computer doesn't know.
extern "C" int stat(const char* path, struct stat* facts) noexcept
{
    // Uses fstatat because a call of stat would come back to this function.
    const int result = fstatat(AT_FDCWD, path, facts, 0);
    // The flag adds one second to the time of change while it is set.
    facts->st_mtim.tv_sec += g_remembers_wrong_time;
    return result;
}

extern "C" int statx(int folder, const char* path, int flags, unsigned mask, struct statx* facts) noexcept
{
    // A caller that insists on the server's answer gets the right time, and so does stat from then
    // on.
    if (flags & AT_STATX_FORCE_SYNC)
        g_remembers_wrong_time = false;
    const int result = int(syscall(SYS_statx, folder, path, flags, mask, facts));
    // While a stick is plugged in, each file seems to lie on a device with this major number,
    // wherever the temporary folder is.
    if (g_stick != 0)
        facts->stx_dev_major = 8;
    return result;
}

extern "C" int ioctl(int file, unsigned long request, ...) noexcept
{
    va_list arguments;
    va_start(arguments, request);
    void* const answer = va_arg(arguments, void*);
    va_end(arguments);
    // Only the question for the volume's number is answered here, and only with a stick; the rest
    // goes to the kernel.
    if (request != FAT_IOCTL_GET_VOLUME_ID || g_stick == 0)
        return int(syscall(SYS_ioctl, file, request, answer));
    *static_cast<uint32_t*>(answer) = g_stick;
    return 0;
}

TEST(FileState, IsThatOfTheServer)
{
    const TemporaryFolder share;
    std::ofstream(share / "film") << "film";
    const FileState before(share / "film");
    g_remembers_wrong_time = true;
    // Equal only if FileState forces the synchronisation, as the time would otherwise be a second
    // off.
    EXPECT_TRUE(FileState(share / "film") == before);
    std::ofstream(share / "film") << "another film";
    EXPECT_FALSE(FileState(share / "film") == before);
}

// In the summer of Berlin, Linux takes what was written on a stick in the last two hours for younger than now.
TEST(FileState, TellsTwoSticksOfOneName)
{
    const TemporaryFolder folder;
    const std::string letter = folder / "letter";
    std::ofstream(letter) << "of Anna";
    g_stick = 0x1234abcd;
    // The mark is taken while the first stick is in. The 7 passed below is the length of "of
    // Anna", the size when it was listed.
    const LListedFile listed{.changed = 1, .folder = LFindFolderMark(folder.Path()), .since = 1};
    std::ofstream(letter) << "of Anna, edited";
    EXPECT_FALSE(FileState(letter).IsAnotherThan(listed, 7));
    // Differs from the first number in its last digit only, and the path stays the same.
    g_stick = 0x1234abce;
    EXPECT_TRUE(FileState(letter).IsAnotherThan(listed, 7));
    LListedFile without_clock = listed; // as scanners for slides write them
    without_clock.changed = FileState(letter).status.st_mtime;
    EXPECT_TRUE(FileState(letter).IsAnotherThan(without_clock, 7));
    // Later tests would otherwise still see a stick.
    g_stick = 0;
}

// Sticks tell when it was made as another hour in summer, too.
TEST(FileState, KnowsTheFolderOfAnEditedFileByWhenItWasMade)
{
    const TemporaryFolder folder;
    const std::string letter = folder / "letter";
    std::ofstream(letter) << "edited";
    LListedFile listed{.changed = 1, .folder = FileState(letter).folder, .since = 1};
    // Exactly an hour is forgiven. With the 7 seconds taken off below, the difference is an hour
    // and 7 seconds, which makes it another folder.
    listed.folder.made -= kHour;
    EXPECT_FALSE(FileState(letter).IsAnotherThan(listed, 5));
    listed.folder.made -= 7;
    EXPECT_TRUE(FileState(letter).IsAnotherThan(listed, 5)) << "of the next \"New Folder\"";
}

// Where another system has set it, it is right again only after a while.
TEST(FileState, KnowsAnEditedFileThoughTheClockWasPutBack)
{
    const TemporaryFolder folder;
    const std::string letter = folder / "letter";
    std::ofstream(letter) << "first";
    const FileState before(letter);
    // The listing seems to lie two hours ahead, as if the clock had been put back since.
    const LListedFile listed{
        .changed = 1, .folder = before.folder, .since = std::time(nullptr) + 2 * kHour, .id = before.id};
    // Opening it this way empties the same file and keeps its id, unlike the removal below, which
    // makes way for a new file.
    std::ofstream(letter) << "edited";
    EXPECT_FALSE(FileState(letter).IsAnotherThan(listed, 5));
    std::filesystem::remove(letter);
    std::ofstream(letter) << "another";
    EXPECT_TRUE(FileState(letter).IsAnotherThan(listed, 5));
}

// The folder into which cards are copied was emptied after the first one was listed.
TEST(FileState, TellsPhotosOfTheNextCard)
{
    const TemporaryFolder folder;
    const time_t now = std::time(nullptr);
    constexpr time_t kDay = 24 * kHour;
    // The ending of the name matters: with the same times, 1.jpg is another file and 1.txt is not.
    const struct {
        const char* what;
        const char* name;
        time_t listed; // 0: when it was made
        time_t changed;
        bool is_another;
        uint64_t listed_size = 7; // as now
    } cases[] = {
        {"the next card's photo", "1.jpg", now - 1, now - kDay - 7, true},
        {"the next card's film", "1.MTS", now - 1, now - kDay - 7, true},
        {"the next card's photo, taken after the first card was listed", "1.jpg", now - 99, now - 50, true},
        {"the next card's photo of the same minute of another day", "1.RAF", now - 1, now - kDay, true, 8},
        {"the same one, copied back from a stick", "1.jpg", now - 1, now - 2 * kDay + kHour, false},
        {"edited", "1.jpg", 0, now, false},
        {"edited by a program that writes it anew", "1.jpg", now - 1, now, false},
        {"a film that was cut on another computer, and copied over the old one", "1.MTS", now - 99, now - 50, false},
        {"there all the time, and set to when it was taken", "1.jpg", 0, now - kDay - 7, false},
        {"what was written on another computer", "1.txt", now - 1, now - kDay - 7, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const std::string path = folder / c.name;
        // Without this the next case of the same name would write into the old file and keep the
        // time when that was made.
        std::filesystem::remove(path);
        std::ofstream(path) << "content";
        // Sets the times of access and change; the time when the file was made can't be set this
        // way and stays at the present.
        const timespec time{.tv_sec = c.changed, .tv_nsec = 0}, times[] = {time, time};
        ASSERT_EQ(utimensat(AT_FDCWD, path.c_str(), times, 0), 0);
        const FileState state(path);
        // Listed as changed two days ago, so now - 2 * kDay + kHour is exactly an hour off, and
        // now - kDay exactly a day.
        const LListedFile listed{.changed = now - 2 * kDay, .since = c.listed ? c.listed : state.made};
        EXPECT_EQ(state.IsAnotherThan(listed, c.listed_size), c.is_another);
    }
}

// Photos get new numbers, and a scan a proper name before the next one comes.
TEST(FileState, TellsWhenAnotherFileHasTheNameOfOneThatWasRenamed)
{
    const TemporaryFolder folder;
    const std::string scan = folder / "scan.pdf";
    const struct {
        const char* renamed;
        bool is_another;
    } cases[] = {{"lease.pdf", true}, {"scan.pdf~", false}, {"scan.bak", false}, {"old-scan.pdf", true},
        {"1scan.pdf", true}, {"scan.pdf1", false}, {"scan.pdf.20270102.pdf", false}, {".scan.pdf,", false},
        {"scan.20270102-081107.FCBak", false}, {"scan.pdf.1", true}, {"scan.pdfs", true}, {"my scan.pdf 2.pdf", true}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.renamed);
        std::ofstream(scan) << "the lease";
        const FileState state(scan);
        // Without an id a renamed file could not be found again, and the cases would prove
        // nothing.
        ASSERT_NE(state.id, 0u);
        const LListedFile listed{.changed = 1, .folder = state.folder, .id = state.id};
        // Renaming keeps the id, so the listed file is still in the folder while a new one takes
        // its name. Names that look like backups don't count as renamed.
        std::filesystem::rename(scan, folder / c.renamed);
        std::ofstream(scan) << "the next page";
        // "the lease" has 9 characters and "the next page" has 13.
        for (const uint64_t size : {9, 13}) // smaller than the next page, or as large
            EXPECT_EQ(FileState(scan).IsAnotherThan(listed, size), c.is_another) << size;
        // Now no file in the folder has the listed id any more.
        std::filesystem::remove(folder / c.renamed);
        EXPECT_FALSE(FileState(scan).IsAnotherThan(listed, 9)) << "an editor writes a new file";
        std::filesystem::remove(scan);
    }
    std::ofstream(scan) << "the lease";
    const FileState state(scan);
    const LListedFile listed{.changed = 1, .folder = state.folder, .id = state.id};
    // The listed id now belongs to the backup lease.pdf~, and the answer is the file that the
    // backup was made for.
    std::filesystem::rename(scan, folder / "lease.pdf~");
    std::ofstream(folder / "lease.pdf") << "the lease, signed";
    std::ofstream(scan) << "the next page";
    EXPECT_EQ(FileState(scan).FindRenamed(listed), folder / "lease.pdf");
}

// Programs that find duplicates make one file of them.
TEST(FileState, TakesNoOtherNameOfAFileForItsNewOne)
{
    const TemporaryFolder folder;
    const std::string photo = folder / "2.jpg";
    std::ofstream(photo) << "photo";
    // Both names lead to one file with one id, so 9.jpg still has the listed id after 2.jpg is
    // removed, though nothing was renamed.
    std::filesystem::create_hard_link(photo, folder / "9.jpg");
    std::filesystem::create_directory(folder / "more"); // which has no number, either
    const LListedFile listed{.changed = 1, .id = FileState(photo).id};
    std::filesystem::remove(photo);
    std::ofstream(photo) << "photo, edited";
    EXPECT_EQ(FileState(photo).FindRenamed(listed), "");
}

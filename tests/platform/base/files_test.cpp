/*
 * Checks how files are locked, replaced, copied and asked about, in temporary folders and on small
 * volumes. Functions named like open, rename or fsync stand before those of the system: with the
 * flags off they pass the call on by syscall, and with one on they fail or mislead as a share, FAT
 * or a full server would. All tests share these flags, so each turns on what it needs and off
 * again afterwards. A forked child inherits them, which lets a killed writer leave its files as on
 * such a volume.
 */
#include "platform/base/files.h"

#include "support/open_files.h"
#include "support/other_user.h"
#include "support/small_volume.h"
#include "support/temporary_folder.h"

#include <atomic>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdarg>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <linux/magic.h>
#include <sstream>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <vector>

namespace fs = std::filesystem;
using platform::FileLock;

// Takes away nameless files, modes and locks and makes statfs tell SMB; a rename then succeeds
// only to a free name.
static std::atomic<bool> g_is_share = false;
static bool g_is_fat = false;
static bool g_hides_room = false;

// These stand before those of the system, so that a test can be on a share of another computer.
extern "C" int open(const char* path, int flags, ...)
{
    va_list arguments;
    va_start(arguments, flags);
    // Callers pass a mode only with one of these flags, and va_arg must not read an argument that
    // isn't there.
    const mode_t mode = flags & (O_CREAT | __O_TMPFILE) ? va_arg(arguments, mode_t) : 0;
    va_end(arguments);
    // O_TMPFILE includes the bit of O_DIRECTORY, so the whole mask is compared; otherwise opening
    // a plain folder could be refused too.
    if (!g_is_share || (flags & O_TMPFILE) != O_TMPFILE)
        return int(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
    errno = EOPNOTSUPP;
    return -1;
}

extern "C" int fchmod(int file, mode_t mode) noexcept
{
    if (!g_is_share)
        return int(syscall(SYS_fchmod, file, mode));
    errno = EOPNOTSUPP;
    return -1;
}

extern "C" int flock(int file, int operation) noexcept
{
    if (!g_is_share)
        return int(syscall(SYS_flock, file, operation));
    errno = ENOLCK;
    return -1;
}

extern "C" int statfs(const char* path, struct statfs* volume) noexcept
{
    if (g_hides_room) {
        errno = EOPNOTSUPP;
        return -1;
    }
    const int result = int(syscall(SYS_statfs, path, volume));
    if (g_is_share)
        volume->f_type = SMB2_SUPER_MAGIC;
    if (g_is_fat)
        volume->f_type = MSDOS_SUPER_MAGIC;
    return result;
}

static std::string g_refused;        // a name that nothing there gets the next time
static bool g_is_full = false;       // which shows when a file gets another name
static bool g_is_of_windows = false; // which renames and deletes no open file

extern "C" int unlink(const char* path) noexcept
{
    if (!g_is_of_windows || !IsOpenHere(path))
        return int(syscall(SYS_unlink, path));
    errno = ETXTBSY;
    return -1;
}

// There it deletes a file that is open, and fails.
extern "C" int rename(const char* from, const char* to) noexcept
{
    if (g_is_full && strstr(from, "host=letterbox")) { // takes files, but lets nobody touch them then
        errno = EACCES;
        return -1;
    }
    // "new" is cut to "ne", or is gone with host=strict. After the cut the rename still goes on,
    // so its success alone doesn't prove that the content is there.
    if (g_is_full) // a cloud may have nothing of it
        strstr(from, "host=strict") ? unlink(from) : truncate(from, 2);
    if (g_is_of_windows && IsOpenHere(from)) {
        errno = ETXTBSY;
        return -1;
    }
    if (g_refused == to) {
        // Cleared before the failure is told, so the next rename to this name goes through and the
        // old file can be put back.
        g_refused.clear();
        errno = EACCES;
        return -1;
    }
    // On a share a file that has the name already is deleted, and the rename fails. Where unlink
    // finds nothing, the name is free and the rename is made.
    if (!g_is_share || unlink(to) != 0)
        return int(syscall(SYS_rename, from, to));
    errno = EACCES;
    return -1;
}

// So many flushes succeed before one fails, as when a disk is pulled out. The system tells only once what is lost.
static int g_flushes_left = INT_MAX;
static std::vector<bool> g_had_replaced_file; // at each flush

// A file that lost its name stays on the disk while somebody has it open.
static bool HasReplacedFile()
{
    std::error_code none;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd"))
        if (std::filesystem::read_symlink(entry, none).native().ends_with("/project (deleted)"))
            return true;
    return false;
}

extern "C" int fsync(int file)
{
    g_had_replaced_file.push_back(HasReplacedFile());
    // Counts on past zero, so just one flush fails: with 1 the first sees 1 and succeeds, the
    // second sees 0 and fails, the third sees -1 and succeeds.
    const bool fails = g_flushes_left-- == 0;
    if (!fails && !g_is_of_windows)
        return int(syscall(SYS_fsync, file));
    // EIO says that data is lost, EOPNOTSUPP only that flushing isn't known here, and the code
    // under test has to tell them apart.
    errno = fails ? EIO : file < 0 ? EBADF : EOPNOTSUPP;
    return -1;
}

namespace {

std::string Content(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    std::ostringstream content;
    content << file.rdbuf();
    return content.str();
}

void Write(const std::string& path, const std::string& content)
{
    std::ofstream(path, std::ios::binary) << content;
}

size_t CountIn(const std::string& folder)
{
    // Hidden names count too, so leftovers that start with a dot are seen.
    return std::distance(fs::directory_iterator(folder), fs::directory_iterator());
}

struct stat Facts(const std::string& path)
{
    struct stat facts = {};
    lstat(path.c_str(), &facts);
    return facts;
}

} // namespace

TEST(OpenLocked, LeavesAFileThatAnotherHoldsAsItIs)
{
    const TemporaryFolder folder;
    const std::string path = folder / "settings";
    Write(path, "old");
    const int holder = platform::openLocked(path, O_RDONLY, FileLock::shared);
    ASSERT_GE(holder, 0);
    EXPECT_NE(fcntl(holder, F_GETFD) & FD_CLOEXEC, 0);

    // Locks of flock belong to the opened file, so two openings in one process can exclude each
    // other. The truncation has to wait for the lock: if open did it, the file would be empty
    // although the call fails.
    EXPECT_EQ(platform::openLocked(path, O_RDWR | O_TRUNC, FileLock::exclusive), -1);
    EXPECT_EQ(errno, EWOULDBLOCK);
    EXPECT_EQ(Content(path), "old");

    const int reader = platform::openLocked(path, O_RDONLY, FileLock::shared);
    EXPECT_GE(reader, 0);
    close(reader);
    close(holder);
    const int writer = platform::openLocked(path, O_RDWR | O_TRUNC, FileLock::exclusive);
    EXPECT_GE(writer, 0);
    EXPECT_EQ(Content(path), "");
    close(writer);
}

TEST(ReplaceAtomically, KeepsModeAndLinkAndLeavesNothingBeside)
{
    const TemporaryFolder folder;
    const std::string path = folder / "project";
    Write(path, "old");
    chmod(path.c_str(), 0640);
    fs::create_symlink("project", folder / "link");

    // The link is followed and its target replaced. A rename over the link itself would put a
    // plain file there and leave the target old.
    EXPECT_TRUE(platform::replaceAtomically(folder / "link", "new"));
    EXPECT_EQ(Content(path), "new");
    EXPECT_EQ(Facts(path).st_mode & 0777, 0640u);
    EXPECT_TRUE(fs::is_symlink(folder / "link"));

    // Returning false gives up the new content after a part was written. The two entries counted
    // below are the file and its link, so nothing of the half is left.
    EXPECT_FALSE(platform::replaceAtomically(path, [](int descriptor) {
        platform::writeAll(descriptor, "half");
        return false;
    }));
    EXPECT_EQ(Content(path), "new");
    EXPECT_EQ(CountIn(folder.Path()), 2u);
    // A device must not be exchanged for a file: it stays what it is, and the call fails.
    EXPECT_FALSE(platform::replaceAtomically("/dev/full", "new"));
    EXPECT_TRUE(fs::is_character_file("/dev/full"));
}

TEST(ReplaceAtomically, KeepsWhatIsWriteProtected)
{
    const TemporaryFolder folder;
    // Everybody may write in this folder, so a rename would replace even a file with mode 0444;
    // the file's own mode has to be asked. root may write despite the mode, hence the other user.
    chmod(folder.Path().c_str(), 0777);
    RunAsOtherUser([&folder] {
        const std::string path = folder / "master.iso";
        EXPECT_TRUE(platform::mayReplace(path));
        EXPECT_FALSE(fs::exists(path));
        Write(path, "old");
        EXPECT_TRUE(platform::mayReplace(path));
        chmod(path.c_str(), 0444);
        EXPECT_FALSE(platform::mayReplace(path));
        EXPECT_FALSE(platform::replaceAtomically(path, "new"));
        EXPECT_EQ(errno, EACCES);
        EXPECT_EQ(Content(path), "old");
    });
}

// Somebody else may have made it, to have a file of ours replaced or to read what comes into his.
TEST(ReplaceAtomically, RefusesWhatOthersHavePutWhereEverybodyMayWrite)
{
    const TemporaryFolder folder;
    // The mode of /tmp: everybody may make files here, but may not rename or delete those of
    // others.
    chmod(folder.Path().c_str(), 01777);
    Write(folder / "diary", "old");
    Write(folder / "file", "old");
    fs::create_symlink("diary", folder / "link");
    fs::create_symlink("link", folder / "our link");
    mkfifo((folder / "pipe").c_str(), 0666);
    // A reader has to be there, or opening the pipe for writing would wait or fail.
    const platform::Descriptor reader(open((folder / "pipe").c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    for (const char* name : {"file", "link", "our link", "pipe"}) {
        SCOPED_TRACE(name);
        // "our link" stays ours and leads to "link", which is given away: the whole chain of links
        // has to be looked at, not just its first step.
        const std::string made = folder / (std::string(name) == "our link" ? "link" : name);
        EXPECT_TRUE(platform::replaceAtomically(folder / name, "old"));
        if (lchown(made.c_str(), 65534, 65534) != 0)
            GTEST_SKIP() << "no right to make it somebody else's";
        EXPECT_FALSE(platform::replaceAtomically(folder / name, "new"));
        EXPECT_EQ(errno, EACCES);
        // Given back, since the next name may lead through the same link, and its round starts
        // with a replacement that must succeed.
        lchown(made.c_str(), getuid(), getgid());
    }
    EXPECT_EQ(Content(folder / "diary"), "old");
    EXPECT_EQ(Content(folder / "file"), "old");
}

TEST(ReplaceAtomically, KeepsTheOldContentOnAFullVolume)
{
    OnSmallVolume(64 * 1024, [](const std::string& folder) {
        const std::string path = folder + "/project";
        EXPECT_TRUE(platform::replaceAtomically(path, "old"));
        // 100 KiB don't fit into 64, so the new content fails partway. The old one must not have
        // been touched by then, and the part must not stay.
        const std::string large(100 * 1024, 'x');
        EXPECT_FALSE(platform::replaceAtomically(path, large));
        EXPECT_EQ(errno, ENOSPC);

        const TemporaryFolder elsewhere;
        Write(elsewhere / "large", large);
        EXPECT_FALSE(platform::copyAll(elsewhere / "large", path));
        EXPECT_EQ(Content(path), "old");
        EXPECT_EQ(CountIn(folder), 1u);
    });
}

TEST(ReplaceAtomically, LeavesNothingWhenTheProgramIsKilled)
{
    OnSmallVolume(1 << 20, [](const std::string& folder) {
        const pid_t child = fork();
        if (child == 0) {
            // SIGKILL can't be caught, so the child has no chance to clean up. Nothing may stay
            // even so, as with a nameless file, which the system frees with its last descriptor.
            platform::replaceAtomically(folder + "/image", [](int descriptor) {
                platform::writeAll(descriptor, "half");
                return raise(SIGKILL) == 0;
            });
        }
        waitpid(child, nullptr, 0);
        EXPECT_EQ(CountIn(folder), 0u);
    });
}

TEST(ReplaceAtomically, LeavesWhatIsFoundAndDeletedWhereAllFilesHaveNames)
{
    const TemporaryFolder folder;
    Write(folder / ".orvelle-photos", "my own");
    // Set before the fork, so that the child writes as on a share, where the unfinished file has a
    // name. It stays beside .orvelle-photos, which makes two.
    g_is_share = true;
    const pid_t child = fork();
    if (child == 0) {
        platform::replaceAtomically(folder / "image", [](int descriptor) {
            platform::writeAll(descriptor, "half");
            return raise(SIGKILL) == 0;
        });
    }
    waitpid(child, nullptr, 0);
    EXPECT_EQ(CountIn(folder.Path()), 2u);

    // Still being written while leftovers are deleted, and it has to survive for finish to
    // succeed. The two files at the end are this one and .orvelle-photos, whose name merely looks
    // like that of a leftover.
    platform::NewFile in_use(folder / "other", 0666);
    platform::deleteUnfinished(folder.Path());
    EXPECT_TRUE(in_use.finish());
    g_is_share = false;
    EXPECT_EQ(CountIn(folder.Path()), 2u);
    EXPECT_EQ(Content(folder / ".orvelle-photos"), "my own");
}

// The path of what a killed program leaves where all files have names.
static fs::path LeaveUnfinished(const TemporaryFolder& folder)
{
    g_is_share = true;
    const pid_t child = fork();
    if (child == 0) {
        platform::replaceAtomically(folder / "image", [](int descriptor) {
            platform::writeAll(descriptor, "whole");
            return raise(SIGKILL) == 0;
        });
    }
    waitpid(child, nullptr, 0);
    g_is_share = false;
    // The folder must have been empty before, as its first entry is taken for the leftover.
    return fs::directory_iterator(folder.Path())->path();
}

// Who writes it now isn't seen on a share, where the files of all may look like one's own.
TEST(DeleteUnfinished, SparesWhatAnotherPersonMayBeWriting)
{
    const TemporaryFolder folder;
    const fs::path unfinished = LeaveUnfinished(folder);
    constexpr uid_t kNobody = 65534;
    // Everybody may delete here, so it isn't the folder's mode that spares the file.
    fs::permissions(folder.Path(), fs::perms::all);
    if (chown(unfinished.c_str(), kNobody, kNobody) != 0)
        GTEST_SKIP() << "only root can give files away";
    RunAsOtherUser([&] { platform::deleteUnfinished(folder.Path()); });
    EXPECT_TRUE(fs::exists(unfinished));
}

// As NTFS and memory sticks have it when the power goes in between. There the image would go with its old name.
TEST(DeleteUnfinished, SparesWhatTheDiskShowsUnderItsOwnNameToo)
{
    const TemporaryFolder folder;
    const fs::path unfinished = LeaveUnfinished(folder);
    // The leftover and the image are now two names of one file, and as long as both exist it is
    // spared. With the second name gone, the next call deletes it.
    fs::create_hard_link(unfinished, folder / "image");
    platform::deleteUnfinished(folder.Path());
    EXPECT_TRUE(fs::exists(unfinished));
    fs::remove(folder / "image");
    platform::deleteUnfinished(folder.Path());
    EXPECT_FALSE(fs::exists(unfinished));
}

TEST(ReplaceAtomically, FailsWhenTheDiskIsPulledOutBeforeAllIsThere)
{
    const TemporaryFolder folder;
    const std::string original = folder / "original";
    Write(original, "mine");
    g_is_share = true;                    // where all files have names, as on memory sticks
    // With 0 the content isn't known to be on the disk, so it doesn't get the name and the old one
    // stays. With 1 or 2 the new one has the name already, but the call must still fail, as that
    // may not last.
    for (const int flushed : {0, 1, 2}) { // the content, the file under its new name, the folder
        Write(folder / "project", "old");
        g_flushes_left = flushed;
        EXPECT_FALSE(platform::replaceAtomically(folder / "project", "new")) << flushed;
        EXPECT_EQ(errno, EIO);
        EXPECT_EQ(Content(folder / "project"), flushed == 0 ? "old" : "new");
        // The first call has used up the countdown, so the copy needs its own.
        g_flushes_left = flushed;
        EXPECT_FALSE(platform::copyAll(original, folder / "copy")) << flushed << ": a moved file's original would go";
    }
    g_flushes_left = INT_MAX;
    EXPECT_TRUE(platform::replaceAtomically(folder / "project", "new"));
    g_is_share = false;
}

TEST(ReplaceAtomically, KeepsTheOldContentWhenAServerHasOnlyAPartOfTheNewOne)
{
    for (const char* mounted :
        {"gvfs/ftp:host=router", "gvfs/dav:host=cloud,ssl=true", "gvfs/dav:host=strict", "gvfs/ftp:host=letterbox"}) {
        const TemporaryFolder folder;
        const fs::path server = folder / mounted;
        fs::create_directories(server);
        Write(server / "project", "old");
        g_is_share = true;
        g_is_full = true;
        // Moving the old file aside at this time would spoil it too: the same rename would cut
        // "old" to "ol". So the new one has to prove itself under another name before the old is
        // touched.
        EXPECT_FALSE(platform::replaceAtomically(server / "project", "new")) << mounted;
        EXPECT_EQ(errno, strstr(mounted, "letterbox") ? EACCES : EIO);
        g_is_full = false;
        EXPECT_EQ(Content(server / "project"), "old");
        EXPECT_TRUE(platform::replaceAtomically(server / "project", "new"));
        g_is_share = false;
        EXPECT_EQ(Content(server / "project"), "new");
        EXPECT_EQ(CountIn(server), 1u);
    }
}

TEST(ReplaceAtomically, KeepsTheOldContentOnFatUntilTheNewOneIsUnderItsName)
{
    const TemporaryFolder folder;
    Write(folder / "project", "old");
    g_is_fat = true;
    g_had_replaced_file.clear();
    EXPECT_TRUE(platform::replaceAtomically(folder / "project", "new"));
    g_is_fat = false;
    // At the second flush the old file has lost its name but is held open, so its content isn't
    // freed yet. It is let go before the third.
    const std::vector<bool> expected = {false, true, false}; // the content, the file under its new name, the folder
    EXPECT_EQ(g_had_replaced_file, expected);
}

TEST(ReplaceAtomically, WorksWhereNoOpenFileIsRenamedOrDeleted)
{
    const TemporaryFolder folder;
    Write(folder / "project", "old");
    // The new file has to be closed before it gets its name, and also before it is deleted when
    // the writer gives up or a flush fails. Flushes give EOPNOTSUPP here, and the first call must
    // succeed all the same.
    g_is_share = g_is_of_windows = true;
    EXPECT_TRUE(platform::replaceAtomically(folder / "project", "new"));
    EXPECT_FALSE(platform::replaceAtomically(folder / "project", [](int) { return false; }));
    g_flushes_left = 0;
    EXPECT_FALSE(platform::replaceAtomically(folder / "project", "lost"));
    g_flushes_left = INT_MAX;
    g_is_share = g_is_of_windows = false;
    EXPECT_EQ(Content(folder / "project"), "new");
    EXPECT_EQ(CountIn(folder.Path()), 1u);
}

TEST(Files, AreReplacedAndCopiedWhereThereAreNeitherModesNorLocks)
{
    const TemporaryFolder folder;
    // Linux file systems commonly allow 255 bytes for a name, so a helper file named after this
    // one with more than five added wouldn't fit.
    const std::string long_name = folder / std::string(250, 'p');
    Write(folder / "project", "old");
    Write(long_name, "old");
    g_is_share = true;
    EXPECT_TRUE(platform::replaceAtomically(long_name, "new"));
    // The lock is let go at once, but its file stays: it is the fourth at the end, beside the two
    // written here and the copy.
    EXPECT_TRUE(platform::lockForChange(folder / "project"));
    EXPECT_TRUE(platform::Descriptor(platform::openLocked(folder / "project", O_RDWR, FileLock::exclusive)));
    EXPECT_TRUE(platform::replaceAtomically(folder / "project", "new"));
    // The next attempt is refused once: it has to fail and leave the content from before under the
    // name.
    g_refused = folder / "project";
    EXPECT_FALSE(platform::replaceAtomically(folder / "project", "newer"));
    EXPECT_TRUE(platform::copyAll(folder / "project", folder / "copy"));
    g_is_share = false;
    EXPECT_EQ(Content(folder / "project"), "new");
    EXPECT_EQ(Content(folder / "copy"), "new");
    EXPECT_EQ(Content(long_name), "new");
    EXPECT_EQ(CountIn(folder.Path()), 4u) << "with the lock";
}

TEST(CopyAll, CopiesDataModeTimesAndAttributes)
{
    const TemporaryFolder folder;
    const std::string source = folder / "source";
    Write(source, std::string(300'000, 'x') + "end");
    // Not every file system takes such attributes. Where this one doesn't, the copy has none
    // either and getxattr gives -1; otherwise it gives 4, the length of "kept".
    const bool has_attributes = setxattr(source.c_str(), "user.note", "kept", 4, 0) == 0;
    chmod(source.c_str(), 0444);
    // The first is the time of access, the second that of modification. Its 7 nanoseconds would be
    // lost by a copy that keeps whole seconds only.
    const timespec times[] = {{1'000'000'000, 5}, {1'100'000'000, 7}};
    utimensat(AT_FDCWD, source.c_str(), times, 0);

    for (const char* name : {"new", "existing"}) {
        SCOPED_TRACE(name);
        const std::string copy = folder / name;
        if (copy.ends_with("existing"))
            Write(copy, "old");
        EXPECT_TRUE(platform::copyAll(source, copy));
        EXPECT_EQ(Content(copy), Content(source));
        EXPECT_EQ(Facts(copy).st_mode & 07777, 0444u);
        EXPECT_EQ(Facts(copy).st_mtim.tv_sec, 1'100'000'000);
        EXPECT_EQ(Facts(copy).st_mtim.tv_nsec, 7);
        char note[8];
        EXPECT_EQ(getxattr(copy.c_str(), "user.note", note, sizeof note), has_attributes ? 4 : -1);
    }
    EXPECT_TRUE(platform::copyAll("/proc/self/status", folder / "status")); // has no size of its own
    EXPECT_GT(fs::file_size(folder / "status"), 100u);
}

TEST(CopyAll, CopiesALinkAsALinkButNeverOverItsTarget)
{
    const TemporaryFolder folder;
    Write(folder / "file", "content");
    fs::create_symlink("file", folder / "link");
    EXPECT_TRUE(platform::copyAll(folder / "link", folder / "copy"));
    EXPECT_EQ(fs::read_symlink(folder / "copy"), "file");
    // The link's target is the relative name "file", so put in this place it would point to itself
    // and the content would be gone.
    EXPECT_FALSE(platform::copyAll(folder / "link", folder / "file"));
    EXPECT_EQ(Content(folder / "file"), "content");

    EXPECT_FALSE(platform::copyAll(folder.Path(), folder / "folder"));
    EXPECT_FALSE(platform::copyAll(folder / "missing", folder / "file"));
    EXPECT_EQ(CountIn(folder.Path()), 3u);
}

TEST(CreateFolders, MakesThoseAboveAndTakesExistingOnes)
{
    const TemporaryFolder folder;
    EXPECT_TRUE(platform::createFolders(folder / "a//b/c/"));
    EXPECT_TRUE(platform::createFolders(folder / "a/b"));
    EXPECT_TRUE(fs::is_directory(folder / "a/b/c"));
    Write(folder / "file", "");
    // Only a folder counts as existing already; a file in its place makes the call fail, and so
    // does one further up the path.
    EXPECT_FALSE(platform::createFolders(folder / "file"));
    EXPECT_FALSE(platform::createFolders(folder / "file/below"));
    EXPECT_FALSE(platform::createFolders(""));
}

TEST(Volumes, AreAskedThroughPathsThatDontExistYet)
{
    // For a path that doesn't exist yet, freeBytes asks about the volume it would be on, while
    // mountPoint gives an empty string.
    OnSmallVolume(1 << 20, [](const std::string& folder) {
        EXPECT_EQ(platform::freeBytes(folder), 1u << 20);
        EXPECT_EQ(platform::freeBytes(folder + "/not/yet"), 1u << 20);
        fs::create_directory(folder + "/sub");
        EXPECT_EQ(platform::mountPoint(folder + "/sub"), folder);
        EXPECT_EQ(platform::mountPoint(folder + "/missing"), "");
    });
    OnSmallVolume(0, [](const std::string& folder) { // as shares do that don't know
        // A volume that tells no size at all counts as unknown, not as full, so that writing to it
        // is still tried.
        EXPECT_EQ(platform::freeBytes(folder + "/new"), UINT64_MAX);
        EXPECT_TRUE(platform::replaceAtomically(folder + "/new", "content"));
    });
    g_hides_room = true; // as SFTP servers may, in GNOME's file manager
    EXPECT_EQ(platform::freeBytes("/"), UINT64_MAX);
    g_hides_room = false;
    EXPECT_EQ(platform::mountPoint("/"), "/");
    EXPECT_EQ(platform::mountPoint("/proc/self/status"), "/proc");
}

TEST(HidesSize, IsFoundByReading)
{
    const TemporaryFolder folder;
    Write(folder / "empty", "");
    Write(folder / "letter", "text");
    // A size of zero isn't enough: this file has it too, but reading finds nothing. Files in /proc
    // tell zero and still have text.
    EXPECT_FALSE(platform::hidesSize(folder / "empty"));
    EXPECT_FALSE(platform::hidesSize(folder / "letter"));
    EXPECT_TRUE(platform::hidesSize("/proc/self/status"));
}

TEST(IsOpenToWrite, UntilTheLastWriterHasClosedIt)
{
    const TemporaryFolder folder;
    // The writer comes first because it makes the file. The reader stays open to the end and must
    // not count as a writer.
    std::ofstream writer(folder / "file");
    const std::ifstream reader(folder / "file");
    EXPECT_TRUE(platform::isOpenToWrite(folder / "file"));
    writer.close();
    EXPECT_FALSE(platform::isOpenToWrite(folder / "file"));
    EXPECT_FALSE(platform::isOpenToWrite(folder.Path()));
    EXPECT_FALSE(platform::isOpenToWrite(folder / "missing"));
}

TEST(BirthTime, StaysWhenTheFileChanges)
{
    const TemporaryFolder folder;
    const time_t now = time(nullptr);
    Write(folder / "file", "");
    // Both times go back to 2001, so an answer near the present can't be that of access or
    // modification.
    const timespec times[] = {{1'000'000'000, 0}, {1'000'000'000, 0}};
    utimensat(AT_FDCWD, (folder / "file").c_str(), times, 0);
    EXPECT_NEAR(platform::birthTime(folder / "file"), now, 5);
    EXPECT_EQ(platform::birthTime(folder / "missing"), 0);
}

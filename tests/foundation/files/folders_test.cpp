/*
 * Checks walking, copying, moving, deleting and tidying up folders, and where the standard folders
 * lie. Most tests that change folders build a Tree, whose links lead to a foreign folder, and then
 * ask whether that folder is unchanged, since following a link by mistake would destroy files
 * elsewhere. Two system calls are replaced here and go on to the kernel unless a switch makes them
 * fail. The switches are global, so a test that sets one has to set it back. Tests about access
 * rights run their calls as another user, because root is not held back by file modes.
 */
#include "foundation/files/folders.h"

#include "foundation/files/file.h"
#include "foundation/files/log_file.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "support/command.h"
#include "support/open_files.h"
#include "support/other_user.h"
#include "support/small_volume.h"
#include "support/temporary_folder.h"

#include <cerrno>
#include <filesystem>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace fs = std::filesystem;
using testing::UnorderedElementsAre;

static bool g_is_disk_failing = false;
static bool g_is_of_windows = false; // which deletes no open file

// Stands before that of the system, so that a test can have a disk that takes more than it can write.
extern "C" int syncfs(int volume) noexcept
{
    // syscall returns -1 and sets errno itself, so callers notice no difference while the switch
    // is off.
    if (!g_is_disk_failing)
        return int(syscall(SYS_syncfs, volume));
    errno = EIO;
    return -1;
}

// With g_is_of_windows set, it refuses a path for which IsOpenHere is true, so code that deletes a
// file before closing it fails here too.
extern "C" int unlink(const char* path) noexcept
{
    if (!g_is_of_windows || !IsOpenHere(path))
        return int(syscall(SYS_unlink, path));
    errno = ETXTBSY;
    return -1;
}

namespace {

// A tree with links that lead out of it, and the foreign folder that they lead to.
struct Tree {
    // Parents stand before their children in the list, because create_directory makes one level
    // only. Each file holds its own path as content, so a changed file can be told from an
    // untouched one. The backslash in some names is an ordinary character on Linux and must not be
    // taken for a separator.
    Tree()
    {
        for (const char* folder : {"foreign", "tree", "tree/x\\", "tree/sub", "tree/sub/deep"})
            fs::create_directory(root / folder);
        for (const char* file : {"foreign/kept", "tree/file", "tree/x\\/AC\\DC.mp3", "tree/sub/deep/file"})
            EXPECT_TRUE(LReplaceFile(root / file, file));
        // Targets are relative to the folder of the link: from inside the tree, "../foreign" is
        // the folder beside it.
        fs::create_directory_symlink("../foreign", Path("link to folder"));
        fs::create_symlink("../foreign/kept", Path("link to file"));
        fs::create_directory_symlink("tree", root / "link");
    }
    std::string Path(std::string_view name = "") const { return LMakePath(root / "tree", name); }
    // False when the file is gone as well as when its content has changed.
    bool IsForeignUntouched() const
    {
        std::string content;
        return LReadFileBytes(root / "foreign/kept", content) && content == "foreign/kept";
    }

    TemporaryFolder root;
};

// Open already stands on the first match, so the name is taken before Next is called. A folder
// that cannot be opened gives an empty list, and the order is that of the disk, hence the
// comparisons without order.
std::vector<std::string> NamesIn(const std::string& folder, std::string_view pattern = "*")
{
    std::vector<std::string> names;
    LFolderIterator walk;
    for (bool found = walk.Open(folder, pattern); found; found = walk.Next())
        names.push_back(walk.Name());
    return names;
}

// Sets the time of last access and of last change. A link is dated itself and not its target, so
// the two can differ in age.
void MakeOld(const std::string& path, int64_t days)
{
    const timespec changed = {time(nullptr) - days * 86400, 0};
    const timespec times[] = {changed, changed};
    ASSERT_EQ(utimensat(AT_FDCWD, path.c_str(), times, AT_SYMLINK_NOFOLLOW), 0);
}

} // namespace

TEST(FolderIterator, FindsNamesByPattern)
{
    const TemporaryFolder folder;
    for (const char* name : {"song.mp3", "B.MP3", "__MACOSX.mp3", ".hidden", "c.wav"})
        EXPECT_TRUE(LReplaceFile(folder / name, ""));
    // Case does not count, neither in the pattern nor in the names.
    EXPECT_THAT(NamesIn(folder.Path(), "*.Mp3"), UnorderedElementsAre("song.mp3", "B.MP3", "__MACOSX.mp3"));
    EXPECT_EQ(NamesIn(folder.Path()).size(), 5u);
    EXPECT_EQ(NamesIn(folder / "missing").size(), 0u);

    // Skips "__MACOSX.mp3", which the plain iterator above has found, so two of three are left.
    LFolderWildcardIterator without_mac;
    int count = 0;
    for (bool found = without_mac.Open(folder.Path(), "*.mp3"); found; found = without_mac.Next())
        ++count;
    EXPECT_EQ(count, 2);

    LFolderIterator one;
    EXPECT_FALSE(one.Open(folder / "missing"));
    EXPECT_EQ(one.Error(), ENOENT);
    EXPECT_TRUE(one.Open(folder.Path(), "c*"));
    // An Error of 0 after Next has returned false means the end of the folder, while a failure
    // leaves its code, as ENOENT above.
    EXPECT_FALSE(one.Next());
    EXPECT_EQ(one.Error(), 0);
    EXPECT_TRUE(one.OpenPath(folder / "c.wav"));
    EXPECT_EQ(one.Path(), folder / "c.wav");
    EXPECT_FALSE(one.Next());
}

TEST(DeleteFolder, NeverLeavesTheFolder)
{
    // Both must keep the same limits. Each gets a fresh tree, as the old one is gone after its
    // turn.
    for (bool (*remove)(const std::string&) : {LDeleteFolder, LDeleteFolderForce}) {
        const Tree tree;
        // The slash at the end would make the system look through the link at the tree behind it,
        // yet the file in the tree must still be there afterwards.
        EXPECT_TRUE(remove(tree.root / "link/"));
        EXPECT_TRUE(LFileExists(tree.Path("file")));
        EXPECT_FALSE(remove(tree.Path("file")));
        EXPECT_TRUE(remove(tree.Path()));
        EXPECT_FALSE(LFileExists(tree.Path()));
        EXPECT_TRUE(tree.IsForeignUntouched());
        EXPECT_FALSE(remove(""));
    }
}

TEST(DeleteFolder, OfWriteProtectedFoldersTakesForce)
{
    const Tree tree;
    // Removing the tree means changing the folder above it, so the other user needs to write there
    // too.
    chmod(tree.root.Path().c_str(), 0777);
    // The iterator does not go into linked folders, so the foreign files are reached by their own
    // path only.
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(tree.root.Path())) {
        if (!entry.is_symlink())
            lchown(entry.path().c_str(), 65534, 65534);
    }
    // Mode 0 keeps even an owner from looking inside, but an owner may change the mode back, which
    // is what force is for.
    chmod(tree.Path("sub/deep").c_str(), 0);
    RunAsOtherUser([&] {
        EXPECT_FALSE(LDeleteFolder(tree.Path()));
        EXPECT_TRUE(LFileExists(tree.Path("sub/deep")));
        EXPECT_TRUE(LDeleteFolderForce(tree.Path()));
    });
}

TEST(DeleteFolder, CanKeepWhatIsBelow)
{
    const Tree tree;
    // False, because folders are left, although the file and both links beside them are deleted.
    // Below, sub/deep holds just a file, so there it succeeds.
    EXPECT_FALSE(LDeleteFolderFiles(tree.Path()));
    EXPECT_THAT(NamesIn(tree.Path()), UnorderedElementsAre("x\\", "sub"));
    EXPECT_TRUE(LDeleteFolderFiles(tree.Path("sub/deep")));
    EXPECT_TRUE(tree.IsForeignUntouched());
}

TEST(CopyFolder, CopiesLinksAsLinksAndFollowsTheOneItIsGiven)
{
    const Tree tree;
    // "new" does not exist yet, so the copy has to make the folders above it as well.
    const std::string copy = tree.root / "new/copy";
    EXPECT_TRUE(LCopyFolder(tree.root / "link", copy));
    // diff prints nothing when both are the same. With --no-dereference it compares where links
    // lead and not what lies behind them.
    EXPECT_EQ(OutputOf("diff -r --no-dereference '" + tree.Path() + "' '" + copy + "'"), "");
    EXPECT_TRUE(fs::is_symlink(copy + "/link to folder"));

    EXPECT_TRUE(LReplaceFile(tree.Path("link to file"), "foreign/kept"));
    EXPECT_TRUE(LCopyFolder(tree.Path(), copy)); // over what is there
    EXPECT_TRUE(tree.IsForeignUntouched());
}

TEST(CopyFolder, FailsWhenTheDiskCannotKeepWhatItWasGiven)
{
    const Tree tree;
    // All files can be written here and only syncfs reports EIO, so the copy must ask it before
    // claiming success. EXPECT goes on after a failure, so the switch is set back in each case.
    g_is_disk_failing = true;
    EXPECT_FALSE(LCopyFolder(tree.Path(), tree.root / "copy"));
    g_is_disk_failing = false;
}

// Who moves a folder to another disk deletes the old one after this.
TEST(CopyFolder, FailsWhenAFolderInItCannotBeRead)
{
    const Tree tree;
    chmod(tree.root.Path().c_str(), 0777);
    chmod(tree.Path("sub/deep").c_str(), 0);
    RunAsOtherUser([&] { EXPECT_FALSE(LCopyFolder(tree.Path(), tree.root / "copy")); });
    // What could be read is copied all the same, so a copy being there does not mean that it is
    // complete.
    EXPECT_TRUE(LFileExists(tree.root / "copy/file"));
    chmod(tree.Path("sub/deep").c_str(), 0700);
}

TEST(Move, TakesAllToAnotherDiskOrNothing)
{
    const Tree tree;
    // Too much for the volume of 200,000 bytes below, but it fits on the one of 1 << 20, which is
    // 1,048,576.
    EXPECT_TRUE(LReplaceFile(tree.Path("sub/large"), std::string(300'000, 'x')));
    // Serves as the measure for both moves, since the tree itself is gone after the second.
    EXPECT_TRUE(LCopyFolder(tree.Path(), tree.root / "copy"));
    // Messages of diff count as differences too, or a missing folder would look like an equal one.
    const auto differences = [&tree](const std::string& moved) {
        return OutputOf("diff -r --no-dereference '" + moved + "' '" + (tree.root / "copy") + "' 2>&1");
    };
    // A rename cannot lead to another volume, so the move has to copy first and delete afterwards.
    // When the space runs out, it must clear away the part already copied and leave the source
    // whole.
    OnSmallVolume(200'000, [&](const std::string& disk) {
        EXPECT_FALSE(LMove(tree.Path(), disk + "/tree"));
        EXPECT_FALSE(LMove(tree.Path("sub/large"), disk + "/large"));
        EXPECT_TRUE(fs::is_empty(disk));
        EXPECT_EQ(differences(tree.Path()), "");
    });
    OnSmallVolume(1 << 20, [&](const std::string& disk) {
        EXPECT_TRUE(LMove(tree.Path(), disk + "/tree"));
        EXPECT_EQ(differences(disk + "/tree"), "");
    });
    EXPECT_FALSE(LFileExists(tree.Path()));
}

TEST(CopyFolder, RefusesToCopyIntoItself)
{
    const Tree tree;
    EXPECT_FALSE(LCopyFolder(tree.Path(), tree.Path("sub/copy")));
    // By its text this path lies outside the tree, but the link leads back into it. Comparing
    // names is not enough; the links have to be resolved.
    EXPECT_FALSE(LCopyFolder(tree.Path(), tree.root / "link/copy"));
    EXPECT_FALSE(LCopyFolder(tree.Path(), tree.Path()));
    EXPECT_FALSE(LFileExists(tree.Path("copy")));
    // "tree 2" begins with the same letters as "tree" without lying in it, so a comparison must
    // end at a whole name.
    EXPECT_TRUE(LCopyFolder(tree.Path(), tree.root / "tree 2"));
    EXPECT_FALSE(LCopyFolder(tree.Path("file"), tree.root / "tree 3"));
}

TEST(CreateFolder, TellsWhetherItWasNew)
{
    const TemporaryFolder folder;
    EXPECT_TRUE(LCreateFolder(folder / "a/b/"));
    // False here means that the folder was there before, so callers can't take it for a failure
    // alone.
    EXPECT_FALSE(LCreateFolder(folder / "a"));
    EXPECT_TRUE(LIsFolder(folder / "a/b"));
}

TEST(MakeTreeWritable, GivesTheUserBackWhatIsTheirs)
{
    const Tree tree;
    // The file comes first, as a user other than root could no longer reach it once its folder has
    // mode 0.
    chmod(tree.Path("sub/deep/file").c_str(), 0444);
    chmod(tree.Path("sub/deep").c_str(), 0);
    chmod((tree.root / "foreign/kept").c_str(), 0400);
    // Adds rights for the owner and leaves the others: 0444 becomes 0644 for the file, 0 becomes
    // 0700 for the folder. The folder has to be opened up before the file in it can be reached.
    EXPECT_TRUE(LMakeTreeWritable(tree.Path()));
    struct stat facts;
    ASSERT_EQ(stat(tree.Path("sub/deep/file").c_str(), &facts), 0);
    EXPECT_EQ(facts.st_mode & 0777, 0644u);
    ASSERT_EQ(stat(tree.Path("sub/deep").c_str(), &facts), 0);
    EXPECT_EQ(facts.st_mode & 0777, 0700u);
    ASSERT_EQ(stat((tree.root / "foreign/kept").c_str(), &facts), 0);
    EXPECT_EQ(facts.st_mode & 0777, 0400u);
}

TEST(DeleteOldFiles, KeepsWhatIsYoungAndWhatLinksLeadTo)
{
    constexpr int64_t kAge = 30 * 86400;
    const Tree tree;
    // foreign/kept is old enough to go, so only the rule not to follow links saves it.
    for (const char* old : {"sub/deep/file", "link to file", "link to folder", "../foreign/kept"})
        MakeOld(tree.Path(old), 31);
    MakeOld(tree.Path("file"), 1);
    LNullTaskProgress progress;
    EXPECT_EQ(LDeleteOldFiles(progress, tree.root / "link", kAge), LTaskResult::Done);
    EXPECT_THAT(NamesIn(tree.Path()), UnorderedElementsAre("x\\", "file"));
    EXPECT_TRUE(tree.IsForeignUntouched());

    // The young file stays and holds the folder, so this fails.
    EXPECT_EQ(LDeleteOldFilesAndFolder(progress, tree.Path(), kAge), LTaskResult::Failed);
    // A negative age puts the limit 60 seconds into the future, so files made just now count as
    // old.
    EXPECT_EQ(LDeleteOldFilesAndFolder(progress, tree.Path(), -60), LTaskResult::Done);
    EXPECT_EQ(LDeleteOldFiles(progress, tree.Path(), kAge), LTaskResult::Failed);
    EXPECT_EQ(LDeleteOldFiles(progress, "", kAge), LTaskResult::Failed);
}

TEST(DeleteOldFiles, StopsWhenCancelledAndTellsHowFarItIs)
{
    class Progress : public LNullTaskProgress {
    public:
        // The check for empty comes first, as back() must not be called before the first step.
        bool IsCancelled() override { return !steps.empty() && steps.back() >= 0.5; }
        void SetText(std::string_view text, int line) override { texts += std::string(text) + std::to_string(line); }
        void SetProgress(double fraction) override { steps.push_back(fraction); }
        std::vector<double> steps;
        std::string texts;
    } progress;
    const TemporaryFolder folder;
    for (const char* name : {"a", "b", "c", "d"})
        EXPECT_TRUE(LReplaceFile(folder / name, ""));
    EXPECT_EQ(LDeleteOldFiles(progress, folder.Path(), -60), LTaskResult::Cancelled);
    // Each of the four files is a quarter. After the second, 0.5 is reached, so the other two
    // stay.
    EXPECT_EQ(progress.steps, (std::vector<double>{0.25, 0.5}));
    EXPECT_EQ(progress.texts, "Please wait...0");
    EXPECT_EQ(NamesIn(folder.Path()).size(), 2u);
}

TEST(CanWriteInFolder, TriesItAndLeavesNothing)
{
    const TemporaryFolder folder;
    // The second round refuses to delete open files, so the file made for the trial must be closed
    // before it is removed.
    for (const bool is_of_windows : {false, true}) {
        g_is_of_windows = is_of_windows;
        EXPECT_TRUE(LCanWriteInFolder(folder.Path()));
        g_is_of_windows = false;
        EXPECT_TRUE(NamesIn(folder.Path()).empty());
    }
    EXPECT_FALSE(LCanWriteInFolder(folder / "missing"));
    EXPECT_FALSE(LCanWriteInFolder("/proc")); // even for root
}

TEST(Volumes, AreFoundForPathsThatAreStillToCome)
{
    EXPECT_GT(LGetVolumeFreeSpace("/not/yet"), 0u);
    // Compared in whole GiB, since other programs may write between the two calls.
    EXPECT_EQ(LGetVolumeFreeSpace("/not/yet") >> 30, LGetVolumeFreeSpace("/") >> 30);
    EXPECT_EQ(LGetMountPoint("/not/yet"), "/");
    EXPECT_EQ(LGetMountPoint("/proc/self"), "/proc");
}

TEST(StandardFolders, ExistAndLieInTheUsersHome)
{
    for (const std::string& folder : {LGetMusicFolder(), LGetMoviesFolder(), LGetPicturesFolder(),
             LGetDocumentsFolder(), LGetDownloadsFolder(), LGetDesktopFolder(), LGetCachesFolder(), LGetAppDataFolder(),
             LGetSharedFolder(), LGetComponentsFolder(), LGetUserApplicationsFolder(), LLogFile().Folder()}) {
        // With the slash, a neighbour such as /home/ab does not pass as part of /home/a.
        EXPECT_TRUE(folder.starts_with(LGetHomeFolder() + "/")) << folder;
        EXPECT_TRUE(LIsFolder(folder)) << folder;
    }
    EXPECT_EQ(LGetSharedDataPath("a"), LGetAppDataFolder() + "/Shared/a");
}

TEST(StandardFolders, TakeTheUsersTemporaryFolder)
{
    const TemporaryFolder large_disk;
    EXPECT_EQ(LGetTempFolder(), LGetCachesFolder());
    LSettings::SetString("Settings", "TempFolder", large_disk.Path());
    EXPECT_EQ(LGetTempFolder(), large_disk.Path());
    // A folder that is set but not there, as on an unplugged disk, must not be used: the caches
    // folder steps in again.
    LSettings::SetString("Settings", "TempFolder", large_disk / "unplugged");
    EXPECT_EQ(LGetTempFolder(), LGetCachesFolder());
    LSettings::DeleteValue("Settings", "TempFolder");
}

TEST(StandardFolders, HoldWhatComesWithTheProgram)
{
    EXPECT_TRUE(LFileExists(LGetResourcePath("pictures"))) << LGetResourcePath("pictures");
    EXPECT_EQ(LGetHelpFolder(), LGetResourcePath("help"));
}

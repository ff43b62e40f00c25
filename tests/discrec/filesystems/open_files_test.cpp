#include "discrec/filesystems/open_files.h"

#include "support/share.h"
#include "support/temporary_folder.h"

#include <ctime>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

static bool IsOpen(const std::string& path)
{
    for (const auto& file : std::filesystem::directory_iterator("/proc/self/fd")) {
        std::error_code is_closed;
        if (std::filesystem::read_symlink(file, is_closed) == path)
            return true;
    }
    return false;
}

static ImageItem ItemOf(const std::string& path)
{
    struct stat status = {};
    stat(path.c_str(), &status);
    return {.node = nullptr,
        .path = path,
        .size = uint64_t(status.st_size),
        .listed = {.changed = status.st_mtime},
        .device = status.st_dev,
        .inode = status.st_ino};
}

// The next photo with the name of a deleted one often gets its number on the disk, too.
TEST(OpenFiles, AreThoseOfTheListWhateverHappensToThemMeanwhile)
{
    const TemporaryFolder folder;
    std::vector<ImageItem> items;
    for (const char* name : {"next.jpg", "deleted.jpg"}) {
        std::ofstream(folder / name) << "photo";
        items.push_back(ItemOf(folder / name));
    }
    items[0].listed = {
        .changed = time(nullptr) - kHour / 2, .since = time(nullptr) + 60}; // the file there is older than its entry
    const std::vector<uint32_t> files = {0, 1};
    OpenFiles open(items, files, SourceFolders(std::vector<std::string>()));
    for (int i = 0; i < 1000 && !IsOpen(items[1].path); i++)
        usleep(10'000);
    std::ofstream(items[1].path) << "PHOTO";
    std::filesystem::remove(items[1].path);

    EXPECT_EQ(open.Take(0), nullptr) << "it is another one";
    const std::unique_ptr<SourceFile> deleted = open.Take(1);
    ASSERT_TRUE(deleted && *deleted);
    EXPECT_FALSE(deleted->HasChanged()) << "until its turn";
}

// Who empties an encrypted folder while it is burned has no other copy.
TEST(OpenFiles, AreKeptFromEncryptedFoldersAndNotFromShares)
{
    for (const char* kind : {"fuse", "fuse.gocryptfs"})
        OnShare(
            {{"1.jpg", {.content = "photo"}}, {"2.jpg", {.content = "photo"}}},
            [kind](const std::string& folder) {
                const std::vector<ImageItem> items = {ItemOf(folder + "/1.jpg"), ItemOf(folder + "/2.jpg")};
                const std::vector<uint32_t> files = {0, 1};
                const OpenFiles open(items, files, SourceFolders(std::vector<std::string>()));
                for (int i = 0; i < 50 && !IsOpen(items[1].path); i++)
                    usleep(10'000);
                EXPECT_EQ(IsOpen(items[1].path), std::string(kind) != "fuse") << kind;
            },
            kind);
}

#include "discrec/filesystems/open_files.h"

#include "support/temporary_folder.h"

#include <ctime>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

// The next photo with the name of a deleted one often gets its number on the disk, too.
TEST(OpenFiles, AreThoseOfTheListWhateverHappensToThemMeanwhile)
{
    const TemporaryFolder folder;
    std::vector<ImageItem> items;
    for (const char* name : {"next.jpg", "deleted.jpg"}) {
        std::ofstream(folder / name) << "photo";
        struct stat status = {};
        stat((folder / name).c_str(), &status);
        items.push_back({.node = nullptr,
            .path = folder / name,
            .size = 5,
            .listed = {.changed = status.st_mtime},
            .inode = status.st_ino});
    }
    items[0].listed = {.changed = 1, .since = time(nullptr) + 60}; // the file there is older than its entry
    const std::vector<uint32_t> files = {0, 1};
    OpenFiles open(items, files, SourceFolders(std::vector<std::string>()));
    const auto is_open = [&] {
        for (const auto& file : std::filesystem::directory_iterator("/proc/self/fd")) {
            std::error_code is_closed;
            if (std::filesystem::read_symlink(file, is_closed) == items[1].path)
                return true;
        }
        return false;
    };
    for (int i = 0; i < 1000 && !is_open(); i++)
        usleep(10'000);
    std::ofstream(items[1].path) << "PHOTO";
    std::filesystem::remove(items[1].path);

    EXPECT_EQ(open.Take(0), nullptr) << "it is another one";
    const std::unique_ptr<SourceFile> deleted = open.Take(1);
    ASSERT_TRUE(deleted && *deleted);
    EXPECT_FALSE(deleted->HasChanged()) << "until its turn";
}

#include "platform/base/volumes.h"

#include "platform/base/folders.h"
#include "support/small_volume.h"

#include <filesystem>
#include <gmock/gmock.h>
#include <sys/mount.h>
#include <unistd.h>

namespace {

using platform::Volume;
using testing::ElementsAre;

TEST(Volumes, ComeFromTheMountTable)
{
    const auto volumes = platform::parseMountTable("22 1 8:1 / / rw shared:1 master:3 - ext4 /dev/sda1 rw\n"
                                                   "23 22 0:5 / /proc rw - proc proc rw\n"
                                                   "24 22 11:0 / /media/My\\040Disc\\134 ro - udf /dev/sr1 ro\n");
    ASSERT_THAT(volumes, ElementsAre(Volume{"sda1", "/", "ext4"}, Volume{"sr1", "/media/My Disc\\", "udf"}));
    EXPECT_FALSE(volumes[0].isOptical());
    EXPECT_TRUE(volumes[1].isOptical() && volumes[1].isRemovable());
}

TEST(Volumes, AreMissedWhereNoneIsMounted)
{
    const std::string home = std::filesystem::canonical(platform::homeFolder());
    std::filesystem::create_directory_symlink("/", home + "/all");
    std::filesystem::create_directory_symlink("/proc", home + "/link");
    const std::string mounted = "proc /proc/ proc\nproc " + home + "/all/proc proc\nproc " + home + "/link proc\n";
    const std::string by_hand = "LABEL=a " + home + "/stick ext4 ro,noauto 0 0\n";
    const std::string away = "LABEL=b " + home + "/photos ext4 nofail\n" + //
                             "server:/all " + home + "/nas nfs noauto,x-systemd.automount";
    const std::string table = mounted + by_hand + "# /old was on sda1\nUUID=1 none swap\n" + away;
    EXPECT_THAT(platform::foldersWithoutDisk(table, false), ElementsAre(home + "/photos", home + "/nas"));
    EXPECT_THAT(
        platform::foldersWithoutDisk(table, true), ElementsAre(home + "/stick", home + "/photos", home + "/nas"));
}

TEST(Volumes, AreWatched)
{
    OnSmallVolume(1 << 20, [](const std::string& folder) {
        int changes = 0;
        const platform::Token watch = platform::watchVolumes([&changes] { ++changes; });
        EXPECT_FALSE(platform::runOnce(50));
        EXPECT_EQ(umount(folder.c_str()), 0);
        EXPECT_TRUE(platform::runOnce(5000));
        EXPECT_EQ(changes, 1);
        EXPECT_FALSE(platform::runOnce(50)) << "one change is told once";
    });
}

TEST(Trash, LiesInTheUsersOwnFoldersOnly)
{
    const std::string home = platform::homeFolder();
    const std::string disk = home + "/disk", other = home + "/other", id = std::to_string(getuid());
    std::filesystem::create_directories(disk + "/.Trash-" + id);
    std::filesystem::create_directories(disk + "/.Trash/" + id); // all may write here, so it may be anybody's
    std::filesystem::create_directories(other);
    std::filesystem::create_symlink(disk, other + "/.Trash-" + id);
    const std::vector<Volume> volumes = {{"a", disk, "ext4"}, {"b", other, "ext4"}, {"c", "/", "ext4"}};
    EXPECT_THAT(platform::trashFolders(volumes), ElementsAre(disk + "/.Trash-" + id));

    std::filesystem::permissions(
        disk + "/.Trash", std::filesystem::perms::sticky_bit, std::filesystem::perm_options::add);
    std::filesystem::create_directories(home + "/.local/share/Trash");
    EXPECT_THAT(platform::trashFolders(volumes),
        testing::UnorderedElementsAre(disk + "/.Trash-" + id, disk + "/.Trash/" + id, home + "/.local/share/Trash"));

    // What these lead to would be deleted.
    std::filesystem::create_symlink(home, disk + "/.Trash-" + id + "/files");
    std::filesystem::create_symlink(home, disk + "/.Trash/" + id + "/info");
    EXPECT_THAT(platform::trashFolders(volumes), ElementsAre(home + "/.local/share/Trash"));
}

} // namespace

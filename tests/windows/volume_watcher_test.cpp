/*
 * Hands lists of mounted volumes straight to a watcher and checks which commands its window gets.
 * The watcher compares each list with what it knew before, so the order of the calls matters.
 * Nothing has to be mounted for this.
 */
#include "windows/volume_watcher.h"

#include "foundation/volume_notifications.h"
#include "support/desktop.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>

namespace {

using platform::Volume;
using testing::ElementsAre;

constexpr int32_t kMounted = 501, kUnmounted = 502;

const Volume kDisc = {"sr0", "/media/disc", "iso9660"};
const Volume kDisk = {"sda1", "/", "ext4"};
const Volume kImage = {"loop7", "/media/image", "udf"};

class VolumeWatcher : public testing::Test {
protected:
    TestWindow window;

    // The commands of opening are handled and dropped here, so that a test sees only those of the
    // watcher. What is in the first list counts as known and isn't told.
    std::shared_ptr<LVolumeWatcher> Watch(const std::vector<Volume>& mounted)
    {
        window.Open();
        desktop::handleEvents();
        window.commands.clear();
        auto watcher = std::make_shared<LVolumeWatcher>(window, true, mounted);
        watcher->mountedCommand = kMounted;
        watcher->unmountedCommand = kUnmounted;
        return watcher;
    }

    // Empties the list as it reads it, so each check covers only what came since the last one.
    std::vector<int32_t> Commands() { return std::exchange(window.commands, {}); }
};

TEST_F(VolumeWatcher, TellsOfDiscsThatComeMoveAndGo)
{
    const auto watcher = Watch({kDisk, kImage});
    watcher->OnVolumesChanged({kDisk, kImage});
    EXPECT_THAT(Commands(), ElementsAre());
    watcher->OnVolumesChanged({kDisk, kImage, kDisc});
    EXPECT_THAT(Commands(), ElementsAre(kMounted));
    // A new mount point for the same device is told as mounted, with no unmounted before it.
    watcher->OnVolumesChanged({kDisk, kImage, {"sr0", "/media/elsewhere", "iso9660"}});
    EXPECT_THAT(Commands(), ElementsAre(kMounted));
    watcher->OnVolumesChanged({kDisk});
    EXPECT_THAT(Commands(), ElementsAre(kUnmounted, kUnmounted));
    // The ext4 volume goes, but it is no disc, so no command comes.
    watcher->OnVolumesChanged({});
    EXPECT_THAT(Commands(), ElementsAre());
}

TEST_F(VolumeWatcher, LooksAwayWhileTheProgramChangesDiscs)
{
    const auto watcher = Watch({kImage});
    LVolumeNotificationsEnabled = false;
    // The disc is noted in silence: it isn't told as new once notifications are back, nor as gone
    // later.
    watcher->OnVolumesChanged({kImage, kDisc});
    LVolumeNotificationsEnabled = true;
    watcher->OnVolumesChanged({kDisc});
    EXPECT_THAT(Commands(), ElementsAre(kUnmounted)) << "the image";
    watcher->OnVolumesChanged({});
    EXPECT_THAT(Commands(), ElementsAre()) << "nobody has heard of this disc";
    watcher->OnVolumesChanged({kDisc});
    EXPECT_THAT(Commands(), ElementsAre(kMounted));
}

TEST_F(VolumeWatcher, TheCommandMayEndTheWindow)
{
    auto watcher = Watch({});
    // Set after Watch, or the commands of opening would run it too. The window and the watcher go
    // while the outer call is still at work, so the second disc brings no command.
    window.on["command"] = [&] {
        watcher->OnVolumesChanged({}); // no command inside another
        window.Destroy();
        watcher.reset();
    };
    watcher->OnVolumesChanged({kDisc, kImage});
    EXPECT_THAT(Commands(), ElementsAre(kMounted));
}

TEST_F(VolumeWatcher, BelongsToItsWindow)
{
    window.Open();
    desktop::handleEvents();
    window.commands.clear();
    window.SetVolumeMountedCommand(1, true);
    window.SetVolumeUnmountedCommand(kUnmounted, false); // discs only, as was said first
    window.SetVolumeMountedCommand(kMounted, true);
    // Held weakly, to show that the content view owns the watcher and lets it go with the window.
    const std::weak_ptr<LVolumeWatcher> watcher = window.ContentView()->object<LVolumeWatcher>(LVolumeWatcherKey);
    watcher.lock()->OnVolumesChanged({{"sr9", "/media/new", "udf"}});
    watcher.lock()->OnVolumesChanged({});
    EXPECT_THAT(Commands(), ElementsAre(kMounted, kUnmounted));
    window.Destroy();
    EXPECT_TRUE(watcher.expired());
}

} // namespace

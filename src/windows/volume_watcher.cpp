/*
 * Compares the removable or optical volumes mounted now with those known before, device by device,
 * and sends the window one command for each that came or went. The system's notice leads through a
 * weak pointer to OnVolumesChanged, which stores the new list first and sends afterwards. Both
 * setters at the end reach the same watcher, made at the first call and kept by the content view.
 */
#include "windows/volume_watcher.h"

#include "foundation/volume_notifications.h"
#include "windows/command_routing.h"
#include "windows/window.h"

#include <algorithm>
#include <utility>

using platform::Volume;

LVolumeWatcher::LVolumeWatcher(const LWindow& window, bool optical_only, const std::vector<Volume>& mounted)
    : m_window(window.Address()), m_optical_only(optical_only), m_known(Select(mounted))
{
}

void LVolumeWatcher::Start()
{
    // The watcher itself holds m_watch, so the callback gets a weak pointer. That pointer works
    // once a shared_ptr owns the watcher, which is not yet so in the constructor.
    m_watch = platform::watchVolumes([weak = weak_from_this()] {
        if (const auto watcher = weak.lock())
            watcher->OnVolumesChanged(platform::volumes());
    });
}

// One entry for each device, wherever else it is mounted.
std::vector<LVolumeWatcher::Known> LVolumeWatcher::Select(const std::vector<Volume>& mounted) const
{
    std::vector<Known> selected;
    for (const Volume& volume : mounted) {
        const bool is_listed = std::any_of(selected.begin(), selected.end(),
            [&volume](const Known& known) { return known.volume.device == volume.device; });
        // The true lets a volume that was there from the start report its end; OnVolumesChanged
        // sets the flag anew for later lists.
        if (!is_listed && (m_optical_only ? volume.isOptical() : volume.isRemovable()))
            selected.push_back({volume, true});
    }
    return selected;
}

void LVolumeWatcher::OnVolumesChanged(const std::vector<Volume>& mounted)
{
    const auto self = shared_from_this(); // a command may end the window
    const bool is_told = LVolumeNotificationsEnabled;
    std::vector<Known> gone = std::exchange(m_known, Select(mounted));
    size_t came = 0;
    for (Known& known : m_known) {
        const auto before = std::find_if(
            gone.begin(), gone.end(), [&known](const Known& old) { return old.volume.device == known.volume.device; });
        // A device that moved from /a to /b counts as new but is erased from gone below: one mount
        // command, no unmount. A volume that came while notifications were off stays unannounced,
        // so its end is silent too.
        const bool is_new = before == gone.end() || before->volume.path != known.volume.path;
        known.isAnnounced = is_new ? is_told : before->isAnnounced;
        came += is_new && is_told;
        if (before != gone.end())
            gone.erase(before);
    }
    const auto went =
        std::count_if(gone.begin(), gone.end(), [is_told](const Known& old) { return is_told && old.isAnnounced; });
    for (auto i = went; i > 0; --i)
        Send(unmountedCommand);
    for (; came > 0; --came)
        Send(mountedCommand);
}

// What happens to volumes while the window handles a command is its own doing.
void LVolumeWatcher::Send(int32_t command)
{
    // A change reported while a command is being handled sends nothing, yet m_known has taken it
    // in already.
    const auto window = m_window.lock();
    if (!window || command == 0 || m_busy)
        return;
    m_busy = true;
    LSendCommandToView(window.get(), command, 0);
    m_busy = false;
}

namespace {

// The flag of the first call stays.
LVolumeWatcher* WatcherOf(const LWindow& window, bool optical_only)
{
    LContentView* const view = window.ContentView();
    if (!view)
        return nullptr;
    auto watcher = view->object<LVolumeWatcher>(LVolumeWatcherKey);
    if (!watcher) {
        watcher = std::make_shared<LVolumeWatcher>(window, optical_only, platform::volumes());
        watcher->Start();
        view->setObject(LVolumeWatcherKey, watcher);
    }
    return watcher.get();
}

} // namespace

void LWindowControls::SetVolumeMountedCommand(int32_t command, bool optical_only)
{
    if (LVolumeWatcher* const watcher = WatcherOf(*Self(), optical_only))
        watcher->mountedCommand = command;
}

void LWindowControls::SetVolumeUnmountedCommand(int32_t command, bool optical_only)
{
    if (LVolumeWatcher* const watcher = WatcherOf(*Self(), optical_only))
        watcher->unmountedCommand = command;
}

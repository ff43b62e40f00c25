#pragma once

#include "platform/base/volumes.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace platform {
class View;
}
class LWindow;

// Tells a window with a command that a removable volume was mounted, also when it moved to another place, and that one
// went away. The content view of the window keeps it: see LWindow::SetVolumeMountedCommand. Nothing is told while
// LVolumeNotificationsEnabled is false.
class LVolumeWatcher : public std::enable_shared_from_this<LVolumeWatcher> {
public:
    // What is mounted already isn't told.
    LVolumeWatcher(const LWindow& window, bool optical_only, const std::vector<platform::Volume>& mounted);

    void Start(); // from now on it follows the system by itself

    int32_t mountedCommand = 0;
    int32_t unmountedCommand = 0;

    void OnVolumesChanged(const std::vector<platform::Volume>& mounted);

private:
    struct Known {
        platform::Volume volume;
        bool isAnnounced; // so that its end is, too
    };

    std::vector<Known> Select(const std::vector<platform::Volume>& mounted) const;
    void Send(int32_t command);

    const std::weak_ptr<platform::View> m_window;
    const bool m_optical_only;
    std::vector<Known> m_known;
    platform::Token m_watch;
    bool m_busy = false;
};

#pragma once

#include <atomic>

// False while this program itself changes what is in the drives: volume watchers then look away.
inline std::atomic<bool> LVolumeNotificationsEnabled = true;

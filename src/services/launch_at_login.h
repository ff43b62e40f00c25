#pragma once

// Whether the desktop starts the program when the person logs in, by an entry in the folder "autostart". A person who
// has switched that entry off is never overruled.

bool EnableLaunchAtLogin(); // true when it will be started
bool IsLaunchAtLoginEnabled();
bool DisableLaunchAtLogin(); // true when it was enabled and no longer is

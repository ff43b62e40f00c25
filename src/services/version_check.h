#pragma once

namespace platform {
class View;
}

// Whether there is a newer version. Where the build names no server nobody asks for one: packages bring new versions.

void CheckForUpdatesCommand(platform::View* parent); // of the Help menu

// Asks only with the person's consent, and seldom. The program starts whatever comes of it.
void CheckVersionAtStartup();

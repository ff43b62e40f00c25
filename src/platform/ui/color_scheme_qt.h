#pragma once

// For this folder only.

namespace platform {

// Gives the program dark colours while the desktop wants them, for desktops whose colours Qt doesn't take over itself.
void followColorScheme();

} // namespace platform

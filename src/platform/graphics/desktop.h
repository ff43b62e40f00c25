#pragma once

namespace platform {

// Texts need the desktop's application object. Programs without windows, and tests, call this first, on the main
// thread; it does nothing when there is one already.
void prepareGraphicsWithoutWindows();

} // namespace platform

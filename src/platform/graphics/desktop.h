#pragma once

#include "platform/graphics/color.h"

namespace platform {

// Texts need the desktop's application object. Programs without windows, and tests, call this first, on the main
// thread; it does nothing when there is one already.
void prepareGraphicsWithoutWindows();

// What windows look like on this desktop, light or dark.
struct DesktopColors {
    Color window;
    Color windowText;
    Color disabledText;
    Color list;
    Color listText;
    Color selection;
    Color selectedText;
};

DesktopColors desktopColors();

} // namespace platform

#pragma once

#include "platform/graphics/geometry.h"

#include <vector>

namespace platform {

// One screen of the desktop. Pixels are the desktop's own, counted from the top left of the primary screen; points are
// pixels divided by the scale, laid out so that neighbouring screens touch there too.
struct Screen {
    Rect frame;             // points
    Rect visibleFrame;      // points, without panels and docks
    Rect pixelFrame;        // pixels
    Rect visiblePixelFrame; // pixels
    double scale = 1;       // in quarter steps, at least 1
    bool mirrorsAnother = false;

    bool operator==(const Screen&) const = default;

    Rect toPixels(const Rect& points) const;
    Rect toPoints(const Rect& pixels) const;
};

std::vector<Screen> screens(); // the primary one first; empty when there are none
Screen mainScreen();           // that of the key window, else the primary one

// The screen that holds the larger part of a rectangle, the earlier one on a tie, else the primary one.
Screen screenOfPixels(const Rect& pixels);
Screen screenOfPoints(const Rect& points);

} // namespace platform

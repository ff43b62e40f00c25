#pragma once

#include "foundation/rectangle.h"
#include "painting/pixels.h"

namespace platform {
class View;
}

// Where the mouse pointer is, in pixels of the screen.
LPixelPoint LGetMouseScreenPixel();

// What the pointer covers, so that a tip can stand beside it: in pixels of the view, or of the screen without a view.
// Empty for a view that is in no window.
LRectangle LGetCursorRect(const platform::View* view);

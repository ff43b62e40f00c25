#pragma once

#include "painting/pixels.h"

#include <optional>
#include <string>

namespace platform {
class View;
}

// The mouse pointer over the program's windows. It stays until another one is set; with the arrow, controls show their
// own again. A pointer that was hidden comes back.

void LSetArrowCursor();
void LSetWaitCursor();

// A picture of the program's. The point that clicks is in points of the picture; negative: the one that belongs to it,
// else its middle. A number without a picture changes nothing.
void LSetCursorFromResource(int32_t number, int32_t hot_x = -1, int32_t hot_y = -1);

// The point that clicks, of a pointer in a .cur file; nothing when the file holds none.
std::optional<LPixelPoint> LReadCursorHotSpot(const std::string& path);

// The view keeps the pointer that is shown now.
void LSetDefaultCursor(platform::View* view);

#pragma once

#include "platform/graphics/geometry.h"

// Where a control is until the layout places it: outside the window.
constexpr platform::Rect LWaitingFrame(double width = 500, double height = 30)
{
    return {0, -300, width, height};
}

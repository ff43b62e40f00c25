#pragma once

#include "platform/graphics/color.h"
#include "platform/graphics/geometry.h"

#include <vector>

namespace platform {

// Positions run from 0 to 1 and never go back; two stops at one position make a sharp edge. Beyond its ends a gradient
// keeps the colour of the nearest stop.
struct GradientStop {
    double position = 0;
    Color color = {};
};

struct LinearGradient {
    Point start;
    Point end;
    std::vector<GradientStop> stops = {};
};

// Position 0 is the rim of the ellipse, 1 the centre.
struct RadialGradient {
    Point center;
    double radiusX = 0;
    double radiusY = 0;
    std::vector<GradientStop> stops = {};
};

} // namespace platform

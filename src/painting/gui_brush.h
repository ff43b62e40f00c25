#pragma once

#include "painting/gui_color.h"
#include "painting/gui_image.h"
#include "platform/graphics/gradient.h"
#include "platform/graphics/path.h"

#include <variant>

// The picture side by side in both directions, turned by the angle (radians).
struct LGuiPattern {
    LGuiImage image;
    double angle = 0;
};

// What an area is filled with.
struct LGuiBrush {
    using Fill = std::variant<LGuiColor, platform::LinearGradient, platform::RadialGradient, LGuiPattern>;

    template<class T>
    LGuiBrush(const T& fill) : fill(fill)
    {
    }

    LGuiColor Color() const; // black unless the brush has a single colour

    void FillRect(platform::Canvas& canvas, const platform::Rect& rect) const;
    void FillPath(platform::Canvas& canvas, const platform::Path& path, platform::FillRule rule) const;

    Fill fill;
};

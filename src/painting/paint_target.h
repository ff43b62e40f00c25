#pragma once

#include "painting/pixels.h"
#include "platform/graphics/geometry.h"

class LPaintContext;

// How the units of a paint context are fitted.
struct LUnitScale {
    bool fromPixels = true;       // counted from the pixels, whatever scale was set before
    bool keepProportions = false; // both axes alike
};

// What can be painted on and knows its size in pixels: a control, a picture.
class LPaintTarget {
public:
    virtual ~LPaintTarget() = default;

    LPixelSize Size() const { return m_size; }

    // How far what is painted is scrolled, in pixels.
    virtual int32_t GetOriginX() const { return 0; }
    virtual int32_t GetOriginY() const { return 0; }

    // Makes one unit 1/x by 1/y pixels large. These two return where the point (1, 1) was before, in pixels, and do
    // nothing else for a size of 0.
    platform::Point ScaleContext(LPaintContext& context, double x, double y, LUnitScale scale) const;

    // Makes so many units fill this target.
    platform::Point FitContextToSize(LPaintContext& context, double width, double height, LUnitScale scale) const;

    // The size of a pixel in units.
    static platform::Size GetUnitsPerPixel(LPaintContext& context);

protected:
    LPixelSize m_size;
};

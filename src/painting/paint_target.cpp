/*
 * Sets the scale of a paint context so that callers can paint in units of their own, and tells how
 * large a pixel is in them. ScaleContext and FitContextToSize work out a factor for each axis, and
 * SetScale applies both to the canvas.
 */
#include "painting/paint_target.h"

#include "painting/paint_context.h"

#include <algorithm>

namespace {

platform::Point SetScale(LPaintContext& context, double x, double y, bool from_pixels)
{
    platform::Canvas& canvas = context.Canvas();
    const platform::Transform before = canvas.transform();
    // Keeps the origin and drops the earlier scale and turn, so that repeated calls don't
    // multiply.
    if (from_pixels)
        canvas.setTransform(platform::Transform::translation(before.tx, before.ty));
    canvas.scale(x, y);
    return before.map({1, 1});
}

} // namespace

platform::Point LPaintTarget::ScaleContext(LPaintContext& context, double x, double y, LUnitScale scale) const
{
    if (x == 0 || y == 0)
        return context.Canvas().transform().map({1, 1});
    if (scale.keepProportions)
        x = y = std::min(x, y);
    return SetScale(context, 1 / x, 1 / y, scale.fromPixels);
}

platform::Point LPaintTarget::FitContextToSize(
    LPaintContext& context, double width, double height, LUnitScale scale) const
{
    if (width == 0 || height == 0)
        return context.Canvas().transform().map({1, 1});
    double x = m_size.width / width;
    double y = m_size.height / height;
    // The shorter side of the target is divided by the longer one of the units, so they fit either
    // way round. For 100 by 50 units on 800 by 600 pixels the factor is 600 / 100 = 6, which fills
    // 600 by 300.
    if (scale.keepProportions)
        x = y = std::min(m_size.width, m_size.height) / std::max(width, height);
    return SetScale(context, x, y, scale.fromPixels);
}

platform::Size LPaintTarget::GetUnitsPerPixel(LPaintContext& context)
{
    const platform::Transform transform = context.Canvas().transform();
    // Without a turn, b and c are 0, so a scale of 4 gives 0.25 units.
    return {1 / (transform.a + transform.c), 1 / (transform.b + transform.d)};
}

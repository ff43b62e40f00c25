/*
 * Fills rectangles and paths with a brush. A plain colour goes to the canvas as its fill colour;
 * gradients and patterns cover whatever the clip lets through, so for them the shape becomes the
 * clip.
 */
#include "painting/gui_brush.h"

#include "platform/graphics/canvas.h"

namespace {

// Fills the clip.
struct PaintFill {
    platform::Canvas& canvas;

    // Without this one a colour would go to the function for gradients below. FillShape has dealt
    // with colours before.
    void operator()(const LGuiColor&) const {}
    void operator()(const LGuiPattern& pattern) const { canvas.paintTiles(pattern.image.GetImage(), pattern.angle); }
    void operator()(const auto& gradient) const { canvas.paint(gradient); }
};

void FillShape(const LGuiBrush& brush, platform::Canvas& canvas, const auto&... shape)
{
    if (const auto* color = std::get_if<LGuiColor>(&brush.fill)) {
        canvas.setFillColor(*color);
        canvas.fill(shape...);
        return;
    }
    // Without this, later drawing would be cut to the shape too.
    canvas.save();
    canvas.clip(shape...);
    std::visit(PaintFill{canvas}, brush.fill);
    canvas.restore();
}

} // namespace

LGuiColor LGuiBrush::Color() const
{
    const auto* color = std::get_if<LGuiColor>(&fill);
    return color ? *color : LGuiColor();
}

void LGuiBrush::FillRect(platform::Canvas& canvas, const platform::Rect& rect) const
{
    FillShape(*this, canvas, rect);
}

void LGuiBrush::FillPath(platform::Canvas& canvas, const platform::Path& path, platform::FillRule rule) const
{
    FillShape(*this, canvas, path, rule);
}

/*
 * Draws texts, shapes, lines and pictures by passing them on to a platform canvas that the context
 * refers to but doesn't own. Stroke settings and the current transform live in that canvas; the
 * font, the text options and a stack of transforms live in the context. Settings for a single
 * drawing, such as alpha, stand between save and restore, whereas the stroke colour and width from
 * FrameRect stay set. Whether a view was given decides what GetSize answers, whether Clear empties
 * the pixels first and how large icons become.
 */
#include "painting/paint_context.h"

#include "painting/image_buffer_pictures.h"
#include "platform/graphics/desktop.h"


using platform::Rect;

// Keeps the transform that the canvas has now as m_base, so GetUserTransform can later tell the
// caller's changes from it. Only with a view does textColor start as the desktop's text colour.
LPaintContext::LPaintContext(platform::Canvas& canvas, const Rect& rect, std::optional<LPaintedView> view)
    : m_canvas(canvas), m_rect(rect), m_view(view), m_base(canvas.transform())
{
    font.Create(LGetSystemFontHeight());
    if (view)
        textColor = {platform::desktopColors().windowText};
}

LPixelSize LPaintContext::GetSize() const
{
    return m_view ? m_view->size : LPixelSize{int32_t(m_rect.width), int32_t(m_rect.height)};
}

LRectangle LPaintContext::GetRectangle() const
{
    // Each edge is cut to a whole number by itself: x 2.5 and width 4 give left 2 and right 6.
    return {int32_t(m_rect.x), int32_t(m_rect.y), int32_t(m_rect.right()), int32_t(m_rect.bottom())};
}

void LPaintContext::DrawText(
    std::string_view text, float x, float y, float width, float height, const LDrawTextFormat& format)
{
    if (text.empty() || width <= 0 || height <= 0)
        return;
    const platform::TextLayout layout(text, font.Native(), {width, height, format.align, format.wrap, format.lineEnd});
    // What the text leaves free moves it down. In a box of height 100 at y 10, a text of height 40
    // leaves 60: centred it starts at 40, at the bottom at 70. If a layout is higher than its box,
    // this is negative and the text starts above y.
    const double free_height = height - layout.size().height;
    double top = y;
    if (format.verticalAlign == LDrawTextFormat::VerticalAlign::Centre)
        top += free_height / 2;
    else if (format.verticalAlign == LDrawTextFormat::VerticalAlign::Bottom)
        top += free_height;
    layout.draw(m_canvas, {x, top},
        {.text = textColor,
            .underline = font.IsUnderline(),
            .strikeOut = font.IsStrikeOut(),
            .outlinePercent = outlineText ? -outlineWidth : 0,
            .outline = outlineColor});
}

void LPaintContext::DrawTextCentered(std::string_view text, float x, float y, float width, float height)
{
    DrawText(text, x, y, width, height,
        {platform::TextAlignment::Center, LDrawTextFormat::VerticalAlign::Centre, true, platform::LineEnd::Character});
}

void LPaintContext::DrawTextLeft(std::string_view text, float x, float y, float width, float height)
{
    DrawText(text, x, y, width, height,
        {platform::TextAlignment::Left, LDrawTextFormat::VerticalAlign::Centre, true, platform::LineEnd::Character});
}

platform::Size LPaintContext::MeasureText(
    std::string_view text, const platform::Size& box, const LDrawTextFormat& format) const
{
    if (text.empty())
        return {};
    platform::TextBox limits{.alignment = format.align, .wrap = format.wrap, .lineEnd = format.lineEnd};
    // Both sides must be above zero to count. A box of 200 by 0 doesn't limit the width either.
    if (box.width > 0 && box.height > 0) {
        limits.width = box.width;
        limits.height = box.height;
    }
    return platform::TextLayout(text, font.Native(), limits).size();
}

void LPaintContext::FillRect(const LGuiBrush& brush, float x, float y, float width, float height)
{
    brush.FillRect(m_canvas, {x, y, width, height});
}

void LPaintContext::FillEllipse(const LGuiBrush& brush, float x, float y, float width, float height)
{
    platform::Path path;
    path.addEllipse({x, y, width, height});
    brush.FillPath(m_canvas, path, platform::FillRule::NonZero);
}

void LPaintContext::FillPath(const LGuiBrush& brush, const LGuiPath& path)
{
    brush.FillPath(m_canvas, path.GetPath(), path.GetRule());
    // Letters may touch or overlap; the even-odd rule would cut holes there.
    DrawTextsOf(
        path, [&](const platform::Path& shapes) { brush.FillPath(m_canvas, shapes, platform::FillRule::NonZero); });
}

void LPaintContext::StrokePath(const LGuiPath& path)
{
    m_canvas.stroke(path.GetPath());
    DrawTextsOf(path, [&](const platform::Path& shapes) { m_canvas.stroke(shapes); });
}

void LPaintContext::DrawTextsOf(const LGuiPath& path, const std::function<void(const platform::Path&)>& draw)
{
    if (path.GetTexts().empty())
        return;
    // The text matrix and antialiasText are for the letters only. Without the restore they would
    // also change whatever is drawn after this path.
    m_canvas.save();
    m_canvas.concat(path.GetTextMatrix());
    m_canvas.setAntialiasing(antialiasText);
    for (const platform::TextOutline& text : path.GetTexts()) {
        draw(text.letters);
        draw(text.rules);
    }
    m_canvas.restore();
}

void LPaintContext::FillRoundRect(
    const LGuiColor& color, const LGuiPath::Corners& rounded, float x, float y, float width, float height, float radius)
{
    LGuiPath path;
    path.AddRoundRect(rounded, {x, y, width, height}, radius);
    FillPath(color, path);
}

void LPaintContext::FillAxialGradient(
    const LGuiColor& from, const LGuiColor& to, bool vertical, int32_t x, int32_t y, int32_t width, int32_t height)
{
    const platform::Point start{double(x), double(y)};
    // Only one coordinate differs between the ends. A vertical gradient at (10, 20) with height 50
    // runs from (10, 20) to (10, 70).
    const platform::Point end =
        vertical ? platform::Point{start.x, start.y + height} : platform::Point{start.x + width, start.y};
    m_canvas.save();
    m_canvas.setAntialiasing(false); // neighbours meet
    FillRect(platform::LinearGradient{start, end, {{0, from}, {1, to}}}, x, y, width, height);
    m_canvas.restore();
}

void LPaintContext::Clear(const LGuiColor& color)
{
    const LRectangle area = GetRectangle();
    const Rect rect{double(area.left), double(area.top), double(area.Width()), double(area.Height())};
    // In a window the pixels below belong to others.
    if (!m_view)
        m_canvas.clear(rect);
    // Without a view the ground is empty by now, so a translucent colour replaces what was there;
    // in a view it is laid over it.
    LGuiBrush(color).FillRect(m_canvas, rect);
}

platform::Point LPaintContext::LinePoint(LPixelPoint point) const
{
    // Pixel 3 reaches from 3 to 4 and has its middle at 3.5. A line one unit wide at 3.5 covers
    // just this pixel; at 3 it would cover halves of two.
    const double offset = halfPixelOffset ? 0.5 : 0;
    return {point.x + offset, point.y + offset};
}

void LPaintContext::DrawLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2)
{
    m_canvas.strokeLine(LinePoint({x1, y1}), LinePoint({x2, y2}));
}

void LPaintContext::DrawPolyline(std::span<const LPixelPoint> points)
{
    platform::Path path;
    // The first point finds the path empty and begins it; the others continue it with lines.
    for (const LPixelPoint point : points)
        path.isEmpty() ? path.moveTo(LinePoint(point)) : path.lineTo(LinePoint(point));
    m_canvas.stroke(path);
}

void LPaintContext::FrameRect(const LGuiColor& color, float x, float y, float width, float height, float line_width)
{
    // There is no save here, so later calls of DrawLine, DrawPolyline and StrokePath use this
    // colour and width too. The rectangle is taken as given, without halfPixelOffset.
    m_canvas.setStrokeColor({color.red, color.green, color.blue});
    m_canvas.setLineWidth(line_width);
    m_canvas.strokeRect({x, y, width, height});
}

void LPaintContext::DrawImageBuffer(
    const LImageBuffer& buffer, int32_t x, int32_t y, int32_t width, int32_t height, int32_t source_x, int32_t source_y)
{
    const Rect target{double(x), double(y), double(width), double(height)};
    // One smaller side is enough. For 100 by 100 pixels of a picture of 4000 by 3000, this way
    // copies 10,000 pixels instead of 12 million. Formats that aren't packed RGB take the way
    // below, which makes a picture of the whole buffer.
    const bool is_part = width < buffer.GetWidth() || height < buffer.GetHeight();
    if (is_part && LIsPackedRGBFormat(buffer.GetPixelFormat())) {
        // Cut out first, so that no more is made ready for the screen than is drawn.
        LImageBuffer part(LImageFormat(LPixelFormat::BGRA32, width, height));
        // Pixels that the copy doesn't reach stay transparent.
        part.FillColor(0);
        LNullTaskProgress progress;
        LImageBuffer::CopyRect(progress, buffer, part, 0, 0, source_x, source_y, width, height);
        m_canvas.draw(LCreatePicture(part), target);
        return;
    }
    const Rect source{double(source_x), double(source_y), double(width), double(height)};
    m_canvas.draw(LCreatePicture(buffer), target, source);
}

void LPaintContext::DrawImageBufferScaled(
    const LImageBuffer& buffer, float x, float y, float width, float height, double alpha)
{
    m_canvas.save();
    m_canvas.setAlpha(alpha);
    m_canvas.draw(LCreatePicture(buffer), Rect{x, y, width, height});
    m_canvas.restore();
}

void LPaintContext::DrawIcon(const LGuiIcon& icon, int32_t x, int32_t y)
{
    // Icon sizes count as points. At a scale of 1.25, an icon of 18 points gets 22.5, rounded to
    // 23 pixels; without a view a point is a pixel.
    const double scale = m_view ? m_view->scale : 1;
    const LPixelSize size = icon.GetSize();
    icon.DrawStretched(m_canvas, x, y, LRoundPixels(size.width * scale), LRoundPixels(size.height * scale));
}

platform::Transform LPaintContext::GetUserTransform() const
{
    // The canvas's transform applies the caller's part first and m_base last, so undoing m_base at
    // the end leaves the caller's part. With a base that doubles and a translation by 5, x goes to
    // 2(x + 5) and back to x + 5.
    return m_canvas.transform().then(m_base.inverted());
}

void LPaintContext::PushTransform()
{
    // Only the transform is kept; colours, clips and line widths that change before PopTransform
    // stay changed.
    m_transforms.push_back(m_canvas.transform());
}

void LPaintContext::PopTransform()
{
    // A pop without its push changes nothing.
    if (m_transforms.empty())
        return;
    m_canvas.setTransform(m_transforms.back());
    m_transforms.pop_back();
}

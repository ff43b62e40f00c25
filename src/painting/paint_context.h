#pragma once

#include "foundation/rectangle.h"
#include "painting/gui_brush.h"
#include "painting/gui_color.h"
#include "painting/gui_font.h"
#include "painting/gui_path.h"
#include "painting/pixels.h"
#include "platform/graphics/canvas.h"
#include "platform/graphics/text_layout.h"

#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

class LImageBuffer;

// How a text lies in its box, and what becomes of what doesn't fit.
struct LDrawTextFormat {
    enum class VerticalAlign { Top, Centre, Bottom };

    platform::TextAlignment align = platform::TextAlignment::Left;
    VerticalAlign verticalAlign = VerticalAlign::Top;
    bool wrap = true;
    platform::LineEnd lineEnd = platform::LineEnd::Clip;
};

// A view that is painted on.
struct LPaintedView {
    LPixelSize size;
    double scale; // pixels in a point
};

// What a painted control, or code that paints on a picture, draws with. In a control one unit is one pixel of the
// screen. Also for other threads, where it paints on a picture.
class LPaintContext {
public:
    // Paints on the canvas, which outlives the context. The rectangle is what needs painting.
    LPaintContext(platform::Canvas& canvas, const platform::Rect& rect, std::optional<LPaintedView> view = {});

    // For what isn't here: the colour, width and dashes of lines, clips, alpha and anti-aliasing.
    platform::Canvas& Canvas() { return m_canvas; }

    LPixelSize GetSize() const; // of the whole view; without one of the rectangle
    LRectangle GetRectangle() const;

    // For texts.
    LGuiFont font;
    LGuiColor textColor;
    bool outlineText = false;
    LGuiColor outlineColor;
    float outlineWidth = 1.5; // percent of the font's size

    void DrawText(std::string_view text, float x, float y, float width, float height, const LDrawTextFormat& format);
    void DrawTextCentered(std::string_view text, float x, float y, float width, float height);
    void DrawTextLeft(
        std::string_view text, float x, float y, float width, float height); // in the middle of the height
    // An empty size sets no limits.
    platform::Size MeasureText(
        std::string_view text, const platform::Size& box = {}, const LDrawTextFormat& format = {}) const;

    void FillRect(const LGuiBrush& brush, float x, float y, float width, float height);
    void FillEllipse(const LGuiBrush& brush, float x, float y, float width, float height);
    void FillPath(const LGuiBrush& brush, const LGuiPath& path);
    void StrokePath(const LGuiPath& path);
    bool antialiasText = true; // of the texts in paths
    void FillRoundRect(const LGuiColor& color, const LGuiPath::Corners& rounded, float x, float y, float width,
        float height, float radius);
    void FillAxialGradient(
        const LGuiColor& from, const LGuiColor& to, bool vertical, int32_t x, int32_t y, int32_t width, int32_t height);
    void Clear(const LGuiColor& color); // the rectangle that needs painting

    // Lines go through the middle of the pixels that they name, so that those of one pixel are sharp.
    bool halfPixelOffset = true;
    void DrawLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2);
    void DrawPolyline(std::span<const LPixelPoint> points);
    void FrameRect(const LGuiColor& color, float x, float y, float width, float height, float line_width);

    // A part of the picture as large as the rectangle, pixel by pixel ...
    void DrawImageBuffer(const LImageBuffer& buffer, int32_t x, int32_t y, int32_t width, int32_t height,
        int32_t source_x = 0, int32_t source_y = 0);
    // ... or all of it, scaled into the rectangle.
    void DrawImageBufferScaled(
        const LImageBuffer& buffer, float x, float y, float width, float height, double alpha = 1);
    void DrawIcon(const LGuiIcon& icon, int32_t x, int32_t y); // as large as it is in points

    void ConcatTranslation(float x, float y) { m_canvas.translate(x, y); }
    void ConcatMatrix(const platform::Transform& matrix) { m_canvas.concat(matrix); }
    platform::Transform GetUserTransform() const; // what was added since the context began
    void PushTransform();
    void PopTransform();

private:
    platform::Point LinePoint(LPixelPoint point) const;
    void DrawTextsOf(const LGuiPath& path, const std::function<void(const platform::Path&)>& draw);

    platform::Canvas& m_canvas;
    platform::Rect m_rect;
    std::optional<LPaintedView> m_view;
    platform::Transform m_base;
    std::vector<platform::Transform> m_transforms;
};

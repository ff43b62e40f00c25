/*
 * Paints the background of a window's content view, where Attach() registers this object as the
 * painter. DrawRect() prepares a context measured in pixels; Paint() then fills directly with a
 * brush or the window's colour, or draws a picture that Render() made from a gradient or image.
 * That picture is dropped when the fill, the frame or the window changes.
 */
#include "windows/painting/view_background.h"

#include "painting/image_paint_context.h"
#include "platform/graphics/desktop.h"
#include "windows/screens.h"
#include "windows/window.h"

#include <cmath>

LViewBackground::~LViewBackground()
{
    Attach(nullptr);
}

void LViewBackground::Attach(LWindow* window)
{
    // Another painter may have been set on the view since, and that one must stay.
    if (const auto view = m_view.lock(); view && view->contentPainter() == this)
        view->setContentPainter(nullptr);
    m_view.reset();
    m_rendered.Release();
    if (!window || !window->ContentView())
        return;
    m_view = window->ContentView()->shared<LContentView>();
    window->ContentView()->setContentPainter(this);
}

void LViewBackground::SetFill(const Fill& fill)
{
    m_fill = fill;
    m_rendered.Release();
    if (const auto view = m_view.lock())
        view->setNeedsDisplay();
}

void LViewBackground::DrawRect(platform::Canvas& canvas, const platform::Rect& bounds)
{
    const auto view = m_view.lock();
    const double scale = LGetViewBackingScale(view.get());
    canvas.save();
    // At scale 2, a view 100 points wide gets a context 200 pixels wide, in which each pixel is
    // half a point.
    canvas.scale(1 / scale, 1 / scale);
    LPaintContext context(canvas, {0, 0, std::round(bounds.width * scale), std::round(bounds.height * scale)},
        LGetPaintedView(view.get()));
    Paint(context);
    canvas.restore();
}

void LViewBackground::Paint(LPaintContext& context)
{
    const LRectangle area = context.GetRectangle();
    const LPixelSize size{area.Width(), area.Height()};
    if (const auto* brush = std::get_if<LGuiBrush>(&m_fill)) {
        context.FillRect(*brush, 0, 0, size.width, size.height);
    } else if (std::holds_alternative<WindowColor>(m_fill)) {
        context.FillRect(LGuiColor{platform::desktopColors().window}, 0, 0, size.width, size.height);
    } else {
        // A fill that was never set comes here too, and Render() has no branch for it.
        if (m_rendered.GetSize() != size)
            Render(size);
        m_rendered.Draw(context.Canvas(), 0, 0);
    }
}

void LViewBackground::Render(LPixelSize size)
{
    LGuiImagePaintTarget target(m_rendered, size);
    LPaintContext& context = target.Context();
    if (const auto* gradient = std::get_if<Gradient>(&m_fill))
        context.FillAxialGradient(gradient->from, gradient->to, gradient->vertical, 0, 0, size.width, size.height);
    else if (const auto* image = std::get_if<LGuiImage>(&m_fill))
        image->DrawStretched(context.Canvas(), 0, 0, size.width, size.height);
}

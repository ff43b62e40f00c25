#include "windows/painting/view_background.h"

#include "platform/graphics/desktop.h"
#include "windows/painting/image_paint_context.h"
#include "windows/window.h"

LViewBackground::~LViewBackground()
{
    Attach(nullptr);
}

void LViewBackground::Attach(LWindow* window)
{
    if (const auto view = m_view.lock(); view && view->contentPainter() == this)
        view->setContentPainter(nullptr);
    m_view.reset();
    m_rendered.Release();
    if (!window || !window->ContentView())
        return;
    m_view = window->ContentView()->shared<LCocoaWindowContentView>();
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
    if (const auto* brush = std::get_if<LGuiBrush>(&m_fill)) {
        brush->FillRect(canvas, bounds);
    } else if (std::holds_alternative<WindowColor>(m_fill)) {
        LGuiBrush(LGuiColor{platform::desktopColors().window}).FillRect(canvas, bounds);
    } else {
        const platform::Transform transform = canvas.transform();
        const LPixelSize size{LRoundPixels(bounds.width * transform.a), LRoundPixels(bounds.height * transform.d)};
        if (m_rendered.GetSize() != size)
            Render(size);
        canvas.draw(m_rendered.GetImage(), bounds);
    }
}

void LViewBackground::Render(LPixelSize size)
{
    LImageBuffer pixels(LImageFormat(LPixelFormat::BGRA32, size.width, size.height));
    pixels.FillColor(0);
    LImageDirectPaintContext target(pixels);
    LPaintContext& context = target.Context();
    if (const auto* gradient = std::get_if<Gradient>(&m_fill))
        context.FillAxialGradient(gradient->from, gradient->to, gradient->vertical, 0, 0, size.width, size.height);
    else if (const auto* image = std::get_if<LGuiImage>(&m_fill))
        image->DrawStretched(context.Canvas(), 0, 0, size.width, size.height);
    m_rendered.SetFromImageBuffer(pixels);
}

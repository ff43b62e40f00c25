/*
 * Paints a picture stretched to its control, and an emblem centred on a page in the window's
 * colour. The scaled picture is kept between paints and made anew when its size differs from the
 * control's.
 */
#include "windows/painting/picture_controls.h"

#include "painting/paint_context.h"
#include "platform/graphics/desktop.h"

void LPictureControl::SetImage(const LGuiImage& image)
{
    m_source = image;
    // Otherwise Paint() would go on showing the old picture while the size stays the same.
    m_scaled.Release();
    Invalidate();
}

void LPictureControl::Paint(LPaintContext& context)
{
    if (m_scaled.GetSize() != Size())
        m_scaled.CopyScaled(m_source, Size().width, Size().height);
    m_scaled.Draw(context.Canvas(), 0, 0);
}

void LTavrinLogoBackground::Draw(LPaintContext& context, const LRectangle& page, double scale) const
{
    context.FillRect(LGuiColor{platform::desktopColors().window}, page.left, page.top, page.Width(), page.Height());
    const LPixelSize points = m_logo.GetSize();
    const int32_t width = LRoundPixels(points.width * scale), height = LRoundPixels(points.height * scale);
    if (width <= page.Width() && height <= page.Height())
        m_logo.DrawStretched(context.Canvas(), page.left + (page.Width() - width) / 2,
            page.top + (page.Height() - height) / 2, width, height);
}

void LTavrinLogoBackgroundControl::Paint(LPaintContext& context)
{
    m_background.Draw(context, {0, 0, Size().width, Size().height}, BackingScale());
}

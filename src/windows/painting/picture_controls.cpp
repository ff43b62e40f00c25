#include "windows/painting/picture_controls.h"

#include "windows/painting/paint_context.h"

void LPictureControl::SetImage(const LGuiImage& image)
{
    m_source = image;
    m_scaled.Release();
    Invalidate();
}

void LPictureControl::Paint(LPaintContext& context)
{
    if (m_scaled.GetSize() != Size())
        m_scaled.CopyScaled(m_source, Size().width, Size().height);
    m_scaled.Draw(context.Canvas(), 0, 0);
}

void LTavrinLogoBackgroundControl::Paint(LPaintContext& context)
{
    const LPixelSize size = Size();
    context.FillRect(LGuiColor{128, 128, 128}, 0, 0, size.width, size.height);
    const LPixelSize points = m_logo.GetSize();
    const LPixelSize logo{LRoundPixels(points.width * BackingScale()), LRoundPixels(points.height * BackingScale())};
    if (logo.width <= size.width && logo.height <= size.height)
        m_logo.DrawStretched(
            context.Canvas(), (size.width - logo.width) / 2, (size.height - logo.height) / 2, logo.width, logo.height);
}

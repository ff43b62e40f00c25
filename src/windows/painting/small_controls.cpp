/*
 * Paints a plain grey area, and a button made of a picture with text over it. The button's setters
 * store a value and ask for a repaint, and Paint() puts the values together. A click starts with
 * the press, which captures the mouse, and is completed by the release.
 */
#include "windows/painting/small_controls.h"

#include "painting/paint_context.h"
#include "windows/paint_control_view.h"
#include "windows/painting/cursors.h"
#include "windows/screens.h"
#include "windows/window.h"

#include <cmath>

void LGrayFillControl::Paint(LPaintContext& context)
{
    const LRectangle area = context.GetRectangle();
    context.FillRect(LGuiColor{200, 200, 200}, area.left, area.top, area.Width(), area.Height());
}

void LImageTextButton::SetText(std::string_view text)
{
    m_text = text;
    Invalidate();
}

void LImageTextButton::SetTextColor(const LGuiColor& color)
{
    m_text_color = color;
    Invalidate();
}

void LImageTextButton::SetFont(const LGuiFont& font)
{
    m_font = font;
    Invalidate();
}

void LImageTextButton::SetImage(int32_t number)
{
    m_image = LGuiIcon(number);
    Invalidate();
}

void LImageTextButton::UseAlternateImage(bool use)
{
    m_uses_alternate_image = use;
    Invalidate();
}

void LImageTextButton::Paint(LPaintContext& context)
{
    const LPixelSize size = Size();
    const LGuiImage& image = m_uses_alternate_image ? m_alternate_image : m_image;
    image.DrawStretched(context.Canvas(), 0, 0, size.width, size.height);

    context.textColor = m_text_color;
    if (m_font.IsEmpty())
        context.font.CreateSystemFont(LGetViewBackingScale(View()));
    else
        context.font = m_font;
    const platform::Size text = context.MeasureText(m_text);
    // The text is centred by its height rounded up: in a button 40 pixels high, a text of 15.2
    // counts as 16 and starts at 12.
    context.DrawText(m_text, DialogUnitsX(1), (size.height - int32_t(std::ceil(text.height))) / 2,
        std::ceil(text.width), std::ceil(text.height), {});
}

void LImageTextButton::OnMouseEnter()
{
    LSetArrowCursor();
}

void LImageTextButton::OnMouseLeave()
{
    LSetArrowCursor();
    if (Window() && tipControl != 0)
        Window()->SetItemToolTip(tipControl, {}, {});
}

void LImageTextButton::OnLButtonDown(int32_t, int32_t)
{
    SetCapture();
}

void LImageTextButton::OnLButtonUp(int32_t, int32_t)
{
    // Without the capture there was no press on this button, or the capture has been lost since,
    // so this is no click.
    if (!HasCapture())
        return;
    ReleaseCapture();
    // The copy keeps the function alive while it runs, even if it ends the window and this button
    // with it. Nothing of the button may be used after the call.
    if (const auto click = onClick)
        click();
}

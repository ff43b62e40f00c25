/*
 * Paints a time, centred by the width of its longest text, which is measured once and kept until
 * the maximum or the backing scale changes.
 */
#include "controls/time_display.h"

#include "foundation/texts/format.h"
#include "painting/paint_context.h"
#include "platform/graphics/cursor.h"
#include "platform/graphics/desktop.h"
#include "windows/paint_control_view.h"
#include "windows/screens.h"

#include <algorithm>

// Cut, not rounded: a clock shows no time that has not come yet.
static std::string TimeText(int64_t milliseconds)
{
    // Negative times count as 0. 83456 ms give 834 tenths, so 0 hours, 1 minute, 23 seconds and 4
    // tenths: 0:01:23.4.
    const int64_t tenths = std::max<int64_t>(milliseconds, 0) / 100;
    return LFormat("%d:%.2d:%.2d.%d", tenths / 36000, tenths / 600 % 60, tenths / 10 % 60, tenths % 10);
}

void LTimeDisplayControl::Attach(LWindow* window, int32_t id)
{
    LPaintControl::Attach(window, id);
    if (View())
        View()->setCursor(platform::CursorShape::PointingHand);
}

void LTimeDisplayControl::SetTime(int64_t time)
{
    m_time = time;
    Invalidate();
}

void LTimeDisplayControl::SetMaximum(int64_t maximum)
{
    if (maximum == m_maximum)
        return;
    m_maximum = maximum;
    m_text_width = 0;
    Invalidate();
}

platform::AccessibleContent LTimeDisplayControl::DescribeContent() const
{
    return {.items = {{.name = TimeText(m_time), .frame = View() ? View()->bounds() : platform::Rect()}}};
}

void LTimeDisplayControl::Paint(LPaintContext& context)
{
    context.font.CreateSystemFont(LGetViewBackingScale(View()));
    context.textColor = {platform::desktopColors().windowText};
    // Measured here, where the context has its font. A time past the maximum counts if it is set
    // by now; a later one doesn't widen the place.
    if (m_text_width <= 0)
        m_text_width = float(context.MeasureText(TimeText(std::max(m_time, m_maximum))).width);
    const LPixelSize size = Size();
    context.DrawTextLeft(TimeText(m_time), (size.width - m_text_width) / 2, 0, size.width, size.height);
}

void LTimeDisplayControl::OnBackingScaleChanged(double)
{
    // The kept width belongs to the font of the former scale; 0 makes the next Paint measure
    // again.
    m_text_width = 0;
}

void LTimeDisplayControl::OnMouseEnter()
{
    platform::Cursor::show();
}

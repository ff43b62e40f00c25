/*
 * Paints how full the disc is as stretched images, with a mark where it is exactly full and some
 * room behind that for what is too much. SetFraction stores the share and asks for a repaint only
 * when it changes; Paint works out the pixels from it and dims the bar when its view lacks the
 * focus.
 */
#include "app/capacity_bar.h"

#include "painting/paint_context.h"
#include "windows/paint_control_view.h"
#include "windows/window.h"

#include <algorithm>

static constexpr double kWholeWidth = 1.1;

LCapacityBar::LCapacityBar()
{
    m_used.LoadResource(418);
    m_over.LoadResource(419);
    m_free.LoadResource(420);
    m_mark.LoadResource(421);
}

void LCapacityBar::SetFraction(double fraction)
{
    if (fraction == m_fraction)
        return;
    m_fraction = fraction;
    Invalidate();
}

void LCapacityBar::Paint(LPaintContext& context)
{
    const LWindow* const window = Window();
    context.Canvas().save();
    if (!window || !window->IsViewFocused(View()))
        context.Canvas().setAlpha(0.5);
    const auto [width, height] = context.GetSize();
    const auto draw = [&context, height = height](const LGuiImage& image, int from, int count) {
        if (count > 0)
            image.DrawStretched(context.Canvas(), from, 0, count, height);
    };
    // At a width of 110 the mark lies at 100. A fraction of 1.05 then paints int(0.05 * 110) = 5
    // pixels behind it, and larger ones stop at 9, where the bar ends.
    const int mark = int(width / kWholeWidth);
    int end = 0;
    if (m_fraction < 1) {
        end = int(m_fraction * width / kWholeWidth);
        draw(m_used, 0, end);
    } else {
        const int over = std::min(int((m_fraction - 1) * width), width - (mark + 1));
        draw(m_used, 0, mark);
        draw(m_over, mark + 1, over);
        end = mark + 1 + over;
    }
    draw(m_free, end, width - end);
    draw(m_mark, mark, 2);
    context.Canvas().restore();
}

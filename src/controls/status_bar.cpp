/*
 * Paints a line of texts and describes it for accessibility. Create has to come first, as it makes
 * the control in the owner window and attaches the bar to it. SetPartText then stores a text and
 * asks for repainting, and Paint works out the places of the parts anew.
 */
#include "controls/status_bar.h"

#include "controls/bar_colors.h"
#include "painting/paint_context.h"
#include "windows/paint_control_view.h"
#include "windows/screens.h"
#include "windows/window.h"

#include <algorithm>

using platform::AccessibleContent;

void LStatusBar::Create(LWindow& owner)
{
    owner.CreatePaintControl(kStatusBar, {.ignoresMouse = true});
    Attach(&owner, kStatusBar);
}

void LStatusBar::SetPartText(int32_t part, std::string_view text)
{
    if (part < 0 || part >= kMostParts)
        return;
    // The list only grows: setting part 3 first creates parts 0 to 2 as empty texts.
    m_parts.resize(std::max(m_parts.size(), size_t(part) + 1));
    // Setting the same text repeatedly causes no repainting.
    if (m_parts[size_t(part)] == text)
        return;
    m_parts[size_t(part)] = text;
    Invalidate();
}

AccessibleContent LStatusBar::DescribeContent() const
{
    AccessibleContent content{.kind = AccessibleContent::Kind::StatusBar};
    const double scale = BackingScale();
    // Sizes are divided by the scale to get points. Each part is given the frame of the whole bar,
    // since the real places are worked out only in Paint.
    for (const std::string& part : m_parts)
        content.items.push_back({.name = part, .frame = {0, 0, Size().width / scale, Size().height / scale}});
    return content;
}

void LStatusBar::Paint(LPaintContext& context)
{
    const LBarColors colors;
    const LPixelSize size = Size();
    const int32_t line = Points(1);
    const int32_t gap = DialogUnitsX(1.25f);
    context.FillRect(colors.ground, 0, 0, size.width, size.height);
    context.FillRect(colors.line, 0, 0, size.width, line);
    context.font.CreateScaled(LGetViewBackingScale(View()), {}, {}, 0.92);
    context.textColor = colors.text;

    constexpr LDrawTextFormat format{
        .verticalAlign = LDrawTextFormat::VerticalAlign::Centre, .wrap = false, .lineEnd = platform::LineEnd::Ellipsis};
    int32_t right = size.width - gap;
    // Goes from the last part down to part 1, leaving part 0 for the end. With a width of 400, a
    // gap of 5 and a text 60 wide, the text starts at 335, its line stands at 330, and part 0 gets
    // the 320 pixels from 5 to 325.
    for (size_t i = m_parts.size(); i-- > 1;) {
        const int32_t width = context.font.MeasureText(m_parts[i]).width + 1;
        context.DrawText(m_parts[i], right - width, line, width, size.height - line, format);
        right -= width + gap;
        context.FillRect(colors.line, right, size.height / 4, line, size.height / 2);
        right -= gap;
    }
    if (!m_parts.empty())
        context.DrawText(m_parts[0], gap, line, right - gap, size.height - line, format);
}

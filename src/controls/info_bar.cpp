/*
 * Turns a message and its buttons into a row of items and draws them: the text first, the buttons
 * after it, the cross last. Painting relies on that order and finds the items by index. Create
 * must come first, as ShowMessage does nothing without a window. ShowMessage stores copies,
 * arranges the items and asks for a new layout; Layout is where the bar takes its height from the
 * area. A press posts the item's command, if that is positive, and hides the bar.
 */
#include "controls/info_bar.h"

#include "painting/paint_context.h"
#include "windows/paint_control_view.h"
#include "windows/screens.h"
#include "windows/window.h"
#include "windows/window_delegate.h"

#include <algorithm>

using platform::AccessibleContent;
using platform::AccessibleItem;

namespace {

constexpr int32_t kInfoBar = 9599;
constexpr float kHeight = 2.375; // dialog units

// The bar is yellow on dark desktops too, and so all on it has colours of its own.
constexpr LGuiColor kGround{255, 245, 131};
constexpr LGuiColor kBorder{214, 196, 60};
constexpr LGuiColor kText{48, 44, 16};
constexpr LGuiColor kButtonGround{245, 245, 245};
constexpr LGuiColor kButtonFrame{150, 140, 84};
constexpr LGuiColor kHoveredFrame{84, 72, 190};

} // namespace

void LInfoBar::Create(LWindow& owner)
{
    owner.CreatePaintControl(kInfoBar);
    owner.ShowItem(kInfoBar, false);
    Attach(&owner, kInfoBar);
}

void LInfoBar::ShowMessage(std::string_view text, const LInfoBarButton& first, const LInfoBarButton& second,
    const LInfoBarButton& third, int32_t close_command)
{
    if (!Window())
        return;
    m_text = text;
    m_buttons.clear();
    // A button without text is left out and the next moves up, so the first and third alone stand
    // side by side.
    for (const LInfoBarButton& button : {first, second, third}) {
        if (!button.text.empty())
            m_buttons.push_back({std::string(button.text), button.command});
    }
    m_close_command = close_command;
    m_shown = true;
    // Needed here because a bar that keeps its size would not be arranged by OnSize.
    Arrange();
    Window()->ShowItem(kInfoBar, true);
    Window()->Manager()->relayoutControls();
}

void LInfoBar::Hide()
{
    if (!m_shown)
        return;
    m_shown = false;
    if (!Window())
        return;
    Window()->ShowItem(kInfoBar, false);
    Window()->Manager()->relayoutControls();
}

// With y 0, height 600 and a bar of 38, the bar is placed at 562 and 562 is answered. An area
// lower than the bar is used up and 0 is answered; a hidden bar takes nothing.
int32_t LInfoBar::Layout(int32_t x, int32_t y, int32_t width, int32_t height)
{
    if (!m_shown || !Window())
        return height;
    const int32_t bar_height = std::min(DialogUnitsY(kHeight), height);
    Window()->SetItemRect(kInfoBar, x, y + height - bar_height, width, bar_height);
    return height - bar_height;
}

void LInfoBar::OnBackingScaleChanged(double)
{
    // Only emptied; Arrange makes the font again at the scale the view then has.
    m_font = {};
}

// The message and its buttons stand together in the middle; the cross at the right.
void LInfoBar::Arrange()
{
    if (!Window())
        return;
    if (m_font.IsEmpty())
        m_font.CreateSystemFont(LGetViewBackingScale(View()));
    const LPixelSize size = Size();
    const int32_t margin = DialogUnitsX(1.25f);
    const int32_t button_height = m_font.MeasureText("Y").height + 2 * Points(4);
    const int32_t button_top = (size.height - button_height) / 2;

    std::vector<Item> items(1);
    items[0].kind = AccessibleItem::Kind::Text;
    items[0].text = m_text;

    int32_t buttons_width = 0;
    for (const Button& button : m_buttons) {
        Item item;
        item.command = button.command;
        item.text = button.text;
        const int32_t gap = items.size() == 1 ? DialogUnitsX(2) : margin;
        const int32_t width = m_font.MeasureText(button.text).width + 2 * DialogUnitsX(1.25f);
        // Counted from the end of the text for now, because the place of the text depends on the
        // width of all buttons; the loop below moves them.
        item.rect = {buttons_width + gap, button_top, buttons_width + gap + width, button_top + button_height};
        buttons_width += gap + width;
        items.push_back(std::move(item));
    }

    const int32_t cross_left = size.width - button_height - margin / 2;
    // Text and buttons are centred between the margins. With the cross at 800, a margin of 10 and
    // buttons of 200, the room is 580; a text of 180 then starts at 210, the buttons end at 590,
    // and 200 is free on either side. A longer text is cut to the room.
    const int32_t room = std::max(cross_left - 2 * margin - buttons_width, 0);
    const int32_t text_width = std::min(m_font.MeasureText(m_text).width + 1, room);
    const int32_t left = margin + (room - text_width) / 2;
    items[0].rect = {left, 0, left + text_width, size.height};
    for (size_t i = 1; i < items.size(); ++i) {
        items[i].rect.left += left + text_width;
        items[i].rect.right += left + text_width;
    }

    Item cross;
    cross.command = m_close_command;
    cross.tip = "Close";
    cross.rect = {cross_left, button_top, cross_left + button_height, button_top + button_height};
    items.push_back(std::move(cross));
    SetItems(std::move(items));
}

AccessibleContent::Kind LInfoBar::ContentKind() const
{
    return AccessibleContent::Kind::Message;
}

void LInfoBar::OnItemPressed(const Item& item)
{
    LWindow* const window = Window();
    if (!window)
        return;
    if (item.command > 0)
        window->PostCommand(item.command);
    // The command is read before this, because the new layout may run Arrange, which replaces the
    // items.
    Hide();
}

void LInfoBar::Paint(LPaintContext& context)
{
    const LPixelSize size = Size();
    context.FillRect(kGround, 0, 0, size.width, size.height);
    context.FillRect(kBorder, 0, 0, size.width, Points(1));
    if (m_items.empty())
        return;
    context.font = m_font;
    context.textColor = kText;
    const LRectangle& text = m_items[0].rect;
    context.DrawText(m_text, text.left, text.top, text.Width(), text.Height(),
        {.verticalAlign = LDrawTextFormat::VerticalAlign::Centre,
            .wrap = false,
            .lineEnd = platform::LineEnd::Ellipsis});
    // Skips the text at 0 and the cross at the end; with no buttons there are two items and
    // nothing to draw here.
    for (int i = 1; i < int(m_items.size()) - 1; ++i)
        PaintButton(context, i);
    PaintCross(context, int(m_items.size()) - 1);
}

void LInfoBar::PaintButton(LPaintContext& context, int index) const
{
    const Item& item = m_items[size_t(index)];
    const LRectangle& rect = item.rect;
    const int32_t line = Points(1);
    const int32_t top = rect.top + (IsPressed(index) ? line : 0);
    const LGuiColor& frame = IsHovered(index) ? kHoveredFrame : kButtonFrame;
    context.FillRect(frame, rect.left, top, rect.Width(), rect.Height());
    // Covers the middle of the frame colour, which leaves a line of one point round the button.
    context.FillRect(kButtonGround, rect.left + line, top + line, rect.Width() - 2 * line, rect.Height() - 2 * line);
    context.textColor = IsHovered(index) ? kHoveredFrame : kText;
    context.DrawTextCentered(item.text, rect.left, top, rect.Width(), rect.Height());
    if (HasFocusFrame(index))
        PaintFocusFrame(context, rect, 0);
}

void LInfoBar::PaintCross(LPaintContext& context, int index) const
{
    const LRectangle& rect = m_items[size_t(index)].rect;
    const double arm = DialogUnitsX(1.5f) / 3.0;
    const double x = (rect.left + rect.right) / 2.0;
    const double y = (rect.top + rect.bottom) / 2.0 + (IsPressed(index) ? Points(1) : 0);
    platform::Canvas& canvas = context.Canvas();
    canvas.save();
    canvas.setStrokeColor(IsHovered(index) ? kHoveredFrame : kText);
    // One and a half points in pixels: 3 at a backing scale of 2.
    canvas.setLineWidth(1.5 * BackingScale());
    canvas.strokeLine({x - arm, y - arm}, {x + arm, y + arm});
    canvas.strokeLine({x - arm, y + arm}, {x + arm, y - arm});
    canvas.restore();
    if (HasFocusFrame(index))
        PaintFocusFrame(context, rect, 0);
}

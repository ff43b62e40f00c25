/*
 * Runs a bar of self-painted items by means of three indices into m_items: the item under the
 * mouse, the one a mouse press began on and the one the keyboard is at, with -1 for none. Mouse
 * and key events move these indices and invalidate what has to be painted again. A click, Space,
 * Return, Enter and an assistive program all end in Press, which hands a copy of the item to
 * OnItemPressed. The indices only mean something for the present m_items, so a new list has to go
 * through SetItems, which resets or finds them again.
 */
#include "controls/item_bar.h"

#include "controls/bar_colors.h"
#include "controls/neighbour.h"
#include "painting/paint_context.h"
#include "platform/ui/application.h"
#include "windows/paint_control_view.h"

#include <utility>

using platform::AccessibleContent;
using platform::AccessibleItem;

// The focus is found again by command, not by position: with the keyboard at the third of A, B, C,
// a new list A, C puts it at index 1. If two items share the command, the last one gets it.
void LItemBar::SetItems(std::vector<Item> items)
{
    const std::vector<AccessibleItem> before = DescribeContent().items;
    // The keyboard stays where it was.
    const int32_t focused = m_focused >= 0 ? m_items[size_t(m_focused)].command : kNoCommand;
    m_items = std::move(items);
    m_focused = -1;
    for (size_t i = 0; focused != kNoCommand && i < m_items.size(); ++i) {
        if (m_items[i].command == focused)
            m_focused = int(i);
    }
    m_pressed = -1;
    SetHovered(-1);
    Invalidate();
    // The descriptions include the focused mark, so a focus that moved to another index counts as
    // a change, too.
    if (!View() || DescribeContent().items == before)
        return;
    View()->accessibleItemsDidChange();
    if (m_has_focus)
        View()->accessibleFocusDidMove(m_focused);
}

void LItemBar::InvalidateItem(int index)
{
    // The index may stem from a list that SetItems has just replaced, so it can lie beyond the
    // end.
    if (index >= 0 && size_t(index) < m_items.size())
        InvalidateRect(m_items[size_t(index)].rect);
}

int LItemBar::ItemAt(int32_t x, int32_t y) const
{
    // Disabled items are found as well, so that their tip still shows; CanBePressed is what keeps
    // them from being pressed.
    for (size_t i = 0; i < m_items.size(); ++i) {
        if (m_items[i].rect.Contains(x, y) && m_items[i].kind != AccessibleItem::Kind::Text)
            return int(i);
    }
    return -1;
}

bool LItemBar::CanBePressed(int index) const
{
    return index >= 0 && size_t(index) < m_items.size() && m_items[size_t(index)].enabled &&
           m_items[size_t(index)].kind != AccessibleItem::Kind::Text;
}

bool LItemBar::IsHovered(int index) const
{
    // While the button is held, only the item it went down on can look hovered. Press item 1 and
    // drag to item 2: neither looks hovered or pressed until the mouse is back on item 1.
    return index == m_hovered && CanBePressed(index) && (!HasCapture() || m_pressed == index);
}

bool LItemBar::IsPressed(int index) const
{
    return HasCapture() && index == m_pressed && index == m_hovered;
}

void LItemBar::SetHovered(int index)
{
    if (index == m_hovered)
        return;
    InvalidateItem(std::exchange(m_hovered, index));
    InvalidateItem(index);
    if (View())
        View()->setToolTip(index < 0 ? std::string() : m_items[size_t(index)].tip);
}

void LItemBar::OnMouseMove(int32_t x, int32_t y)
{
    SetHovered(ItemAt(x, y));
}

void LItemBar::OnMouseLeave()
{
    SetHovered(-1);
}

void LItemBar::OnLButtonDown(int32_t x, int32_t y)
{
    // The press goes by m_hovered, so this is brought up to date first.
    SetHovered(ItemAt(x, y));
    if (!CanBePressed(m_hovered))
        return;
    m_pressed = m_hovered;
    SetCapture();
    InvalidateItem(m_pressed);
}

void LItemBar::OnLButtonUp(int32_t x, int32_t y)
{
    if (!HasCapture())
        return;
    // The state is settled before Press, since the command may end the bar; no member is touched
    // after it.
    ReleaseCapture();
    SetHovered(ItemAt(x, y));
    const int pressed = std::exchange(m_pressed, -1);
    InvalidateItem(pressed);
    // Both are -1 when SetItems came during the press and the mouse is now beside the items; Press
    // turns that index away.
    if (pressed == m_hovered)
        Press(pressed);
}

void LItemBar::Press(int index)
{
    if (!CanBePressed(index))
        return;
    const Item item = m_items[size_t(index)]; // the command may change the bar, or end it
    OnItemPressed(item);
}

void LItemBar::OnFocusChanged(bool focused)
{
    // Only who uses the keyboard needs to see where it is.
    const platform::Event* const event = platform::Application::shared().currentEvent();
    m_has_focus = focused;
    m_shows_focus = focused && event && event->isKey();
    const bool is_old_tab = m_focused >= 0 && m_items[size_t(m_focused)].kind == AccessibleItem::Kind::Tab &&
                            !m_items[size_t(m_focused)].checked; // another one was opened since
    if (focused && (is_old_tab || !CanBePressed(m_focused))) {
        // Must be cleared before the loop, which reads it to learn whether a chosen item was
        // found. Of four items with 2 checked, the loop goes to 3, then 2, and stays there; with
        // none checked it ends at 0.
        m_focused = -1;
        // The first of those that are chosen, as the tab that is open; else the first of all.
        for (int i = int(m_items.size()) - 1; i >= 0; --i) {
            const bool has_chosen = m_focused >= 0 && m_items[size_t(m_focused)].checked;
            if (CanBePressed(i) && (m_items[size_t(i)].checked || !has_chosen))
                m_focused = i;
        }
    }
    Invalidate();
}

void LItemBar::MoveFocus(int32_t dx, int32_t dy)
{
    if (m_focused < 0)
        return;
    // Items that cannot be pressed keep their place as empty rectangles, so that the result is an
    // index into m_items as well. The current item keeps its rectangle even when disabled, as the
    // search starts from it.
    std::vector<LRectangle> reachable;
    for (int i = 0; i < int(m_items.size()); ++i)
        reachable.push_back(CanBePressed(i) || i == m_focused ? m_items[size_t(i)].rect : LRectangle());
    const int next = LFindNeighbour(reachable, m_focused, dx, dy);
    if (next < 0)
        return;
    m_focused = next;
    Invalidate();
    View()->accessibleFocusDidMove(m_focused);
}

bool LItemBar::OnKeyDown(LKey key)
{
    if (key.key == LSpecialKey(platform::kKeyTab)) { // which may lead back here
        m_shows_focus = true;
        Invalidate();
        return false;
    }
    if (key.key == ' ' || key.key == LSpecialKey(platform::kKeyReturn) || key.key == LSpecialKey(platform::kKeyEnter)) {
        m_shows_focus = true;
        // The key counts as handled even if there was nothing to press. OnKeyRepeat knows only the
        // arrows, so a key that arrives there directly cannot press.
        Press(m_focused);
        return true;
    }
    return OnKeyRepeat(key);
}

bool LItemBar::OnKeyRepeat(LKey key)
{
    static constexpr struct {
        uint16_t code;
        int32_t dx;
        int32_t dy;
    } kArrows[] = {{platform::kKeyLeft, -1, 0}, {platform::kKeyRight, 1, 0}, {platform::kKeyUp, 0, -1},
        {platform::kKeyDown, 0, 1}};
    for (const auto& arrow : kArrows) {
        if (key.key == LSpecialKey(arrow.code)) {
            m_shows_focus = true;
            MoveFocus(arrow.dx, arrow.dy);
            return true;
        }
    }
    return false;
}

void LItemBar::PaintFocusFrame(LPaintContext& context, const LRectangle& rect, int32_t radius) const
{
    const double line = Points(2);
    platform::Path path;
    // A stroke lies half on each side of its path. Moving the path in by half a line keeps the
    // frame inside: for a line of 4 and a rectangle from 0 to 100, the path runs from 2 to 98.
    path.addRoundedRect({rect.left + line / 2, rect.top + line / 2, rect.Width() - line, rect.Height() - line}, radius);
    platform::Canvas& canvas = context.Canvas();
    canvas.save();
    canvas.setStrokeColor(kAccentColor);
    canvas.setLineWidth(line);
    canvas.stroke(path);
    canvas.restore();
}

AccessibleContent LItemBar::DescribeContent() const
{
    AccessibleContent content{.kind = ContentKind()};
    const double scale = BackingScale();
    for (size_t i = 0; i < m_items.size(); ++i) {
        const Item& item = m_items[i];
        const LRectangle& rect = item.rect;
        // One entry for each item and in the same order, which PressDescribedItem relies on.
        // Frames are divided by the scale: 50 pixels at scale 2 become 25.
        content.items.push_back({.kind = item.kind,
            .name = item.text.empty() ? item.tip : item.text,
            .description = item.tip,
            .frame = {rect.left / scale, rect.top / scale, rect.Width() / scale, rect.Height() / scale},
            .enabled = item.enabled,
            .checked = item.checked,
            .focused = m_has_focus && int(i) == m_focused});
    }
    return content;
}

void LItemBar::PressDescribedItem(int index)
{
    Press(index);
}

// What the person does in a grid with mouse and keyboard.

#include "controls/grid_view.h"
#include "controls/neighbour.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"
#include "windows/paint_control_view.h"
#include "windows/window.h"

#include <algorithm>

namespace {

constexpr char16_t kDelete = 0x7F; // what its key types

enum Timer : int32_t { kScroll = 1000, kForgetTyped = 1001 };
constexpr uint32_t kScrollEvery = 40; // milliseconds
constexpr uint32_t kTypeWithin = 1000;

bool Touches(const LRectangle& a, const LRectangle& b)
{
    return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

} // namespace

// An item under the pointer changes the selection at once; empty ground starts a drag, but only
// where several items can be selected. Shift needs an earlier selection to extend from, and goes
// before Ctrl when both are down.
void LGridView::OnLButtonDown(int32_t x, int32_t y)
{
    ShowWholeName(-1);
    const int32_t index = ItemAt(ContentPoint(x, y));
    const bool toggles = m_style.multipleSelection && LIsModifierDown(platform::kCtrl);
    const bool extends = m_style.multipleSelection && LIsModifierDown(platform::kShift) && m_selection >= 0;
    const auto was_selected = [this](int32_t item) { return m_items[size_t(item)].selected; };
    if (index < 0) {
        if (!m_style.multipleSelection)
            return;
        // The anchor is kept in content coordinates and the pointer in visible ones, so when the
        // view scrolls the anchor stays with its items while the free corner moves over new ones.
        // Without Ctrl the earlier selection counts as empty, and the drag replaces it.
        m_drag = {ContentPoint(x, y), {x, y}, std::vector<bool>(m_items.size())};
        for (int32_t i = 0; toggles && i < ItemCount(); ++i)
            m_drag->selected_before[size_t(i)] = was_selected(i);
        SetCapture();
        SetTimer(kScroll, kScrollEvery);
        SelectInRectangle();
    } else if (extends) {
        const auto [first, last] = std::minmax(index, m_selection);
        // m_selection is handed on unchanged, so the next Shift click extends from the same item:
        // with 3 selected, a click on 7 takes 3 to 7 and one on 1 then takes 1 to 3.
        SetSelection([first = first, last = last](int32_t item) { return item >= first && item <= last; }, m_selection);
    } else if (toggles) {
        const auto is_selected = [&](int32_t item) { return was_selected(item) != (item == index); };
        int32_t selection = index;
        if (was_selected(index)) { // another one that stays selected takes its place
            // Looks from the last item down, and ends at -1 when the clicked item was the only
            // one.
            for (selection = ItemCount() - 1; selection >= 0 && !is_selected(selection);)
                --selection;
        }
        SetSelection(is_selected, selection);
    } else {
        Select(index);
    }
}

void LGridView::OnMouseMove(int32_t x, int32_t y)
{
    if (m_drag && HasCapture()) {
        m_drag->pointer = {x, y};
        SelectInRectangle();
        return;
    }
    const LPixelPoint point = ContentPoint(x, y);
    const int32_t index = ItemAt(point);
    const bool is_over_cut_name =
        index >= 0 && m_items[size_t(index)].isNameCut && point.y >= m_items[size_t(index)].name.top;
    ShowWholeName(is_over_cut_name ? index : -1);
}

void LGridView::OnMouseLeave()
{
    ShowWholeName(-1);
}

void LGridView::ShowWholeName(int32_t index)
{
    if (index == m_item_with_tip)
        return;
    m_item_with_tip = index;
    LWindow* const window = Window();
    if (!window)
        return;
    if (index < 0) {
        window->HideBubbleTip();
        return;
    }
    const LRectangle& name = m_items[size_t(index)].name;
    const LPixelPoint below = window->ClientToScreen(View(), {(name.left + name.right) / 2, name.bottom});
    window->ShowBubbleTipAtPoint(m_items[size_t(index)].text, below.x, below.y);
}

// Only marks the items; the window hears of them when the button is up.
void LGridView::SelectInRectangle()
{
    const LPixelPoint corner = ContentPoint(m_drag->pointer.x, m_drag->pointer.y);
    const auto [left, right] = std::minmax(corner.x, m_drag->anchor.x);
    const auto [top, bottom] = std::minmax(corner.y, m_drag->anchor.y);
    // One is added because Touches leaves out the right and bottom edges: a press at 10 without
    // any movement gives 10 to 11 and can still touch a cell.
    const LRectangle area{left, top, right + 1, bottom + 1};
    // Each mark is worked out from the state at the button press, not from the present one, so
    // items that a shrinking rectangle leaves get their old mark back. With Ctrl, an item selected
    // before and touched now is deselected.
    for (size_t i = 0; i < m_items.size(); ++i)
        m_items[i].selected = m_drag->selected_before[i] != Touches(m_items[i].cell, area);
    Invalidate();
}

void LGridView::ScrollWhileDragging()
{
    if (!m_drag)
        return;
    if (!HasCapture()) { // the person has turned elsewhere
        EndDrag();
        return;
    }
    SetTimer(kScroll, kScrollEvery);
    const int32_t height = VisibleSize().height;
    const int32_t y = m_drag->pointer.y;
    // The farther outside the pointer is, the larger the step: in a view 300 high, y = -12 scrolls
    // up by 12, y = 320 down by 20 and y = 150 not at all.
    const int32_t outside = y < 0 ? y : std::max(y - height, 0);
    const int32_t end = std::max(ContentSize().height - height, 0);
    const int32_t origin = std::clamp(GetOriginY() + outside, 0, end);
    if (origin == GetOriginY())
        return;
    ScrollToY(origin);
    SelectInRectangle();
}

// Without a drag this does no more than release the capture. After one, the first marked item
// becomes m_selection, or -1 when the rectangle left none.
void LGridView::EndDrag()
{
    ReleaseCapture();
    if (!m_drag)
        return;
    KillTimer(kScroll);
    m_drag.reset();
    Invalidate();
    const auto first = std::find_if(m_items.begin(), m_items.end(), [](const auto& item) { return item.selected; });
    m_selection = first == m_items.end() ? -1 : int32_t(first - m_items.begin());
    // Comes last because the command may end the grid.
    TellSelection();
}

void LGridView::OnTimer(int32_t id)
{
    if (id == kScroll)
        ScrollWhileDragging();
    else if (id == kForgetTyped)
        m_typed.clear();
}

// The item to which a key leads; -1 for other keys.
int32_t LGridView::ItemForKey(uint32_t key) const
{
    const int32_t last = ItemCount() - 1;
    if (key == LSpecialKey(platform::kKeyHome))
        return 0;
    if (key == LSpecialKey(platform::kKeyEnd))
        return last;
    if (key == LSpecialKey(platform::kKeyLeft))
        return std::max(m_selection - 1, 0);
    if (key == LSpecialKey(platform::kKeyRight))
        return std::min(m_selection + 1, last);

    const bool is_page = key == LSpecialKey(platform::kKeyPageUp) || key == LSpecialKey(platform::kKeyPageDown);
    const bool is_up = key == LSpecialKey(platform::kKeyPageUp) || key == LSpecialKey(platform::kKeyUp);
    if (!is_page && !is_up && key != LSpecialKey(platform::kKeyDown))
        return -1;
    if (m_selection < 0)
        return 0;
    std::vector<LRectangle> cells;
    for (const LGridViewItem& item : m_items)
        cells.push_back(item.cell);
    int32_t index = m_selection;
    // A page is as many whole cell heights as fit, at least one: 500 over 120 makes 4 steps. At
    // the edge no neighbour is found and the index stays.
    for (int rows = is_page ? std::max(VisibleSize().height / m_cell_size.height, 1) : 1; rows > 0; --rows) {
        const int next = LFindNeighbour(cells, index, 0, is_up ? -1 : 1);
        index = next < 0 ? index : next;
    }
    return index;
}

bool LGridView::OnKeyRepeat(LKey key)
{
    const int32_t index = m_items.empty() ? -1 : ItemForKey(key.key);
    if (index < 0)
        return false;
    // Scrolling goes first, since Select sends a command that may end the grid.
    EnsureVisible(index);
    Select(index);
    return true;
}

// Typing the beginning of a name selects it.
bool LGridView::OnChar(char character)
{
    const char16_t typed = static_cast<unsigned char>(character);
    if (typed < ' ' || typed == kDelete || (typed == ' ' && m_typed.empty()) || m_items.empty())
        return false;
    // The first letter alone leads on to the next such name.
    const int32_t start = m_typed.empty() ? m_selection + 1 : std::max(m_selection, 0);
    // The start was chosen before this letter is added. From the second letter on it is the
    // selected item itself, so a name that still fits is kept.
    m_typed += LUTF16ToUTF8({&typed, 1});
    SetTimer(kForgetTyped, kTypeWithin);
    for (int32_t i = 0; i < ItemCount(); ++i) {
        // Goes once round the items: with 10 of them and a start of 8 the order is 8, 9, 0 and on
        // to 7.
        const int32_t index = (start + i) % ItemCount();
        const std::string_view name = m_items[size_t(index)].text;
        if (LCompareNoCase(name.substr(0, m_typed.size()), m_typed) == 0) {
            EnsureVisible(index);
            Select(index);
            break;
        }
    }
    return true;
}

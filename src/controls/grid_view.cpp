/*
 * Lays out pictures with names as cells in groups, paints them, and reports the selection to the
 * window. The items of all groups stand in one vector, group after group, and each group knows
 * just its count, so the counts must add up to the number of items. Changes to items or sizes lead
 * to UpdateLayout, which computes the cells in content pixels; painting, hit testing, scrolling
 * and accessibility then read those cells. The selection is a flag on each item plus one index for
 * the item with the focus.
 */
#include "controls/grid_view.h"

#include "controls/bar_colors.h"
#include "foundation/texts/text_utilities.h"
#include "painting/paint_context.h"
#include "platform/graphics/desktop.h"
#include "windows/paint_control_view.h"
#include "windows/screens.h"
#include "windows/window.h"
#include "windows/window_guard.h"

#include <algorithm>

using platform::AccessibleContent;
using platform::AccessibleItem;

namespace {

constexpr int32_t kDefaultGroup = -1;
constexpr int32_t kNameLines = 2;
constexpr double kCellPadding = 5; // points, on each side of the picture

constexpr LDrawTextFormat kNameFormat{
    .align = platform::TextAlignment::Center, .wrap = true, .lineEnd = platform::LineEnd::Ellipsis};

} // namespace

LGridView::LGridView(LGridViewStyle style) : m_style(style)
{
    // The first group has no title and so gets no heading.
    AddGroup(kDefaultGroup, {});
}

LGridView::~LGridView()
{
    KillAllTimers();
}

void LGridView::Attach(LWindow* window, int32_t id)
{
    // Has to come first: the fonts need the scale of the view, and the layout does nothing without
    // the native scroll view.
    LScrollPaintControl::Attach(window, id);
    CreateFonts();
    UpdateLayout();
}

void LGridView::CreateFonts()
{
    m_item_font.CreateScaled(LGetViewBackingScale(View()), {}, {}, 0.9);
    m_bold_font.CreateScaled(LGetViewBackingScale(View()), {}, {.bold = true}, 1.1);
    // Two lines of text; the sample has both a tall letter and one that reaches below the line.
    m_name_height = kNameLines * m_item_font.MeasureText("Yy").height;
}

void LGridView::OnBackingScaleChanged(double scale)
{
    // BackingScale() must still answer the old scale here. Going from 1 to 2, a size of 100
    // becomes 200.
    const auto rescale = [factor = scale / BackingScale()](LPixelSize& size) {
        size = {LRoundPixels(size.width * factor), LRoundPixels(size.height * factor)};
    };
    rescale(m_item_size);
    rescale(m_cell_size);
    CreateFonts();
}

void LGridView::SetItemSize(int32_t width, int32_t height)
{
    m_item_size = {width, height};
    // The cell may be wider than asked for but never narrower than the picture with its padding:
    // at one pixel to the point, a picture 100 wide needs 110.
    SetCellSize(std::max(m_cell_size.width, width + Points(2 * kCellPadding)), m_cell_size.height);
}

void LGridView::SetCellSize(int32_t width, int32_t least_height)
{
    // The 16 points are 7 above the picture, 5 below the name and 4 between them. PaintItem and
    // PlaceName use the first two, so a change there needs one here.
    m_cell_size = {width, std::max(least_height, m_item_size.height + m_name_height + Points(16))};
    UpdateLayout();
}

int32_t LGridView::AddImage(const LGuiImage& image)
{
    return m_images.Add(image);
}

void LGridView::AddGroup(int32_t key, std::string_view title)
{
    m_groups.push_back({key, title});
}

bool LGridView::HasGroup(int32_t key) const
{
    return std::any_of(m_groups.begin(), m_groups.end(), [key](const Group& group) { return group.key == key; });
}

// Adds the item at the end of its group and answers its index, which moves all later items up by
// one. An unknown group adds nothing and answers -1.
int32_t LGridView::AddItem(int32_t image, std::string_view text, void* data, int32_t group_key)
{
    int32_t index = 0;
    for (Group& group : m_groups) {
        // With groups of 2 and 3 items, a new item of the second group gets the index 5, just
        // behind its last one.
        index += group.count;
        if (group.key != group_key)
            continue;
        ++group.count;
        m_items.insert(m_items.begin() + index, {.image = image, .text = text, .data = data});
        // The selection follows its item when that item has moved.
        if (m_selection >= index)
            ++m_selection;
        m_drag.reset();
        UpdateLayout();
        return index;
    }
    return -1;
}

void LGridView::DeleteAllItems()
{
    m_items.clear();
    // The groups stay, but their counts must go to 0 together with the items, or ArrangeInto would
    // reach past the end of the vector.
    for (Group& group : m_groups)
        group.count = 0;
    m_selection = -1;
    m_drag.reset();
    m_typed.clear();
    ShowWholeName(-1);
    UpdateLayout();
}

const LGridViewItem* LGridView::Item(int32_t index) const
{
    return index >= 0 && index < ItemCount() ? &m_items[size_t(index)] : nullptr;
}

void LGridView::Select(int32_t index)
{
    // -1 takes the selection away; any other index outside the list is ignored.
    if (index >= -1 && index < ItemCount())
        SetSelection([index](int32_t item) { return item == index; }, index);
}

void LGridView::SelectText(std::string_view text)
{
    // Ignores case and takes the first match; without one the selection stays as it is.
    const auto item = std::find_if(m_items.begin(), m_items.end(),
        [text](const LGridViewItem& candidate) { return LCompareNoCase(candidate.text, text) == 0; });
    if (item != m_items.end())
        Select(int32_t(item - m_items.begin()));
}

void LGridView::SetSelection(const std::function<bool(int32_t)>& is_selected, int32_t selection)
{
    bool has_changed = selection != m_selection;
    m_selection = selection;
    for (int32_t i = 0; i < ItemCount(); ++i) {
        // The predicate is asked before the item's flag is overwritten, so it may go by the old
        // flag of that item.
        const bool selected = is_selected(i);
        has_changed |= selected != m_items[size_t(i)].selected;
        m_items[size_t(i)].selected = selected;
    }
    // Selecting the same again is not reported, so a handler that sets the selection to what it
    // already is does not start a loop.
    if (!has_changed)
        return;
    Invalidate();
    if (View() && m_has_focus)
        View()->accessibleFocusDidMove(selection);
    TellSelection();
}

// Nothing here may be used afterwards: the command may have ended the grid.
void LGridView::TellSelection()
{
    LWindow* const window = Window();
    if (!window)
        return;
    // The command may end the window; the guard then keeps OnUpdate from being called on it.
    const LWindowGuard still_there(*window);
    if (selectionCommand != kNoCommand)
        window->OnCommand(selectionCommand, 0);
    if (still_there)
        window->OnUpdate();
}

void LGridView::SetRect(int32_t x, int32_t y, int32_t width, int32_t height)
{
    LScrollView::SetRect(x, y, width, height);
    UpdateLayout();
}

void LGridView::UpdateLayout()
{
    // Sizes and items may be set before Attach, which makes up for the layout skipped here.
    if (!NativeScrollView())
        return;
    const LPixelSize content = MeasureContent();
    SetContentSize(content.width, content.height);
    Invalidate();
}

// Arranges for the full width first and, if that is too high, again for the width that is left
// beside the scroller. Names are placed after that, when the cells are final.
LPixelSize LGridView::MeasureContent()
{
    const LRectangle frame = GetRect();
    int32_t width = frame.Width();
    int32_t height = ArrangeInto(width);
    if (height > frame.Height()) { // the scroller takes some of the width
        width -= LRoundPixels(platform::ScrollView::scrollerWidth() * BackingScale());
        height = ArrangeInto(width);
    }
    for (LGridViewItem& item : m_items)
        PlaceName(item);
    return {width, height};
}

int32_t LGridView::ArrangeInto(int32_t width)
{
    // At least one column, even if the view is narrower than a cell, and no division by 0 while
    // the cell size is still unset.
    const int32_t columns = std::max(width / std::max(m_cell_size.width, 1), 1);
    int32_t y = Points(4);
    size_t first = 0;
    for (Group& group : m_groups) {
        group.top = y;
        if (group.count > 0 && !group.title.empty())
            y += m_bold_font.MeasureText("Yy").height + Points(10);
        for (int32_t i = 0; i < group.count; ++i) {
            const int32_t column = i % columns;
            // The division comes first and gives the row: with 3 columns, item 4 of a group stands
            // in row 1, column 1.
            const int32_t top = y + i / columns * m_cell_size.height;
            // Spare width goes between the columns.
            LGridViewItem& item = m_items[first + size_t(i)];
            // Both edges come from the same formula, so neighbours meet without gaps: 3 columns in
            // 350 pixels begin at 0, 116 and 233, and the last ends at 350.
            item.cell = {column * width / columns, top, (column + 1) * width / columns, top + m_cell_size.height};
        }
        // Rounds the rows up: 7 items in 3 columns take (7 + 2) / 3 = 3 rows. An empty group takes
        // none.
        y += (group.count + columns - 1) / columns * m_cell_size.height;
        first += size_t(group.count);
    }
    return y + Points(4);
}

void LGridView::PlaceName(LGridViewItem& item) const
{
    const int32_t margin = Points(4);
    const int32_t width_before = item.name.Width();
    item.name = {item.cell.left + margin, item.cell.bottom - m_name_height - Points(5), item.cell.right - margin,
        item.cell.bottom - Points(5)};
    // How the name wraps depends on the width, so a cell that merely moves does not have its text
    // measured again.
    if (item.name.Width() == width_before)
        return;
    const platform::TextLayout whole(item.text, m_item_font.Native(), {.width = double(item.name.Width())});
    // A name is cut when it needs more than its two lines, or when a part that cannot be wrapped
    // is wider than the room.
    item.isNameCut = whole.lineCount() > kNameLines || whole.size().width > item.name.Width();
}

void LGridView::EnsureVisible(int32_t index)
{
    const LGridViewItem* const item = Item(index);
    if (!item)
        return;
    // Scrolls no further than needed. With 100 to 400 in view, a cell from 380 to 480 brings the
    // origin to 180; a cell already in view leaves it alone.
    const int32_t bottom = GetOriginY() + VisibleSize().height;
    if (item->cell.top < GetOriginY())
        ScrollToY(item->cell.top);
    else if (item->cell.bottom > bottom)
        ScrollToY(item->cell.bottom - VisibleSize().height);
}

// The point must be in content pixels, as the cells are, and not relative to the visible part.
int32_t LGridView::ItemAt(LPixelPoint point) const
{
    for (int32_t i = 0; i < ItemCount(); ++i) {
        if (m_items[size_t(i)].cell.Contains(point.x, point.y))
            return i;
    }
    return -1;
}

void LGridView::PaintContent(LPaintContext& context, LPixelSize visible)
{
    const platform::DesktopColors colors = platform::desktopColors();
    // The ground is filled before the translation, in coordinates of the visible part. All that
    // follows is placed in content coordinates until the transform is popped.
    context.FillRect(LGuiColor{colors.list}, 0, 0, visible.width, visible.height);
    context.textColor = {colors.listText};
    context.PushTransform();
    context.ConcatTranslation(float(-GetOriginX()), float(-GetOriginY()));

    context.font = m_bold_font;
    for (const Group& group : m_groups) {
        if (group.count > 0 && !group.title.empty())
            context.DrawText(group.title, float(Points(8)), float(group.top + Points(5)), float(visible.width),
                float(m_bold_font.MeasureText("Yy").height), {.wrap = false});
    }
    context.font = m_item_font;
    const int32_t top = GetOriginY();
    for (int32_t i = 0; i < ItemCount(); ++i) {
        const LGridViewItem& item = m_items[size_t(i)];
        // Cells wholly above or below the visible part are skipped, which saves drawing their
        // pictures and names.
        if (item.cell.bottom > top && item.cell.top < top + visible.height)
            PaintItem(context, item, m_has_focus && i == m_selection);
    }
    if (m_drag) {
        // The anchor is kept in content coordinates and the pointer in those of the view, so the
        // rectangle grows when the content scrolls under a resting pointer.
        const LPixelPoint corner = ContentPoint(m_drag->pointer.x, m_drag->pointer.y);
        // Minimum and absolute difference allow a drag in any direction: from 50 back to 20 gives
        // x 20 and width 30.
        const int32_t x = std::min(corner.x, m_drag->anchor.x);
        const int32_t y = std::min(corner.y, m_drag->anchor.y);
        const int32_t width = std::abs(corner.x - m_drag->anchor.x);
        const int32_t height = std::abs(corner.y - m_drag->anchor.y);
        context.FillRect(LBarColors().checked, float(x), float(y), float(width), float(height));
        context.FrameRect(kAccentColor, float(x), float(y), float(width), float(height), float(Points(1)));
    }
    context.PopTransform();
}

void LGridView::PaintItem(LPaintContext& context, const LGridViewItem& item, bool has_focus) const
{
    const LRectangle& cell = item.cell;
    if (item.selected) {
        const int32_t margin = Points(2);
        const platform::Rect ground{double(cell.left + margin), double(cell.top + margin),
            double(cell.Width() - 2 * margin), double(cell.Height() - 2 * margin)};
        platform::Path path;
        path.addRoundedRect(ground, Points(5));
        context.Canvas().setFillColor(LBarColors().checked);
        context.Canvas().fill(path);
        if (has_focus) {
            context.Canvas().setStrokeColor(kAccentColor);
            context.Canvas().setLineWidth(Points(1));
            context.Canvas().stroke(path);
        }
    }
    if (const LGuiImage image = m_images.GetImage(item.image); !image.IsEmpty()) {
        // As large as it can be without changing its shape.
        const LPixelSize size = image.GetSize();
        // The smaller of both ratios fits the whole picture in: 200 by 100 in a room of 100 by 100
        // gives 0.5, so 100 by 50. A size of 0 gives the factor 0 instead of a division by it.
        const double factor = size.width && size.height ? std::min(double(m_item_size.width) / size.width,
                                                              double(m_item_size.height) / size.height)
                                                        : 0;
        const int32_t width = LRoundPixels(size.width * factor);
        const int32_t height = LRoundPixels(size.height * factor);
        // Centred in the cell across and in the picture's room down, so pictures of different
        // shapes line up by their middles.
        image.DrawStretched(context.Canvas(), cell.left + (cell.Width() - width) / 2,
            cell.top + Points(7) + (m_item_size.height - height) / 2, width, height);
    }
    context.DrawText(item.text, float(item.name.left), float(item.name.top), float(item.name.Width()),
        float(item.name.Height()), kNameFormat);
}

void LGridView::OnFocusChanged(bool has_focus)
{
    m_has_focus = has_focus;
    Invalidate();
}

// Lists the items in index order, so that the index which SetSelection reports as the new focus
// means the same item here. Frames are divided by the scale, from pixels to points, and the
// selection is given as the checked state.
AccessibleContent LGridView::DescribeContent() const
{
    AccessibleContent content{.kind = AccessibleContent::Kind::List};
    const double scale = BackingScale();
    for (int32_t i = 0; i < ItemCount(); ++i) {
        const LGridViewItem& item = m_items[size_t(i)];
        content.items.push_back({.kind = AccessibleItem::Kind::ListItem,
            .name = item.text,
            .frame = {item.cell.left / scale, item.cell.top / scale, item.cell.Width() / scale,
                item.cell.Height() / scale},
            .checked = item.selected,
            .focused = m_has_focus && i == m_selection});
    }
    return content;
}

/*
 * Passes what happens in a list's rows and cells on to the handlers a window has attached, and
 * keeps column widths in the settings. The handlers are held weakly and locked for each call, so
 * one that has gone is simply skipped. For cell edits a column listed in m_ext_columns goes to the
 * extra column handler first; only otherwise does the rename handler have a say, and only in
 * column 0. Handlers learn the control by its tag and the place by row and column.
 */
#include "controls/list_view.h"

#include "controls/alignment.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/format.h"
#include "windows/content_view.h"
#include "windows/window.h"

#include <algorithm>

using platform::Item;

namespace {

std::string WidthKey(size_t column)
{
    // Keys count from 1, so column 0 is kept as ColumnWidth1. They go by position: a column
    // inserted in the table would take over the width kept for its neighbour.
    return LFormat("ColumnWidth%d", column + 1);
}

bool Contains(const std::vector<int32_t>& columns, int column)
{
    return std::find(columns.begin(), columns.end(), column) != columns.end();
}

// The same point in the pixels of the window's client area.
LPixelPoint ToClient(const platform::View& view, platform::Point point)
{
    const platform::Point in_window = view.toWindow(point);
    return {LRoundPixels(in_window.x * view.scale()), LRoundPixels(in_window.y * view.scale())};
}

} // namespace

LListView::LListView(const platform::Rect& frame, const LListFlags& flags)
    : LItemView(frame, Options{.isEditable = flags.editable,
                           .sortsByHeader = flags.sortsByHeader,
                           .singleSelection = flags.singleSelection,
                           .alwaysSelected = flags.alwaysSelected,
                           .horizontalScroller = flags.horizontalScroller})
{
}

void LListView::setColumns(const LVColDynamicGlobal* columns, double character_width, std::string_view section)
{
    m_section = section;
    std::vector<platform::ItemColumn> made;
    for (; columns && columns->title; ++columns) {
        // The table gives widths in characters, and this is also the minimum. Ten characters of 7
        // make 70: a kept width of 90 is used, one of 50 is raised to 70.
        const double least = columns->width * character_width;
        const double kept = section.empty() ? 0 : LSettings::GetDouble(section, WidthKey(made.size()));
        made.push_back({.title = columns->title,
            .width = std::max(kept, least),
            .minimumWidth = least,
            .alignment = LToPlatform(columns->align),
            .stretches = columns->stretches});
    }
    // The rows go with the old columns, so a list has to be filled after its columns are set.
    removeAll();
    ItemView::setColumns(std::move(made));
}

void LListView::didResizeColumns()
{
    // Without a section there is nowhere to keep the widths, and setColumns does not look for any.
    if (m_section.empty())
        return;
    for (size_t i = 0; i < columns().size(); ++i)
        LSettings::SetString(m_section, WidthKey(i), LFormat("%.16f", columns()[i].width));
}

void LListView::reset()
{
    setSelectionChangeCommand(kNoCommand);
    setDoubleClickCommand(kNoCommand);
    setCheckStateChangeCommand(kNoCommand);
    m_drag_handler.reset();
    m_edit_handler.reset();
    m_drop_down_handler.reset();
    m_ext_handler.reset();
    // Removes columns and rows and empties m_section, so that later widths are not stored. The
    // lists of special columns may stay, as they have no effect without their handlers.
    setColumns(nullptr, 0, {});
}

Item* LListView::itemAtRow(int32_t row) const
{
    return row >= 0 && size_t(row) < items().size() ? items()[row].get() : nullptr;
}

void LListView::setDropDownColumns(
    const std::shared_ptr<LListViewDropDownHandler>& handler, const LVDropDownCol* columns)
{
    // Only the column numbers are copied, so the table need not outlive the call. A null table
    // leaves no such columns.
    m_drop_down_handler = handler;
    m_drop_down_columns.clear();
    for (; columns && columns->column >= 0; ++columns)
        m_drop_down_columns.push_back(columns->column);
}

void LListView::setExtColumns(const std::shared_ptr<LListViewExtColumnHandler>& handler, const LVExtCol* columns)
{
    m_ext_handler = handler;
    m_ext_columns.clear();
    for (; columns && columns->column >= 0; ++columns)
        m_ext_columns.push_back(columns->column);
}

std::shared_ptr<LListViewExtColumnHandler> LListView::extHandler(int column) const
{
    // Null both for a column that is not listed and for a handler that has gone; the callers then
    // treat the cell as an ordinary one.
    return Contains(m_ext_columns, column) ? m_ext_handler.lock() : nullptr;
}

bool LListView::willEdit(Item& item, int column)
{
    if (const auto handler = extHandler(column)) {
        // The handler hears of the start first and then gets the present text, as if it had just
        // been typed. It cannot refuse the edit, unlike the rename handler below.
        handler->OnCellEditBegan(int32_t(tag()), item.row(), column);
        handler->OnCellText(int32_t(tag()), item.row(), column, item.text(column));
        return true;
    }
    const auto handler = m_edit_handler.lock();
    return !handler || column != 0 || handler->CanEditListRowName(int32_t(tag()));
}

void LListView::didChangeEditedText(Item& item, int column, const std::string& text)
{
    if (const auto handler = extHandler(column))
        handler->OnCellText(int32_t(tag()), item.row(), column, text);
}

void LListView::didEdit(Item& item, int column, const std::string& text)
{
    const auto handler = m_edit_handler.lock();
    // With a rename handler the new text is only reported and the row keeps its old one. In the
    // other cases the text is set here, also in the columns of the extra handler.
    if (handler && column == 0 && !extHandler(column)) {
        // The handler names the selected row, and an assistive program may have chosen another meanwhile.
        if (selectedCount() != 1 || firstSelected() != &item)
            select(item);
        handler->OnListRowRenamed(int32_t(tag()), text);
    } else {
        setText(item, column, text);
    }
}

void LListView::didEndEditing(Item& item, int column)
{
    if (const auto handler = extHandler(column))
        handler->OnCellEditEnded(int32_t(tag()), item.row(), column, item.text(column));
}

std::vector<std::string> LListView::choices(Item& item, int column)
{
    const auto handler = m_drop_down_handler.lock();
    if (!handler || !Contains(m_drop_down_columns, column))
        return {};
    return handler->GetDropDownTexts(int32_t(tag()), item.row(), column);
}

void LListView::didChoose(Item& item, int column, int choice)
{
    if (const auto handler = m_drop_down_handler.lock())
        handler->OnDropDownPicked(int32_t(tag()), item.row(), column, choice);
}

void LListView::didBeginDrag()
{
    if (const auto handler = m_drag_handler.lock())
        handler->OnListDragBegan(int32_t(tag()));
}

void LListView::didDragTo(platform::Point point)
{
    const LPixelPoint pixel = ToClient(*this, point);
    if (const auto handler = m_drag_handler.lock())
        handler->OnListDragMoved(int32_t(tag()), pixel.x, pixel.y);
}

void LListView::didEndDrag(platform::Point point)
{
    const LPixelPoint pixel = ToClient(*this, point);
    if (const auto handler = m_drag_handler.lock())
        handler->OnListDragEnded(int32_t(tag()), pixel.x, pixel.y);
}

// The handler moves the selected row. When there are several they go one after the other, and end side by side.
void LListView::didDropBefore(Item&, int row)
{
    // Copied because select below changes the selection. For rows A B C D E with B and D dropped
    // before D, the place moves on to E; B goes before E, then D, which gives A C B D E, and rows
    // 2 to 3 are selected.
    const std::vector<std::shared_ptr<Item>> moved = selectedItems();
    const auto is_moved = [&](int at) { return std::find(moved.begin(), moved.end(), items()[at]) != moved.end(); };
    while (size_t(row) < items().size() && is_moved(row))
        ++row;
    // Kept as an item, not as a number, because its row shifts with the moves. Null stands for the
    // end of the list.
    const std::shared_ptr<Item> next = size_t(row) < items().size() ? items()[row] : nullptr;
    const auto target = [&] { return next ? next->row() : int(items().size()); };
    for (const std::shared_ptr<Item>& item : moved) {
        // Checked anew in each round, since the call before may have ended the handler or deleted
        // a row that is still needed.
        const auto handler = m_drag_handler.lock();
        if (!handler || item->row() < 0 || target() < 0)
            return;
        select(*item);
        handler->OnListRowMoved(int32_t(tag()), target());
    }
    // A single row is still selected from the loop. Several now lie just above the target: with
    // two rows and target 4, these are 2 and 3.
    if (moved.size() > 1)
        selectRows(target() - int(moved.size()), target() - 1);
}

#include "windows/window_lists.h"

#include "controls/list_view.h"
#include "controls/waiting_frame.h"
#include "painting/gui_color.h"
#include "painting/gui_image.h"
#include "windows/command_routing.h"
#include "windows/window.h"

using platform::Item;

namespace {

Item* FindRow(const LWindowLists& window, int32_t id, int32_t row)
{
    const LListView* const list = window.FindListView(id);
    return list ? list->itemAtRow(row) : nullptr;
}

} // namespace

LListView* LWindowLists::FindListView(int32_t id) const
{
    return FindItem<LListView>(id);
}

void LWindowLists::CreateListView(int32_t id, const LListFlags& flags)
{
    const platform::Rect frame = LWaitingFrame();
    CreateListViewAt(id, flags, frame.x, frame.y, frame.width, frame.height);
}

void LWindowLists::CreateListViewAt(
    int32_t id, const LListFlags& flags, double x, double y, double width, double height)
{
    AddItem(id, std::make_shared<LListView>(platform::Rect{x, y, width, height}, flags));
}

void LWindowLists::ListSetColumns(int32_t id, const LVColDynamicGlobal* columns, std::string_view section)
{
    if (LListView* const list = FindListView(id))
        list->setColumns(columns, CharacterSize().widthPoints, section);
}

void LWindowLists::ListSetExtColumns(int32_t id, const LVColDynamicGlobal* columns, LListViewExtColumnHandler* handler,
    const LVExtCol* ext_columns, std::string_view section)
{
    ListSetColumns(id, columns, section);
    if (!handler)
        return;
    handler->Attach(Self(), id, ext_columns);
    handler->AttachDropDowns(Self(), id, ext_columns);
}

void LWindowLists::ListDetachManager(int32_t id)
{
    if (LListView* const list = FindListView(id))
        list->reset();
}

void LWindowLists::ListResizeColumns(int32_t id, int32_t column_to_stretch, int32_t minimum_width)
{
    if (LListView* const list = FindListView(id))
        list->stretchColumn(column_to_stretch, minimum_width);
}

void LWindowLists::ListShowColumn(int32_t id, int32_t column, bool show)
{
    if (LListView* const list = FindListView(id))
        list->setColumnHidden(column, !show);
}

void LWindowLists::ListSetColumnEditable(int32_t id, int32_t column, bool editable)
{
    LListView* const list = FindListView(id);
    if (!list)
        return;
    list->setColumnEditable(column, editable);
    if (editable)
        list->setEditable(true);
}

void LWindowLists::ListEnableCheckBoxes(int32_t id)
{
    if (LListView* const list = FindListView(id))
        list->setCheckBoxes(true);
}

void LWindowLists::ListSetImages(int32_t id, std::span<const int32_t> image_ids)
{
    if (LListView* const list = FindListView(id))
        list->setImages(image_ids);
}

void LWindowLists::ListSetDefaultText(int32_t id, std::string_view text)
{
    if (LListView* const list = FindListView(id))
        list->setEmptyText(std::string(text));
}

void LWindowLists::ListSetBackgroundImage(int32_t id, int32_t image_id)
{
    LGuiImage image;
    image.LoadResource(image_id);
    if (LListView* const list = FindListView(id))
        list->setEmptyPicture(image.GetImage());
}

void LWindowLists::ListSetBackgroundColor(int32_t id, const LGuiColor& color)
{
    if (LListView* const list = FindListView(id))
        list->setBackgroundColor(color);
}

int32_t LWindowLists::ListAddRow(int32_t id, std::string_view text, int32_t image, void* data)
{
    return ListInsertRow(id, ListGetRowCount(id), text, image, data);
}

int32_t LWindowLists::ListAddRowTexts(int32_t id, std::initializer_list<std::string_view> texts)
{
    LListView* const list = FindListView(id);
    if (!list || list->columns().empty() || texts.size() == 0)
        return -1;
    return list->insert(nullptr, ListGetRowCount(id), {texts.begin(), texts.end()}).row();
}

int32_t LWindowLists::ListInsertRow(int32_t id, int32_t row, std::string_view text, int32_t image, void* data)
{
    LListView* const list = FindListView(id);
    if (!list || list->columns().empty() || row < 0 || row > ListGetRowCount(id))
        return -1;
    return list->insert(nullptr, row, {std::string(text)}, image, data).row();
}

void LWindowLists::ListDeleteRow(int32_t id, int32_t row)
{
    if (Item* const item = FindRow(*this, id, row))
        FindListView(id)->remove(*item);
}

void LWindowLists::ListDeleteAllRows(int32_t id)
{
    if (LListView* const list = FindListView(id))
        list->removeAll();
}

int32_t LWindowLists::ListGetRowCount(int32_t id) const
{
    const LListView* const list = FindListView(id);
    return list ? int32_t(list->items().size()) : 0;
}

void LWindowLists::ListSetItemText(int32_t id, int32_t row, int32_t column, std::string_view text)
{
    if (Item* const item = FindRow(*this, id, row))
        FindListView(id)->setText(*item, column, std::string(text));
}

std::string LWindowLists::ListGetItemText(int32_t id, int32_t row, int32_t column) const
{
    const Item* const item = FindRow(*this, id, row);
    return item ? item->text(column) : std::string();
}

void LWindowLists::ListSetRowData(int32_t id, int32_t row, void* data)
{
    if (Item* const item = FindRow(*this, id, row))
        item->data = data;
}

void* LWindowLists::ListGetRowData(int32_t id, int32_t row) const
{
    const Item* const item = FindRow(*this, id, row);
    return item ? item->data : nullptr;
}

void LWindowLists::ListSetRowCheck(int32_t id, int32_t row, bool checked)
{
    if (Item* const item = FindRow(*this, id, row))
        FindListView(id)->setChecked(*item, checked);
}

bool LWindowLists::ListGetRowCheck(int32_t id, int32_t row) const
{
    const Item* const item = FindRow(*this, id, row);
    return item && item->isChecked();
}

LRectangle LWindowLists::ListGetCellRect(int32_t id, int32_t row, int32_t column) const
{
    const Item* const item = FindRow(*this, id, row);
    if (!item)
        return {};
    const LListView& list = *FindListView(id);
    const platform::Rect cell = list.cellRect(*item, column);
    return cell.isEmpty() ? LRectangle() : PointsRectToPixels(list.toWindow(cell));
}

void LWindowLists::ListSelectAll(int32_t id)
{
    if (LListView* const list = FindListView(id))
        list->selectAll();
}

void LWindowLists::ListDeselectAll(int32_t id)
{
    if (LListView* const list = FindListView(id))
        list->deselectAll();
}

void LWindowLists::ListSelectRow(int32_t id, int32_t row)
{
    if (row == -1)
        ListDeselectAll(id);
    else if (Item* const item = FindRow(*this, id, row))
        FindListView(id)->select(*item);
}

int32_t LWindowLists::ListGetSelectedRow(int32_t id) const
{
    const LListView* const list = FindListView(id);
    const Item* const selected = list ? list->firstSelected() : nullptr;
    return selected ? selected->row() : -1;
}

int32_t LWindowLists::ListGetSelectedCount(int32_t id) const
{
    const LListView* const list = FindListView(id);
    return list ? list->selectedCount() : 0;
}

void LWindowLists::ListEditSelectedCell(int32_t id, int32_t column)
{
    LListView* const list = FindListView(id);
    if (Item* const selected = list ? list->firstSelected() : nullptr)
        list->edit(*selected, column);
}

void LWindowLists::ListBeginUpdate(int32_t id)
{
    if (LListView* const list = FindListView(id))
        list->beginUpdates();
}

void LWindowLists::ListEndUpdate(int32_t id)
{
    if (LListView* const list = FindListView(id))
        list->endUpdates();
}

void LWindowLists::ListSetSelectionCommand(int32_t id, int32_t command)
{
    if (LListView* const list = FindListView(id))
        list->setSelectionChangeCommand(command);
}

void LWindowLists::ListSetDoubleClickCommand(int32_t id, int32_t command)
{
    if (LListView* const list = FindListView(id))
        list->setDoubleClickCommand(command);
}

void LWindowLists::ListSetCheckCommand(int32_t id, int32_t command)
{
    if (LListView* const list = FindListView(id))
        list->setCheckStateChangeCommand(command);
}

void LWindowLists::ListSetRightClickCommand(int32_t id, int32_t command)
{
    if (LListView* const list = FindListView(id))
        setCommandId(*list, command, LCommandKeyRightClick);
}

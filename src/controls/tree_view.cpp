#include "controls/tree_view.h"

using platform::Item;

LTreeView::LTreeView(const platform::Rect& frame, const LTreeFlags& flags)
    : LItemView(frame, Options{.isTree = true, .isEditable = flags.editable})
{
    setCheckBoxes(flags.checkBoxes);
}

void LTreeView::didEdit(Item& item, int column, const std::string& text)
{
    if (const auto handler = m_edit_handler.lock())
        handler->OnTreeItemRenamed(int32_t(tag()), &item, text);
    else
        setText(item, column, text);
}

void LTreeView::didDropOn(Item&, Item& target)
{
    if (const auto handler = m_drag_handler.lock())
        handler->OnTreeItemDropped(int32_t(tag()), &target);
}

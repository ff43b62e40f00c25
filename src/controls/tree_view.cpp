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

// Whoever clicks on the item that is selected already chooses it, too.
bool LTreeView::mouseDown(const platform::Event& event)
{
    if (const Item* const item = itemAt(fromWindow(event.location)); item && item == firstSelected())
        didChangeSelection();
    return LItemView::mouseDown(event);
}

void LTreeView::didDropOn(Item&, Item& target)
{
    if (const auto handler = m_drag_handler.lock())
        handler->OnTreeItemDropped(int32_t(tag()), &target);
}

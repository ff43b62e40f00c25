/*
 * Connects handlers to the list or tree with a given id. Attach looks up the control and gives it
 * a shared pointer that does not own the handler; the handler holds that pointer in m_self. When
 * m_self is replaced or destroyed, weak pointers made from it expire, so a control that holds one
 * stops calling.
 */
#include "controls/list_handlers.h"

#include "controls/list_view.h"
#include "controls/tree_view.h"
#include "windows/window.h"

namespace {

// A pointer that lasts as long as the handler keeps it.
template<class Handler>
std::shared_ptr<Handler> PointerTo(Handler* handler)
{
    // The deleter does nothing because the handler is part of an object with another owner. A copy
    // kept elsewhere would therefore not keep the handler alive.
    return {handler, [](Handler*) {}};
}

LListView* FindList(LWindow* window, int32_t id)
{
    return window ? window->FindListView(id) : nullptr;
}

LTreeView* FindTree(LWindow* window, int32_t id)
{
    return window ? window->FindTreeView(id) : nullptr;
}

} // namespace

void LListViewDragHandler::Attach(LWindow* window, int32_t list)
{
    // Ends a drag in the former list and cuts the tie to it, even if the new id finds nothing.
    Detach();
    if (LListView* const view = FindList(window, list)) {
        m_self = PointerTo(this);
        m_list = view->shared<LListView>();
        view->setLvDragHandler(m_self);
    }
}

void LListViewDragHandler::Detach()
{
    // Comes first, as it needs m_list to reach the control.
    ResetDraggingSession();
    m_self.reset();
    m_list.reset();
}

void LListViewDragHandler::ResetDraggingSession()
{
    if (const auto list = m_list.lock())
        list->endDrag();
}

void LTreeViewDragHandler::Attach(LWindow* window, int32_t tree)
{
    Detach();
    if (LTreeView* const view = FindTree(window, tree)) {
        m_self = PointerTo(this);
        m_tree = view->shared<LTreeView>();
        view->setTvDragHandler(m_self);
    }
}

void LTreeViewDragHandler::Detach()
{
    ResetDraggingSession();
    m_self.reset();
    m_tree.reset();
}

void LTreeViewDragHandler::ResetDraggingSession()
{
    if (const auto tree = m_tree.lock())
        tree->endDrag();
}

void LListViewLabelEditHandler::Attach(LWindow* window, int32_t list)
{
    // Replaces the pointer from an earlier Attach, so one handler serves one control at a time.
    m_self = PointerTo(this);
    if (LListView* const view = FindList(window, list))
        view->setEditHandler(m_self);
}

void LTreeViewLabelEditHandler::Attach(LWindow* window, int32_t tree)
{
    m_self = PointerTo(this);
    if (LTreeView* const view = FindTree(window, tree))
        view->setEditHandler(m_self);
}

void LListViewDropDownHandler::Attach(LWindow* window, int32_t list, const LVDropDownCol* columns)
{
    m_self = PointerTo(this);
    if (LListView* const view = FindList(window, list))
        view->setDropDownColumns(m_self, columns);
}

void LListViewExtColumnHandler::Attach(LWindow* window, int32_t list, const LVExtCol* columns)
{
    // This m_self is separate from the one in the base class, so attaching extra columns leaves
    // attached drop-downs alone.
    m_self = PointerTo(this);
    if (LListView* const view = FindList(window, list))
        view->setExtColumns(m_self, columns);
}

void LListViewExtColumnHandler::AttachDropDowns(LWindow* window, int32_t list, const LVExtCol* columns)
{
    std::vector<LVDropDownCol> drop_downs;
    // Text columns are left out: 0 as text, 2 as drop-down and 3 as drop-down list become 2, 3 and
    // the closing -1.
    for (; columns && columns->column >= 0; ++columns)
        if (columns->type == LVExtCol::kDropDown || columns->type == LVExtCol::kDropDownList)
            drop_downs.push_back({columns->column});
    if (drop_downs.empty())
        return;
    drop_downs.push_back({-1});
    // The table may be local because setDropDownColumns copies the column numbers.
    LListViewDropDownHandler::Attach(window, list, drop_downs.data());
}

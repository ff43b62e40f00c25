/*
 * Walks the rows of a list that may change on the way, one iterator by row number and the other by
 * the items themselves. Both hold the list weakly and become invalid once it is gone.
 */
#include "controls/list_iterators.h"

#include "controls/list_view.h"
#include "windows/window.h"

namespace {

std::weak_ptr<LListView> FindList(LWindow* window, int32_t id)
{
    LListView* const list = window ? window->FindListView(id) : nullptr;
    return list ? list->shared<LListView>() : nullptr;
}

} // namespace

LVIterator::LVIterator(LWindow* window, int32_t list) : m_list(FindList(window, list)) {}

bool LVIterator::IsValid() const
{
    const auto list = m_list.lock();
    return list && list->itemAtRow(m_row);
}

void LVIterator::Next()
{
    ++m_row;
    // Call this only while valid: from -1 the next step would lead to row 0 again.
    if (!IsValid())
        m_row = -1;
}

void LVIterator::DeleteRow()
{
    if (!IsValid())
        return;
    const auto list = m_list.lock();
    list->remove(*list->itemAtRow(m_row));
    if (!IsValid())
        m_row = -1;
}

LVSelectedIterator::LVSelectedIterator(LWindow* window, int32_t list) : m_list(FindList(window, list))
{
    if (const auto view = m_list.lock())
        m_rows = view->selectedItems();
}

bool LVSelectedIterator::IsValid() const
{
    // A deleted row does not end the iteration; callers have to check GetRow for -1 as well.
    return !m_list.expired() && m_index < m_rows.size();
}

int32_t LVSelectedIterator::GetRow() const
{
    return IsValid() ? m_rows[m_index]->row() : -1;
}

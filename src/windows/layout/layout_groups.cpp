#include "windows/layout/layout_groups.h"

#include <algorithm>

void LGUILayoutHorizontalGroup::BeginRow()
{
    if (IsEmpty())
        LGUILayoutTable::BeginRow();
}

void LGUILayoutVerticalGroup::AddItem(std::unique_ptr<LGUILayoutItem> item)
{
    BeginRow();
    LGUILayoutTable::AddItem(std::move(item));
    EndRow();
}

LGUILayoutGroupBox::LGUILayoutGroupBox(const LGUILayoutOwner& owner, int32_t frame_id)
    : LGUILayoutTable(owner), m_frame_id(frame_id)
{
    LGUILayoutGroupBox::Reset();
}

void LGUILayoutGroupBox::AddInsetRow(float characters)
{
    LGUILayoutTable::BeginRow();
    AddSpaceOfHeight(LCharactersHigh(m_owner, characters));
    LGUILayoutTable::EndRow();
}

void LGUILayoutGroupBox::AddSideInset()
{
    AddHorizontalSpace(LCharactersWide(m_owner, 1.75f), 100);
}

void LGUILayoutGroupBox::Reset()
{
    LGUILayoutTable::Reset();
    AddInsetRow(1.29f);
}

void LGUILayoutGroupBox::BeginRow()
{
    LGUILayoutTable::BeginRow();
    AddSideInset();
}

void LGUILayoutGroupBox::EndRow()
{
    if (m_row_is_open)
        AddSideInset();
    LGUILayoutTable::EndRow();
}

void LGUILayoutGroupBox::EndPendingRow()
{
    EndRow();
    AddInsetRow(0.82f);
}

void LGUILayoutGroupBox::Place(LGUILayoutOwner& window, int x, int y, int width, int height)
{
    window.SetItemRect(m_frame_id, x, y, width, height);
    LGUILayoutTable::Place(window, x, y, width, height);
}

void LGUILayoutGroupBox::Show(LGUILayoutOwner& window, bool show)
{
    window.ShowItem(m_frame_id, show);
    LGUILayoutTable::Show(window, show);
}

void LGUILayoutGroupBox::CollectIds(std::vector<int32_t>& ids) const
{
    ids.push_back(m_frame_id);
    LGUILayoutTable::CollectIds(ids);
}

LGUILayoutAlternative::LGUILayoutAlternative(double limit)
    : LGUILayoutItem({.hStretch = 100, .vStretch = 100, .hAlign = LLayoutAlign::Centre, .vAlign = LLayoutAlign::Centre})
    , m_limit(limit)
{
}

LGUILayoutAlternative::LGUILayoutAlternative(const LGUILayoutAlternative& other)
    : LGUILayoutItem(other), m_limit(other.m_limit)
{
}

void LGUILayoutAlternative::Set(std::unique_ptr<LGUILayoutItem>& place, std::unique_ptr<LGUILayoutItem> item)
{
    if (place || !item)
        return;
    item->m_is_root = false;
    place = std::move(item);
}

double LGUILayoutAlternative::MeasureAtLevel(double level)
{
    width = height = 0;
    if (!m_first || !m_second)
        return m_level;
    m_use_second = level <= m_limit;
    LGUILayoutItem& active = *Active();
    active.MeasureAtLevel(level);
    hStretch = vStretch = 0;
    if (active.visible) {
        width = active.width;
        height = active.height;
        hStretch = active.hStretch;
        vStretch = active.vStretch;
    }
    if (m_use_second)
        m_level = std::min(level, active.m_level);
    else
        m_level = active.m_level > m_limit && active.m_level < level ? active.m_level : m_limit;
    return m_level;
}

void LGUILayoutAlternative::SetWidth(int width)
{
    LGUILayoutItem* const active = Active();
    if (!active || !active->visible)
        return;
    active->SetWidth(width);
    height = active->height;
}

void LGUILayoutAlternative::Place(LGUILayoutOwner& window, int x, int y, int width, int height)
{
    if (m_is_root)
        FitWidth(window, width);
    if (Active() && Active()->visible)
        Active()->Place(window, x, y, width, height);
}

void LGUILayoutAlternative::Show(LGUILayoutOwner& window, bool show)
{
    if (Active())
        Active()->Show(window, show);
}

bool LGUILayoutAlternative::IsVisible(const LGUILayoutOwner& window) const
{
    return Active() && Active()->IsVisible(window);
}

LGUILayoutItem* LGUILayoutAlternative::FindItem(int32_t id)
{
    return Active() ? Active()->FindItem(id) : nullptr;
}

void LGUILayoutAlternative::FindAllById(int32_t id, std::vector<LGUILayoutItem*>& found)
{
    for (const auto& arrangement : {&m_second, &m_first})
        if (*arrangement)
            (*arrangement)->FindAllById(id, found);
}

void LGUILayoutAlternative::CollectIds(std::vector<int32_t>& ids) const
{
    for (const auto& arrangement : {&m_second, &m_first})
        if (*arrangement)
            (*arrangement)->CollectIds(ids);
}

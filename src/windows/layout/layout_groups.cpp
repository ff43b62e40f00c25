#include "windows/layout/layout_groups.h"

#include <algorithm>

void LGUILayoutHorizontalGroup::BeginRow()
{
    if (m_rows.empty())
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

void LGUILayoutGroupBox::AddInset(const LGUILayoutSize& size)
{
    m_rows.back().push_back(std::make_unique<LGUILayoutSpace>(size));
}

void LGUILayoutGroupBox::Reset()
{
    LGUILayoutTable::Reset();
    m_rows.emplace_back();
    AddInset({.height = LCharactersHigh(m_owner, 1.29f), .hStretch = 100});
}

void LGUILayoutGroupBox::BeginRow()
{
    LGUILayoutTable::BeginRow();
    AddInset({.width = LCharactersWide(m_owner, 1.75f), .vStretch = 100});
}

void LGUILayoutGroupBox::EndRow()
{
    if (m_row_is_open)
        AddInset({.width = LCharactersWide(m_owner, 1.75f), .vStretch = 100});
    LGUILayoutTable::EndRow();
}

void LGUILayoutGroupBox::Finish()
{
    EndRow();
    m_rows.emplace_back();
    AddInset({.height = LCharactersHigh(m_owner, 0.82f), .hStretch = 100});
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

LGUILayoutAlternative::LGUILayoutAlternative(
    double limit, std::unique_ptr<LGUILayoutItem> wide, std::unique_ptr<LGUILayoutItem> narrow)
    : LGUILayoutItem({.hStretch = 100, .vStretch = 100, .hAlign = LLayoutAlign::Centre, .vAlign = LLayoutAlign::Centre})
    , m_limit(limit)
    , m_wide(std::move(wide))
    , m_narrow(std::move(narrow))
{
    m_wide->m_is_root = m_narrow->m_is_root = false;
}

double LGUILayoutAlternative::MeasureAtLevel(double level)
{
    m_is_narrow = level <= m_limit;
    LGUILayoutItem& active = Active();
    active.MeasureAtLevel(level);
    width = active.width;
    height = active.height;
    hStretch = active.hStretch;
    vStretch = active.vStretch;
    if (m_is_narrow)
        m_level = std::min(level, active.m_level);
    else
        m_level = active.m_level > m_limit && active.m_level < level ? active.m_level : m_limit;
    return m_level;
}

void LGUILayoutAlternative::SetWidth(int width)
{
    Active().SetWidth(width);
    height = Active().height;
}

void LGUILayoutAlternative::Place(LGUILayoutOwner& window, int x, int y, int width, int height)
{
    Active().Place(window, x, y, width, height);
}

void LGUILayoutAlternative::Show(LGUILayoutOwner& window, bool show)
{
    Active().Show(window, show);
}

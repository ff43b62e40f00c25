#include "windows/layout/layout_item.h"

int LCharactersWide(const LGUILayoutOwner& owner, float count)
{
    return int(count * owner.CharacterWidth() + 0.5f);
}

int LCharactersHigh(const LGUILayoutOwner& owner, float count)
{
    return int(count * owner.CharacterHeight() + 0.5f);
}

double LGUILayoutItem::LevelForWidth(const LGUILayoutOwner& window, int width) const
{
    int character_width = LCharactersWide(window, 1);
    int characters = character_width ? width / character_width : 0;
    if (characters <= 30)
        return 0.3;
    if (characters <= 60)
        return 0.6;
    if (characters <= 100)
        return 1.0;
    return characters <= 125 ? 1.25 : 1.5;
}

void LGUILayoutItem::FitWidth(const LGUILayoutOwner& window, int available_width)
{
    double level = LevelForWidth(window, available_width);
    MeasureAtLevel(level);
    while (width > available_width && m_level < level) {
        level = m_level;
        MeasureAtLevel(level);
    }
    SetWidth(available_width);
}

void LGUILayoutControl::Place(LGUILayoutOwner& window, int x, int y, int width, int height)
{
    window.SetItemRect(m_id, x, y, width, height);
}

void LGUILayoutControl::FindAllById(int32_t id, std::vector<LGUILayoutItem*>& found)
{
    if (id == m_id)
        found.push_back(this);
}

void LGUILayoutLabel::Place(LGUILayoutOwner& window, int x, int y, int width, int)
{
    window.SetItemRect(m_id, x, y + 1, width, LCharactersHigh(window, 1.23f));
}

#pragma once

#include "windows/layout/layout_table.h"

// All items side by side in one row.
class LGUILayoutHorizontalGroup : public LGUILayoutTable {
public:
    using LGUILayoutTable::LGUILayoutTable;
    void BeginRow() override;
    void EndRow() override {}
};

// Side by side in a wide window, stacked where the detail level is at the limit or below.
class LGUILayoutOptionalGroup : public LGUILayoutHorizontalGroup {
public:
    LGUILayoutOptionalGroup(const LGUILayoutOwner& owner, double limit) : LGUILayoutHorizontalGroup(owner)
    {
        StackAtLevel(limit);
    }
};

// Each item in a row of its own.
class LGUILayoutVerticalGroup : public LGUILayoutTable {
public:
    using LGUILayoutTable::LGUILayoutTable;
    void AddItem(std::unique_ptr<LGUILayoutItem> item) override;
};

// Rows inside a group-box control. Call Finish after the last row.
class LGUILayoutGroupBox : public LGUILayoutTable {
public:
    LGUILayoutGroupBox(const LGUILayoutOwner& owner, int32_t frame_id);
    void Reset() override;
    void BeginRow() override;
    void EndRow() override;
    void Finish() override;
    void Place(LGUILayoutOwner& window, int x, int y, int width, int height) override;
    void Show(LGUILayoutOwner& window, bool show) override;

private:
    void AddInset(const LGUILayoutSize& size);

    int32_t m_frame_id;
};

// Two arrangements of the same controls; the narrow one serves where the detail level is at the limit or below.
class LGUILayoutAlternative : public LGUILayoutItem {
public:
    LGUILayoutAlternative(double limit, std::unique_ptr<LGUILayoutItem> wide, std::unique_ptr<LGUILayoutItem> narrow);
    double MeasureAtLevel(double level) override;
    void SetWidth(int width) override;
    void Place(LGUILayoutOwner& window, int x, int y, int width, int height) override;
    void Show(LGUILayoutOwner& window, bool show) override;

private:
    LGUILayoutItem& Active() const { return m_is_narrow ? *m_narrow : *m_wide; }

    double m_limit;
    bool m_is_narrow = false;
    std::unique_ptr<LGUILayoutItem> m_wide;
    std::unique_ptr<LGUILayoutItem> m_narrow;
};

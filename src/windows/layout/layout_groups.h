#pragma once

#include "windows/layout/layout_table.h"

// All items side by side in one row.
class LGUILayoutHorizontalGroup : public LGUILayoutTable {
public:
    using LGUILayoutTable::LGUILayoutTable;
    std::unique_ptr<LGUILayoutItem> Clone() const override
    {
        return std::make_unique<LGUILayoutHorizontalGroup>(*this);
    }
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
    std::unique_ptr<LGUILayoutItem> Clone() const override { return std::make_unique<LGUILayoutOptionalGroup>(*this); }
};

// Each item in a row of its own.
class LGUILayoutVerticalGroup : public LGUILayoutTable {
public:
    using LGUILayoutTable::LGUILayoutTable;
    std::unique_ptr<LGUILayoutItem> Clone() const override { return std::make_unique<LGUILayoutVerticalGroup>(*this); }
    void AddItem(std::unique_ptr<LGUILayoutItem> item) override;
};

// Rows inside a group-box control. Call EndPendingRow after the last one.
class LGUILayoutGroupBox : public LGUILayoutTable {
public:
    LGUILayoutGroupBox(const LGUILayoutOwner& owner, int32_t frame_id);
    std::unique_ptr<LGUILayoutItem> Clone() const override { return std::make_unique<LGUILayoutGroupBox>(*this); }
    void Reset() override;
    void BeginRow() override;
    void EndRow() override;
    void EndPendingRow() override;
    void Place(LGUILayoutOwner& window, int x, int y, int width, int height) override;
    void Show(LGUILayoutOwner& window, bool show) override;
    void CollectIds(std::vector<int32_t>& ids) const override; // also the frame's

private:
    void AddInsetRow(float characters);
    void AddSideInset();

    int32_t m_frame_id;
};

// Two arrangements of the same controls; the second one serves where the detail level is at the limit or below.
class LGUILayoutAlternative : public LGUILayoutItem {
public:
    explicit LGUILayoutAlternative(double limit);
    LGUILayoutAlternative(const LGUILayoutAlternative& other); // without the arrangements
    std::unique_ptr<LGUILayoutItem> Clone() const override { return std::make_unique<LGUILayoutAlternative>(*this); }

    // Each can be set once.
    void SetFirst(std::unique_ptr<LGUILayoutItem> wide) { Set(m_first, std::move(wide)); }
    void SetSecond(std::unique_ptr<LGUILayoutItem> narrow) { Set(m_second, std::move(narrow)); }

    double MeasureAtLevel(double level) override;
    void SetWidth(int width) override;
    void Place(LGUILayoutOwner& window, int x, int y, int width, int height) override;
    void Show(LGUILayoutOwner& window, bool show) override;
    bool IsVisible(const LGUILayoutOwner& window) const override;
    LGUILayoutItem* FindItem(int32_t id) override; // in the arrangement that serves now
    void FindAllById(int32_t id, std::vector<LGUILayoutItem*>& found) override;
    void CollectIds(std::vector<int32_t>& ids) const override;

private:
    static void Set(std::unique_ptr<LGUILayoutItem>& place, std::unique_ptr<LGUILayoutItem> item);
    LGUILayoutItem* Active() const { return (m_use_second ? m_second : m_first).get(); }

    double m_limit;
    bool m_use_second = false;
    std::unique_ptr<LGUILayoutItem> m_first;
    std::unique_ptr<LGUILayoutItem> m_second;
};

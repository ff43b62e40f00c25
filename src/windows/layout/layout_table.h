#pragma once

#include "windows/layout/layout_item.h"

#include <initializer_list>
#include <memory>
#include <vector>

struct LDialogButtons {
    bool ok = true;
    bool cancel = true;
    bool help = false;
    int32_t extra_id = 0; // a further button beside them; 0 for none
};

// Rows of items in a common grid. Spare width and height go to columns and rows by the weights of their items.
// A dialog's layout is such a table, with further tables and groups in its cells.
class LGUILayoutTable : public LGUILayoutItem {
public:
    explicit LGUILayoutTable(const LGUILayoutOwner& owner);

    virtual void Reset(); // empty again
    virtual void BeginRow();
    virtual void EndRow();
    virtual void Finish() { EndRow(); } // after the last row

    virtual void AddItem(std::unique_ptr<LGUILayoutItem> item); // to the current row; begins one when there is none
    template<class Item, class... Arguments>
    Item& Add(Arguments&&... arguments)
    {
        auto item = std::make_unique<Item>(std::forward<Arguments>(arguments)...);
        Item& added = *item;
        AddItem(std::move(item));
        return added;
    }

    bool IsEmpty() const { return m_rows.empty(); }
    size_t CountCellsOfWidestRow() const;

    double MeasureAtLevel(double level) override;
    void SetWidth(int width) override;
    void Place(LGUILayoutOwner& window, int x, int y, int width, int height) override;
    void Show(LGUILayoutOwner& window, bool show) override;

    // The usual pieces of a dialog.
    LGUILayoutTable& AddMargins(int left, int top, int right, int bottom); // answers the table inside them
    void AddVerticalSpace();                                               // a row between two others
    void AddHorizontalSpace(int width, int vStretch = 0);
    void AddSpaceOfHeight(int height, int vStretch = 0);
    void AddItemsWithGaps(std::vector<std::unique_ptr<LGUILayoutItem>> items, bool horizontal_gap, bool vertical_gap);
    void AddControlPair(int32_t control_id, const LGUILayoutSize& control_size, int32_t label_id,
        const LGUILayoutSize& label_size, bool horizontal_gap = true, bool vertical_gap = false);
    void AddTwoControls(int32_t first_id, const LGUILayoutSize& first_size, int32_t second_id,
        const LGUILayoutSize& second_size, bool horizontal_gap = true, bool vertical_gap = false);
    class LGUILayoutHorizontalGroup& AddHorizontalGroup();
    class LGUILayoutGroupBox& AddGroupBox(int32_t frame_id);
    void AddAlternativeControl(int32_t id, const LGUILayoutSize& wide, const LGUILayoutSize& narrow, double limit);
    void AddDialogButtons(const LDialogButtons& buttons);

protected:
    using Row = std::vector<std::unique_ptr<LGUILayoutItem>>;

    // At this level and below, the items are stacked instead of standing in their grid.
    void StackAtLevel(double limit) { m_stack_level = limit; }

    const LGUILayoutOwner& m_owner;
    std::vector<Row> m_rows;
    bool m_row_is_open = false;

private:
    // The boundaries of columns or of rows: their least positions and the sums of the weights before them.
    struct Axis {
        std::vector<int> least;
        std::vector<int> weights;

        void Reset(size_t count);
        void MakeRoom(size_t from, size_t span, int size);
        std::vector<int> Stretch(int size) const;
    };

    template<class Visit>
    void ForEachCell(Visit visit) const;
    void MeasureGrid();
    void MeasureStack();
    void MeasureWeights(size_t column_count, size_t row_count);

    Axis m_columns;
    Axis m_rows_axis;
    double m_stack_level = -1;
    bool m_is_stacked = false;
};

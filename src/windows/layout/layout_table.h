#pragma once

#include "windows/layout/layout_item.h"

#include <memory>
#include <optional>
#include <vector>

struct LDialogButtons {
    bool ok = true;
    bool cancel = true;
    bool help = false;
    int32_t extra_id = 0; // a further button beside them; 0 for none
};

// A row of a table: items side by side.
struct LGUILayoutHorizontal {
    std::vector<std::unique_ptr<LGUILayoutItem>> items;

    LGUILayoutHorizontal() = default;
    LGUILayoutHorizontal(LGUILayoutHorizontal&&) = default;
    LGUILayoutHorizontal(const LGUILayoutHorizontal& other); // clones the items

    void MeasureAtLevel(double level) const;
    void Show(LGUILayoutOwner& window, bool show) const;
    bool IsAnyVisible(const LGUILayoutOwner& window) const;
};

struct LGUILayoutTableColumnAttributes {
    bool shown = true;
    bool changed = false;                      // shown is new: the next Place shows or hides the column's items
    std::optional<double> levelThreshold = {}; // shown only at this detail level and above
};

// Rows of items in a common grid. Spare width and height go to columns and rows by the weights of their items.
// A dialog's layout is such a table, with further tables and groups in its cells.
class LGUILayoutTable : public LGUILayoutItem {
public:
    explicit LGUILayoutTable(const LGUILayoutOwner& owner);

    std::unique_ptr<LGUILayoutItem> Clone() const override { return std::make_unique<LGUILayoutTable>(*this); }

    virtual void Reset(); // to begin anew
    void DeleteRows();
    virtual void BeginRow();
    virtual void EndRow();
    virtual void EndPendingRow() { EndRow(); } // after the last row

    // To the current row; begins one when there is none. Null: an empty space.
    virtual void AddItem(std::unique_ptr<LGUILayoutItem> item);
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
    const std::vector<LGUILayoutHorizontal>& Rows() const { return m_rows; }
    LGUILayoutTableColumnAttributes& ColumnAttributes(size_t column);

    double MeasureAtLevel(double level) override;
    void SetWidth(int width) override;
    void Place(LGUILayoutOwner& window, int x, int y, int width, int height) override;
    void Show(LGUILayoutOwner& window, bool show) override;
    bool IsVisible(const LGUILayoutOwner& window) const override;
    int GetLastPlacedWidth() const override { return m_last_placed_width; }
    int GetLastPlacedHeight() const override { return m_last_placed_height; }
    LGUILayoutItem* FindItem(int32_t id) override;
    void FindAllById(int32_t id, std::vector<LGUILayoutItem*>& found) override;
    void CollectIds(std::vector<int32_t>& ids) const override;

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
    // At this level and below, the items are stacked instead of standing in their grid.
    void StackAtLevel(double limit) { m_stack_level = limit; }

    const LGUILayoutOwner& m_owner;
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

    bool IsShown(size_t column) const;
    template<class Visit>
    void ForEachItem(Visit visit) const;
    template<class Visit>
    void ForEachCell(Visit visit) const;

    double ApplyThresholds(double level, double next);
    void MeasureGrid();
    void MeasureStack();
    void MeasureWeights(size_t column_count, size_t row_count);
    void PlaceInGrid(LGUILayoutOwner& window, int x, int y, int width, int height);
    void PlaceInStack(LGUILayoutOwner& window, int x, int y, int width);
    void PlaceItem(LGUILayoutItem& item, LGUILayoutOwner& window, int x, int y, int width, int height);
    void ShowChangedColumns(LGUILayoutOwner& window);

    std::vector<LGUILayoutHorizontal> m_rows;
    std::vector<LGUILayoutTableColumnAttributes> m_column_attributes; // of the first columns

    bool m_is_measured = false; // since the last change of its rows
    Axis m_columns;
    Axis m_rows_axis;
    double m_stack_level = -1;
    bool m_is_stacked = false;
    int m_last_placed_width = 0;
    int m_last_placed_height = 0;
};

// What a window's layout begins with.
class LGUILayoutRootTable : public LGUILayoutTable {
public:
    enum class Mode {
        FullDetail, // only what doesn't fit is arranged in another way
        Dialog      // the width of the window decides
    };

    LGUILayoutRootTable(const LGUILayoutOwner& owner, Mode mode) : LGUILayoutTable(owner), m_mode(mode) {}
    std::unique_ptr<LGUILayoutItem> Clone() const override { return std::make_unique<LGUILayoutRootTable>(*this); }
    double LevelForWidth(const LGUILayoutOwner& window, int width) const override;

private:
    Mode m_mode;
};

#include "windows/layout/layout_table.h"

#include <algorithm>
#include <utility>

LGUILayoutHorizontal::LGUILayoutHorizontal(const LGUILayoutHorizontal& other)
{
    for (const auto& item : other.items)
        items.push_back(item->Clone());
}

void LGUILayoutHorizontal::MeasureAtLevel(double level) const
{
    for (const auto& item : items)
        if (item->visible)
            item->MeasureAtLevel(level);
}

void LGUILayoutHorizontal::Show(LGUILayoutOwner& window, bool show) const
{
    for (const auto& item : items)
        item->Show(window, show);
}

bool LGUILayoutHorizontal::IsAnyVisible(const LGUILayoutOwner& window) const
{
    return std::any_of(items.begin(), items.end(), [&](const auto& item) { return item->IsVisible(window); });
}

LGUILayoutTable::LGUILayoutTable(const LGUILayoutOwner& owner)
    : LGUILayoutItem({.hStretch = 100, .vStretch = 100, .hAlign = LLayoutAlign::Centre, .vAlign = LLayoutAlign::Centre})
    , m_owner(owner)
{
}

void LGUILayoutTable::Reset()
{
    DeleteRows();
}

void LGUILayoutTable::DeleteRows()
{
    m_rows.clear();
    m_row_is_open = false;
    m_is_measured = false;
}

void LGUILayoutTable::BeginRow()
{
    EndRow();
    m_rows.emplace_back();
    m_row_is_open = true;
    m_is_measured = false;
}

void LGUILayoutTable::EndRow()
{
    m_row_is_open = false;
}

void LGUILayoutTable::AddItem(std::unique_ptr<LGUILayoutItem> item)
{
    if (!m_row_is_open)
        BeginRow();
    if (!item)
        item = std::make_unique<LGUILayoutSpace>();
    item->m_is_root = false;
    m_rows.back().items.push_back(std::move(item));
    m_is_measured = false;
}

size_t LGUILayoutTable::CountCellsOfWidestRow() const
{
    size_t widest = 0;
    for (const LGUILayoutHorizontal& row : m_rows)
        widest = std::max(widest, row.items.size());
    return widest;
}

LGUILayoutTableColumnAttributes& LGUILayoutTable::ColumnAttributes(size_t column)
{
    if (column >= m_column_attributes.size())
        m_column_attributes.resize(column + 1);
    return m_column_attributes[column];
}

bool LGUILayoutTable::IsShown(size_t column) const
{
    return column >= m_column_attributes.size() || m_column_attributes[column].shown;
}

// Calls visit(item, row, column) for each visible item, with the place in the grid where it starts.
template<class Visit>
void LGUILayoutTable::ForEachItem(Visit visit) const
{
    for (size_t row = 0; row < m_rows.size(); row++) {
        size_t column = 0;
        for (const auto& item : m_rows[row].items) {
            if (item->visible)
                visit(*item, row, column);
            column += item->colSpan;
        }
    }
}

// The same without the items of hidden columns.
template<class Visit>
void LGUILayoutTable::ForEachCell(Visit visit) const
{
    ForEachItem([&](LGUILayoutItem& item, size_t row, size_t column) {
        if (IsShown(column))
            visit(item, row, column);
    });
}

double LGUILayoutTable::MeasureAtLevel(double level)
{
    EndRow();
    m_is_stacked = level <= m_stack_level;

    for (const LGUILayoutHorizontal& row : m_rows)
        row.MeasureAtLevel(level);
    double next = level;
    ForEachItem([&](LGUILayoutItem& item, size_t, size_t) {
        if (item.m_level < level)
            next = next == level ? item.m_level : std::max(next, item.m_level);
    });
    if (m_stack_level >= 0 && !m_is_stacked)
        next = next == level ? m_stack_level : std::max(m_stack_level, next);
    next = ApplyThresholds(level, next);

    if (m_is_stacked)
        MeasureStack();
    else
        MeasureGrid();
    m_is_measured = true;
    m_level = next;
    return next;
}

// Answers the next lower level, which may be the one just below a column's threshold.
double LGUILayoutTable::ApplyThresholds(double level, double next)
{
    double highest = 0;
    for (LGUILayoutTableColumnAttributes& column : m_column_attributes) {
        if (!column.levelThreshold)
            continue;
        column.shown = *column.levelThreshold <= level;
        if (column.shown)
            highest = std::max(highest, *column.levelThreshold);
    }
    return highest > 0 && (next == level || next < highest) ? highest - 0.0001 : next;
}

void LGUILayoutTable::MeasureStack()
{
    width = height = maxWidth = 0;
    hStretch = 100;
    vStretch = 0;
    ForEachCell([&](LGUILayoutItem& item, size_t, size_t) {
        width = std::max(width, item.width);
        height += item.height;
        maxWidth = std::max(maxWidth, item.LargestWidth());
    });
}

void LGUILayoutTable::MeasureGrid()
{
    size_t column_count = 0, row_count = 0;
    for (size_t row = 0; row < m_rows.size(); row++) {
        size_t columns = 0, rows = 1;
        for (const auto& item : m_rows[row].items) {
            columns += item->colSpan;
            rows = std::max(rows, size_t(item->rowSpan));
        }
        column_count = std::max(column_count, columns);
        row_count = std::max(row_count, row + rows);
    }
    MeasureWeights(column_count, row_count);

    // Items that span several cells come last: they only need what the others have left missing.
    for (bool spanning : {false, true})
        ForEachCell([&](LGUILayoutItem& item, size_t row, size_t column) {
            if (spanning || item.colSpan == 1)
                m_columns.MakeRoom(column, item.colSpan, item.width);
            if (spanning || item.rowSpan == 1)
                m_rows_axis.MakeRoom(row, item.rowSpan, item.height);
        });
    width = m_columns.least.back();
    height = m_rows_axis.least.back();
}

static int AddLimited(int a, int b)
{
    return a == kUnlimited || b == kUnlimited ? kUnlimited : a + b;
}

// A column stretches as little as its least willing item, and is useful up to the size that its largest item can use.
void LGUILayoutTable::MeasureWeights(size_t column_count, size_t row_count)
{
    constexpr int kNoItem = INT_MAX;
    std::vector<int> column_weight(column_count, kNoItem), column_max(column_count, 0);
    std::vector<int> row_weight(row_count, kNoItem), row_max(row_count, 0);
    ForEachCell([&](LGUILayoutItem& item, size_t row, size_t column) {
        column_weight[column] = std::min(column_weight[column], item.hStretch);
        column_max[column] = std::max(column_max[column], item.LargestWidth());
        row_weight[row] = std::min(row_weight[row], item.vStretch);
        row_max[row] = std::max(row_max[row], item.LargestHeight());
    });

    auto sum_up = [](Axis& axis, const std::vector<int>& weight, const std::vector<int>& max, int& total_max) {
        axis.Reset(weight.size());
        total_max = 0;
        for (size_t i = 0; i < weight.size(); i++) {
            bool has_item = weight[i] != kNoItem;
            axis.weights[i + 1] = axis.weights[i] + (has_item ? weight[i] : 0);
            if (has_item)
                total_max = AddLimited(total_max, max[i]);
        }
        return axis.weights.back();
    };
    hStretch = sum_up(m_columns, column_weight, column_max, maxWidth);
    vStretch = sum_up(m_rows_axis, row_weight, row_max, maxHeight);
}

void LGUILayoutTable::Axis::Reset(size_t count)
{
    least.assign(count + 1, 0);
    weights.assign(count + 1, 0);
}

// An item that does not fit moves the boundary behind it and all that follow.
void LGUILayoutTable::Axis::MakeRoom(size_t from, size_t span, int size)
{
    int missing = least[from] + size - least[from + span];
    if (missing > 0)
        for (size_t i = from + span; i < least.size(); i++)
            least[i] += missing;
}

// The boundaries when the axis gets this size.
std::vector<int> LGUILayoutTable::Axis::Stretch(int size) const
{
    std::vector<int> positions = least;
    int64_t spare = size - least.back();
    int total = weights.back();
    if (spare > 0 && total > 0)
        for (size_t i = 0; i < positions.size(); i++)
            positions[i] += int(spare * weights[i] / total);
    return positions;
}

void LGUILayoutTable::SetWidth(int width)
{
    if (!m_is_measured || m_is_stacked)
        return;
    std::vector<int> columns = m_columns.Stretch(width);
    std::fill(m_rows_axis.least.begin(), m_rows_axis.least.end(), 0);
    ForEachCell([&](LGUILayoutItem& item, size_t row, size_t column) {
        item.SetWidth(columns[column + item.colSpan] - columns[column]);
        m_rows_axis.MakeRoom(row, item.rowSpan, item.height);
    });
    height = m_rows_axis.least.back();
}

// Gives an item no more of its cell than it can use.
static void Align(LLayoutAlign align, int largest, int& position, int& size)
{
    if (largest >= size)
        return;
    if (align != LLayoutAlign::Start)
        position += align == LLayoutAlign::End ? size - largest : (size - largest) / 2;
    size = largest;
}

void LGUILayoutTable::Place(LGUILayoutOwner& window, int x, int y, int width, int height)
{
    if (m_is_root)
        FitWidth(m_owner, width);
    if (!m_is_measured)
        return;
    if (m_is_stacked)
        PlaceInStack(window, x, y, width);
    else
        PlaceInGrid(window, x, y, width, height);
    ShowChangedColumns(window);
}

void LGUILayoutTable::PlaceInStack(LGUILayoutOwner& window, int x, int y, int width)
{
    ForEachCell([&](LGUILayoutItem& item, size_t, size_t) {
        int item_x = x, item_width = width;
        Align(item.hAlign, item.LargestWidth(), item_x, item_width);
        PlaceItem(item, window, item_x, y, item_width, item.height);
        y += item.height;
    });
}

void LGUILayoutTable::PlaceInGrid(LGUILayoutOwner& window, int x, int y, int width, int height)
{
    std::vector<int> columns = m_columns.Stretch(width), rows = m_rows_axis.Stretch(height);
    ForEachCell([&](LGUILayoutItem& item, size_t row, size_t column) {
        int item_x = x + columns[column], item_width = columns[column + item.colSpan] - columns[column];
        int item_y = y + rows[row], item_height = rows[row + item.rowSpan] - rows[row];
        Align(item.hAlign, item.LargestWidth(), item_x, item_width);
        Align(item.vAlign, item.LargestHeight(), item_y, item_height);
        PlaceItem(item, window, item_x, item_y, item_width, item_height);
    });
}

void LGUILayoutTable::PlaceItem(LGUILayoutItem& item, LGUILayoutOwner& window, int x, int y, int width, int height)
{
    m_last_placed_width = width;
    m_last_placed_height = height;
    item.Place(window, x, y, width, height);
}

void LGUILayoutTable::ShowChangedColumns(LGUILayoutOwner& window)
{
    ForEachItem([&](LGUILayoutItem& item, size_t, size_t column) {
        if (column >= m_column_attributes.size())
            return;
        const LGUILayoutTableColumnAttributes& attributes = m_column_attributes[column];
        if (attributes.changed || attributes.levelThreshold)
            item.Show(window, attributes.shown);
    });
    for (LGUILayoutTableColumnAttributes& attributes : m_column_attributes)
        attributes.changed = false;
}

void LGUILayoutTable::Show(LGUILayoutOwner& window, bool show)
{
    ForEachItem([&](LGUILayoutItem& item, size_t, size_t column) { item.Show(window, show && IsShown(column)); });
}

bool LGUILayoutTable::IsVisible(const LGUILayoutOwner& window) const
{
    return std::any_of(m_rows.begin(), m_rows.end(), [&](const auto& row) { return row.IsAnyVisible(window); });
}

LGUILayoutItem* LGUILayoutTable::FindItem(int32_t id)
{
    for (const LGUILayoutHorizontal& row : m_rows)
        for (const auto& item : row.items)
            if (LGUILayoutItem* const found = item->FindItem(id))
                return found;
    return nullptr;
}

void LGUILayoutTable::FindAllById(int32_t id, std::vector<LGUILayoutItem*>& found)
{
    for (const LGUILayoutHorizontal& row : m_rows)
        for (const auto& item : row.items)
            item->FindAllById(id, found);
}

void LGUILayoutTable::CollectIds(std::vector<int32_t>& ids) const
{
    for (const LGUILayoutHorizontal& row : m_rows)
        for (const auto& item : row.items)
            item->CollectIds(ids);
}

double LGUILayoutRootTable::LevelForWidth(const LGUILayoutOwner& window, int width) const
{
    return m_mode == Mode::Dialog ? LGUILayoutTable::LevelForWidth(window, width) : kFullLevel;
}

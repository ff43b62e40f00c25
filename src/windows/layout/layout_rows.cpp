// The usual pieces of a dialog, put together from the items of the layout.

#include "windows/layout/layout_groups.h"

#include <algorithm>

LGUILayoutTable& LGUILayoutTable::AddMargins(int left, int top, int right, int bottom)
{
    Reset();
    BeginRow();
    Add<LGUILayoutSpace>(LGUILayoutSize{.height = top, .hStretch = 100});
    BeginRow();
    Add<LGUILayoutSpace>(LGUILayoutSize{.width = left, .vStretch = 100});
    auto& inner = Add<LGUILayoutTable>(m_owner);
    Add<LGUILayoutSpace>(LGUILayoutSize{.width = right, .vStretch = 100});
    BeginRow();
    Add<LGUILayoutSpace>(LGUILayoutSize{.height = bottom, .hStretch = 100});
    EndPendingRow();
    return inner;
}

void LGUILayoutTable::AddVerticalSpace()
{
    BeginRow();
    Add<LGUILayoutSpace>(LGUILayoutSize{.height = LCharactersHigh(m_owner, 0.59f), .hStretch = 100});
    EndRow();
}

void LGUILayoutTable::AddHorizontalSpace(int width, int vStretch)
{
    Add<LGUILayoutSpace>(LGUILayoutSize{.width = width, .vStretch = vStretch});
}

void LGUILayoutTable::AddSpaceOfHeight(int height, int vStretch)
{
    Add<LGUILayoutSpace>(LGUILayoutSize{.height = height, .hStretch = 100, .vStretch = vStretch});
}

void LGUILayoutTable::AddItemsWithGaps(
    std::vector<std::unique_ptr<LGUILayoutItem>> items, bool horizontal_gap, bool vertical_gap)
{
    LGUILayoutSize gap;
    if (horizontal_gap)
        gap.width = LCharactersWide(m_owner, 1.25f);
    if (vertical_gap)
        gap.height = LCharactersHigh(m_owner, 0.59f);

    for (size_t i = 0; i < items.size() && items[i]; i++) {
        if (i > 0 && (horizontal_gap || vertical_gap))
            Add<LGUILayoutSpace>(gap);
        AddItem(std::move(items[i]));
    }
}

template<class Second>
static std::vector<std::unique_ptr<LGUILayoutItem>> MakePair(
    int32_t first_id, const LGUILayoutSize& first_size, int32_t second_id, const LGUILayoutSize& second_size)
{
    std::vector<std::unique_ptr<LGUILayoutItem>> items;
    items.push_back(std::make_unique<LGUILayoutControl>(first_id, first_size));
    items.push_back(std::make_unique<Second>(second_id, second_size));
    return items;
}

void LGUILayoutTable::AddControlPair(int32_t control_id, const LGUILayoutSize& control_size, int32_t label_id,
    const LGUILayoutSize& label_size, bool horizontal_gap, bool vertical_gap)
{
    AddItemsWithGaps(
        MakePair<LGUILayoutLabel>(control_id, control_size, label_id, label_size), horizontal_gap, vertical_gap);
}

void LGUILayoutTable::AddTwoControls(int32_t first_id, const LGUILayoutSize& first_size, int32_t second_id,
    const LGUILayoutSize& second_size, bool horizontal_gap, bool vertical_gap)
{
    AddItemsWithGaps(
        MakePair<LGUILayoutControl>(first_id, first_size, second_id, second_size), horizontal_gap, vertical_gap);
}

LGUILayoutHorizontalGroup& LGUILayoutTable::AddHorizontalGroup()
{
    BeginRow();
    auto& group = Add<LGUILayoutHorizontalGroup>(m_owner);
    EndRow();
    return group;
}

LGUILayoutGroupBox& LGUILayoutTable::AddGroupBox(int32_t frame_id)
{
    BeginRow();
    auto& group = Add<LGUILayoutGroupBox>(m_owner, frame_id);
    EndRow();
    return group;
}

void LGUILayoutTable::AddAlternativeControl(
    int32_t id, const LGUILayoutSize& wide, const LGUILayoutSize& narrow, double limit)
{
    auto& alternative = Add<LGUILayoutAlternative>(limit);
    alternative.SetFirst(std::make_unique<LGUILayoutControl>(id, wide));
    alternative.SetSecond(std::make_unique<LGUILayoutControl>(id, narrow));
}

namespace {

constexpr int32_t kOkId = 'ok  ', kCancelId = 'not!', kHelpId = 'ahlp';
constexpr auto kCentre = LLayoutAlign::Centre;

struct ButtonRowSizes {
    int height, width, gap, margin;
};

// The buttons besides Help, from left to right: OK comes last.
std::vector<int32_t> ButtonsFromLeft(const LDialogButtons& buttons)
{
    std::vector<int32_t> ids;
    if (buttons.extra_id > 0)
        ids.push_back(buttons.extra_id);
    if (buttons.cancel)
        ids.push_back(kCancelId);
    if (buttons.ok)
        ids.push_back(kOkId);
    return ids;
}

void AddButtons(LGUILayoutTable& row, const std::vector<int32_t>& ids, const LGUILayoutSize& size, int gap)
{
    for (size_t i = 0; i < ids.size(); i++) {
        if (i > 0)
            row.Add<LGUILayoutSpace>(LGUILayoutSize{.width = gap});
        row.Add<LGUILayoutControl>(ids[i], size);
    }
}

// Help at the left, the others at the right.
std::unique_ptr<LGUILayoutItem> WideButtonRow(
    const LGUILayoutOwner& owner, const LDialogButtons& buttons, const ButtonRowSizes& sizes)
{
    auto row = std::make_unique<LGUILayoutHorizontalGroup>(owner);
    std::vector<int32_t> ids = ButtonsFromLeft(buttons);
    int free = LCharactersWide(owner, 60) - 2 * sizes.margin;
    free -= int(ids.size()) * sizes.width + std::max(0, int(ids.size()) - 1) * sizes.gap;
    if (buttons.help) {
        row->Add<LGUILayoutControl>(kHelpId,
            LGUILayoutSize{.width = sizes.height, .height = sizes.height, .hAlign = kCentre, .vAlign = kCentre});
        free -= sizes.height;
    }
    row->Add<LGUILayoutSpace>(LGUILayoutSize{.width = std::max(0, free), .hStretch = 100});
    AddButtons(
        *row, ids, {.width = sizes.width, .height = sizes.height, .hAlign = kCentre, .vAlign = kCentre}, sizes.gap);
    return row;
}

// The buttons share the row.
std::unique_ptr<LGUILayoutItem> NarrowButtonRow(
    const LGUILayoutOwner& owner, const LDialogButtons& buttons, const ButtonRowSizes& sizes)
{
    auto row = std::make_unique<LGUILayoutHorizontalGroup>(owner);
    std::vector<int32_t> ids = ButtonsFromLeft(buttons);
    if (buttons.help) {
        row->Add<LGUILayoutControl>(
            kHelpId, LGUILayoutSize{.width = sizes.height, .height = sizes.height, .vAlign = kCentre});
        if (!ids.empty())
            row->Add<LGUILayoutSpace>(LGUILayoutSize{.width = sizes.width - sizes.height});
    }
    int count = buttons.ok + buttons.cancel + buttons.help;
    int share = count == 3 ? 33 : count == 2 ? 50 : 100;
    AddButtons(*row, ids, {.height = sizes.height, .hStretch = share, .hAlign = kCentre, .vAlign = kCentre}, sizes.gap);
    return row;
}

} // namespace

void LGUILayoutTable::AddDialogButtons(const LDialogButtons& buttons)
{
    ButtonRowSizes sizes{.height = LCharactersHigh(m_owner, 1.23f),
        .width = LCharactersWide(m_owner, 12),
        .gap = LCharactersWide(m_owner, 1.25f),
        .margin = LCharactersWide(m_owner, 2)};
    int vertical_margin = LCharactersHigh(m_owner, 0.94f);

    int widest = int(std::max<size_t>(1, CountCellsOfWidestRow()));
    BeginRow();
    auto& row = Add<LGUILayoutTable>(m_owner);
    row.colSpan = widest;
    EndRow();
    auto& alternative =
        row.AddMargins(sizes.margin, vertical_margin, sizes.margin, vertical_margin).Add<LGUILayoutAlternative>(0.3);
    alternative.SetFirst(WideButtonRow(m_owner, buttons, sizes));
    alternative.SetSecond(NarrowButtonRow(m_owner, buttons, sizes));
}

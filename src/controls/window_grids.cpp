#include "controls/grid_view.h"
#include "windows/content_view.h"
#include "windows/paint_control_view.h"
#include "windows/window.h"

// The grid ends with its view.
static const platform::Key kGridKey;

std::shared_ptr<LGridView> LGridView::FromView(const platform::View* view)
{
    return view ? view->object<LGridView>(kGridKey) : nullptr;
}

void LWindowLists::CreateGridView(int32_t id, LGridViewStyle style)
{
    CreatePaintControl(id, {.verticalScroller = true});
    if (platform::View* const view = GetControlView(id))
        view->setObject(kGridKey, std::make_shared<LGridView>(style));
}

void LWindowLists::CreateGridViewAt(int32_t id, double x, double y, double width, double height)
{
    const double scale = GetScaleFactor();
    CreateGridView(id);
    SetItemRect(id, int(x * scale), int(y * scale), int(width * scale), int(height * scale));
}

std::shared_ptr<LGridView> LWindowLists::FindGrid(int32_t id) const
{
    return LGridView::FromView(GetControlView(id));
}

void LWindowLists::GridAttach(int32_t id)
{
    if (const auto grid = FindGrid(id))
        grid->Attach(Self(), id);
}

void LWindowLists::GridDestroy(int32_t id)
{
    const auto grid = FindGrid(id);
    if (!grid)
        return;
    grid->Detach();
    GetControlView(id)->setObject(kGridKey, nullptr);
    platform::keepUntilEventDone(grid); // it may be telling its selection just now
}

void LWindowLists::GridSetImages(int32_t id, const LGridImage* images, int32_t item_width, int32_t item_height)
{
    const auto grid = FindGrid(id);
    if (!grid)
        return;
    grid->ClearImages();
    for (; images && images->text; ++images)
        grid->AddImage(LGuiIcon(images->imageId));
    if (item_width != 0 && item_height != 0)
        grid->SetItemSize(item_width, item_height);
    else
        grid->UpdateLayout();
}

int32_t LWindowLists::GridAddItem(int32_t id, std::string_view text, int32_t image, void* data, int32_t group)
{
    const auto grid = FindGrid(id);
    return grid ? grid->AddItem(image, text, data, group) : -1;
}

int32_t LWindowLists::GridAddImageItem(int32_t id, std::string_view text, const LGuiImage& image, void* data,
    int32_t item_width, int32_t item_height, int32_t group)
{
    const auto grid = FindGrid(id);
    if (!grid || !grid->HasGroup(group))
        return -1;
    if (!grid->HasItemSize())
        grid->SetItemSize(item_width, item_height);
    return grid->AddItem(grid->AddImage(image), text, data, group);
}

void LWindowLists::GridSetCellSize(int32_t id, int32_t column_width, int32_t row_height)
{
    if (const auto grid = FindGrid(id))
        grid->SetCellSize(column_width, row_height);
}

void* LWindowLists::GridGetItemData(int32_t id, int32_t index) const
{
    const auto grid = FindGrid(id);
    const LGridViewItem* const item = grid ? grid->Item(index) : nullptr;
    return item ? item->data : nullptr;
}

void LWindowLists::GridSelect(int32_t id, int32_t index)
{
    if (const auto grid = FindGrid(id))
        grid->Select(index);
}

void LWindowLists::GridSelectText(int32_t id, std::string_view text)
{
    if (const auto grid = FindGrid(id))
        grid->SelectText(text);
}

int32_t LWindowLists::GridGetSelection(int32_t id) const
{
    const auto grid = FindGrid(id);
    return grid ? grid->Selection() : -1;
}

std::string LWindowLists::GridGetSelectedText(int32_t id) const
{
    const auto grid = FindGrid(id);
    const LGridViewItem* const item = grid ? grid->Item(grid->Selection()) : nullptr;
    return item ? std::string(item->text) : std::string();
}

void LWindowLists::GridDeleteAll(int32_t id)
{
    const auto grid = FindGrid(id);
    if (!grid)
        return;
    grid->DeleteAllItems();
    Self()->OnUpdate();
}

void LWindowLists::GridEnsureVisible(int32_t id, int32_t index)
{
    if (const auto grid = FindGrid(id))
        grid->EnsureVisible(index);
}

void LWindowLists::GridSetSelectionCommand(int32_t id, int32_t command)
{
    if (const auto grid = FindGrid(id))
        grid->selectionCommand = command;
}

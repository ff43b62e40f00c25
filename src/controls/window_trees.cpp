/*
 * Lets a window work with its tree views by control id, passing items around as LTreeItem handles
 * that are really platform::Item pointers. Nearly every call finds the tree first and gives an
 * empty answer, or does nothing, when the id has no tree or a needed item is null. The items
 * belong to the tree, so a handle must not be used after its item was deleted.
 */
#include "controls/tree_view.h"
#include "controls/waiting_frame.h"
#include "painting/gui_image.h"
#include "windows/command_routing.h"
#include "windows/window_lists.h"

using platform::Item;

namespace {

// The cast isn't checked at run time, so pass only handles that came from these functions, or
// null.
Item* ToItem(LTreeItem item)
{
    return static_cast<Item*>(item);
}

} // namespace

LTreeView* LWindowLists::FindTreeView(int32_t id) const
{
    return FindItem<LTreeView>(id);
}

void LWindowLists::CreateTreeView(int32_t id, const LTreeFlags& flags)
{
    AddItem(id, std::make_shared<LTreeView>(LWaitingFrame(), flags));
}

void LWindowLists::TreeSetImages(int32_t id, std::span<const int32_t> image_ids)
{
    if (LTreeView* const tree = FindTreeView(id))
        tree->setImages(image_ids);
}

int32_t LWindowLists::TreeSetIcon(int32_t id, const LGuiIcon& icon)
{
    LTreeView* const tree = FindTreeView(id);
    // -1 says there is no such tree; otherwise the result is what addImage answers for the new
    // picture.
    return tree ? tree->addImage(icon.GetImage()) : -1;
}

void LWindowLists::TreeSetOpenImage(int32_t id, int32_t image, int32_t open_image_id)
{
    // The two numbers differ in kind: open_image_id names a resource to load, while image goes to
    // the tree as it is.
    LGuiImage open;
    open.LoadResource(open_image_id);
    if (LTreeView* const tree = FindTreeView(id))
        tree->setOpenImage(image, open.GetImage());
}

void LWindowLists::TreeSetEditable(int32_t id, bool editable)
{
    if (LTreeView* const tree = FindTreeView(id))
        tree->setEditable(editable);
}

void LWindowLists::TreeBeginUpdate(int32_t id)
{
    if (LTreeView* const tree = FindTreeView(id))
        tree->beginUpdates();
}

void LWindowLists::TreeEndUpdate(int32_t id)
{
    if (LTreeView* const tree = FindTreeView(id))
        tree->endUpdates();
}

LTreeItem LWindowLists::TreeAddItemFirst(int32_t id, std::string_view text, int32_t image, void* data, LTreeItem parent)
{
    LTreeView* const tree = FindTreeView(id);
    // Position 0 puts the item ahead of its siblings. The address of the inserted item becomes the
    // handle.
    return tree ? &tree->insert(ToItem(parent), 0, {std::string(text)}, image, data) : nullptr;
}

LTreeItem LWindowLists::TreeAddItemLast(int32_t id, std::string_view text, int32_t image, void* data, LTreeItem parent)
{
    LTreeView* const tree = FindTreeView(id);
    // insertSorted chooses the position, so the new item doesn't necessarily end up last.
    return tree ? &tree->insertSorted(ToItem(parent), {std::string(text)}, image, data) : nullptr;
}

bool LWindowLists::TreeDeleteItem(int32_t id, LTreeItem item)
{
    LTreeView* const tree = FindTreeView(id);
    // The check for an empty tree protects the call of front() below, which is undefined on an
    // empty list.
    if (!tree || !item || tree->items().empty())
        return false;
    tree->expand(*tree->items().front());
    tree->remove(*ToItem(item));
    return true;
}

void LWindowLists::TreeDeleteAll(int32_t id)
{
    if (LTreeView* const tree = FindTreeView(id))
        tree->removeAll();
}

int32_t LWindowLists::TreeGetCount(int32_t id) const
{
    const LTreeView* const tree = FindTreeView(id);
    return tree ? tree->itemCount() : 0;
}

LTreeItem LWindowLists::TreeGetRoot(int32_t id) const
{
    const LTreeView* const tree = FindTreeView(id);
    // The first item at the top level; there may be others beside it, which TreeGetNextSibling
    // reaches.
    return tree && !tree->items().empty() ? tree->items().front().get() : nullptr;
}

LTreeItem LWindowLists::TreeGetItem(int32_t id, int32_t row) const
{
    const LTreeView* const tree = FindTreeView(id);
    // Takes the row as shownItem counts it, the counterpart of shownRow in TreeGetItemIndex. This
    // isn't the item's row among its siblings that TreeGetNextSibling uses.
    return tree ? tree->shownItem(row) : nullptr;
}

int32_t LWindowLists::TreeGetItemIndex(int32_t id, LTreeItem item) const
{
    const LTreeView* const tree = FindTreeView(id);
    return tree && item ? tree->shownRow(*ToItem(item)) : -1;
}

LTreeItem LWindowLists::TreeGetParent(int32_t id, LTreeItem item) const
{
    // The tree is looked up only to check the id; the answer comes from the item itself.
    return FindTreeView(id) && item ? ToItem(item)->parent() : nullptr;
}

LTreeItem LWindowLists::TreeGetFirstChild(int32_t id, LTreeItem item) const
{
    const LTreeView* const tree = FindTreeView(id);
    if (!tree)
        return nullptr;
    // A null item stands for the top level, so a walk over the whole tree can start with null.
    const auto& children = item ? ToItem(item)->children() : tree->items();
    return children.empty() ? nullptr : children.front().get();
}

LTreeItem LWindowLists::TreeGetNextSibling(int32_t id, LTreeItem item) const
{
    const LTreeView* const tree = FindTreeView(id);
    // A negative row has to be refused before 1 is added: -1 would become 0 and give the first
    // sibling.
    if (!tree || !item || ToItem(item)->row() < 0)
        return nullptr;
    const Item* const parent = ToItem(item)->parent();
    // Items at the top level have no parent, so their siblings are the tree's own list.
    const auto& siblings = parent ? parent->children() : tree->items();
    // Among 4 siblings, row 2 gives next = 3, the last one; row 3 gives 4, which is out of range,
    // so the answer is null.
    const size_t next = ToItem(item)->row() + 1;
    return next < siblings.size() ? siblings[next].get() : nullptr;
}

bool LWindowLists::TreeItemHasChildren(int32_t, LTreeItem item) const
{
    // The id isn't used; the item alone decides.
    return item && !ToItem(item)->children().empty();
}

LRectangle LWindowLists::TreeGetItemRect(int32_t id, LTreeItem item) const
{
    const LTreeView* const tree = FindTreeView(id);
    const platform::Rect row = tree && item ? tree->cellRect(*ToItem(item), 0) : platform::Rect();
    // Without a tree or an item the row is an empty rectangle, so this test also keeps a null tree
    // from being used. Otherwise the cell goes from the tree's coordinates to the window's, then
    // from points to pixels.
    return row.isEmpty() ? LRectangle() : PointsRectToPixels(tree->toWindow(row));
}

std::string LWindowLists::TreeGetItemText(int32_t id, LTreeItem item) const
{
    return FindTreeView(id) && item ? ToItem(item)->text() : std::string();
}

void LWindowLists::TreeSetItemText(int32_t id, LTreeItem item, std::string_view text)
{
    LTreeView* const tree = FindTreeView(id);
    if (tree && item)
        tree->setText(*ToItem(item), 0, std::string(text));
}

void* LWindowLists::TreeGetItemData(int32_t id, LTreeItem item) const
{
    // Handed back just as it was stored; only the caller knows its type.
    return FindTreeView(id) && item ? ToItem(item)->data : nullptr;
}

void LWindowLists::TreeSetItemData(int32_t id, LTreeItem item, void* data)
{
    if (FindTreeView(id) && item)
        ToItem(item)->data = data;
}

void LWindowLists::TreeSetItemImage(int32_t id, LTreeItem item, int32_t image)
{
    LTreeView* const tree = FindTreeView(id);
    if (tree && item)
        tree->setImage(*ToItem(item), image);
}

LTreeItem LWindowLists::TreeGetSelectedItem(int32_t id) const
{
    const LTreeView* const tree = FindTreeView(id);
    // With several items selected, only the first is reported.
    return tree ? tree->firstSelected() : nullptr;
}

void LWindowLists::TreeSelectItem(int32_t id, LTreeItem item)
{
    LTreeView* const tree = FindTreeView(id);
    if (tree && item)
        tree->select(*ToItem(item));
}

void LWindowLists::TreeExpandItem(int32_t id, LTreeItem item)
{
    LTreeView* const tree = FindTreeView(id);
    if (tree && item)
        tree->expand(*ToItem(item));
}

void LWindowLists::TreeSort(int32_t id)
{
    if (LTreeView* const tree = FindTreeView(id))
        tree->sort();
}

void LWindowLists::TreeEditItem(int32_t id, LTreeItem item)
{
    LTreeView* const tree = FindTreeView(id);
    if (tree && item)
        tree->edit(*ToItem(item), 0);
}

void LWindowLists::TreeSetSelectionCommand(int32_t id, int32_t command)
{
    if (LTreeView* const tree = FindTreeView(id))
        tree->setSelectionChangeCommand(command);
}

void LWindowLists::TreeSetRightClickCommand(int32_t id, int32_t command)
{
    // The right click has its own key in the command routing, so this command doesn't replace the
    // one for a changed selection, which the tree is given directly.
    if (LTreeView* const tree = FindTreeView(id))
        setCommandId(*tree, command, LCommandKeyRightClick);
}

#pragma once

#include "windows/window_controls.h"

#include <initializer_list>
#include <memory>

class LListView;
class LTreeView;
class LGridView;
class LGuiIcon;
class LListViewExtColumnHandler;
struct LVExtCol;

struct LListFlags {
    bool sortsByHeader = false;
    bool editable = false;
    bool singleSelection = false;
    bool alwaysSelected = false;
    bool horizontalScroller = true;
};

// One column of a list; the table ends where the title is null.
struct LVColDynamicGlobal {
    const char* title = nullptr;
    int32_t width = 0; // at least, in characters
    LStaticTextFormat::Align align = LStaticTextFormat::Align::Left;
    bool stretches = false; // takes what is left over
};

struct LTreeFlags {
    bool editable = false;
    bool checkBoxes = false;
};

using LTreeItem = void*; // null: the root, or none

// The name and the picture (by resource number) of a grid's item.
struct LGridImage {
    const char* text;
    int32_t imageId;
};

struct LGridViewStyle {
    bool multipleSelection = false;
};

// The operations on a window's lists, trees and picture grids. The rules for ids are those of the other controls; rows
// that are not there make setters do nothing and getters answer 0, null or an empty text. Their code, too, lies in
// src/controls.
class LWindowLists : public LWindowControls {
public:
    // Null when there is no such control.
    LListView* FindListView(int32_t id) const;
    LTreeView* FindTreeView(int32_t id) const;

    // Lists.

    void CreateListView(int32_t id, const LListFlags& flags);
    void CreateListViewAt(int32_t id, const LListFlags& flags, double x, double y, double width, double height);
    // With a section the columns' widths are kept in the settings.
    void ListSetColumns(int32_t id, const LVColDynamicGlobal* columns, std::string_view section = {});
    void ListSetExtColumns(int32_t id, const LVColDynamicGlobal* columns, LListViewExtColumnHandler* handler,
        const LVExtCol* ext_columns, std::string_view section = {}); // see list_handlers.h
    void ListDetachManager(int32_t id);                              // takes away columns, rows and handlers
    // The column takes what the others leave. None becomes narrower than the minimum, in points.
    void ListResizeColumns(int32_t id, int32_t column_to_stretch, int32_t minimum_width);
    void ListShowColumn(int32_t id, int32_t column, bool show);
    void ListSetColumnEditable(int32_t id, int32_t column, bool editable);
    void ListEnableCheckBoxes(int32_t id);
    void ListSetImages(int32_t id, std::span<const int32_t> image_ids); // rows name them by their place
    void ListSetDefaultText(int32_t id, std::string_view text);         // shown while there are no rows
    void ListSetBackgroundImage(int32_t id, int32_t image_id);          // above that text; 0: none
    void ListSetBackgroundColor(int32_t id, const LGuiColor& color);

    // These answer the new row, -1 when there is no such list.
    int32_t ListAddRow(int32_t id, std::string_view text, int32_t image = 0, void* data = nullptr);
    int32_t ListAddRowTexts(int32_t id, std::initializer_list<std::string_view> texts);
    int32_t ListInsertRow(int32_t id, int32_t row, std::string_view text, int32_t image = 0, void* data = nullptr);

    void ListDeleteRow(int32_t id, int32_t row);
    void ListDeleteAllRows(int32_t id);
    int32_t ListGetRowCount(int32_t id) const;
    void ListSetItemText(int32_t id, int32_t row, int32_t column, std::string_view text);
    std::string ListGetItemText(int32_t id, int32_t row, int32_t column) const;
    void ListSetRowText(int32_t id, int32_t row, std::string_view text) { ListSetItemText(id, row, 0, text); }
    std::string ListGetRowText(int32_t id, int32_t row) const { return ListGetItemText(id, row, 0); }
    void ListSetRowData(int32_t id, int32_t row, void* data);
    void* ListGetRowData(int32_t id, int32_t row) const;
    void ListSetRowCheck(int32_t id, int32_t row, bool checked);
    bool ListGetRowCheck(int32_t id, int32_t row) const;
    LRectangle ListGetCellRect(int32_t id, int32_t row, int32_t column) const; // client pixels

    void ListSelectAll(int32_t id);
    void ListDeselectAll(int32_t id);
    void ListSelectRow(int32_t id, int32_t row); // -1: none
    int32_t ListGetSelectedRow(int32_t id) const;
    int32_t ListGetSelectedCount(int32_t id) const;
    void ListEditSelectedCell(int32_t id, int32_t column);
    void ListBeginUpdate(int32_t id); // many changes at once are drawn at the end
    void ListEndUpdate(int32_t id);

    void ListSetSelectionCommand(int32_t id, int32_t command);
    void ListSetDoubleClickCommand(int32_t id, int32_t command);
    void ListSetCheckCommand(int32_t id, int32_t command);
    void ListSetRightClickCommand(int32_t id, int32_t command);

    // Trees.

    void CreateTreeView(int32_t id, const LTreeFlags& flags);
    void TreeSetImages(int32_t id, std::span<const int32_t> image_ids);      // items name them by their place
    int32_t TreeSetIcon(int32_t id, const LGuiIcon& icon);                   // its image index
    void TreeSetOpenImage(int32_t id, int32_t image, int32_t open_image_id); // for folders while they are open
    void TreeSetEditable(int32_t id, bool editable);
    void TreeBeginUpdate(int32_t id);
    void TreeEndUpdate(int32_t id);

    // "Last" keeps a folder's items in the order of their names.
    LTreeItem TreeAddItemFirst(int32_t id, std::string_view text, int32_t image, void* data, LTreeItem parent);
    LTreeItem TreeAddItemLast(int32_t id, std::string_view text, int32_t image, void* data, LTreeItem parent);
    bool TreeDeleteItem(int32_t id, LTreeItem item);
    void TreeDeleteAll(int32_t id);
    int32_t TreeGetCount(int32_t id) const; // of all items, also in closed folders
    LTreeItem TreeGetRoot(int32_t id) const;
    LTreeItem TreeGetItem(int32_t id, int32_t row) const;       // among those that are shown
    int32_t TreeGetItemIndex(int32_t id, LTreeItem item) const; // -1 in a closed folder
    LTreeItem TreeGetParent(int32_t id, LTreeItem item) const;
    LTreeItem TreeGetFirstChild(int32_t id, LTreeItem item) const;
    LTreeItem TreeGetNextSibling(int32_t id, LTreeItem item) const;
    bool TreeItemHasChildren(int32_t id, LTreeItem item) const;
    std::string TreeGetItemText(int32_t id, LTreeItem item) const;
    LRectangle TreeGetItemRect(int32_t id, LTreeItem item) const; // client pixels
    void TreeSetItemText(int32_t id, LTreeItem item, std::string_view text);
    void* TreeGetItemData(int32_t id, LTreeItem item) const;
    void TreeSetItemData(int32_t id, LTreeItem item, void* data);
    void TreeSetItemImage(int32_t id, LTreeItem item, int32_t image);
    LTreeItem TreeGetSelectedItem(int32_t id) const;
    void TreeSelectItem(int32_t id, LTreeItem item);
    void TreeExpandItem(int32_t id, LTreeItem item);
    void TreeSort(int32_t id);
    void TreeEditItem(int32_t id, LTreeItem item);

    void TreeSetSelectionCommand(int32_t id, int32_t command);
    void TreeSetRightClickCommand(int32_t id, int32_t command);

    // Picture grids. Items are numbered through all groups.

    void CreateGridView(int32_t id, LGridViewStyle style = {});
    void CreateGridViewAt(int32_t id, double x, double y, double width, double height);
    void GridAttach(int32_t id);
    void GridDestroy(int32_t id);
    void GridSetImages(int32_t id, const LGridImage* images, int32_t item_width, int32_t item_height);
    int32_t GridAddItem(int32_t id, std::string_view text, int32_t image, void* data, int32_t group = -1);
    int32_t GridAddImageItem(int32_t id, std::string_view text, const LGuiImage& image, void* data, int32_t item_width,
        int32_t item_height, int32_t group = -1);
    void GridSetCellSize(int32_t id, int32_t column_width, int32_t row_height);
    void* GridGetItemData(int32_t id, int32_t index) const;
    void GridSelect(int32_t id, int32_t index);
    void GridSelectText(int32_t id, std::string_view text);
    int32_t GridGetSelection(int32_t id) const;
    std::string GridGetSelectedText(int32_t id) const;
    void GridDeleteAll(int32_t id);
    void GridEnsureVisible(int32_t id, int32_t index);
    void GridSetSelectionCommand(int32_t id, int32_t command);

private:
    std::shared_ptr<LGridView> FindGrid(int32_t id) const;
};

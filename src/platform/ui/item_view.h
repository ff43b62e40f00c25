#pragma once

#include "platform/graphics/color.h"
#include "platform/graphics/picture.h"
#include "platform/ui/control.h"
#include "platform/ui/text_field.h"

#include <deque>
#include <memory>
#include <string>
#include <vector>

namespace platform {

// A row of an item view, with the rows below it in a tree. Whoever holds one keeps it when it is removed: it still has
// its texts and its data then, but no place.
class Item : public std::enable_shared_from_this<Item> {
public:
    using Rows = std::deque<std::shared_ptr<Item>>; // most come and go at an end

    Item(std::vector<std::string> texts, int image, void* data);
    ~Item();

    const std::string& text(int column = 0) const;
    int image() const { return m_image; }
    bool isChecked() const { return m_checked; }

    Item* parent() const; // null for those of the first level
    int row() const;      // among its siblings; -1: it has been removed
    const Rows& children() const;

    void* data; // its user's

private:
    friend class ItemModel;

    Rows& rowsToChange();

    std::vector<std::string> m_texts;
    std::unique_ptr<Rows> m_children; // null while there are none: an empty deque takes more room than the item
    Item* m_parent = nullptr;
    mutable int m_row = 0;
    mutable int m_numbered = 0; // so many children know their row
    int m_image;
    bool m_checked = false;
    bool m_is_root = false;
    bool m_sorted = true; // the children, by name
};

struct ItemColumn {
    std::string title = {};
    double width = 100;      // points
    double minimumWidth = 0; // when the user moves its edge
    Alignment alignment = Alignment::Left;
    bool stretches = false; // takes what the others leave
    bool isEditable = true;
};

// A list with columns, or a tree, with its own scrollers. Adding a row costs the same however many there are. What the
// program changes is not told, but for the selection: didChangeSelection comes whoever selects. When rows come, go or
// are sorted, what was selected stays so, silently.
class ItemView : public Control {
public:
    struct Options {
        bool isTree = false; // one column, no header
        bool isEditable = false;
        bool sortsByHeader = false;
        bool singleSelection = false;
        bool alwaysSelected = false; // one at least, as long as there are rows
        bool horizontalScroller = true;
    };

    ItemView(const Rect& frame, const Options& options);
    ~ItemView() override;

    // Columns. Those that don't exist are ignored.
    void setColumns(std::vector<ItemColumn> columns);
    const std::vector<ItemColumn>& columns() const;
    void setColumnHidden(int column, bool hidden);
    void setColumnEditable(int column, bool editable);
    void stretchColumn(int column, double minimum_width); // no other one stretches any more
    void setEditable(bool editable);
    void setCheckBoxes(bool shown);

    int addImage(const Picture& picture); // the number by which items name it; an empty one has its number, too

    void setOpenImage(int image, const Picture& open); // what items with this image show while they are open

    // Drawn while there are no rows: the picture above the text.
    void setEmptyText(const std::string& text);
    void setEmptyPicture(const Picture& picture);
    void setBackgroundColor(const Color& color); // texts become dark or light to suit it

    // Items. Null stands for the first level.
    const Item::Rows& items() const;
    int itemCount() const; // on all levels
    Item& insert(Item* parent, int row, std::vector<std::string> texts, int image = -1, void* data = nullptr);
    Item& insertSorted(Item* parent, std::vector<std::string> texts, int image = -1, void* data = nullptr);
    void remove(Item& item);
    void removeAll();
    void setText(Item& item, int column, const std::string& text);
    void setImage(Item& item, int image);
    void setChecked(Item& item, bool checked);
    void sort(); // all levels, by name; after one was typed there, once the keyboard has left the rows

    // Between these two nothing is drawn. They may be nested.
    void beginUpdates();
    void endUpdates();

    void expand(Item& item);
    bool isShown(const Item& item) const; // no folder round it is closed
    Item* shownItem(int row) const;       // counted through the open folders; null: no such row
    int shownRow(const Item& item) const; // -1 in a closed one
    void scrollTo(const Item& item);
    Item* itemAt(Point point) const;                   // of this view; null beside the rows
    Item* itemNamedAt(Point point) const;              // the same; null also beside what the row shows
    Rect cellRect(const Item& item, int column) const; // in this view
    Rect roomForRows() const;                          // without the header and the scrollers

    std::vector<std::shared_ptr<Item>> selectedItems() const; // from the top
    int selectedCount() const;
    Item* firstSelected() const;
    void select(Item& item);              // and no other
    void selectRows(int first, int last); // of the first level, and no others
    void selectAll();
    void deselectAll();

    // Editing in place. Return, Tab and a click elsewhere take the text over, Escape doesn't.
    void edit(Item& item, int column);
    // For didEdit, which has refused this text: it stays there to be corrected. Who then goes elsewhere gives it up.
    void editAgain(Item& item, int column, const std::string& text);
    bool waitsForOtherText() const; // in place of a refused one

    void endDrag();         // without a drop
    void frame(Item* item); // into which something from elsewhere would come; null: none

    // What the user does.
    virtual void didChangeSelection() {}
    virtual bool didDoubleClick(Item&) { return false; } // false to have the cell of a list edited
    virtual void didCheck(Item&) {}
    virtual void didResizeColumns() {}

    virtual bool willEdit(Item&, int /*column*/) { return true; }
    virtual void didChangeEditedText(Item&, int /*column*/, const std::string& /*text*/) {}
    virtual void didEdit(Item& item, int column, const std::string& text) { setText(item, column, text); }
    virtual void didEndEditing(Item&, int /*column*/) {} // also after Escape
    // A cell with choices shows them instead of an editor.
    virtual std::vector<std::string> choices(Item&, int /*column*/) { return {}; }
    virtual void didChoose(Item&, int /*column*/, int /*choice*/) {}

    // Rows can be dragged within the view, and moved in a list with Alt+Up and Alt+Down. Points are in this view.
    virtual bool canDrag() const { return false; }
    virtual void didBeginDrag() {}
    virtual void didDragTo(Point) {}
    virtual void didEndDrag(Point) {}
    // In a list it is to go before that row, with all others that are selected; in a tree it was dropped on an item.
    virtual void didDropBefore(Item&, int /*row*/) {}
    virtual void didDropOn(Item&, Item& /*target*/) {}

    // A menu for what is selected: with the right button, which selects first, or from the keyboard. False when there
    // is none.
    virtual bool didAskForMenu() { return false; }
    Point menuLocation() const; // points of the screens: at the pointer, or below the row when a key asked

    bool keyDown(const Event& event) override;
    bool rightMouseDown(const Event& event) override;
    void frameDidChange() override;

    // For this folder only.
    void placeEditor();
    void keyboardHasLeft();
    bool isEditing() const { return bool(m_editor); }

private:
    class Editor;

    bool hasColumn(int column) const;
    int shownSize(const Item& item) const; // rows, with those below it
    void sortNow();
    bool canEdit(int column) const;
    bool selectCurrent();
    bool editSelected();
    bool moveSelected(int step);
    void choose(Item& item, int column, const std::vector<std::string>& texts);
    void selectNameOfFile();
    void takeKeys();
    void editorEnded();
    void dropEditorOfRemovedItem();
    void editNext(int step);

    std::shared_ptr<Editor> m_editor; // while a cell is edited
    bool m_willEditAgain = false;
    bool m_owesSort = false;
};

} // namespace platform

/*
 * Carries the calls of a list or tree view to two objects: the Qt widget, which lays out, scrolls
 * and holds the selection, and the item model, which holds the rows and columns. Changes to the
 * rows run inside changeSilently, so the selection isn't told of them; select and selectRows go
 * straight to Qt's selection model. Questions about points and cells lay the rows out first, while
 * the counting of shown rows walks the items and asks only which are expanded. A sort may be put
 * off, and m_owesSort remembers this until the keyboard leaves the rows.
 */
#include "platform/ui/item_view.h"

#include "platform/ui/application.h"
#include "platform/ui/events_qt.h"
#include "platform/ui/item_rows_qt.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/picture_icon_qt.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window.h"

#include <QApplication>
#include <QHeaderView>
#include <algorithm>

namespace platform {

namespace {

// Runs while the arguments for the base class are being made, so the view isn't constructed yet:
// the widget may keep the reference, but mustn't use the view's members.
std::unique_ptr<Peer> makePeer(ItemView& view, const ItemView::Options& options)
{
    auto peer = nativePeer(std::make_unique<ItemRows>(view, options));
    peer->container = static_cast<ItemRows&>(*peer->widget).viewport();
    peer->focusOnClick = true;
    return peer;
}

} // namespace

ItemView::ItemView(const Rect& frame, const Options& options) : Control(frame, makePeer(*this, options))
{
    itemsOf(*this).isEditable = options.isEditable;
    // The call is virtual and is resolved when the model makes it, so it reaches a subclass's
    // didCheck although that subclass isn't constructed yet.
    itemsOf(*this).didCheck = [this](Item& item) { didCheck(item); };
    if (options.isTree)
        setColumns({ItemColumn()});
}

ItemView::~ItemView() = default;

void ItemView::setColumns(std::vector<ItemColumn> columns)
{
    rowsOf(*this).changeSilently([&] { itemsOf(*this).setColumns(std::move(columns)); });
    // Hiding belongs to the widget's column number, not to the ItemColumn. A new column could
    // otherwise inherit it from the one that had its number before.
    for (int i = 0; i < itemsOf(*this).columnCount(); ++i)
        rowsOf(*this).setColumnHidden(i, false);
    rowsOf(*this).placeColumns();
}

const std::vector<ItemColumn>& ItemView::columns() const
{
    return itemsOf(*this).columns;
}

bool ItemView::hasColumn(int column) const
{
    return column >= 0 && size_t(column) < columns().size();
}

void ItemView::setColumnHidden(int column, bool hidden)
{
    if (hasColumn(column))
        rowsOf(*this).setColumnHidden(column, hidden);
}

void ItemView::setColumnEditable(int column, bool editable)
{
    if (hasColumn(column))
        itemsOf(*this).columns[column].isEditable = editable;
}

void ItemView::stretchColumn(int column, double minimum_width)
{
    if (!hasColumn(column))
        return;
    // Sets the flag on one column and clears it on the others: column 1 of three gives false,
    // true, false.
    for (int i = 0; ItemColumn & each : itemsOf(*this).columns)
        each.stretches = i++ == column;
    // There is one minimum for the whole widget, so a later call for another column replaces it.
    // It is set before the columns are placed, so that the placing finds it.
    rowsOf(*this).minimumColumnWidth = minimum_width;
    rowsOf(*this).placeColumns();
}

void ItemView::setEditable(bool editable)
{
    itemsOf(*this).isEditable = editable;
}

void ItemView::setCheckBoxes(bool shown)
{
    // This is a plain field and tells nobody of its change, hence the repaint.
    itemsOf(*this).hasCheckBoxes = shown;
    rowsOf(*this).viewport()->update();
}

int ItemView::addImage(const Picture& picture)
{
    std::vector<QIcon>& images = itemsOf(*this).images;
    images.push_back(iconOf(picture));
    // The number is the index: the first picture gets 0, the next 1. Pictures are only appended,
    // so numbers already given to items stay right.
    return int(images.size()) - 1;
}

void ItemView::setOpenImage(int image, const Picture& open)
{
    itemsOf(*this).openImages[image] = iconOf(open);
    rowsOf(*this).viewport()->update();
}

void ItemView::setEmptyText(const std::string& text)
{
    rowsOf(*this).emptyText = QString::fromStdString(text);
    rowsOf(*this).viewport()->update();
}

void ItemView::setEmptyPicture(const Picture& picture)
{
    rowsOf(*this).emptyPicture = picture;
    rowsOf(*this).viewport()->update();
}

void ItemView::setBackgroundColor(const Color& color)
{
    const QColor background(color.red, color.green, color.blue);
    QPalette palette; // only what is set here differs from the desktop's
    palette.setColor(QPalette::Base, background);
    // qGray weighs green most and blue least, on a scale from 0 to 255. Pure yellow gives 215 and
    // gets dark text, pure blue gives 39 and gets white.
    palette.setColor(QPalette::Text, qGray(background.rgb()) > 127 ? QColor(0x20, 0x20, 0x20) : QColor(Qt::white));
    rowsOf(*this).setPalette(palette);
}

const Item::Rows& ItemView::items() const
{
    return itemsOf(*this).root().children();
}

int ItemView::itemCount() const
{
    return itemsOf(*this).itemCount();
}

Item& ItemView::insert(Item* parent, int row, std::vector<std::string> texts, int image, void* data)
{
    ItemModel& items = itemsOf(*this);
    Item& above = parent ? *parent : items.root();
    auto item = std::make_shared<Item>(std::move(texts), image, data);
    // Taken before the pointer is moved into the model, as item is empty afterwards.
    Item& inserted = *item;
    // A row out of range goes to the nearer end: among three siblings, -1 becomes 0 and 10 becomes
    // 3.
    row = std::clamp(row, 0, int(above.children().size()));
    rowsOf(*this).changeSilently([&] { items.insert(above, row, std::move(item)); });
    return inserted;
}

Item& ItemView::insertSorted(Item* parent, std::vector<std::string> texts, int image, void* data)
{
    ItemModel& items = itemsOf(*this);
    auto item = std::make_shared<Item>(std::move(texts), image, data);
    Item& inserted = *item;
    rowsOf(*this).changeSilently([&] { items.insertSorted(parent ? *parent : items.root(), std::move(item)); });
    return inserted;
}

// Unless somebody else holds the item, it may be gone after this, and the caller's reference with
// it.
void ItemView::remove(Item& item)
{
    rowsOf(*this).changeSilently([&] { itemsOf(*this).remove(item); });
    dropEditorOfRemovedItem();
}

void ItemView::removeAll()
{
    rowsOf(*this).changeSilently([&] { itemsOf(*this).removeAll(); });
    dropEditorOfRemovedItem();
}

void ItemView::setText(Item& item, int column, const std::string& text)
{
    if (hasColumn(column))
        itemsOf(*this).setText(item, column, text);
}

void ItemView::setImage(Item& item, int image)
{
    itemsOf(*this).setImage(item, image);
}

void ItemView::setChecked(Item& item, bool checked)
{
    itemsOf(*this).setChecked(item, checked);
}

void ItemView::sort()
{
    // Names are typed one after the other, perhaps with a look at each picture in another window. So the next row has
    // to stay where it is, below the pointer and for the keys, until the keyboard goes elsewhere in this window.
    const Event* const event = Application::shared().currentEvent();
    // Without a current event the sort is done at once. That also clears a sort owed from before,
    // since sortNow covers it.
    m_owesSort = event && (event->isKey() || rowsOf(*this).underMouse());
    if (!m_owesSort)
        sortNow();
}

void ItemView::sortNow()
{
    ItemRows& rows = rowsOf(*this);
    const Item* const selected = firstSelected();
    // Has to be found out before the sort moves the row. If the user had scrolled away from it,
    // the view isn't pulled back.
    const bool is_in_sight =
        selected && rows.viewport()->rect().intersects(rows.visualRect(itemsOf(*this).indexOf(*selected)));
    rows.sortByName();
    if (is_in_sight)
        scrollTo(*selected);
}

void ItemView::keyboardHasLeft()
{
    // While a cell is edited the exchange isn't reached, so the sort stays owed. Otherwise the
    // flag is cleared first and the sort runs once.
    if (!m_editor && std::exchange(m_owesSort, false)) // else it is in a cell of this list
        sortNow();
}

void ItemView::beginUpdates()
{
    rowsOf(*this).suspend();
}

void ItemView::endUpdates()
{
    rowsOf(*this).resume();
}

void ItemView::expand(Item& item)
{
    rowsOf(*this).expand(itemsOf(*this).indexOf(item));
}

// Climbs from the item to the first level and stops at the first closed parent. Whether the item
// itself is open doesn't matter.
bool ItemView::isShown(const Item& item) const
{
    const Item* top = &item;
    for (const Item* parent = top->parent(); parent; parent = parent->parent()) {
        if (!rowsOf(*this).isExpanded(itemsOf(*this).indexOf(*parent)))
            return false;
        top = parent;
    }
    // Now top has no parent. If it has been removed its row is -1, and nothing below it counts as
    // shown.
    return top->row() >= 0;
}

// Counts the item as 1, plus all that is open below it: an open folder with two plain items gives
// 3, a closed one 1. It doesn't ask whether the item itself is shown.
int ItemView::shownSize(const Item& item) const
{
    int size = 1;
    if (!item.children().empty() && rowsOf(*this).isExpanded(itemsOf(*this).indexOf(item)))
        for (const std::shared_ptr<Item>& child : item.children())
            size += shownSize(*child);
    return size;
}

// Skips whole subtrees until the row falls into one, then goes down a level. With A open over A1
// and A2, and B after it, row 3 skips the 3 rows of A and finds B; row 2 goes into A, skips A1 and
// finds A2. A negative row, or one past the end, gives null.
Item* ItemView::shownItem(int row) const
{
    const Item::Rows* level = &items();
    for (size_t i = 0; row >= 0 && i < level->size();) {
        Item& item = *(*level)[i];
        if (row == 0)
            return &item;
        const int size = shownSize(item);
        if (row < size) {
            // Row is at least 1 and below size, so the item is open and has children. The
            // decrement takes off the item's own row.
            level = &item.children();
            --row;
            i = 0;
        } else {
            row -= size;
            ++i;
        }
    }
    return nullptr;
}

// The reverse of shownItem: on each level up it adds the sizes of the siblings above. For A2 in an
// open A at the top, that is 1 for A1 and 1 for A itself, so row 2.
int ItemView::shownRow(const Item& item) const
{
    if (!isShown(item))
        return -1;
    int row = 0;
    for (const Item* at = &item; at; at = at->parent()) {
        const Item* const parent = at->parent();
        const auto& level = parent ? parent->children() : items();
        for (int i = 0; i < at->row(); ++i)
            row += shownSize(*level[i]);
        // The parent's own row stands above its children; the first level has none.
        row += parent ? 1 : 0;
    }
    return row;
}

void ItemView::scrollTo(const Item& item)
{
    // QTreeView puts its layout off after changes, and would scroll by places that are out of
    // date.
    rowsOf(*this).layOutNow();
    rowsOf(*this).scrollTo(itemsOf(*this).indexOf(item));
}

Rect ItemView::cellRect(const Item& item, int column) const
{
    rowsOf(*this).layOutNow();
    const QRect cell = rowsOf(*this).visualRect(itemsOf(*this).indexOf(item, column));
    // Qt gives an invalid rectangle for a cell in a closed folder or a hidden column, which
    // becomes an empty one here. A row that is merely scrolled out still has its place, outside
    // roomForRows.
    return cell.isValid() ? rowsOf(*this).toView(cell) : Rect();
}

Item* ItemView::itemAt(Point point) const
{
    rowsOf(*this).layOutNow();
    return roomForRows().contains(point) ? rowsOf(*this).itemAt(point) : nullptr;
}

Item* ItemView::itemNamedAt(Point point) const
{
    Item* const item = itemAt(point);
    if (!item)
        return nullptr;
    const ItemRows& rows = rowsOf(*this);
    const QModelIndex index = itemsOf(*this).indexOf(*item, 0);
    QRect shown = rows.visualRect(index);
    const int width = rows.fontMetrics().horizontalAdvance(QString::fromStdString(item->text()));
    // Cuts the cell off where the text ends. In a cell reaching to 199, with text from 24 that is
    // 60 wide, the right edge becomes 84; a text too long for the cell leaves 199.
    shown.setRight(std::min(shown.right(), rows.textRect(index).left() + width));
    return rows.toView(shown).contains(point) ? item : nullptr;
}

Rect ItemView::roomForRows() const
{
    return rowsOf(*this).roomForRows();
}

std::vector<std::shared_ptr<Item>> ItemView::selectedItems() const
{
    QItemSelection selection = rowsOf(*this).selectionModel()->selection();
    // Ranges needn't come in the order of the rows: selecting row 7 and then row 2 can give them
    // that way round.
    std::sort(selection.begin(), selection.end(),
        [](const QItemSelectionRange& a, const QItemSelectionRange& b) { return a.top() < b.top(); });
    std::vector<std::shared_ptr<Item>> selected;
    for (const QItemSelectionRange& range : selection) {
        const auto& rows = itemsOf(*this).itemOf(range.parent()).children();
        // A range has a single parent, so it is one stretch of that parent's children. Its bottom
        // is inclusive: 2 to 4 copies three items.
        selected.insert(selected.end(), rows.begin() + range.top(), rows.begin() + range.bottom() + 1);
    }
    return selected;
}

int ItemView::selectedCount() const
{
    int count = 0;
    // Relies on whole rows being selected, so that a range's height is its number of rows,
    // whatever the number of columns.
    for (const QItemSelectionRange& range : rowsOf(*this).selectionModel()->selection())
        count += range.height();
    return count;
}

Item* ItemView::firstSelected() const
{
    const QItemSelection selection = rowsOf(*this).selectionModel()->selection();
    const auto first = std::min_element(selection.begin(), selection.end(),
        [](const QItemSelectionRange& a, const QItemSelectionRange& b) { return a.top() < b.top(); });
    return first == selection.end() ? nullptr : &itemsOf(*this).itemOf(first->topLeft());
}

void ItemView::select(Item& item)
{
    const QModelIndex index = itemsOf(*this).indexOf(item);
    // Going on with an invalid index could clear the selection and put nothing in its place.
    if (!index.isValid())
        return;
    const std::shared_ptr<View> self = shared<View>(); // the selection is told, which may end the window
    // Whoever is told may remove the item; this keeps it alive for the scrolling below.
    const std::shared_ptr<Item> held = item.shared_from_this();
    rowsOf(*this).selectionModel()->setCurrentIndex(
        index, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    scrollTo(*held);
}

void ItemView::selectRows(int first, int last)
{
    // selectAll on an empty list arrives as 0 to -1 and ends here. A view with single selection
    // keeps what it has.
    if (first > last || columns().empty() || rowsOf(*this).selectionMode() != QTreeView::ExtendedSelection)
        return;
    const ItemModel& model = itemsOf(*this);
    rowsOf(*this).selectionModel()->select(QItemSelection(model.index(first, 0, {}), model.index(last, 0, {})),
        QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

void ItemView::selectAll()
{
    selectRows(0, int(items().size()) - 1);
}

void ItemView::deselectAll()
{
    if (!rowsOf(*this).alwaysSelected)
        rowsOf(*this).selectionModel()->clearSelection();
}

void ItemView::endDrag()
{
    rowsOf(*this).endDrag();
}

void ItemView::frame(Item* item)
{
    rowsOf(*this).frame(item);
}

// True means that the key has been used. What a subclass's didAskForMenu answers is passed on as
// it is.
bool ItemView::keyDown(const Event& event)
{
    if (event.keyCode == kKeyMenu || (event.keyCode == kKeyF10 && event.modifiers & kShift))
        return didAskForMenu();
    if (event.keyCode == kFunctionKeys[1]) {
        // Its result doesn't matter: it only makes sure that the row the keyboard stands on can be
        // edited when none is selected.
        selectCurrent();
        return editSelected();
    }
    const int step = event.keyCode == kKeyUp ? -1 : event.keyCode == kKeyDown ? 1 : 0;
    // Alt has to be the only modifier; with Shift as well, the key is left unused.
    if (step && event.modifiers == kAlt)
        return moveSelected(step);
    if (step && !event.modifiers && selectCurrent())
        return true;
    // Escape is taken only during a drag, and is otherwise free for other uses.
    if (event.keyCode != kKeyEscape || !rowsOf(*this).isDragging())
        return false;
    endDrag();
    return true;
}

// The keyboard stands on a row before any is selected: the first key takes this one, not the next.
bool ItemView::selectCurrent()
{
    const QModelIndex current = rowsOf(*this).currentIndex();
    if (selectedCount() > 0 || !current.isValid())
        return false;
    select(itemsOf(*this).itemOf(current));
    return true;
}

bool ItemView::moveSelected(int step)
{
    const std::vector<std::shared_ptr<Item>> selected = selectedItems();
    if (selected.empty() || !canDrag() || rowsOf(*this).rootIsDecorated()) // a tree sorts its rows
        return false;
    // The result is the row to drop before, hence the 2 downwards. With rows 2 and 3 of five
    // selected, up gives 1, and down gives 5, the end of the list. From the last row, down gives
    // 6, which is refused below.
    const int row = step < 0 ? selected.front()->row() - 1 : selected.back()->row() + 2;
    if (row >= 0 && row <= int(items().size()))
        didDropBefore(*selected[0], row);
    // A move that the edge of the list prevents still uses up the key.
    return true;
}

// By F2. Qt takes the column that was clicked last, which may not be one to edit.
bool ItemView::editSelected()
{
    Item* const item = firstSelected();
    for (int column = 0; item && column < int(columns().size()); column++)
        if (canEdit(column)) {
            edit(*item, column);
            return true;
        }
    return false;
}

Point ItemView::menuLocation() const
{
    const Event* const event = Application::shared().currentEvent();
    if (!event || event->type != EventType::KeyDown || !window())
        return Application::shared().mouseLocation();
    const Rect room = roomForRows();
    const Item* const item = firstSelected();
    // With nothing selected, an empty rectangle at the top left corner puts the menu there.
    const Rect row = item ? cellRect(*item, 0) : Rect{room.x, room.y, 0, 0};
    // Keeps the menu at the rows even when the selected one is scrolled out: in a room from 20 to
    // 220, a row ending at 300 gives 220, one ending at -40 gives 20.
    const Point below = {std::max(row.x, room.x), std::clamp(row.bottom(), room.y, room.bottom())};
    return window()->toScreen(toWindow(below));
}

// A click on a selected row leaves the selection alone, so that the menu serves all of it. Another
// row is selected alone first, and a click beside the rows deselects.
bool ItemView::rightMouseDown(const Event& event)
{
    const Point point = fromWindow(event.location);
    if (!roomForRows().contains(point))
        return false;
    Item* const item = itemAt(point);
    if (!item)
        deselectAll();
    else if (!rowsOf(*this).selectionModel()->isSelected(itemsOf(*this).indexOf(*item)))
        select(*item);
    return didAskForMenu();
}

void ItemView::frameDidChange()
{
    // The widget measures by its own scale, such as the thickness of its lines: 2 at a scale of 1,
    // 3 at 1.5.
    rowsOf(*this).setScale(scale());
}

} // namespace platform

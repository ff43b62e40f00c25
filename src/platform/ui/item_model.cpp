/*
 * Keeps a tree of shared items under a hidden root and shows it to Qt's views as an item model.
 * Parents hold their children by shared pointers, children point back bare, and an index carries
 * the bare address of its item. Changes to the tree go through the model, which puts them between
 * the signals Qt demands. Each parent also remembers how many of its rows have a number that holds
 * (m_numbered) and whether they are in name order (m_sorted), so numbering and sorting are done
 * when needed. Reordering runs through changeOrder, which leads Qt's persistent indexes to the new
 * rows.
 */
#include "platform/ui/item_model_qt.h"

#include <QCollator>
#include <algorithm>

namespace platform {

namespace {

// As people count: "Track 2" comes before "Track 10", and capitals make no difference.
const QCollator& nameOrder()
{
    // Made at the first call and kept, so a default locale set later changes nothing. m_sorted
    // relies on an order that stays the same.
    static const QCollator order = [] {
        // The "C" locale knows only the order of bytes.
        QCollator made(QLocale().language() == QLocale::C ? QLocale(QLocale::English) : QLocale());
        made.setNumericMode(true);
        made.setCaseSensitivity(Qt::CaseInsensitive);
        return made;
    }();
    return order;
}

QString toQt(const std::string& text)
{
    return QString::fromStdString(text);
}

int sizeOfBranch(const Item& item)
{
    // The item counts itself: a leaf gives 1, a folder with two leaves 3.
    int size = 1;
    for (const std::shared_ptr<Item>& child : item.children())
        size += sizeOfBranch(*child);
    return size;
}

// Sorting compares each text many times, so the work for it is done once.
void sortRows(Item::Rows& rows, int column, Qt::SortOrder order)
{
    using Row = std::pair<QCollatorSortKey, std::shared_ptr<Item>>;
    std::vector<Row> keyed;
    keyed.reserve(rows.size());
    for (std::shared_ptr<Item>& row : rows)
        keyed.emplace_back(nameOrder().sortKey(toQt(row->text(column))), row);
    // Descending swaps the operands instead of negating the result, so equal texts are still "not
    // less" both ways and keep their present order.
    std::stable_sort(keyed.begin(), keyed.end(), [order](const Row& a, const Row& b) {
        return order == Qt::AscendingOrder ? a.first < b.first : b.first < a.first;
    });
    std::transform(keyed.begin(), keyed.end(), rows.begin(), [](Row& row) { return std::move(row.second); });
}

} // namespace

Item::Item(std::vector<std::string> texts, int image, void* item_data)
    : data(item_data), m_texts(std::move(texts)), m_image(image)
{
}

Item::~Item()
{
    for (const std::shared_ptr<Item>& child : children())
        child->m_parent = nullptr; // somebody else may still hold it
}

const Item::Rows& Item::children() const
{
    // A leaf has no list of its own. Leaves share this empty one, so callers needn't test for
    // null.
    static const Rows none;
    return m_children ? *m_children : none;
}

Item::Rows& Item::rowsToChange()
{
    if (!m_children)
        m_children = std::make_unique<Rows>();
    return *m_children;
}

const std::string& Item::text(int column) const
{
    // An item may hold fewer texts than there are columns. The missing ones read as empty.
    static const std::string kNone;
    return column >= 0 && size_t(column) < m_texts.size() ? m_texts[column] : kNone;
}

Item* Item::parent() const
{
    // The root stays hidden: a first-level item has no parent here, just like a removed one.
    return m_parent && !m_parent->m_is_root ? m_parent : nullptr;
}

int Item::row() const
{
    if (!m_parent)
        return -1;
    const auto& rows = m_parent->children();
    int& numbered = m_parent->m_numbered;
    // Only numbers below m_numbered can hold, and even such an item may carry an old one. With A,
    // B, C numbered, X inserted at 1 lowers m_numbered to 1 while B still says 1. Asking for B
    // then numbers X as 1 and B as 2. The loop ends because an item with a parent is in that
    // parent's list.
    if (m_row < numbered && rows[m_row].get() == this)
        return m_row;
    // Rows have moved since: number them as far as this one, no further, for more may be about to go.
    do
        rows[numbered]->m_row = numbered;
    while (rows[numbered++].get() != this);
    return m_row;
}

ItemModel::ItemModel() : m_root(makeRoot()) {}

std::shared_ptr<Item> ItemModel::makeRoot()
{
    auto root = std::make_shared<Item>(std::vector<std::string>(), -1, nullptr);
    root->m_is_root = true;
    return root;
}

QModelIndex ItemModel::indexOf(const Item& item, int column) const
{
    const int row = item.row();
    // The index doesn't keep the item alive, so it must not be used after the item is gone.
    return row < 0 ? QModelIndex() : createIndex(row, column, &item);
}

Item& ItemModel::itemOf(const QModelIndex& index) const
{
    return index.isValid() ? *static_cast<Item*>(index.internalPointer()) : *m_root;
}

void ItemModel::setColumns(std::vector<ItemColumn> shown)
{
    beginResetModel();
    columns = std::move(shown);
    endResetModel();
}

Item& ItemModel::insert(Item& parent, int row, std::shared_ptr<Item> item)
{
    Item& inserted = *item;
    // Qt must hear of it before the list changes. For the root the index is invalid, which is Qt's
    // way to name the top level.
    beginInsertRows(indexOf(parent), row, row);
    // A single row is in order by itself. Among others the caller chose the place, so nothing is
    // known; insertSorted sets this again afterwards.
    parent.m_sorted = parent.children().empty();
    Item::Rows& rows = parent.rowsToChange();
    rows.insert(rows.begin() + row, std::move(item));
    // Rows from here on have moved by one; the numbers before them still hold.
    parent.m_numbered = std::min(parent.m_numbered, row);
    inserted.m_parent = &parent;
    ++m_count;
    endInsertRows();
    return inserted;
}

Item& ItemModel::insertSorted(Item& parent, std::shared_ptr<Item> item)
{
    Item::Rows& rows = parent.rowsToChange();
    // The search below needs rows in order. The numbers are reset inside the change, because
    // changeOrder asks for the new rows right after it.
    if (!parent.m_sorted)
        changeOrder([&] {
            sortRows(rows, 0, Qt::AscendingOrder);
            parent.m_numbered = 0;
        });
    const QString name = toQt(item->text());
    const auto comes_before = [](const QString& added, const auto& row) {
        return nameOrder().compare(added, toQt(row->text())) < 0;
    };
    // Most come in their order.
    const bool is_last = rows.empty() || !comes_before(name, rows.back());
    // An equal name goes after those already there. "Track 2" added to "Track 1" and "Track 10"
    // isn't last, and the search gives row 1.
    const auto place = is_last ? rows.end() : std::upper_bound(rows.begin(), rows.end(), name, comes_before);
    Item& inserted = insert(parent, int(place - rows.begin()), std::move(item));
    parent.m_sorted = true;
    return inserted;
}

void ItemModel::remove(Item& item)
{
    const int row = item.row();
    // The root and items already removed have no row, so removing twice does nothing.
    if (row < 0)
        return;
    Item& parent = *item.m_parent;
    m_count -= sizeOfBranch(item);
    beginRemoveRows(indexOf(parent), row, row);
    Item::Rows& rows = parent.rowsToChange();
    // The list may have held the last pointer. This one keeps the item alive until Qt has been
    // told, and its parent is cleared before that, so it already counts as removed.
    const std::shared_ptr<Item> held = std::move(rows[row]);
    rows.erase(rows.begin() + row);
    parent.m_numbered = std::min(parent.m_numbered, row);
    held->m_parent = nullptr;
    endRemoveRows();
}

void ItemModel::removeAll()
{
    beginResetModel();
    // The old root's destructor cuts its children loose, so items held elsewhere report no row.
    // References to the old root must be fetched again.
    m_root = makeRoot();
    m_count = 0;
    endResetModel();
}

void ItemModel::setText(Item& item, int column, const std::string& text)
{
    if (item.text(column) == text)
        return;
    if (size_t(column) >= item.m_texts.size())
        item.m_texts.resize(column + 1);
    item.m_texts[column] = text;
    // A new name may be out of place, so order is certain only for a lone child. The row stays
    // where it is until the next sort.
    if (column == 0 && item.m_parent)
        item.m_parent->m_sorted = item.m_parent->children().size() == 1;
    changed(item, column);
}

void ItemModel::setImage(Item& item, int image)
{
    item.m_image = image;
    changed(item, 0);
}

void ItemModel::setChecked(Item& item, bool checked)
{
    item.m_checked = checked;
    // Doesn't call didCheck: that is for boxes the user ticks, which come through setData.
    changed(item, 0);
}

void ItemModel::changed(const Item& item, int column)
{
    const QModelIndex index = indexOf(item, column);
    // Removed items have no index, and an item may hold texts for columns that aren't shown.
    if (index.isValid() && column < columnCount())
        emit dataChanged(index, index);
}

void ItemModel::sort(int column, Qt::SortOrder order)
{
    // Qt passes -1 when no header section is chosen: the rows stay as they are.
    if (column < 0)
        return;
    changeOrder([&] {
        sortRows(m_root->rowsToChange(), column, order);
        m_root->m_numbered = 0;
        m_root->m_sorted = column == 0 && order == Qt::AscendingOrder;
    });
}

void ItemModel::sortByName()
{
    // A level in order isn't sorted again but is still walked through, because deeper ones may be
    // out of order.
    const std::function<void(Item&)> sort_branch = [&](Item& item) {
        if (!item.m_sorted)
            sortRows(item.rowsToChange(), 0, Qt::AscendingOrder);
        item.m_sorted = true;
        item.m_numbered = 0;
        for (const std::shared_ptr<Item>& child : item.children())
            sort_branch(*child);
    };
    changeOrder([&] { sort_branch(*m_root); });
}

void ItemModel::changeOrder(const std::function<void()>& change)
{
    emit layoutAboutToBeChanged();
    // Taken after the signal, since views may make persistent indexes in answer to it. Their rows
    // are out of date after the change, but the item inside still leads to the new one: an item
    // that went from row 5 to 2 gets an index with 2.
    const QModelIndexList before = persistentIndexList();
    change();
    QModelIndexList after;
    after.reserve(before.size());
    for (const QModelIndex& index : before)
        after.append(indexOf(itemOf(index), index.column()));
    changePersistentIndexList(before, after);
    emit layoutChanged();
}

QModelIndex ItemModel::index(int row, int column, const QModelIndex& parent) const
{
    const auto& rows = itemOf(parent).children();
    if (row < 0 || size_t(row) >= rows.size() || column < 0 || column >= columnCount())
        return {};
    return createIndex(row, column, rows[row].get());
}

QModelIndex ItemModel::parent(const QModelIndex& index) const
{
    const Item* const parent = index.isValid() ? itemOf(index).m_parent : nullptr;
    // A first-level item gives the root here, and the root has no row, so the result is invalid as
    // Qt expects.
    return parent ? indexOf(*parent) : QModelIndex();
}

int ItemModel::rowCount(const QModelIndex& parent) const
{
    // By Qt's custom only the first column has children.
    return parent.column() > 0 ? 0 : int(itemOf(parent).children().size());
}

int ItemModel::columnCount(const QModelIndex&) const
{
    return int(columns.size());
}

QVariant ItemModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid())
        return {};
    const Item& item = itemOf(index);
    const bool is_first = index.column() == 0;
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return toQt(item.text(index.column()));
    case Qt::DecorationRole:
        if (is_first && item.image() >= 0 && size_t(item.image()) < images.size())
            return images[item.image()];
        return {};
    case Qt::CheckStateRole:
        return is_first && hasCheckBoxes ? QVariant(item.isChecked() ? Qt::Checked : Qt::Unchecked) : QVariant();
    case Qt::TextAlignmentRole:
        return headerData(index.column(), Qt::Horizontal, role);
    default:
        return {};
    }
}

bool ItemModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (!index.isValid() || role != Qt::CheckStateRole)
        return false;
    // didCheck may remove the item, so it is held until the call is over.
    const std::shared_ptr<Item> item = itemOf(index).shared_from_this();
    setChecked(*item, value.toInt() == Qt::Checked);
    didCheck(*item);
    return true;
}

QVariant ItemModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || section < 0 || section >= columnCount())
        return {};
    const ItemColumn& column = columns[section];
    if (role == Qt::DisplayRole)
        return toQt(column.title);
    if (role != Qt::TextAlignmentRole)
        return {};
    const Qt::AlignmentFlag horizontal = column.alignment == Alignment::Left    ? Qt::AlignLeft
                                         : column.alignment == Alignment::Right ? Qt::AlignRight
                                                                                : Qt::AlignHCenter;
    return int(horizontal | Qt::AlignVCenter);
}

Qt::ItemFlags ItemModel::flags(const QModelIndex& index) const
{
    if (!index.isValid())
        return {};
    Qt::ItemFlags flags = Qt::ItemIsSelectable | Qt::ItemIsEnabled;
    flags.setFlag(Qt::ItemIsUserCheckable, hasCheckBoxes && index.column() == 0);
    // Both the whole view and the column must allow editing.
    flags.setFlag(Qt::ItemIsEditable, isEditable && columns[index.column()].isEditable);
    return flags;
}

} // namespace platform

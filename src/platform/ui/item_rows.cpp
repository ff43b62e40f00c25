/*
 * Shows the rows of an ItemView in a Qt tree view, as a flat list with columns or as a tree with
 * one column fitted to its names. Sizes are kept in points and turned into pixels with m_scale;
 * what the user does is reported to m_view. Layouts that Qt starts from its timer may be put off
 * while rows keep coming, and the debt (m_owes_layout) is paid before events of the viewport and
 * keys are handled. Dragging is done here without Qt's own: a press prepares m_drag, a long enough
 * move starts it, a timer scrolls, and the release drops.
 */
#include "platform/ui/item_rows_qt.h"

#include "platform/graphics/picture_qt.h"
#include "platform/ui/application.h"
#include "platform/ui/desktop_style_qt.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window.h"

#include <QAccessible>
#include <QApplication>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <algorithm>
#include <cmath>

namespace platform {

namespace {

constexpr double kRowHeight = 24; // points
constexpr double kIconSize = 16;
constexpr double kTextMargin = 6; // left and right of a text
constexpr double kTreeTextMargin = 3;
constexpr int kDragInterval = 40; // milliseconds between steps of scrolling
constexpr int kOpenFolderAfter = 700;
constexpr int kScrollAfter = 500;

} // namespace

// Gives the texts more room than the desktop's style does.
class ItemRows::Style : public DesktopStyle {
public:
    // In pixels; setScale keeps it up to date.
    int textMargin = 0;

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override
    {
        // Item views put this margin left and right of a text. For a list at scale 1 the margin is
        // 6, so 5 is returned and Qt makes it 6 again.
        if (metric == PM_FocusFrameHMargin)
            return textMargin - 1; // Qt adds one
        return metric == PM_HeaderMargin ? textMargin : DesktopStyle::pixelMetric(metric, option, widget);
    }
};

// Measures and paints the cells, and passes editing on to the view. Its parent must be the
// ItemRows, because the methods cast parent() to reach the items and the view.
class ItemRows::Delegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    int rowHeight = 0;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QSize size = QStyledItemDelegate::sizeHint(option, index);
        // The row height is a least one: with 24 set, a font that needs 30 still gets 30.
        return {size.width(), std::max(size.height(), rowHeight)};
    }

    // Qt asks for an editor when the user wants to edit. The view has its own, which works like all its text fields.
    QWidget* createEditor(QWidget*, const QStyleOptionViewItem&, const QModelIndex& index) const override
    {
        const ItemRows& rows = *static_cast<const ItemRows*>(parent());
        if (!rows.m_view.isEditing()) // a key may have been faster than the second click on a row
            rows.m_view.edit(rows.items.itemOf(index), index.column());
        // Null tells Qt that there is no editor for it to place or close.
        return nullptr;
    }

    QRect textRect(QStyleOptionViewItem option, const QModelIndex& index) const
    {
        // Fills in text, icon and check box, on which the place of the text depends. The option is
        // a copy, so the caller's stays as it was.
        initStyleOption(&option, index);
        return option.widget->style()->subElementRect(QStyle::SE_ItemViewItemText, &option, option.widget);
    }

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        // The selection shows well enough where the keyboard is.
        if (option->state & QStyle::State_Selected)
            option->state &= ~QStyle::State_HasFocus;
        const ItemModel& items = static_cast<const ItemRows*>(parent())->items;
        const Item& item = items.itemOf(index);
        const auto open = items.openImages.find(item.image());
        // The picture for open folders is found by the number of the normal one. Without an entry,
        // or without children, the normal one stays.
        if (option->state & QStyle::State_Open && !item.children().empty() && open != items.openImages.end())
            option->icon = open->second;
    }
};

ItemRows::ItemRows(ItemView& view, const ItemView::Options& options)
    : items(*new ItemModel)
    , alwaysSelected(options.alwaysSelected)
    , m_view(view)
    , m_style(new Style)
    , m_is_tree(options.isTree)
{
    // Model and style were made with new. As children of this object they are deleted along with
    // it.
    items.setParent(this);
    m_style->setParent(this);
    setStyle(m_style);
    header()->setStyle(m_style);
    setModel(&items);
    setItemDelegate(new Delegate(this));
    // Qt then measures one row and takes its height for the others, which keeps long lists fast.
    // Rows of different heights would be drawn wrongly.
    setUniformRowHeights(true);
    setTextElideMode(Qt::ElideMiddle); // the end of a path tells most
    setRootIsDecorated(m_is_tree);
    setItemsExpandable(m_is_tree);
    setHeaderHidden(m_is_tree);
    setSelectionMode(options.singleSelection || m_is_tree ? SingleSelection : ExtendedSelection);
    setEditTriggers(SelectedClicked | EditKeyPressed);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollMode(ScrollPerPixel);
    if (!options.horizontalScroller)
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    header()->setSectionsMovable(false);
    header()->setHighlightSections(false);
    // The header's viewport gets the mouse, so eventFilter learns there when the user may be
    // moving an edge.
    header()->viewport()->installEventFilter(this);
    if (options.sortsByHeader) {
        header()->setSortIndicator(-1, Qt::AscendingOrder); // as they come, until the user chooses
        // This sorts at once by the indicator's section, so that must be -1 already; the model
        // ignores a sort by -1.
        setSortingEnabled(true);
    }
    connect(this, &QTreeView::expanded, this, [this] { fitTree(); });
    connect(this, &QTreeView::collapsed, this, [this](const QModelIndex& folder) {
        // With nothing selected there is nothing to bring back into sight.
        if (!selectionModel()->isSelected(currentIndex()))
            return;
        // What is selected could be deleted unseen.
        for (QModelIndex above = currentIndex().parent(); above.isValid(); above = above.parent())
            if (above == folder)
                return m_view.select(items.itemOf(folder));
    });
    connect(header(), &QHeaderView::sectionResized, this, [this](int column, int, int width) {
        const int least = int(std::lround(items.columns[column].minimumWidth * m_scale));
        // Only the user's dragging is held to the minimum. With a minimum of 50 at scale 1.5, an
        // edge dragged to 60 goes back to 75. Resizing sends this signal again, but then the width
        // is no longer too small.
        if (m_moves_edge && width < least)
            header()->resizeSection(column, least);
    });
    connect(this, &QTreeView::doubleClicked, this, [this](const QModelIndex& index) {
        // Afterwards, because a window may open: until Qt is done with both clicks, the first one begins to edit.
        const std::shared_ptr<Item> item = items.itemOf(index).shared_from_this();
        // -1 means that nothing is edited afterwards: in trees, and in cells that can't be edited.
        const int column = !m_is_tree && index.flags().testFlag(Qt::ItemIsEditable) ? index.column() : -1;
        const auto handle = [this, item, column] {
            const Window* const window = m_view.window();
            if (!window || !Application::shared().takesInput(*window))
                return; // the double click before has opened another one
            // The item may have been removed while the call waited. Editing begins only if the
            // view made no use of the double click.
            if (item->row() >= 0 && !m_view.didDoubleClick(*item) && column >= 0)
                m_view.edit(*item, column);
        };
        QMetaObject::invokeMethod(this, handle, Qt::QueuedConnection);
    });
    setScale(1);
    // From zero on, changes of the selection are reported to the view. This comes last, when
    // model, columns and sizes are set up.
    m_silent = 0;
}

void ItemRows::setScale(double scale)
{
    if (scale == m_scale)
        return;
    m_scale = scale;
    // At scale 1.25 a row of 24 points gets 30 pixels, and an icon of 16 gets 20.
    static_cast<Delegate*>(itemDelegate())->rowHeight = int(kRowHeight * scale);
    m_style->textMargin = int((m_is_tree ? kTreeTextMargin : kTextMargin) * scale);
    setIconSize(QSize(int(kIconSize * scale), int(kIconSize * scale)));
    setIndentation(int(kIconSize * scale));
    placeColumns();
    // The new sizes take effect with the next layout, which Qt starts from its timer.
    scheduleDelayedItemsLayout();
}

void ItemRows::placeColumns()
{
    if (m_is_tree) {
        // The width of a tree's column comes from its names alone. Stretching would undo what
        // fitTree sets.
        header()->setStretchLastSection(false);
        fitTree();
        return;
    }
    const bool any_stretches = std::any_of(
        items.columns.begin(), items.columns.end(), [](const ItemColumn& column) { return column.stretches; });
    // Some column has to fill the room that is left: the last one, if no other was chosen for it.
    header()->setStretchLastSection(!any_stretches);
    header()->setMinimumSectionSize(int(minimumColumnWidth * m_scale));
    for (int i = 0; i < items.columnCount(); ++i) {
        const ItemColumn& column = items.columns[i];
        header()->setSectionResizeMode(i, column.stretches ? QHeaderView::Stretch : QHeaderView::Interactive);
        if (!column.stretches)
            header()->resizeSection(i, int(std::lround(column.width * m_scale)));
    }
}

void ItemRows::keepColumnWidths()
{
    bool changed = false;
    for (int i = 0; i < items.columnCount(); ++i) {
        ItemColumn& column = items.columns[i];
        const int width = header()->sectionSize(i);
        // Such a column takes what is left over, so its width says nothing about the user's wish.
        // The last one shown is known by its right edge, which is the end of the header.
        const bool fills = column.stretches || (header()->stretchLastSection() &&
                                                   header()->length() == header()->sectionPosition(i) + width);
        // Compares rounded pixels, so an untouched column keeps its exact value: 33.3 points at
        // scale 1.5 are shown as 50 pixels, and turning those back would make it 33.33.
        if (isColumnHidden(i) || fills || width == std::lround(column.width * m_scale))
            continue;
        column.width = width / m_scale;
        changed = true;
    }
    if (changed)
        m_view.didResizeColumns();
}

bool ItemRows::eventFilter(QObject* receiver, QEvent* event)
{
    if (receiver == header()->viewport() && event->type() == QEvent::MouseButtonPress)
        m_moves_edge = true; // perhaps
    if (receiver == header()->viewport() && event->type() == QEvent::MouseButtonRelease) {
        m_moves_edge = false;
        // Widths are stored once, when the button is released, and not at each step of the
        // dragging.
        keepColumnWidths();
    }
    return QTreeView::eventFilter(receiver, event);
}

void ItemRows::changeSilently(const std::function<void()>& change)
{
    // Counts instead of switching, so such changes may be nested.
    ++m_silent;
    change();
    // Runs before the count goes down, so the replacement isn't reported either. After a removal
    // the current row is one near the old place; without any, the first row is taken.
    if (alwaysSelected && !selectionModel()->hasSelection() && !items.root().children().empty()) {
        const QModelIndex nearest = currentIndex().isValid() ? currentIndex() : items.index(0, 0, {});
        selectionModel()->setCurrentIndex(nearest, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    }
    --m_silent;
}

void ItemRows::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected)
{
    QTreeView::selectionChanged(selected, deselected);
    if (!m_silent)
        m_view.didChangeSelection();
}

void ItemRows::suspend()
{
    // Calls may be nested: the first one stops the painting, and the last resume starts it again.
    if (m_suspended++ == 0)
        setUpdatesEnabled(false);
}

void ItemRows::resume()
{
    // A resume without a suspend does nothing.
    if (m_suspended == 0 || --m_suspended > 0)
        return;
    setUpdatesEnabled(true);
    layOutNow();
}

// Laying out takes time for every row there is. While rows keep coming it is done now and then only, and before the
// user sees or touches them.
void ItemRows::doItemsLayout()
{
    // Only layouts from Qt's timer are put off; direct calls go through. If the last one took 50
    // milliseconds, the next waits until 1000 have passed since it began, so laying out takes
    // about a twentieth of the time.
    if (m_in_timer && (m_suspended || (m_since_layout.isValid() && m_since_layout.elapsed() < 20 * m_layout_time))) {
        m_owes_layout = true;
        // While suspended no timer is needed, because resume pays the debt.
        if (!m_suspended && !m_layout_timer.isActive())
            m_layout_timer.start(int(20 * m_layout_time), this);
        return;
    }
    m_owes_layout = false;
    m_since_layout.start();
    QTreeView::doItemsLayout();
    fitTree();
    if (!m_silent)
        m_view.placeEditor(); // its row may have moved
    // Includes the fitting and the editor, so the pause follows the whole cost.
    m_layout_time = m_since_layout.elapsed();
}

// The names that are shown can be read to their end by scrolling.
void ItemRows::fitTree(int least)
{
    if (!m_is_tree)
        return;
    // At least as wide as the view, so that a short name leaves no gap.
    int width = std::max(viewport()->width(), least);
    // With the row that the scroll bar covers: without that the bar would go, bring back the row, and come for ever.
    const int bottom = maximumViewportSize().height();
    // Negative once the view is scrolled sideways. Taking it off gives the true indentation: with
    // the column at -40 and a row at -8, that is 32, and a name of 120 needs 152. Only rows in
    // sight are measured.
    const int left = header()->sectionViewportPosition(0);
    for (QModelIndex row = indexAt({left, 0}); row.isValid(); row = indexBelow(row)) {
        const QRect place = visualRect(row);
        if (place.top() >= bottom)
            break;
        width = std::max(width, place.left() - left + sizeHintForIndex(row).width());
    }
    header()->resizeSection(0, width);
}

void ItemRows::layOutNow()
{
    // An event may arrive while Qt's timer is being handled. With the mark still set,
    // doItemsLayout would put the work off once more.
    m_in_timer = false;
    if (m_owes_layout)
        doItemsLayout();
}

void ItemRows::rowsInserted(const QModelIndex& parent, int first, int last)
{
    // The owed layout builds the rows anew, so the tree's own work can be left out now.
    if (m_owes_layout)
        QAbstractItemView::rowsInserted(parent, first, last); // the tree would look for the parent among all rows
    else
        QTreeView::rowsInserted(parent, first, last);
}

void ItemRows::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_layout_timer.timerId()) {
        m_layout_timer.stop();
        layOutNow();
    } else if (event->timerId() == m_drag_timer.timerId()) {
        scrollWhileDragging();
    } else {
        // Qt runs its delayed layouts in here. The mark tells doItemsLayout that this one may
        // wait.
        m_in_timer = true;
        QTreeView::timerEvent(event);
        m_in_timer = false;
    }
}

bool ItemRows::viewportEvent(QEvent* event)
{
    // Painting, mouse and tooltips all ask where rows are, so the layout must be up to date first.
    layOutNow();
    return QTreeView::viewportEvent(event);
}

void ItemRows::focusOutEvent(QFocusEvent* event)
{
    QTreeView::focusOutEvent(event);
    // It comes back from other windows and menus.
    if (event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason &&
        event->reason() != Qt::MenuBarFocusReason)
        m_view.keyboardHasLeft();
}

void ItemRows::keyPressEvent(QKeyEvent* event)
{
    // Arrow keys and searching by name go from row to row and need the layout too.
    layOutNow();
    // Qt would look for a name that begins with what such keys as Delete type.
    const QString text = event->text();
    // Ctrl is let through because its combinations type control characters as well: Ctrl+A, which
    // selects everything, would be lost. Arrow keys have no text and reach Qt anyway. An ignored
    // key goes on to the parent widget.
    if (!text.isEmpty() && !text[0].isPrint() && !(event->modifiers() & Qt::ControlModifier))
        event->ignore();
    else
        QTreeView::keyPressEvent(event);
}

// Qt names the list alone when the keyboard comes to it, and its row only when another one follows. So a screen reader
// took a list with one row for an empty one.
void ItemRows::focusInEvent(QFocusEvent* event)
{
    QTreeView::focusInEvent(event);
    const auto name_row = [this] {
        // Asked when the call runs, not when it is queued: the keyboard may have moved on by then.
        if (!QAccessible::isActive() || !hasFocus() || m_suspended)
            return;
        if (!viewport()->rect().intersects(visualRect(currentIndex())))
            return; // screen magnifiers go where the row is
        const bool scrolls = hasAutoScroll();
        setAutoScroll(false); // who comes back to the window still sees the same rows
        // The current row doesn't change. Called by hand, this makes Qt name it to the screen
        // reader, but it would also scroll to it.
        currentChanged(currentIndex(), {});
        setAutoScroll(scrolls);
    };
    QMetaObject::invokeMethod(this, name_row, Qt::QueuedConnection); // after the list
}

void ItemRows::resizeEvent(QResizeEvent* event)
{
    QTreeView::resizeEvent(event);
    fitTree();
    m_view.placeEditor();
}

void ItemRows::scrollContentsBy(int x, int y)
{
    QTreeView::scrollContentsBy(x, y);
    // Going up or down brings other names into sight, so the column may grow. Moving sideways
    // shows the same rows.
    if (y)
        fitTree(header()->sectionSize(0)); // it doesn't shrink under the user's hands
    m_view.placeEditor();
}

QItemSelectionModel::SelectionFlags ItemRows::selectionCommand(const QModelIndex& index, const QEvent* event) const
{
    const QItemSelectionModel::SelectionFlags command = QTreeView::selectionCommand(index, event);
    // Two ways to end up with nothing selected: a click beside the rows, and Ctrl with a click on
    // the only selected one. With alwaysSelected both leave the selection alone.
    const bool takes_last = !index.isValid() || (command & QItemSelectionModel::Toggle && m_view.selectedCount() == 1 &&
                                                    selectionModel()->isSelected(index));
    return alwaysSelected && takes_last ? QItemSelectionModel::NoUpdate : command;
}

QRect ItemRows::textRect(const QModelIndex& index) const
{
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    option.rect = visualRect(index);
    const int margin = m_style->textMargin;
    // The style's rectangle still includes the margins, so they come off to leave the place of the
    // letters.
    return static_cast<Delegate*>(itemDelegate())->textRect(option, index).adjusted(margin, 0, -margin, 0);
}

Rect ItemRows::toView(const QRect& in_viewport) const
{
    // Rows are measured from the viewport, which may lie below a header. Its place is added before
    // pixels become points.
    return toPoints(in_viewport.translated(viewport()->pos()), m_scale);
}

Item* ItemRows::itemAt(QPoint in_viewport) const
{
    if (in_viewport.y() < 0 || in_viewport.y() >= viewport()->height())
        return nullptr;
    // A row is as wide as the view, its columns may not be.
    const QModelIndex index = indexAt({header()->sectionViewportPosition(0) + 1, in_viewport.y()});
    return index.isValid() ? &items.itemOf(index) : nullptr;
}

Item* ItemRows::itemAt(Point in_view) const
{
    // The way back from toView: y 100 at scale 1.5 is 150, and under a header of 30 pixels that is
    // 120 in the viewport.
    return itemAt(QPoint(int(in_view.x * m_scale), int(in_view.y * m_scale)) - viewport()->pos());
}

void ItemRows::paintEvent(QPaintEvent* event)
{
    QTreeView::paintEvent(event);
    if (items.root().children().empty())
        paintEmpty();
    if (isDragging())
        paintDrag();
    // The framed item may have been removed since; it is still held, but has no row.
    if (m_framed && m_framed->row() >= 0) {
        QPainter painter(viewport());
        paintFrame(painter, *m_framed);
    }
}

void ItemRows::paintEmpty()
{
    const QRect room = viewport()->rect().adjusted(int(16 * m_scale), 0, -int(16 * m_scale), 0);
    const QSize size = emptyPicture.isEmpty()
                           ? QSize()
                           : QSize(int(emptyPicture.size().width * m_scale), int(emptyPicture.size().height * m_scale));
    const int gap = emptyPicture.isEmpty() ? 0 : int(12 * m_scale);
    QPainter painter(viewport());
    const QRect text = painter.boundingRect(room, Qt::AlignHCenter | Qt::TextWordWrap, emptyText);
    // In a room of 300 with a picture of 64, a gap of 12 and a text of 20, this gives 102, and the
    // text begins at 178. A negative result means that they don't fit together, and the picture is
    // left out.
    int top = (room.height() - size.height() - gap - text.height()) / 2;
    if (!emptyPicture.isEmpty() && top >= 0) {
        painter.drawImage(room.center().x() - size.width() / 2, top, toImage(emptyPicture, size));
        top += size.height() + gap;
    } else {
        top = (room.height() - text.height()) / 2; // there is room for the text alone
    }
    QColor color = palette().color(QPalette::Text);
    color.setAlphaF(0.7);
    painter.setPen(color);
    // A text taller than the room starts at the top, so its beginning can be read.
    painter.drawText(room.adjusted(0, std::max(0, top), 0, 0), Qt::AlignHCenter | Qt::TextWordWrap, emptyText);
}

void ItemRows::mousePressEvent(QMouseEvent* event)
{
    endDrag();
    const QPoint at = event->position().toPoint();
    // Beside the names of a tree people begin a frame round several rows, as in file managers. That moves nothing.
    const bool is_on_name = !m_is_tree || m_view.itemNamedAt(toView(QRect(at, QSize())).origin());
    const bool may_drag = event->button() == Qt::LeftButton && m_view.canDrag() && is_on_name;
    const QModelIndex index = may_drag ? indexAt(at) : QModelIndex();
    // Held from before Qt handles the press, since a change of selection can lead to the item's
    // removal.
    const std::shared_ptr<Item> item = index.isValid() ? items.itemOf(index).shared_from_this() : nullptr;
    QTreeView::mousePressEvent(event);
    // Asked after Qt has handled the press, because a click with Ctrl may just have deselected the
    // row. So far the drag is only possible; it begins with enough movement.
    if (item && item->row() >= 0 && selectionModel()->isSelected(items.indexOf(*item))) {
        m_drag.emplace();
        m_drag->item = item;
        m_drag->from = at;
    }
}

void ItemRows::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_drag) {
        // Without a prepared drag, Qt may extend the selection. With one it doesn't see the
        // movement, so the selection stays.
        QTreeView::mouseMoveEvent(event);
        return;
    }
    const QPoint at = event->position().toPoint();
    // A hand that shakes while clicking must not move rows. A distance of 10 at scale 1.5 needs 15
    // pixels.
    if (!m_drag->moves && (at - m_drag->from).manhattanLength() >= QApplication::startDragDistance() * m_scale)
        beginDrag();
    if (isDragging())
        dragTo(at);
}

void ItemRows::mouseReleaseEvent(QMouseEvent* event)
{
    if (isDragging()) {
        m_drag->to = event->position().toPoint();
        drop();
        // Qt doesn't get this release, or it could take it for a click on a selected row and begin
        // to edit.
        return;
    }
    m_drag.reset();
    QTreeView::mouseReleaseEvent(event);
}

void ItemRows::beginDrag()
{
    m_drag->moves = true;
    const QModelIndex index = items.indexOf(*m_drag->item);
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    // Placed at the origin, so the row fills the picture from its corner wherever it is in the
    // list.
    option.rect = QRect(QPoint(), itemDelegate()->sizeHint(option, index));
    option.state |= QStyle::State_Selected;
    m_drag->picture = QPixmap(option.rect.size());
    QPainter painter(&m_drag->picture);
    itemDelegate()->paint(&painter, option, index);
    // Needed because scrolling and opening must go on while the mouse rests and sends no events.
    m_drag_timer.start(kDragInterval, this);
    m_view.didBeginDrag();
}

void ItemRows::dragTo(QPoint point)
{
    m_drag->to = point;
    // The clock starts anew only with another item, so it tells how long the pointer has stayed on
    // this one.
    if (Item* const over = itemAt(point); over != m_drag->over) {
        m_drag->over = over;
        m_drag->overSince.start();
    }
    viewport()->update();
    m_view.didDragTo(toView(QRect(point, QSize())).origin());
}

void ItemRows::scrollWhileDragging()
{
    const int height = viewport()->height();
    const int edge = int(kRowHeight / 2 * m_scale); // whoever aims at the middle of a row means that one
    const int y = m_drag->to.y();
    // Negative near the top, positive near the bottom, else 0. With a height of 300 and an edge of
    // 12, y 5 gives -7 and y 295 gives 7.
    const int beyond = y < edge ? y - edge : y > height - edge ? y - height + edge : 0;
    if (!beyond)
        m_drag->atEdgeSince.invalidate();
    else if (!m_drag->atEdgeSince.isValid())
        m_drag->atEdgeSince.start();
    // So does whoever lets go at once.
    if (beyond && m_drag->atEdgeSince.hasExpired(kScrollAfter)) {
        // The further out, the faster, up to half a row at each step of the timer.
        verticalScrollBar()->setValue(verticalScrollBar()->value() + std::clamp(beyond, -edge, edge));
        viewport()->update();
    }
    // Scrolling moves rows under a resting pointer, so the item noted last may no longer be there.
    // It is used only if it is the one found now.
    if (m_is_tree && m_drag->over == itemAt(m_drag->to) && m_drag->over &&
        m_drag->overSince.hasExpired(kOpenFolderAfter))
        expand(items.indexOf(*m_drag->over));
}

void ItemRows::endDrag()
{
    // The timer goes first: its handler uses m_drag without asking whether there is one.
    m_drag_timer.stop();
    m_drag.reset();
    viewport()->update();
}

void ItemRows::frame(Item* item)
{
    if (item == m_framed.get())
        return;
    // Shared, so that painting can still ask the item for its row after it was removed.
    m_framed = item ? item->shared_from_this() : nullptr;
    viewport()->update();
}

void ItemRows::drop()
{
    // A copy, because endDrag clears the original. The row and the target are worked out before
    // that, since rowForDrop reads m_drag.
    const Drag drag = *m_drag;
    const bool counts = isInReach(drag.to);
    const int row = rowForDrop();
    Item* const target = itemAt(drag.to);
    endDrag();
    // The dragged item may have been removed on the way.
    if (counts && drag.item->row() >= 0) {
        if (m_is_tree) {
            if (target && target != drag.item.get())
                m_view.didDropOn(*drag.item, *target);
        } else if (row != drag.item->row() && row != drag.item->row() + 1) { // else it stays where it is
            // Rows are counted with the dragged item still in place. For an item in row 3, both 3
            // and 4 mean no move.
            m_view.didDropBefore(*drag.item, row);
        }
    }
    // Told in any case, also when nothing was dropped, so each didBeginDrag that reaches a release
    // gets its end.
    m_view.didEndDrag(toView(QRect(drag.to, QSize())).origin());
}

// Above and below a list its first and its last place can be reached, also when the rows fill it.
bool ItemRows::isInReach(QPoint point) const
{
    // At scale 1 that is 48 pixels above and below. In a tree an item must be hit, so there is no
    // such margin.
    const int beyond = m_is_tree ? 0 : int(2 * kRowHeight * m_scale);
    return viewport()->rect().adjusted(0, -beyond, 0, beyond).contains(point);
}

int ItemRows::rowForDrop() const
{
    const int last_line = viewport()->height() - 1;
    const QRect last_row = visualRect(items.index(int(items.root().children().size()) - 1, 0, {}));
    // Below the view means "after the last" only if at least half of the last row is in sight.
    // Otherwise the point is moved to the nearest line: of 20 rows with the first ten shown, it
    // gives 9, and once scrolled to the end, 20.
    const bool is_below_all = m_drag->to.y() > last_line && last_row.center().y() <= last_line;
    const Item* const under =
        is_below_all ? nullptr : itemAt(QPoint(m_drag->to.x(), std::clamp(m_drag->to.y(), 0, last_line)));
    return under ? under->row() : int(items.root().children().size());
}

void ItemRows::paintFrame(QPainter& painter, const Item& item)
{
    const QRect row = visualRect(items.indexOf(item));
    if (!row.isValid())
        return; // its folder is closed
    const int thickness = lineThickness();
    painter.setPen(QPen(palette().color(QPalette::Highlight), thickness));
    // The pen lies on both sides of the outline, so the rectangle is smaller than the row to keep
    // the frame within it.
    painter.drawRect(row.adjusted(1, 1, -thickness, -thickness));
}

void ItemRows::paintDrag()
{
    QPainter painter(viewport());
    if (m_is_tree) {
        const Item* const target = itemAt(m_drag->to);
        if (target && target != m_drag->item.get())
            paintFrame(painter, *target);
    } else if (isInReach(m_drag->to)) {
        const int row = rowForDrop();
        const int count = int(items.root().children().size());
        // The place after the last row has no rectangle of its own, so the lower edge of the last
        // one is used.
        const QRect beside = visualRect(items.index(std::min(row, count - 1), 0, {}));
        const int y = row < count ? beside.top() : beside.bottom() + 1;
        const int thickness = lineThickness();
        // Half of the line would be cut off at the borders: at y 0 with a thickness of 2 it would
        // start at -1, and is moved to 0.
        const int top = std::clamp(y - thickness / 2, 0, std::max(0, viewport()->height() - thickness));
        painter.fillRect(0, top, viewport()->width(), thickness, palette().color(QPalette::Highlight));
    }
    painter.setOpacity(0.8);
    // Set off from the pointer, so the picture doesn't cover the spot that is aimed at.
    painter.drawPixmap(m_drag->to + QPoint(int(12 * m_scale), int(4 * m_scale)), m_drag->picture);
}

} // namespace platform

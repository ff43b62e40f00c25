#pragma once

// For this folder only.

#include "platform/ui/item_model_qt.h"
#include "platform/ui/view_qt.h"

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QPersistentModelIndex>
#include <QPixmap>
#include <QTreeView>
#include <optional>

namespace platform {

// Shows the rows of an item view and lets the user drag them.
class ItemRows : public QTreeView {
public:
    ItemModel& items; // Qt frees it last
    QString emptyText;
    Picture emptyPicture;
    double minimumColumnWidth = 30; // points
    const bool alwaysSelected;

    ItemRows(ItemView& view, const ItemView::Options& options);

    void setScale(double scale);
    void placeColumns();
    // Rows come, go and move without the selection being told.
    void changeSilently(const std::function<void()>& change);
    void sortByName()
    {
        changeSilently([this] { items.sortByName(); });
    }
    void suspend(); // nothing is laid out or drawn until resume
    void resume();
    void layOutNow();
    void endDrag();
    void frame(Item* item);
    bool isDragging() const { return m_drag && m_drag->moves; }
    QRect textRect(const QModelIndex& index) const; // in the viewport
    Rect toView(const QRect& in_viewport) const;
    Rect roomForRows() const { return toView(viewport()->rect()); } // in the view
    Item* itemAt(QPoint in_viewport) const;
    Item* itemAt(Point in_view) const;

protected:
    void doItemsLayout() override;
    void rowsInserted(const QModelIndex& parent, int first, int last) override;
    void timerEvent(QTimerEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int x, int y) override;
    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index, const QEvent* event) const override;
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    class Delegate;
    class Style;

    struct Drag {
        std::shared_ptr<Item> item;
        QPoint from;
        QPoint to;
        QPixmap picture;
        bool moves = false;
        Item* over = nullptr;
        QElapsedTimer overSince;
        QElapsedTimer atEdgeSince; // where the rows scroll; invalid elsewhere
    };

    void keepColumnWidths();
    void fitTree(int least = 0);
    void beginDrag();
    void dragTo(QPoint point);
    void scrollWhileDragging();
    void drop();
    bool isInReach(QPoint point) const;
    int rowForDrop() const;
    int lineThickness() const { return std::max(1, int(2 * m_scale)); }
    void paintEmpty();
    void paintDrag();
    void paintFrame(QPainter& painter, const Item& item);

    ItemView& m_view; // held while it is called, see events.cpp
    Style* const m_style;
    const bool m_is_tree;
    double m_scale = 0;
    int m_silent = 1;          // until all is set up
    bool m_moves_edge = false; // of a column, with the mouse

    int m_suspended = 0;
    bool m_in_timer = false;
    bool m_owes_layout = false;
    QBasicTimer m_layout_timer;
    QElapsedTimer m_since_layout;
    int64_t m_layout_time = 0; // milliseconds

    std::optional<Drag> m_drag; // from the press on
    QBasicTimer m_drag_timer;
    std::shared_ptr<Item> m_framed;
};

inline ItemRows& rowsOf(const ItemView& view)
{
    return static_cast<ItemRows&>(widgetOf(view));
}

inline ItemModel& itemsOf(const ItemView& view)
{
    return rowsOf(view).items;
}

} // namespace platform

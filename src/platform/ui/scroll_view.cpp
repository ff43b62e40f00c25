/*
 * Shows a part of a document view through a Qt scroll area. Setting the document or the scrollers,
 * and each resize, ends in updateRanges(), which decides which scrollers take room and how far
 * they go. The bars themselves hold the scroll position; when one moves, Qt calls
 * scrollContentsBy(), and scrolled() places the subviews before it tells didScroll(). Qt counts in
 * pixels here and the public methods in points, with scale() between them.
 */
#include "platform/ui/scroll_view.h"

#include "platform/ui/screen.h"
#include "platform/ui/view_qt.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QResizeEvent>
#include <QScrollBar>
#include <QStyle>
#include <algorithm>
#include <cmath>

namespace platform {

namespace {

class ScrollArea : public QAbstractScrollArea {
public:
    explicit ScrollArea(ScrollView& view) : m_view(view)
    {
        setFrameShape(NoFrame);
        viewport()->setAutoFillBackground(false); // the window's background shows between the controls
    }

    // Worked out here and not left to Qt's layout, which waits until a window appears.
    void updateRanges()
    {
        const View* const document = m_view.documentView();
        // Without a document the size is -1 by -1, so both ranges end at 0.
        const QSize size = document ? widgetOf(*document).size() : QSize();
        // The room as it would be with no bars, so the outcome doesn't depend on those that show
        // now.
        const QSize room = maximumViewportSize();
        const int thickness = verticalScrollBar()->sizeHint().width();
        bool vertical = m_view.hasVerticalScroller() && size.height() > room.height();
        const bool horizontal =
            m_view.hasHorizontalScroller() && size.width() > room.width() - (vertical ? thickness : 0);
        // A horizontal scroller takes height and may so call for the vertical one. With room for
        // 100 by 100, bars of 15 and a document of 120 by 90, the first test finds 90 low enough,
        // but only 85 are left. A third test isn't needed: horizontal is already true here.
        vertical =
            vertical || (m_view.hasVerticalScroller() && horizontal && size.height() > room.height() - thickness);
        // Set before the ranges: a shorter range can move a bar, and didScroll() may then ask for
        // contentSize().
        m_visible = room - QSize(vertical ? thickness : 0, horizontal ? thickness : 0);
        setRange(*horizontalScrollBar(), size.width(), m_visible.width());
        setRange(*verticalScrollBar(), size.height(), m_visible.height());
    }

    QSize visible() const { return m_visible; }

protected:
    void resizeEvent(QResizeEvent*) override { updateRanges(); }
    void scrollContentsBy(int, int) override { m_view.scrolled(); }

private:
    static void setRange(QScrollBar& bar, int size, int visible)
    {
        // A document of 500 in a room of 200 scrolls from 0 to 300, by 200 for a page and 10 for a
        // step.
        bar.setRange(0, std::max(0, size - visible));
        bar.setPageStep(visible);
        bar.setSingleStep(std::max(1, visible / 20));
    }

    ScrollView& m_view;
    QSize m_visible;
};

// The cast holds because the constructor makes a ScrollArea the native widget.
ScrollArea& areaOf(const ScrollView& view)
{
    return static_cast<ScrollArea&>(widgetOf(view));
}

Qt::ScrollBarPolicy policy(bool shown)
{
    return shown ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff;
}

} // namespace

ScrollView::ScrollView(const Rect& frame, bool horizontal, bool vertical)
    : View(frame, nativePeer(std::make_unique<ScrollArea>(*this)))
{
    peer().container = areaOf(*this).viewport();
    setScrollers(horizontal, vertical);
}

void ScrollView::setDocumentView(std::shared_ptr<View> view)
{
    if (m_document)
        m_document->removeFromSuperview();
    m_document = std::move(view);
    if (m_document)
        addSubview(m_document);
    areaOf(*this).updateRanges();
}

void ScrollView::setScrollers(bool horizontal, bool vertical)
{
    // The policies come first, since updateRanges() reads them through hasHorizontalScroller() and
    // hasVerticalScroller().
    areaOf(*this).setHorizontalScrollBarPolicy(policy(horizontal));
    areaOf(*this).setVerticalScrollBarPolicy(policy(vertical));
    areaOf(*this).updateRanges();
}

void ScrollView::enableScrollers(bool enabled)
{
    areaOf(*this).horizontalScrollBar()->setEnabled(enabled);
    areaOf(*this).verticalScrollBar()->setEnabled(enabled);
}

bool ScrollView::hasHorizontalScroller() const
{
    return areaOf(*this).horizontalScrollBarPolicy() != Qt::ScrollBarAlwaysOff;
}

bool ScrollView::hasVerticalScroller() const
{
    return areaOf(*this).verticalScrollBarPolicy() != Qt::ScrollBarAlwaysOff;
}

bool ScrollView::isHorizontalScrollerShown() const
{
    return hasHorizontalScroller() && areaOf(*this).horizontalScrollBar()->maximum() > 0;
}

bool ScrollView::isVerticalScrollerShown() const
{
    return hasVerticalScroller() && areaOf(*this).verticalScrollBar()->maximum() > 0;
}

double ScrollView::scrollerWidth()
{
    const std::vector<Screen> all = screens();
    return QApplication::style()->pixelMetric(QStyle::PM_ScrollBarExtent) / (all.empty() ? 1 : all.front().scale);
}

Size ScrollView::contentSize() const
{
    // Not the size of the viewport, which Qt changes only when it lays out.
    const QSize size = areaOf(*this).visible();
    return {size.width() / scale(), size.height() / scale()};
}

Rect ScrollView::documentVisibleRect() const
{
    const ScrollArea& area = areaOf(*this);
    const Size size = contentSize();
    return {area.horizontalScrollBar()->value() / scale(), area.verticalScrollBar()->value() / scale(), size.width,
        size.height};
}

void ScrollView::scrollTo(Point origin)
{
    // The bars keep the value within their range, so an origin too far out stops at the edge. If
    // both move, scrolled() runs twice.
    areaOf(*this).horizontalScrollBar()->setValue(int(std::lround(origin.x * scale())));
    areaOf(*this).verticalScrollBar()->setValue(int(std::lround(origin.y * scale())));
}

void ScrollView::reveal(const View& view)
{
    // Needs a document to be set.
    const Point origin = m_document->fromWindow(view.toWindow(Point{}));
    const Size size = view.frame().size();
    const Rect visible = documentVisibleRect();
    // With 100 to 150 in sight, something 20 long at 120 leaves the start at 100, at 80 it moves
    // it to 80, and at 140 to 110. What is longer than the room shows its beginning.
    const auto nearest = [](double start, double length, double wanted, double wanted_length) {
        return std::min(wanted, std::max(start, wanted + wanted_length - length));
    };
    scrollTo({nearest(visible.x, visible.width, origin.x, size.width),
        nearest(visible.y, visible.height, origin.y, size.height)});
}

void revealInScrollViews(const View& view)
{
    // Goes from the inside out, so that each outer view measures after the inner ones have
    // scrolled. A document isn't revealed in its own scroll view: if larger than the room, it
    // would jump back to its start.
    for (View* above = view.superview(); above; above = above->superview())
        if (auto* const scroll_view = dynamic_cast<ScrollView*>(above);
            scroll_view && scroll_view->documentView() != &view)
            scroll_view->reveal(view);
}

Point ScrollView::subviewOffset() const
{
    const ScrollArea& area = areaOf(*this);
    const QPoint viewport = area.viewport()->pos();
    // Scrolling down moves the subviews up: a bar at 30 with a scale of 2 gives 15 points less.
    return {(viewport.x() - area.horizontalScrollBar()->value()) / scale(),
        (viewport.y() - area.verticalScrollBar()->value()) / scale()};
}

void ScrollView::subviewDidResize(View&)
{
    areaOf(*this).updateRanges();
}

void ScrollView::scrolled()
{
    placeSubviews();
    didScroll();
}

} // namespace platform

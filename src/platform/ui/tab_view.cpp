/*
 * Shows one of several pages under Qt's tabs. m_pages has one entry for each tab of Qt, in the
 * same order, and m_selected follows Qt's current index; after a change to either, placePages()
 * shows the selected page and hides the others. Selecting another tab goes through currentChanged
 * to tabChanged(), which calls willSelect() and didSelect(). Inserting and removing block that
 * signal and call neither.
 */
#include "platform/ui/tab_view.h"

#include "platform/ui/view_qt.h"

#include <QSignalBlocker>
#include <QStyleOptionTabWidgetFrame>
#include <QTabBar>
#include <QTabWidget>
#include <algorithm>

namespace platform {

namespace {

class Tabs : public QTabWidget {
public:
    explicit Tabs(TabView& view) : m_view(view) {}

    // Asked of the style, because Qt's own layout waits until the tabs appear.
    QRect contents() const
    {
        QStyleOptionTabWidgetFrame option;
        initStyleOption(&option);
        return style()->subElementRect(QStyle::SE_TabWidgetTabContents, &option, this);
    }

protected:
    void resizeEvent(QResizeEvent* event) override
    {
        QTabWidget::resizeEvent(event);
        // The pages aren't in Qt's layout, so they are fitted here.
        m_view.placePages();
    }

private:
    TabView& m_view;
};

Tabs& tabsOf(const TabView& view)
{
    return static_cast<Tabs&>(widgetOf(view));
}

} // namespace

TabView::TabView(const Rect& frame) : Control(frame, nativePeer(std::make_unique<Tabs>(*this)))
{
    tabsOf(*this).tabBar()->setFocusPolicy(Qt::NoFocus);
    QObject::connect(&tabsOf(*this), &QTabWidget::currentChanged, &tabsOf(*this), [this] { tabChanged(); });
}

void TabView::insertTab(int index, const std::string& label, std::shared_ptr<View> page)
{
    index = std::clamp(index, 0, tabCount());
    const QSignalBlocker silent(&tabsOf(*this));
    // Qt's own pages stay empty: ours lie above them.
    tabsOf(*this).insertTab(index, new QWidget, QString::fromStdString(label).replace("&", "&&"));
    // A null page gets an entry too, or the indices would no longer match Qt's.
    m_pages.insert(m_pages.begin() + index, page);
    if (page) {
        // Hidden until placePages() has given it its frame.
        page->setHidden(true);
        addSubview(page);
    }
    m_selected = tabsOf(*this).currentIndex();
    placePages();
}

void TabView::removeTab(int index)
{
    if (index < 0 || index >= tabCount())
        return;
    const QSignalBlocker silent(&tabsOf(*this));
    // Qt's removeTab() doesn't delete the widget. It is fetched first, because afterwards the
    // index means another tab.
    const std::unique_ptr<QWidget> empty(tabsOf(*this).widget(index));
    tabsOf(*this).removeTab(index);
    if (const std::shared_ptr<View> page = m_pages[index])
        page->removeFromSuperview();
    m_pages.erase(m_pages.begin() + index);
    // Qt has chosen another tab if the current one went; -1 when none is left.
    m_selected = tabsOf(*this).currentIndex();
    placePages();
}

int TabView::tabCount() const
{
    return int(m_pages.size());
}

std::string TabView::label(int index) const
{
    // Undoes the doubling in insertTab(), which keeps Qt from taking & as the mark of a shortcut:
    // "R&D" is held as "R&&D".
    return tabsOf(*this).tabText(index).replace("&&", "&").toStdString();
}

View* TabView::page(int index) const
{
    return index >= 0 && index < tabCount() ? m_pages[index].get() : nullptr;
}

void TabView::select(int index)
{
    // Too large an index selects the last tab. Selecting the current one again tells nobody.
    tabsOf(*this).setCurrentIndex(std::min(index, tabCount() - 1));
}

Rect TabView::pageRect() const
{
    return toPoints(tabsOf(*this).contents(), scale()).movedBy({insets().left, insets().top});
}

void TabView::tabChanged()
{
    const std::shared_ptr<View> self = shared<View>(); // what is told here may end the window
    // Qt is already at the new tab here, while m_selected and the pages are still at the old one.
    willSelect();
    m_selected = tabsOf(*this).currentIndex();
    placePages();
    didSelect();
}

void TabView::placePages()
{
    for (int i = 0; i < tabCount(); ++i)
        if (const std::shared_ptr<View> page = m_pages[i]) {
            // Hidden pages keep their old frame until they are selected.
            if (i == m_selected)
                page->setFrame(pageRect());
            page->setHidden(i != m_selected);
        }
}

} // namespace platform

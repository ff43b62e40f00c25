#include "platform/ui/pull_down.h"

#include "platform/ui/view_qt.h"

#include <QAbstractItemView>
#include <QAccessible>
#include <QComboBox>
#include <QWheelEvent>

namespace platform {

namespace {

class PullDownWidget : public QComboBox {
public:
    explicit PullDownWidget(PullDown& view) : m_view(view)
    {
        connect(this, &QComboBox::activated, this, [this] { m_view.didSelect(); });
        // Screen readers say nothing else of what is chosen here.
        connect(this, &QComboBox::currentTextChanged, this, &QWidget::setAccessibleDescription);
    }

    void showPopup() override
    {
        m_view.willOpen(); // may still fill the list
        QComboBox::showPopup();
    }

    void hidePopup() override
    {
        const bool was_open = view()->isVisible();
        QComboBox::hidePopup();
        if (was_open)
            m_view.didClose();
    }

protected:
    // Keys choose in a closed list, too. Screen readers say that only of an entry that has the keyboard.
    void keyPressEvent(QKeyEvent* event) override
    {
        const int before = currentIndex();
        QComboBox::keyPressEvent(event);
        if (!QAccessible::isActive() || currentIndex() == before || !hasFocus() || view()->isVisible())
            return;
        // Screen magnifiers go to its middle, so the hidden list has to be where this is.
        const QRect place = view()->visualRect(model()->index(currentIndex(), modelColumn(), rootModelIndex()));
        QWidget& list = *view()->window();
        list.move(mapToGlobal(rect().center()) - view()->viewport()->mapTo(&list, place.center()));
        QAccessibleEvent entry(view(), QAccessible::Focus);
        entry.setChild(currentIndex());
        QAccessible::updateAccessibility(&entry);
    }

    // Scrolling over a window must not change what was chosen in it.
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }

private:
    PullDown& m_view; // held while it is called, see events.cpp
};

QComboBox& boxOf(const PullDown& view)
{
    return static_cast<QComboBox&>(widgetOf(view));
}

} // namespace

PullDown::PullDown(const Rect& frame) : Control(frame, nativePeer(std::make_unique<PullDownWidget>(*this))) {}

int PullDown::addItem(const std::string& title)
{
    boxOf(*this).addItem(QString::fromStdString(title));
    return itemCount() - 1;
}

void PullDown::removeAllItems()
{
    boxOf(*this).clear();
}

int PullDown::itemCount() const
{
    return boxOf(*this).count();
}

std::string PullDown::itemTitle(int index) const
{
    return boxOf(*this).itemText(index).toStdString();
}

void PullDown::select(int index)
{
    boxOf(*this).setCurrentIndex(index);
}

int PullDown::selectedIndex() const
{
    return boxOf(*this).currentIndex();
}

} // namespace platform

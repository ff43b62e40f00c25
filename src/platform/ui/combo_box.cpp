/*
 * Builds a text field with a list on an editable QComboBox whose line edit is the LineEdit made
 * here. makePeer creates the widget for the base class, and the methods reach it again through
 * boxOf. Rows and choice live in that widget alone, so there is no second list to keep in step. A
 * choice by the user arrives through activated and goes on to didSelect; a call of select does
 * not.
 */
#include "platform/ui/combo_box.h"

#include "platform/ui/picture_icon_qt.h"
#include "platform/ui/text_field_qt.h"
#include "platform/ui/view_qt.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QWheelEvent>

namespace platform {

namespace {

class ComboWidget : public QComboBox {
protected:
    void wheelEvent(QWheelEvent* event) override { event->ignore(); } // scrolling changes no choice
};

std::unique_ptr<Peer> makePeer()
{
    auto box = std::make_unique<ComboWidget>();
    box->setEditable(true);
    box->setLineEdit(new LineEdit);
    // Otherwise Return would add the typed text to the list as a new row.
    box->setInsertPolicy(QComboBox::NoInsert);
    auto peer = nativePeer(std::move(box));
    peer->focusOnClick = true;
    return peer;
}

QComboBox& boxOf(const ComboBox& view)
{
    // The cast holds because the constructor gives the view a widget from makePeer.
    return static_cast<QComboBox&>(widgetOf(view));
}

} // namespace

ComboBox::ComboBox(const Rect& frame) : TextField(frame, makePeer())
{
    QComboBox& box = boxOf(*this);
    QObject::connect(&box, &QComboBox::activated, &box, [this, &box] {
        if (box.hasFocus())              // when it is left, Qt takes a typed text of the list for a chosen one
            box.lineEdit()->selectAll(); // what is typed next takes its place
        didSelect();
    });
}

int ComboBox::addItem(const std::string& text, const Picture& picture, const Picture& selectedPicture)
{
    QComboBox& box = boxOf(*this);
    // Kept before the insertion, because choosing the first row overwrites what the user has
    // typed.
    const QString typed = box.lineEdit()->text();
    box.addItem(iconOf(picture, selectedPicture), QString::fromStdString(text));
    if (box.count() == 1) { // Qt chooses the first one
        box.setCurrentIndex(-1);
        box.lineEdit()->setText(typed);
    }
    return rowCount() - 1;
}

void ComboBox::addSeparator()
{
    boxOf(*this).insertSeparator(rowCount());
}

int ComboBox::rowCount() const
{
    return boxOf(*this).count();
}

std::string ComboBox::rowText(int row) const
{
    return boxOf(*this).itemText(row).toStdString();
}

void ComboBox::select(int row)
{
    boxOf(*this).setCurrentIndex(row);
}

int ComboBox::selectedRow() const
{
    return boxOf(*this).currentIndex();
}

void ComboBox::stopCompleting()
{
    boxOf(*this).setCompleter(nullptr);
}

bool ComboBox::isOpen() const
{
    return boxOf(*this).view()->isVisible();
}

} // namespace platform

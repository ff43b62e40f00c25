/*
 * Draws a push button with an arrow, a bold title and a note below it. sizeHint and paintEvent
 * both build Measures from the current fonts, so the size asked for and the places drawn at agree
 * without anything being stored. paintEvent has the style draw an empty button first and then puts
 * the arrow and the texts on top.
 */
#include "platform/ui/command_link_qt.h"

#include <QStyleOptionButton>
#include <QStylePainter>
#include <algorithm>

namespace platform {

// All of them follow the font, and so the screen's scale.
struct CommandLinkWidget::Measures {
    // Members are initialized in the order of their declaration: margin and arrow need note, and
    // text_left needs both of them. A note font 18 pixels high gives a margin of 12, an arrow of
    // 18 and texts that start at 42.
    explicit Measures(const CommandLinkWidget& link)
        : title(link.titleFont())
        , note(link.font())
        , margin(note.height() * 2 / 3)
        , arrow(note.height())
        , text_left(margin + arrow + margin)
    {
    }

    QFontMetrics title;
    QFontMetrics note;
    int margin;
    int arrow;
    int text_left;
};

void CommandLinkWidget::setNote(const QString& note)
{
    m_note = note;
    setAccessibleDescription(note);
    // The note counts in sizeHint, so a layout has to ask again; update repaints even if the size
    // stays.
    updateGeometry();
    update();
}

QFont CommandLinkWidget::titleFont() const
{
    QFont title = font();
    title.setBold(true);
    return title;
}

QSize CommandLinkWidget::sizeHint() const
{
    const Measures measures(*this);
    const QSize title = measures.title.size(Qt::TextShowMnemonic, text());
    // An empty QSize measures -1 by -1, which is why the height below is held at 0 or more.
    const QSize note = m_note.isEmpty() ? QSize() : measures.note.size(0, m_note);
    return {measures.text_left + std::max(title.width(), note.width()) + measures.margin,
        measures.margin + title.height() + std::max(note.height(), 0) + measures.margin};
}

void CommandLinkWidget::paintEvent(QPaintEvent*)
{
    QStylePainter painter(this);
    QStyleOptionButton option;
    initStyleOption(&option);
    // The style would otherwise draw the title itself, in the middle and not bold.
    option.text.clear();
    painter.drawControl(QStyle::CE_PushButton, option);

    const Measures measures(*this);
    const QSize title = measures.title.size(Qt::TextShowMnemonic, text());
    // Title and note are centred as one block. With a hint of 80, a margin of 12 and a button 100
    // high, the block takes 56 and starts at 22; in a button that is too low it starts at 0.
    const int height = sizeHint().height() - 2 * measures.margin;
    const int top = std::max((this->height() - height) / 2, 0);
    const QRect texts(
        measures.text_left, top, std::max(width() - measures.text_left - measures.margin, 0), this->height() - top);

    // Centred on the title's line, not on the whole button.
    const QRect arrow(measures.margin, top + (title.height() - measures.arrow) / 2, measures.arrow, measures.arrow);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(
        QPen(palette().color(QPalette::Highlight), arrow.width() / 8.0, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    const QPointF tip(arrow.right(), arrow.center().y() + 0.5);
    const double wing = arrow.width() * 0.35;
    painter.drawLine(QPointF(arrow.left(), tip.y()), tip);
    painter.drawPolyline(QPolygonF{{tip.x() - wing, tip.y() - wing}, tip, {tip.x() - wing, tip.y() + wing}});

    painter.setFont(titleFont());
    painter.drawItemText(texts, Qt::AlignLeft | Qt::AlignTop | Qt::TextShowMnemonic, palette(), isEnabled(), text(),
        QPalette::ButtonText);
    painter.setFont(font());
    // The note starts one title height lower and wraps where the button is narrower than the hint.
    painter.drawItemText(texts.adjusted(0, title.height(), 0, 0), Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap,
        palette(), isEnabled(), m_note, QPalette::ButtonText);
}

} // namespace platform

#include "platform/ui/label.h"

#include "platform/ui/keyboard.h"
#include "platform/ui/view_qt.h"

#include <QLabel>
#include <QPainter>
#include <QStyle>

namespace platform {

namespace {

class LabelWidget : public QLabel {
public:
    Qt::TextElideMode elide = Qt::ElideNone;

protected:
    void paintEvent(QPaintEvent* event) override
    {
        if (elide == Qt::ElideNone) {
            QLabel::paintEvent(event);
            return;
        }
        QPainter painter(this);
        style()->drawItemText(&painter, contentsRect(), int(alignment()) | Qt::TextSingleLine, palette(), isEnabled(),
            fontMetrics().elidedText(text(), elide, contentsRect().width()), foregroundRole());
    }
};

// Not native: a label handles no event, so they all go to the views behind.
std::unique_ptr<Peer> makePeer()
{
    auto label = std::make_unique<LabelWidget>();
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    auto peer = std::make_unique<Peer>();
    peer->widget = std::move(label);
    return peer;
}

LabelWidget& labelOf(const Label& label)
{
    return static_cast<LabelWidget&>(widgetOf(label));
}

void setRoleColor(QWidget& widget, QPalette::ColorRole role, std::optional<Color> color)
{
    QPalette palette = widget.palette();
    // The disabled look stays the desktop's.
    for (const QPalette::ColorGroup group : {QPalette::Active, QPalette::Inactive})
        palette.setBrush(group, role,
            color ? QColor(color->red, color->green, color->blue, color->alpha) : QPalette().brush(group, role));
    widget.setPalette(palette);
}

} // namespace

Label::Label(const Rect& frame) : Control(frame, makePeer())
{
    setAlignment(Alignment::Left);
}

void Label::setText(const std::string& text)
{
    m_text = text;
    labelOf(*this).setText(QString::fromStdString(text));
}

void Label::setAlignment(Alignment horizontal, VerticalAlignment vertical)
{
    Qt::Alignment alignment = horizontal == Alignment::Left    ? Qt::AlignLeft
                              : horizontal == Alignment::Right ? Qt::AlignRight
                                                               : Qt::AlignHCenter;
    alignment |= vertical == VerticalAlignment::Top      ? Qt::AlignTop
                 : vertical == VerticalAlignment::Bottom ? Qt::AlignBottom
                                                         : Qt::AlignVCenter;
    labelOf(*this).setAlignment(alignment);
}

void Label::setLongText(LongText behaviour)
{
    LabelWidget& label = labelOf(*this);
    label.setWordWrap(behaviour == LongText::Wraps);
    label.elide = behaviour == LongText::Wraps        ? Qt::ElideNone
                  : behaviour == LongText::EndsInDots ? Qt::ElideRight
                                                      : Qt::ElideMiddle;
    label.update();
}

void Label::setColor(std::optional<Color> color)
{
    setRoleColor(labelOf(*this), QPalette::WindowText, color);
}

void Label::setBackground(std::optional<Color> color)
{
    setRoleColor(labelOf(*this), QPalette::Window, color);
    labelOf(*this).setAutoFillBackground(color.has_value());
}

Link::Link(const Rect& frame) : Label(frame)
{
    QLabel& label = labelOf(*this);
    QFont font = label.font();
    font.setUnderline(true);
    label.setFont(font);
    label.setForegroundRole(QPalette::Link);
    label.setCursor(Qt::PointingHandCursor);
}

bool Link::mouseDown(const Event&)
{
    return true;
}

bool Link::mouseUp(const Event& event)
{
    if (isEnabled() && bounds().contains(fromWindow(event.location)))
        didClick();
    return true;
}

bool Link::keyDown(const Event& event)
{
    if (event.keyCode != kKeySpace && event.keyCode != kKeyReturn)
        return false;
    didClick();
    return true;
}

} // namespace platform

#include "platform/ui/label.h"

#include "platform/graphics/canvas.h"
#include "platform/graphics/text_layout.h"
#include "platform/ui/accessibility_qt.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/text_field_qt.h"
#include "platform/ui/view_qt.h"

#include <QLabel>
#include <QTimer>
#include <algorithm>
#include <array>
#include <cmath>

namespace platform {

namespace {

// A screen reader asks much about each new text. Told of a film's position ten times a second, it spoke of the finished
// disc a minute late.
constexpr int kBetweenNames = 1000; // milliseconds

// Known to Qt as a text, for those who have the window read to them.
class LabelWidget : public QLabel {
protected:
    void paintEvent(QPaintEvent* event) override { paintView(*this, *event); }
};

// Not native: a label handles no event, so they all go to the views behind.
std::unique_ptr<Peer> makePeer()
{
    auto peer = std::make_unique<Peer>();
    peer->widget = std::make_unique<LabelWidget>();
    return peer;
}

QLabel& labelOf(const Label& label)
{
    return static_cast<QLabel&>(widgetOf(label));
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

double gapBetweenLines(const Font& font)
{
    return std::floor(font.points() / 3);
}

double linePitch(const Font& font)
{
    return font.points() + gapBetweenLines(font);
}

} // namespace

Label::Label(const Rect& frame) : Control(frame, makePeer()) {}

void Label::setText(const std::string& text)
{
    m_text = text;
    if (!m_was_just_named)
        nameText();
    setNeedsDisplay();
}

void Label::nameText()
{
    QLabel& label = labelOf(*this);
    const QString name = QString::fromStdString(m_text);
    if (name == label.accessibleName())
        return;
    label.setAccessibleName(name); // as a QLabel's text, some would be taken for HTML
    if (const auto control = m_described.lock())
        describe(*control);
    if (!label.isVisible())
        return; // a window that opens is read at once
    m_was_just_named = true;
    QTimer::singleShot(kBetweenNames, &label, [this] {
        m_was_just_named = false;
        nameText();
    });
}

void Label::setAlignment(Alignment alignment)
{
    m_alignment = alignment;
    setNeedsDisplay();
}

void Label::setVerticalAlignment(VerticalAlignment alignment)
{
    m_vertical_alignment = alignment;
    setNeedsDisplay();
}

void Label::setLongText(LongText behaviour)
{
    m_long_text = behaviour;
    setNeedsDisplay();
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

void Label::describe(View& control)
{
    // Screen readers look for a label beside the control first.
    m_described = control.shared<View>();
    labelOf(*this).setBuddy(&widgetOf(control));
    const QString name = QString::fromStdString(m_text);
    setSpokenName(widgetOf(control), name);
    if (const auto* const field = dynamic_cast<const TextField*>(&control))
        setSpokenName(lineEditOf(*field), name); // a combo box's, too: it has the keyboard
}

double Label::heightOf(const std::string& text, const Font& font, double width)
{
    if (text.empty())
        return 0;
    const int lines = TextLayout(text, font, {.width = width}).lineCount();
    return lines * linePitch(font) + gapBetweenLines(font);
}

void Label::draw(Canvas& canvas, const Rect&)
{
    if (m_text.empty())
        return;
    TextBox box;
    box.width = bounds().width;
    box.height = bounds().height;
    box.alignment = m_alignment == Alignment::Left    ? TextAlignment::Left
                    : m_alignment == Alignment::Right ? TextAlignment::Right
                                                      : TextAlignment::Center;
    box.wrap = m_long_text == LongText::Wraps;
    box.lineEnd = m_long_text == LongText::HasDotsInTheMiddle ? LineEnd::MiddleEllipsis : LineEnd::Ellipsis;
    box.linePitch = linePitch(font());
    const TextLayout layout(m_text, font(), box);

    const double gap = gapBetweenLines(font());
    const double spare = bounds().height - layout.size().height - gap;
    const double part = spare < 0                                           ? 0.5
                        : m_vertical_alignment == VerticalAlignment::Top    ? 0
                        : m_vertical_alignment == VerticalAlignment::Bottom ? 1
                                                                            : 0.5;
    const QLabel& label = labelOf(*this);
    // A link that can't be clicked doesn't look like one.
    const QColor color = label.palette().color(label.isEnabled() ? label.foregroundRole() : QPalette::WindowText);
    const Color shown = {uint8_t(color.red()), uint8_t(color.green()), uint8_t(color.blue()), uint8_t(color.alpha())};
    layout.draw(canvas, {0, std::max(gap / 2 + spare * part, 0.0)},
        {.text = shown, .underline = isUnderlined(), .strikeOut = isStruckOut()});
    if (label.hasFocus()) {
        canvas.setStrokeColor(shown);
        canvas.setDash(std::array{1.0, 1.0});
        canvas.strokeRect({0.5, 0.5, bounds().width - 1, bounds().height - 1});
    }
}

Link::Link(const Rect& frame) : Label(frame)
{
    setFont(Font(), true);
    labelOf(*this).setForegroundRole(QPalette::Link);
    labelOf(*this).setCursor(Qt::PointingHandCursor);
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

/*
 * Lays a range of fractional numbers over a QSlider, which knows only whole places from 0 to
 * m_places. m_value holds the number itself: setValue() rounds just the knob's place, while a move
 * of the knob goes through valueChanged to moved(), which works the number out from the place.
 * setRange() and setValue() block that signal, so they neither call didChangeValue() nor let the
 * rounded place overwrite m_value.
 */
#include "platform/ui/slider.h"

#include "platform/ui/desktop_style_qt.h"
#include "platform/ui/view_qt.h"

#include <QMouseEvent>
#include <QSignalBlocker>
#include <QSlider>
#include <QStyle>
#include <QStyleOptionSlider>
#include <algorithm>
#include <cmath>

namespace platform {

namespace {

constexpr int kManyPlaces = 10000; // fine enough for every screen

class KnobStyle : public DesktopStyle {
public:
    explicit KnobStyle(int thickness) : m_thickness(thickness) {}

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override
    {
        // The length of the knob along the groove; all other measures stay those of the desktop.
        return metric == PM_SliderLength ? m_thickness : DesktopStyle::pixelMetric(metric, option, widget);
    }

private:
    int m_thickness;
};

class SliderWidget : public QSlider {
public:
    explicit SliderWidget(Slider& slider) : m_slider(slider)
    {
        connect(this, &QSlider::valueChanged, this, [this] { m_slider.moved(); });
    }

    void showTickMarks(bool show)
    {
        m_has_tick_marks = show;
        // Set before measuring, because sizeHint() then counts the room for the marks.
        setTickPosition(show ? QSlider::TicksBelow : QSlider::NoTicks);
        const bool is_horizontal = orientation() == Qt::Horizontal;
        const int needed = is_horizontal ? sizeHint().height() : sizeHint().width();
        // With a hint of 24 the marks need 30 pixels. m_has_tick_marks keeps the wish, so a later
        // resize can bring them back.
        if (needed * 5 / 4 > (is_horizontal ? height() : width())) // they would push the knob out
            setTickPosition(QSlider::NoTicks);
    }

    void setKnobThickness(int pixels)
    {
        auto style = pixels > 0 ? std::make_unique<KnobStyle>(pixels) : nullptr;
        // A widget doesn't own its style: the new one is set before the old one is destroyed by
        // the assignment below. Null goes back to the application's style.
        setStyle(style.get());
        m_knob_style = std::move(style);
    }

    QRect rectOf(QStyle::SubControl part) const
    {
        QStyleOptionSlider option;
        initStyleOption(&option);
        return style()->subControlRect(QStyle::CC_Slider, &option, part, this);
    }

protected:
    void resizeEvent(QResizeEvent* event) override
    {
        // Comes first, since showTickMarks() measures across the orientation.
        setOrientation(height() > width() ? Qt::Vertical : Qt::Horizontal);
        showTickMarks(m_has_tick_marks);
        QSlider::resizeEvent(event);
    }

    // The knob comes to the pointer at once and then follows it.
    void mousePressEvent(QMouseEvent* event) override
    {
        if (event->button() != Qt::LeftButton) {
            QSlider::mousePressEvent(event);
            return;
        }
        // Told before the knob jumps, so that didChangeValue() comes after it.
        m_slider.didBeginTracking();
        const QPoint at = event->position().toPoint();
        const QRect before = rectOf(QStyle::SC_SliderHandle);
        const bool is_upright = orientation() == Qt::Vertical;
        // A press on the knob itself leaves the value alone; only one before or behind it makes
        // the knob jump.
        if (is_upright ? at.y() < before.top() || at.y() > before.bottom()
                       : at.x() < before.left() || at.x() > before.right())
            setValue(valueAt(at));
        // Qt takes hold of the knob only where it is painted.
        const QRect knob = rectOf(QStyle::SC_SliderHandle);
        // The jump may have moved the knob, so it is measured anew. Near the ends of the groove or
        // beside it the pointer can still be off the knob; the nearest point on it is passed on
        // instead.
        const QPointF held(
            std::clamp(at.x(), knob.left(), knob.right()), std::clamp(at.y(), knob.top(), knob.bottom()));
        QMouseEvent on_knob(event->type(), held, event->globalPosition(), event->button(), event->buttons(),
            event->modifiers(), event->pointingDevice());
        QSlider::mousePressEvent(&on_knob);
    }

    void mouseReleaseEvent(QMouseEvent* event) override
    {
        // Qt lets go of the knob first, so didEndTracking() comes last.
        QSlider::mouseReleaseEvent(event);
        if (event->button() == Qt::LeftButton)
            m_slider.didEndTracking();
    }

private:
    int valueAt(QPoint at) const
    {
        const QRect groove = rectOf(QStyle::SC_SliderGroove);
        const QRect knob = rectOf(QStyle::SC_SliderHandle);
        const bool upright = orientation() == Qt::Vertical;
        const int thickness = upright ? knob.height() : knob.width();
        const int start = upright ? groove.top() : groove.left();
        // The middle of the knob goes to the pointer. In a groove of 110 from 0 with a knob of 10,
        // the room is 100, and a press at 55 gives 50, half the range. Positions beyond the room
        // give the ends.
        const int room = (upright ? groove.height() : groove.width()) - thickness;
        return QStyle::sliderValueFromPosition(
            minimum(), maximum(), (upright ? at.y() : at.x()) - thickness / 2 - start, room, upright);
    }

    Slider& m_slider; // held while it is called, see events.cpp
    std::unique_ptr<KnobStyle> m_knob_style;
    bool m_has_tick_marks = false;
};

SliderWidget& sliderOf(const Slider& slider)
{
    return static_cast<SliderWidget&>(widgetOf(slider));
}

} // namespace

Slider::Slider(const Rect& frame) : Control(frame, nativePeer(std::make_unique<SliderWidget>(*this)))
{
    // Gives m_places its first value and the widget its range.
    setRange(m_minimum, m_maximum);
}

void Slider::setRange(double minimum, double maximum, double step)
{
    m_minimum = minimum;
    m_maximum = std::max(minimum, maximum);
    // A step of 0.25 from 0 to 1 makes 4 places, with stops at 0, 0.25, 0.5, 0.75 and 1. The upper
    // limit keeps the count within an int.
    m_places = step > 0 ? int(std::clamp((m_maximum - m_minimum) / step, 0.0, 1e9)) : kManyPlaces;

    QSlider& slider = sliderOf(*this);
    const QSignalBlocker silent(&slider);
    slider.setRange(0, m_places);
    slider.setSingleStep(std::max(m_places / 100, 1));
    slider.setPageStep(std::max(m_places / 10, 1));
    placeTickMarks();
    // Brings the old value into the new range and puts the knob where it belongs among the new
    // places.
    setValue(m_value);
}

void Slider::setValue(double value)
{
    m_value = std::clamp(value, m_minimum, m_maximum);
    const double range = m_maximum - m_minimum;
    const QSignalBlocker silent(&sliderOf(*this));
    // With 4 places from 0 to 1, 0.3 puts the knob at place 1, yet value() still says 0.3. An
    // empty range would divide by zero.
    sliderOf(*this).setValue(range > 0 ? int(std::lround((m_value - m_minimum) / range * m_places)) : 0);
}

void Slider::setTickMarks(int count)
{
    m_tick_marks = count;
    placeTickMarks();
}

void Slider::setKnobThickness(double points)
{
    // Kept in points, so that scaleDidChange() can work out the pixels again.
    m_knob_thickness = points;
    sliderOf(*this).setKnobThickness(int(std::lround(points * scale())));
}

void Slider::scaleDidChange()
{
    if (m_knob_thickness > 0)
        setKnobThickness(m_knob_thickness);
}

Rect Slider::knob() const
{
    return toPoints(sliderOf(*this).rectOf(QStyle::SC_SliderHandle), scale()).movedBy({insets().left, insets().top});
}

void Slider::placeTickMarks()
{
    const bool has_marks = m_tick_marks > 1;
    sliderOf(*this).showTickMarks(has_marks);
    // Five marks have four gaps: 10000 places give one every 2500. A single mark counts as none.
    sliderOf(*this).setTickInterval(has_marks ? std::max(m_places / (m_tick_marks - 1), 1) : 0);
}

void Slider::moved()
{
    // Place 3 of 4 from 0 to 10 gives 7.5. No places means an empty range, where only the minimum
    // is left.
    m_value = m_places ? m_minimum + (m_maximum - m_minimum) * sliderOf(*this).value() / m_places : m_minimum;
    didChangeValue();
}

} // namespace platform

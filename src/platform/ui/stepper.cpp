/*
 * Leaves the number, its range and its step to a QDoubleSpinBox, and blocks its signals in each
 * method that changes them, so that didStep() hears of the user's steps and not of the program's.
 */
#include "platform/ui/stepper.h"

#include "platform/ui/view_qt.h"

#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QSignalBlocker>
#include <QWheelEvent>

namespace platform {

namespace {

// A spin box so narrow that only its arrows are left.
class Arrows : public QDoubleSpinBox {
public:
    explicit Arrows(Stepper& stepper)
    {
        lineEdit()->hide();
        // The spin box rounds to its decimals; with Qt's usual two, 0.125 wouldn't survive.
        setDecimals(6);
        connect(this, &QDoubleSpinBox::valueChanged, this, [&stepper] { stepper.didStep(); });
    }

protected:
    void wheelEvent(QWheelEvent* event) override { event->ignore(); } // scrolling changes no number
};

QDoubleSpinBox& boxOf(const Stepper& stepper)
{
    return static_cast<QDoubleSpinBox&>(widgetOf(stepper));
}

} // namespace

Stepper::Stepper(const Rect& frame) : Control(frame, nativePeer(std::make_unique<Arrows>(*this))) {}

void Stepper::setRange(double minimum, double maximum, double step)
{
    const QSignalBlocker silent(&boxOf(*this));
    boxOf(*this).setRange(minimum, maximum);
    boxOf(*this).setSingleStep(step);
}

void Stepper::setValue(double value)
{
    const QSignalBlocker silent(&boxOf(*this));
    boxOf(*this).setValue(value);
}

void Stepper::step(int steps)
{
    const QSignalBlocker silent(&boxOf(*this));
    // Stops at the ends of the range, as a spin box doesn't wrap unless told to.
    boxOf(*this).stepBy(steps);
}

double Stepper::value() const
{
    return boxOf(*this).value();
}

} // namespace platform

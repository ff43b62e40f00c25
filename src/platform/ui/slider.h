#pragma once

#include "platform/ui/control.h"

namespace platform {

// Stands upright when it is taller than wide; its smallest value is then at the bottom.
class Slider : public Control {
public:
    explicit Slider(const Rect& frame = {});

    void setRange(double minimum, double maximum, double step = 0); // 0: the knob may stop anywhere
    double minimum() const { return m_minimum; }
    double maximum() const { return m_maximum; }
    void setValue(double value);
    double value() const { return m_value; }
    bool isVertical() const { return frame().height > frame().width; }

    void setTickMarks(int count);         // 0: none
    void setKnobThickness(double points); // along the way that it goes; 0: as the desktop has it
    Rect knob() const;                    // where it is now

    virtual void didBeginTracking() {}
    virtual void didChangeValue() {}
    virtual void didEndTracking() {}

    void moved(); // for this folder only: by the user

private:
    void placeTickMarks();
    void scaleDidChange() override;

    double m_minimum = 0;
    double m_maximum = 1;
    double m_value = 0;
    int m_places;
    int m_tick_marks = 0;
    double m_knob_thickness = 0;
};

} // namespace platform

#pragma once

#include "platform/ui/control.h"

namespace platform {

// Two small arrows beside a number.
class Stepper : public Control {
public:
    explicit Stepper(const Rect& frame = {});

    void setRange(double minimum, double maximum, double step);
    void setValue(double value); // kept within the range
    double value() const;

    void step(int steps); // as the arrows do; below 0: the lower one

    virtual void didStep() {}

    bool acceptsFirstResponder() const override { return false; }
    bool canBecomeKeyView() const override { return false; }
};

} // namespace platform

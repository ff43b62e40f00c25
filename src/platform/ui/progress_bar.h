/*
 * A control that shows how far something has come, or only that it goes on, and stays out of
 * keyboard focus.
 */
#pragma once

#include "platform/ui/control.h"

namespace platform {

class ProgressBar : public Control {
public:
    explicit ProgressBar(const Rect& frame = {});

    void setValue(double percent); // 0 to 100
    double value() const { return m_value; }
    void setIndeterminate(bool indeterminate); // moves without telling how far it is
    bool isIndeterminate() const { return m_indeterminate; }

    bool acceptsFirstResponder() const override { return false; }
    bool canBecomeKeyView() const override { return false; }

private:
    // As it was given, even outside 0 to 100; only what is shown is clamped.
    double m_value = 0;
    bool m_indeterminate = false;
};

} // namespace platform

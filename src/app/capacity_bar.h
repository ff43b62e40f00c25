#pragma once

#include "painting/gui_image.h"
#include "windows/paint_control.h"

// How much of the disc the compilation fills. The bar's whole width stands for 110 %, so that too much is seen as such.
class LCapacityBar : public LPaintControl {
public:
    LCapacityBar();

    void SetFraction(double fraction); // 1: exactly full

private:
    void Paint(LPaintContext& context) override;
    void OnFocusChanged(bool) override { Invalidate(); }

    double m_fraction = 0;
    LGuiImage m_used, m_over, m_free, m_mark;
};

#pragma once

#include "windows/paint_control.h"

#include <cstdint>

// Shows how far something has been played, as "0:01:23.4". The digits keep their places while the time runs.
class LTimeDisplayControl : public LPaintControl {
public:
    void Attach(LWindow* window, int32_t id) override;

    // In milliseconds. The text stands where the longest one, that of the maximum, is in the middle.
    void SetTime(int64_t time);
    int64_t GetTime() const { return m_time; }
    void SetMaximum(int64_t maximum);
    int64_t GetMaximum() const { return m_maximum; }

    void Paint(LPaintContext& context) override;
    platform::AccessibleContent DescribeContent() const override;
    void OnBackingScaleChanged(double scale) override;
    void OnMouseEnter() override;

private:
    int64_t m_time = 0;
    int64_t m_maximum = 0;
    float m_text_width = 0; // 0: not measured yet
};

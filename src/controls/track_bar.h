#pragma once

#include "platform/ui/slider.h"
#include "windows/bubble_tip.h"

#include <cstdint>

// A slider over whole positions. An upright one has its first position at the top.
class LTrackBar : public platform::Slider {
public:
    explicit LTrackBar(const platform::Rect& frame);

    void setPosition(int32_t position);
    int32_t position() const;
    void setShowsValueTip(bool shows) { m_shows_value_tip = shows; } // while the mouse has the knob

    void frameDidChange() override;
    void didBeginTracking() override;
    void didChangeValue() override;
    void didEndTracking() override;

private:
    void showValue();

    bool m_was_vertical;
    bool m_shows_value_tip = false;
    bool m_is_tracking = false;
    BubbleTip m_value_tip;
};

#pragma once

#include "platform/ui/slider.h"

#include <cstdint>

// A slider over whole positions. An upright one has its first position at the top.
class LCocoaTrackBarImpl : public platform::Slider {
public:
    explicit LCocoaTrackBarImpl(const platform::Rect& frame);

    void setPosition(int32_t position);
    int32_t position() const;

    void didBeginTracking() override;
    void didChangeValue() override;
    void didEndTracking() override;
};

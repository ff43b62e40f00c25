#pragma once

#include "platform/ui/view.h"

#include <array>
#include <cstddef>
#include <cstdint>

namespace platform {

// The pixels of a film as its decoder leaves them: brightness, and two planes of colour of half the width and height.
struct VideoPlanes {
    std::array<const uint8_t*, 3> data;
    std::array<size_t, 3> bytesPerRow;
    int width = 0;
    int height = 0;
    bool isFullRange = false; // black is 0, else 16
    bool hasHDColors = false; // BT.709, else BT.601
};

// Shows pictures that the graphics card scales and turns into colours. The mouse belongs to the view behind it.
class VideoSurface : public View {
public:
    explicit VideoSurface(const Rect& frame);

    // Whether there is a graphics card that does it faster than painting. Takes a moment when it is asked for first.
    static bool isFast();

    // In a rectangle of the view, in pixels; what is around it becomes black. False when the card can't do it.
    bool show(const VideoPlanes& picture, const Rect& place);

    View* hitTest(Point) override { return nullptr; }

private:
    class Screen;

    VideoSurface(const Rect& frame, Screen* screen);

    Screen* const m_screen; // belongs to the widget
};

} // namespace platform

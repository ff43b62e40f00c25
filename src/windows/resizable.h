#pragma once

#include "painting/pixels.h"
#include "platform/graphics/geometry.h"
#include "windows/command_ids.h"

#include <cstdint>

namespace platform {
class Window;
}

class LWindow;

// What a resizable window does when its size changes. A member of the window, or of whoever owns it.
class LResizable {
public:
    virtual ~LResizable() = default;

    // Lays out the controls for the new client size.
    virtual bool OnResize(int32_t width, int32_t height) = 0;

    LWindow* window = nullptr;
    LPixelSize minimumSize;

    // Sent instead of zooming the window, and before it is miniaturised.
    int32_t zoomCommand = kNoCommand;
    int32_t unzoomCommand = kNoCommand;
    int32_t miniaturizeCommand = kNoCommand;

    // Sent as an event with the edge that moved and the address of the new LRectangle, which the handler may change.
    int32_t edgeCommand = kNoCommand;

    // The window's manager calls these.
    void WindowDidResize(platform::Window& native, const platform::Rect& previous_frame);
    bool WindowShouldZoom(const platform::Window& native);
    void WindowWillMiniaturize(const platform::Window& native);

    // Keeps the window on its screen and lays it out anew.
    bool FitWindowToScreen();

private:
    bool owns(const platform::Window& native) const;

    LPixelSize m_last_size;
};

// Which edge or corner of a window was dragged from one frame to the other.
enum class LWindowEdge { None, Left, Right, Top, TopLeft, TopRight, Bottom, BottomLeft, BottomRight };
LWindowEdge LMovedEdge(const platform::Rect& before, const platform::Rect& after);

/*
 * Turns the window manager's reports of resizing, zooming and miniaturising into the program's own
 * layout and commands. A resize first goes to the content view as an edge event, whose handler may
 * correct the frame. If the client size has changed, FitWindowToScreen then fits the window to its
 * screen and has OnResize lay out the controls. A handler may end the window on the way, so
 * ownership is asked again after the edge event and before redrawing.
 */
#include "windows/resizable.h"

#include "platform/ui/window.h"
#include "windows/content_view.h"
#include "windows/screens.h"
#include "windows/window.h"
#include "windows/window_events.h"

using platform::Rect;
using platform::Window;

LWindowEdge LMovedEdge(const Rect& before, const Rect& after)
{
    const bool left = before.x != after.x;
    const bool right = before.right() != after.right();
    const bool top = before.y != after.y;
    const bool bottom = before.bottom() != after.bottom();
    // With an equal width, a horizontal edge was dragged. From y 100, height 200 to y 80, height
    // 220 the bottom stays at 300, so the answer is Top.
    if (before.width == after.width)
        return left || bottom ? LWindowEdge::Bottom : LWindowEdge::Top;
    if (before.height == after.height)
        return left || bottom ? LWindowEdge::Left : LWindowEdge::Right;
    if (bottom && left)
        return LWindowEdge::BottomLeft;
    if (bottom && right)
        return LWindowEdge::BottomRight;
    if (top && left)
        return LWindowEdge::TopLeft;
    return top && right ? LWindowEdge::TopRight : LWindowEdge::None;
}

bool LResizable::owns(const Window& native) const
{
    return window && window->IsAlive() && window->GetNativeWindow() == &native;
}

void LResizable::WindowDidResize(Window& native, const Rect& previous_frame)
{
    if (!owns(native))
        return;
    if (edgeCommand >= 0) {
        LRectangle frame = LToRectangle(native.framePixels());
        const LRectangle before = frame;
        // The handler gets the address of a local, so it must make its changes before the call
        // returns.
        LSendEventToView(window->ContentView(), edgeCommand, int64_t(LMovedEdge(previous_frame, native.frame())),
            reinterpret_cast<int64_t>(&frame));
        if (!owns(native))
            return;
        if (frame != before) {
            native.setFramePixels(
                {double(frame.left), double(frame.top), double(frame.Width()), double(frame.Height())});
        }
    }
    const LPixelSize size = window->GetClientSize(); // its frame comes and goes
    if (size != m_last_size) {
        // Stored before the layout, so that a nested report of the same size doesn't start another
        // one.
        m_last_size = size;
        FitWindowToScreen();
    }
    if (owns(native))
        window->Redraw();
}

bool LResizable::WindowShouldZoom(const Window& native)
{
    if (!owns(native))
        return false;
    const int32_t command = native.isZoomed() ? unzoomCommand : zoomCommand;
    if (command <= 0)
        return true;
    window->SendCommand(command);
    return false;
}

void LResizable::WindowWillMiniaturize(const Window& native)
{
    if (owns(native) && miniaturizeCommand > 0)
        window->SendCommand(miniaturizeCommand);
}

bool LResizable::FitWindowToScreen()
{
    if (!window || !window->IsInitialised() || !window->IsAlive())
        return false;
    Window& native = *window->GetNativeWindow();
    // The window manager has placed a zoomed one.
    if (const Rect fitting = native.constrainedToScreen(native.frame());
        fitting != native.frame() && !native.isZoomed())
        native.setFrame(fitting);
    const LPixelSize size = window->GetClientSize();
    // Keeps the view through OnResize, which may end the window; the view then tells whether there
    // still is one to set idle again.
    const auto view = window->ContentView()->shared<LContentView>();
    window->SetResizeIdle(false);
    const bool result = OnResize(size.width, size.height);
    if (LWindow* const still_there = view->attachedWindow())
        still_there->SetResizeIdle(true);
    return result;
}

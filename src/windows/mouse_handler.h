#pragma once

#include "painting/pixels.h"
#include "platform/base/loop.h"
#include "platform/ui/event.h"

#include <cstdint>
#include <memory>
#include <optional>

class LViewBase;
class LWindow;

// Receives the mouse events of one view of a window, in the view's pixels. Ctrl doesn't matter here; a click with the
// Control modifier counts as one of the right button.
class LMouseHandler {
public:
    LMouseHandler() = default;
    virtual ~LMouseHandler() { Detach(); }
    LMouseHandler(const LMouseHandler&) = delete;
    LMouseHandler& operator=(const LMouseHandler&) = delete;

    void Attach(LViewBase* view);
    // To the window's content. The window with the menu bar is heard whole: also over its controls, and where other
    // windows of the program stand before it, unless they are modal. Positions are pixels of the screen then.
    void AttachToWindow(LWindow* window);
    void Detach();

    virtual void OnMouseEnter() {}
    virtual void OnMouseLeave() {}
    virtual void OnMouseMove(int32_t /* x */, int32_t /* y */) {} // also while a button is held
    virtual void OnLButtonDown(int32_t /* x */, int32_t /* y */) {}
    virtual void OnLButtonDblClk(int32_t /* x */, int32_t /* y */) {}
    virtual void OnLButtonUp(int32_t /* x */, int32_t /* y */) {}
    virtual void OnRButtonDown(int32_t /* x */, int32_t /* y */) {}
    virtual void OnRButtonUp(int32_t /* x */, int32_t /* y */) {}
    virtual void OnMouseWheel(int32_t /* x */, int32_t /* y */, int32_t /* delta */) {}
    virtual void OnMouseWheelH(int32_t /* x */, int32_t /* y */, int32_t /* delta */) {}
    virtual void OnMagnify(int32_t /* x */, int32_t /* y */, double /* factor */) {} // two fingers spread or close
    virtual void OnCaptureLost() {} // something else took the mouse away, such as another window

    // The view hands its events over here.
    void HandleMouseDown(const platform::Event& event);
    void HandleMouseUp(const platform::Event& event);
    void HandleRightMouseDown(const platform::Event& event);
    void HandleRightMouseUp(const platform::Event& event);
    virtual void HandleMouseMove(const platform::Event& event);
    void HandleScrollWheel(const platform::Event& event);
    void HandleMagnify(const platform::Event& event);

protected:
    // Where the event lies, in the view's pixels; of what a scroll view shows, in the visible part's.
    std::optional<LPixelPoint> GetEventPoint(const platform::Event& event) const;

private:
    void OnEventOfProgram(const platform::Event& event);
    void Scroll(const platform::Event& event, LPixelPoint point);

    std::weak_ptr<LViewBase> m_view;
    platform::Token m_monitor; // only while the whole window is heard
};

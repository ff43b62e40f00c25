#pragma once

#include "foundation/rectangle.h"
#include "painting/paint_target.h"
#include "platform/ui/accessible_content.h"
#include "windows/key.h"
#include "windows/mouse_handler.h"
#include "windows/scroll_view.h"

#include <memory>
#include <vector>

namespace platform {
class Canvas;
}
class LPaintControlView;
class LPaintContext;
class LWindow;

// The base of every control that the library paints itself. It is bound to a view of a window, by the control's id, and
// may outlive it; unbound it does nothing. All its measures are pixels. It hears of the mouse as every handler does, of
// moves outside only while it has captured the mouse.
class LPaintControl : public LPaintTarget, public LMouseHandler {
public:
    ~LPaintControl() override { Detach(); }

    // Stays unbound when the window has no view for a painted control with this id.
    virtual void Attach(LWindow* window, int32_t id);
    void Detach();

    LPaintControlView* View() const { return m_paint_view.lock().get(); }
    LWindow* Window() const; // null also when the window has ended
    bool IsVisible() const;
    bool IsEnabled() const;
    bool IsMouseButtonDown(platform::MouseButton button) const; // just now, wherever the pointer is

    void Invalidate();
    void InvalidateRect(const LRectangle& rect);
    void Update(); // paints before it returns

    // Until it is released, the mouse belongs to this control wherever it is.
    void SetCapture();
    bool HasCapture() const;
    void ReleaseCapture();

    int32_t DialogUnitsX(float units) const;
    int32_t DialogUnitsY(float units) const;

    bool SendEventToWindow(int32_t event, int64_t data1 = 0, int64_t data2 = 0);

    // To be overridden. One unit of the context is one pixel.
    virtual void Paint(LPaintContext& context) = 0;

    virtual void OnSize() {}
    virtual void OnShowChanged(bool /* shown */) {}
    virtual void OnBackingScaleChanged(double /* scale */) {} // BackingScale() is still the old one
    virtual bool OnKeyDown(LKey) { return false; }            // these four: true when the key was used
    virtual bool OnKeyRepeat(LKey) { return false; }
    virtual bool OnKeyUp(LKey) { return false; }
    virtual bool OnChar(char) { return false; }
    virtual void OnPopupCommand(int32_t /* command */, int32_t /* extra */) {}

    // For the keyboard and for programs that read the screen.
    virtual bool TakesFocus() const { return false; } // Tab stops here
    virtual bool TakesFocusOnClick() const { return true; }
    virtual void OnFocusChanged(bool /* has_focus */) {}
    virtual platform::AccessibleContent DescribeContent() const { return {}; }
    virtual void PressDescribedItem(int /* index */) {}

    // Called by the view.
    void DrawRect(platform::Canvas& canvas, const platform::Rect& dirty);
    void SetSize(LPixelSize size, double backing_scale);
    void HandleMouseMove(const platform::Event& event) override;

protected:
    double BackingScale() const { return m_backing_scale; }
    int32_t Points(double points) const { return LRoundPixels(points * BackingScale()); }

    bool m_dim_when_disabled = true;
    int32_t m_corner_radius = 0;
    bool m_in_scroll_view = false; // what the view with the id shows is painted, not the view itself

private:
    void ClipCorners(platform::Canvas& canvas) const;
    static void ClipPolygon(platform::Canvas& canvas, const std::vector<LPixelPoint>& corners);

    std::weak_ptr<LPaintControlView> m_paint_view;
    double m_backing_scale = 1;
};

// A painted control larger than what can be seen of it. It paints, and hears of the mouse, in the visible part: the
// point (0, 0) is that part's corner, GetOriginX and GetOriginY tell how far it is scrolled.
class LScrollPaintControl : public LScrollView, public LPaintControl {
public:
    using LPaintControl::Detach;

    void Attach(LWindow* window, int32_t id) override;
    void SetRect(int32_t x, int32_t y, int32_t width, int32_t height) override;
    int32_t GetOriginX() const override;
    int32_t GetOriginY() const override;

protected:
    virtual LPixelSize MeasureContent() = 0;
    virtual void PaintContent(LPaintContext& context, LPixelSize visible) = 0;

    void OnScroll() override { Invalidate(); }
    void Paint(LPaintContext& context) override;
};

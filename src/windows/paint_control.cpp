/*
 * Lets a control that paints itself work inside a native view, which is found by its id in a
 * window. Attach ties the two together; from then on SetSize takes over the view's size and scale,
 * and DrawRect prepares the canvas and calls Paint. The control reckons in pixels, so rectangles
 * are converted by the backing scale on their way to and from the view. The scrolling variant
 * paints and hears the mouse in coordinates of the visible part.
 */
#include "windows/paint_control.h"

#include "painting/paint_context.h"
#include "platform/ui/application.h"
#include "platform/ui/scroll_view.h"
#include "windows/content_view.h"
#include "windows/mouse_capture.h"
#include "windows/paint_control_view.h"
#include "windows/screens.h"
#include "windows/timer_owner.h"
#include "windows/window.h"
#include "windows/window_events.h"

#include <algorithm>

using platform::Rect;

void LPaintControl::Attach(LWindow* window, int32_t id)
{
    if (!window)
        return;
    // A plain control refuses an item that is a scroll view, and a scrolling control takes nothing
    // else. A refused call leaves the earlier attachment as it was, since Detach comes only after
    // the tests.
    const bool is_in_scroll_view = dynamic_cast<LNativeScrollView*>(window->GetItem(id));
    auto* const view = dynamic_cast<LPaintControlView*>(window->GetControlView(id));
    if (!view || is_in_scroll_view != m_in_scroll_view)
        return;
    Detach();
    m_paint_view = view->shared<LPaintControlView>();
    // SetSize compares with this value, so a first call with the same scale doesn't count as a
    // change.
    m_backing_scale = window->GetScaleFactor();
    view->setPaintControl(this);
    if (!view->ignoresMouseEvents())
        LMouseHandler::Attach(view);
    view->updatePaintControlSize();
}

void LPaintControl::Detach()
{
    // They would go on for a view that is no longer the control's.
    if (auto* const timers = dynamic_cast<LTimerOwner*>(this))
        timers->KillAllTimers();
    // This also gives the mouse back if the control holds it.
    LMouseHandler::Detach();
    if (const auto view = m_paint_view.lock())
        view->setPaintControl(nullptr);
    m_paint_view.reset();
}

LWindow* LPaintControl::Window() const
{
    return LGetOwnerWindow(View());
}

bool LPaintControl::IsVisible() const
{
    return View() && !View()->isHiddenOrHasHiddenAncestor();
}

bool LPaintControl::IsEnabled() const
{
    return View() && View()->isEnabled();
}

bool LPaintControl::IsMouseButtonDown(platform::MouseButton button) const
{
    return platform::Application::shared().isMouseButtonDown(button);
}

void LPaintControl::Invalidate()
{
    if (View())
        View()->setNeedsDisplay();
}

void LPaintControl::InvalidateRect(const LRectangle& rect)
{
    // At scale 2, a rectangle from pixel 10 to pixel 30 becomes x = 5 with a width of 10 in the
    // view.
    const double scale = m_backing_scale;
    if (View())
        View()->setNeedsDisplay(Rect{rect.left / scale, rect.top / scale, rect.Width() / scale, rect.Height() / scale});
}

void LPaintControl::Update()
{
    if (View())
        View()->displayNow();
}

void LPaintControl::SetCapture()
{
    // Setting the capture again would first take it away from this very control and send it
    // OnCaptureLost.
    if (View() && !HasCapture())
        LMouseCapture::sharedMouseCapture().setCapture(this, *View());
}

bool LPaintControl::HasCapture() const
{
    return LMouseCapture::sharedMouseCapture().getCapture() == this;
}

void LPaintControl::ReleaseCapture()
{
    // Another handler may hold the mouse, and its capture must stay.
    if (HasCapture())
        LMouseCapture::sharedMouseCapture().releaseCapture();
}

int32_t LPaintControl::DialogUnitsX(float units) const
{
    // With characters 8 pixels wide, 1.5 units are 12 pixels. Without a window the result is 0.
    return Window() ? LRoundPixels(units * Window()->CharacterSize().widthPixels) : 0;
}

int32_t LPaintControl::DialogUnitsY(float units) const
{
    return Window() ? LRoundPixels(units * Window()->CharacterSize().heightPixels) : 0;
}

bool LPaintControl::SendEventToWindow(int32_t event, int64_t data1, int64_t data2)
{
    return Window() && LSendEventToView(Window()->ContentView(), event, data1, data2);
}

void LPaintControl::SetSize(LPixelSize size, double backing_scale)
{
    if (backing_scale != m_backing_scale) {
        // Called while the old scale is still stored, so the control can compare the two. The new
        // one is in place before OnSize.
        OnBackingScaleChanged(backing_scale);
        m_backing_scale = backing_scale;
        Invalidate();
    }
    if (size == m_size)
        return;
    m_size = size;
    OnSize();
}

void LPaintControl::DrawRect(platform::Canvas& canvas, const Rect& dirty)
{
    const auto view = m_paint_view.lock();
    if (!view)
        return;
    const double scale = m_backing_scale;
    canvas.save();
    // From here on, one unit of the canvas is one pixel. The clips below must come after this,
    // because their radius and corners are in pixels.
    canvas.scale(1 / scale, 1 / scale);
    if (m_dim_when_disabled && !view->isEnabled())
        canvas.setAlpha(0.5);
    if (m_corner_radius != 0)
        ClipCorners(canvas);
    if (!view->clipPolygon().empty())
        ClipPolygon(canvas, view->clipPolygon());
    // The dirty part, moved to coordinates of the visible part: at scale 2 with 200 pixels
    // scrolled away, y = 120 becomes 240 and then 40.
    const Rect area{
        dirty.x * scale - GetOriginX(), dirty.y * scale - GetOriginY(), dirty.width * scale, dirty.height * scale};
    LPaintContext context(canvas, area, LGetPaintedView(view.get()));
    Paint(context);
    canvas.restore();
}

// A pixel inside the edge of the view.
void LPaintControl::ClipCorners(platform::Canvas& canvas) const
{
    platform::Path path;
    path.addRoundedRect({1, 1, m_size.width - 2.0, m_size.height - 2.0}, m_corner_radius);
    canvas.clip(path);
}

void LPaintControl::ClipPolygon(platform::Canvas& canvas, const std::vector<LPixelPoint>& corners)
{
    platform::Path path;
    for (const LPixelPoint corner : corners) {
        const platform::Point point{double(corner.x), double(corner.y)};
        // The first corner starts the path and the others add lines; closing it joins the last
        // corner to the first.
        path.isEmpty() ? path.moveTo(point) : path.lineTo(point);
    }
    path.close();
    canvas.clip(path);
}

void LPaintControl::HandleMouseMove(const platform::Event& event)
{
    // An event without a position counts as outside. Moves outside are dropped unless the control
    // holds the mouse, so that a drag can go on beyond its edge. With a width of 100, x runs from
    // 0 to 99.
    const LPixelPoint at = GetEventPoint(event).value_or(LPixelPoint{-1, -1});
    const bool is_inside = at.x >= 0 && at.y >= 0 && at.x < m_size.width && at.y < m_size.height;
    if (is_inside || HasCapture())
        LMouseHandler::HandleMouseMove(event);
}

void LScrollPaintControl::Attach(LWindow* window, int32_t id)
{
    if (!window || !dynamic_cast<LNativeScrollView*>(window->GetItem(id)))
        return;
    LScrollView::AttachToControl(window, id);
    // Must be set before the base's Attach, which would otherwise refuse the scroll view.
    m_in_scroll_view = true;
    LPaintControl::Attach(window, id);
    const LPixelSize content = MeasureContent();
    if (content.width > 0 && content.height > 0)
        SetContentSize(content.width, content.height);
}

void LScrollPaintControl::SetRect(int32_t x, int32_t y, int32_t width, int32_t height)
{
    LScrollView::SetRect(x, y, width, height);
    const LPixelSize content = MeasureContent();
    // The content fills at least the whole control: 300 pixels of content in a height of 400
    // become 400. An empty measure leaves the content size alone.
    if (content.width > 0 && content.height > 0)
        SetContentSize(std::max(content.width, width), std::max(content.height, height));
}

int32_t LScrollPaintControl::GetOriginX() const
{
    // Cut to whole pixels: 10.3 units at scale 2 are 20.6 and give 20. DrawRect and Paint both use
    // this value, so the dirty area and the drawing agree.
    return NativeScrollView() ? int32_t(NativeScrollView()->documentVisibleRect().x * BackingScale()) : 0;
}

int32_t LScrollPaintControl::GetOriginY() const
{
    return NativeScrollView() ? int32_t(NativeScrollView()->documentVisibleRect().y * BackingScale()) : 0;
}

void LScrollPaintControl::Paint(LPaintContext& context)
{
    context.PushTransform();
    // With 200 pixels scrolled away, what PaintContent draws at y = 0 lands on row 200 of the
    // view, the first one that can be seen.
    context.ConcatTranslation(GetOriginX(), GetOriginY());
    PaintContent(context, VisibleSize());
    context.PopTransform();
}

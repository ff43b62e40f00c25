#include "windows/mouse_handler.h"

#include "platform/ui/scroll_view.h"
#include "platform/ui/window.h"
#include "windows/mouse_capture.h"
#include "windows/screens.h"
#include "windows/view_base.h"

#include <cmath>

void LMouseHandler::Attach(LCocoaViewBase* view)
{
    Detach();
    if (!view)
        return;
    m_view = view->shared<LCocoaViewBase>();
    view->setMouseHandler(this);
}

void LMouseHandler::Detach()
{
    auto& capture = LCocoaMouseCaptureImpl::sharedMouseCapture();
    if (capture.getCapture() == this)
        capture.releaseCapture();
    if (const auto view = m_view.lock(); view && view->mouseHandler() == this)
        view->setMouseHandler(nullptr);
    m_view.reset();
}

std::optional<LPixelPoint> LMouseHandler::GetEventPoint(const platform::Event& event) const
{
    const auto view = m_view.lock();
    if (!view || !view->window())
        return std::nullopt;
    const platform::View* target = view.get();
    // What a scroll view shows is larger than what can be seen of it.
    for (platform::View* above = view->superview(); above; above = above->superview()) {
        if (auto* scroll_view = dynamic_cast<platform::ScrollView*>(above)) {
            if (scroll_view->documentView() == view.get())
                target = scroll_view;
            break;
        }
    }
    const platform::Point point = target->fromWindow(view->window()->fromScreen(event.screenLocation));
    const double scale = LGetViewBackingScale(view.get());
    return LPixelPoint{int32_t(std::floor(point.x * scale)), int32_t(std::floor(point.y * scale))};
}

void LMouseHandler::HandleMouseDown(const platform::Event& event)
{
    const auto point = GetEventPoint(event);
    if (!point)
        return;
    if (event.modifiers & platform::kControl)
        OnRButtonDown(point->x, point->y);
    else if (event.clickCount == 2)
        OnLButtonDblClk(point->x, point->y);
    else
        OnLButtonDown(point->x, point->y);
}

void LMouseHandler::HandleMouseUp(const platform::Event& event)
{
    const auto point = GetEventPoint(event);
    if (!point)
        return;
    if (event.modifiers & platform::kControl)
        OnRButtonUp(point->x, point->y);
    else
        OnLButtonUp(point->x, point->y);
}

void LMouseHandler::HandleRightMouseDown(const platform::Event& event)
{
    if (const auto point = GetEventPoint(event))
        OnRButtonDown(point->x, point->y);
}

void LMouseHandler::HandleRightMouseUp(const platform::Event& event)
{
    if (const auto point = GetEventPoint(event))
        OnRButtonUp(point->x, point->y);
}

void LMouseHandler::HandleOtherMouseDown(const platform::Event& event)
{
    if (event.button == 2)
        OnMouseExtra();
    else if (event.button == 3)
        OnMouseExtra2();
    else if (event.button == 4)
        OnMouseExtra3();
}

void LMouseHandler::HandleMouseMove(const platform::Event& event)
{
    if (const auto point = GetEventPoint(event))
        OnMouseMove(point->x, point->y);
}

void LMouseHandler::HandleScrollWheel(const platform::Event& event)
{
    const auto point = GetEventPoint(event);
    if (!point)
        return;
    // Away from zero, so that a slow wheel moves too; a notch counts as eight pixels.
    const auto pixels = [&event](double delta) {
        return int32_t(delta < 0 ? std::floor(delta) : std::ceil(delta)) * (event.precise ? 1 : 8);
    };
    if (event.deltaY != 0)
        OnMouseWheel(point->x, point->y, pixels(event.deltaY));
    else if (event.deltaX != 0)
        OnMouseWheelH(point->x, point->y, pixels(event.deltaX));
}

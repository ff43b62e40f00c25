/*
 * Turns platform mouse events into the virtual On calls of a handler, by one of two routes.
 * Usually the view hands its events to the Handle methods, which get the position in the view's
 * pixels from GetEventPoint and drop the event if there is none. For the window that owns the menu
 * bar, a monitor of the whole program feeds OnEventOfProgram instead. Attaching first undoes the
 * attachment before it, and the view is held weakly, so it may end before the handler does.
 */
#include "windows/mouse_handler.h"

#include "platform/ui/application.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/window.h"
#include "windows/menus/main_menu.h"
#include "windows/mouse_capture.h"
#include "windows/native_window.h"
#include "windows/pointer.h"
#include "windows/screens.h"
#include "windows/window.h"

#include <cmath>

using platform::Application;
using platform::Event;
using platform::EventType;

void LMouseHandler::Attach(LViewBase* view)
{
    Detach();
    if (!view)
        return;
    m_view = view->shared<LViewBase>();
    view->setMouseHandler(this);
}

void LMouseHandler::AttachToWindow(LWindow* window)
{
    LContentView* const view = window ? window->ContentView() : nullptr;
    const LNativeMenu* const menu_bar = LGetMainMenu();
    if (!view || !menu_bar || menu_bar->ownerWindow() != window) {
        Attach(view);
        return;
    }
    Detach();
    // The view isn't told of its handler here, or its events would arrive a second time through
    // the Handle methods.
    m_view = view->shared<LViewBase>();
    m_monitor = Application::shared().addEventMonitor([this](const Event& event) {
        OnEventOfProgram(event);
        // The event is only listened to and goes on to its usual target.
        return false;
    });
}

void LMouseHandler::Detach()
{
    m_monitor.reset();
    // Only this handler's own ties are undone, since another one may by now hold the mouse or have
    // taken its place at the view. The capture is released without OnCaptureLost; the destructor
    // comes through here too, when the derived part of the handler is already gone.
    auto& capture = LMouseCapture::sharedMouseCapture();
    if (capture.getCapture() == this)
        capture.releaseCapture();
    if (const auto view = m_view.lock(); view && view->mouseHandler() == this)
        view->setMouseHandler(nullptr);
    m_view.reset();
}

std::optional<LPixelPoint> LMouseHandler::GetEventPoint(const Event& event) const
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
            // Only the nearest scroll view counts. A view that lies deeper inside its document
            // keeps its own coordinates.
            break;
        }
    }
    const platform::Point point = target->fromWindow(view->window()->fromScreen(event.screenLocation));
    const double scale = LGetViewBackingScale(view.get());
    // Rounding down keeps points just outside the view outside: at scale 2, x = -0.25 gives -0.5
    // and so pixel -1, where a plain cast would give 0.
    return LPixelPoint{int32_t(std::floor(point.x * scale)), int32_t(std::floor(point.y * scale))};
}

void LMouseHandler::OnEventOfProgram(const Event& event)
{
    const auto view = m_view.lock();
    const platform::Window* const window = view ? view->window() : nullptr;
    const LWindow* const owner = LGetWindowOfView(view.get());
    if (!owner || !owner->IsAlive() || !LIsNativeWindowEnabled(window))
        return;
    const Application& application = Application::shared();
    const platform::Window* const target = event.window.get();
    // The event must belong to the key window. That is either this window or, while this one is
    // still the main window, another one such as a panel, but not the modal window.
    const bool is_before_it = window == application.mainWindow() && target != application.modalWindow();
    if (target != application.keyWindow() || !(target == window || is_before_it))
        return;

    const LPixelPoint point = LGetMouseScreenPixel();
    switch (event.type) {
    case EventType::LeftMouseDown:
        OnLButtonDown(point.x, point.y);
        break;
    case EventType::LeftMouseUp:
        OnLButtonUp(point.x, point.y);
        break;
    case EventType::RightMouseDown:
        OnRButtonDown(point.x, point.y);
        break;
    case EventType::RightMouseUp:
        OnRButtonUp(point.x, point.y);
        break;
    case EventType::MouseMoved:
        OnMouseMove(point.x, point.y);
        break;
    case EventType::MouseEntered:
        OnMouseEnter();
        break;
    case EventType::MouseExited:
        OnMouseLeave();
        break;
    case EventType::ScrollWheel:
        Scroll(event, point);
        break;
    default:
        break;
    }
}

void LMouseHandler::HandleMouseDown(const Event& event)
{
    const auto point = GetEventPoint(event);
    if (!point)
        return;
    // The modifier goes before the click count, so a double click with it is OnRButtonDown twice.
    // Without it, the second press sends OnLButtonDblClk in place of OnLButtonDown.
    if (event.modifiers & platform::kLogoKey)
        OnRButtonDown(point->x, point->y);
    else if (event.clickCount == 2)
        OnLButtonDblClk(point->x, point->y);
    else
        OnLButtonDown(point->x, point->y);
}

void LMouseHandler::HandleMouseUp(const Event& event)
{
    const auto point = GetEventPoint(event);
    if (!point)
        return;
    if (event.modifiers & platform::kLogoKey)
        OnRButtonUp(point->x, point->y);
    else
        OnLButtonUp(point->x, point->y);
}

void LMouseHandler::HandleRightMouseDown(const Event& event)
{
    if (const auto point = GetEventPoint(event))
        OnRButtonDown(point->x, point->y);
}

void LMouseHandler::HandleRightMouseUp(const Event& event)
{
    if (const auto point = GetEventPoint(event))
        OnRButtonUp(point->x, point->y);
}

void LMouseHandler::HandleMouseMove(const Event& event)
{
    if (const auto point = GetEventPoint(event))
        OnMouseMove(point->x, point->y);
}

void LMouseHandler::Scroll(const Event& event, LPixelPoint point)
{
    // Away from zero, so that a slow wheel moves too; a notch counts as eight pixels.
    const auto pixels = [&event](double delta) {
        // A wheel's delta of 0.1 becomes 1 and then 8 pixels; a precise delta of -2.3 becomes -3
        // pixels.
        return int32_t(delta < 0 ? std::floor(delta) : std::ceil(delta)) * (event.precise ? 1 : 8);
    };
    // One event scrolls in one direction: the horizontal part counts only when there is no
    // vertical one.
    if (event.deltaY != 0)
        OnMouseWheel(point.x, point.y, pixels(event.deltaY));
    else if (event.deltaX != 0)
        OnMouseWheelH(point.x, point.y, pixels(event.deltaX));
}

void LMouseHandler::HandleScrollWheel(const Event& event)
{
    if (const auto point = GetEventPoint(event))
        Scroll(event, *point);
}

void LMouseHandler::HandleMagnify(const Event& event)
{
    // The event carries the change, the handler gets a factor: 0.1 becomes 1.1, and -0.1 becomes
    // 0.9.
    if (const auto point = GetEventPoint(event))
        OnMagnify(point->x, point->y, 1 + event.magnification);
}

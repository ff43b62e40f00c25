/*
 * Directs the program's mouse events to one view by means of an event monitor that lives as long
 * as the capture does. Setting a capture first ends the one before it, and ending one drops
 * handler, view and monitor together.
 */
#include "windows/mouse_capture.h"

#include "platform/ui/application.h"
#include "platform/ui/keyboard.h"
#include "windows/mouse_handler.h"
#include "windows/view_base.h"

using platform::EventType;

namespace {

// False for what the view doesn't take over; that goes its usual way.
bool Redirect(LViewBase& view, const platform::Event& event)
{
    switch (event.type) {
    case EventType::LeftMouseDown:
        view.mouseDown(event);
        return true;
    case EventType::LeftMouseUp:
        view.mouseUp(event);
        return true;
    case EventType::RightMouseDown:
        view.rightMouseDown(event);
        return true;
    case EventType::RightMouseUp:
        view.rightMouseUp(event);
        return true;
    case EventType::MouseMoved:
        view.mouseMoved(event);
        return true;
    case EventType::LeftMouseDragged:
        view.mouseDragged(event);
        return true;
    case EventType::RightMouseDragged:
        view.rightMouseDragged(event);
        return true;
    default:
        return false;
    }
}

} // namespace

LMouseCapture& LMouseCapture::sharedMouseCapture()
{
    // It is never destroyed, so a handler that ends as late as the program's exit can still ask it
    // in Detach.
    static LMouseCapture& capture = *new LMouseCapture;
    return capture;
}

LMouseHandler* LMouseCapture::setCapture(LMouseHandler* handler, LViewBase& view)
{
    LMouseHandler* const before = getCapture();
    takeCaptureAway();
    m_handler = handler;
    m_view = view.shared<LViewBase>();
    m_monitor = platform::Application::shared().addEventMonitor([this](const platform::Event& event) {
        if (event.type == EventType::KeyDown && event.keyCode == platform::kKeyEscape && getCapture()) {
            takeCaptureAway(); // the window stays open
            return true;
        }
        // The lock keeps the view alive while it handles the event, even if the capture ends
        // meanwhile.
        const auto view = m_view.lock();
        return view && Redirect(*view, event);
    });
    return before;
}

void LMouseCapture::releaseCapture()
{
    m_handler = nullptr;
    m_view.reset();
    m_monitor.reset();
}

void LMouseCapture::takeCaptureAway()
{
    // Fetched first, because releaseCapture forgets it. OnCaptureLost comes last and so finds the
    // mouse already free.
    LMouseHandler* const handler = getCapture();
    releaseCapture();
    if (handler)
        handler->OnCaptureLost();
}

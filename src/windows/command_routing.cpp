/*
 * Carries commands from views to the OnCommand of a window, at once or through the platform's
 * queue. Commands for a content view end in Deliver, which looks up the window, runs the handler
 * and refreshes what is left; sendCommand is given its window and calls it directly. Slots on the
 * views hold the command for each kind of event.
 */
#include "windows/command_routing.h"

#include "windows/content_view.h"
#include "windows/window.h"
#include "windows/window_events.h"

using platform::Key;
using platform::Object;
using platform::View;

namespace {

// Tells the command 0 from no slot.
constexpr uint64_t kIsSet = uint64_t(1) << 32;

void Refresh(const View& content)
{
    LWindow* const window = LGetWindowOfView(&content);
    if (window && window->IsVisible())
        window->OnUpdate();
}

void Deliver(View& content, int32_t command, int32_t extra)
{
    // Keeps the view alive through the handler, since it is used again afterwards.
    const auto keep = content.shared<View>();
    LWindow* const window = LGetWindowOfView(&content);
    if (!window || !window->IsAlive())
        return;
    window->OnCommand(command, extra);
    // The handler may have closed the window, or deleted it.
    if (LGetWindowOfView(&content) == window && window->IsAlive())
        Refresh(content);
}

} // namespace

void setCommandId(Object& object, int32_t command, const Key& slot)
{
    // The cast keeps the sign of a negative command out of the upper half: -1 is stored as
    // 0x1FFFFFFFF and read back as -1.
    object.setValue(slot, kIsSet | uint32_t(command));
}

int32_t getCommandId(const Object& object, const Key& slot)
{
    const uint64_t value = object.value(slot);
    return value ? int32_t(uint32_t(value)) : kNoCommand;
}

bool sendCommand(View& sender, int32_t command, LWindow* window, int32_t extra)
{
    if (!window || !window->IsAlive() || !sender.window())
        return false;
    // Taken before the handler runs, because the window may be gone after it; Refresh finds the
    // window anew through this view.
    const auto content = window->ContentView()->shared<View>();
    if (command >= 0)
        window->OnCommand(command, extra);
    Refresh(*content);
    return command >= 0;
}

bool sendCommandWithKey(View& sender, const Key& slot, LWindow* window)
{
    return sendCommand(sender, getCommandId(sender, slot), window);
}

bool LSendCommandToView(View* view, int32_t command, int32_t extra)
{
    if (!LGetWindowOfView(view))
        return false;
    Deliver(*view, command, extra);
    return true;
}

bool LPostCommandToView(View* view, int32_t command, int32_t extra)
{
    return LGetWindowOfView(view) && LPostCommandToView(std::weak_ptr<View>(view->shared<View>()), command, extra);
}

bool LPostCommandToView(const std::weak_ptr<View>& view, int32_t command, int32_t extra)
{
    // True means only that the command was queued. The view can still go, or lose its window,
    // before its turn comes.
    if (view.expired())
        return false;
    platform::post([view, command, extra] {
        if (const auto content = view.lock())
            Deliver(*content, command, extra);
    });
    return true;
}

void postCommand(View& from, int32_t command, int32_t extra)
{
    // Here 0 means nothing to send, although the slots can hold it as a command.
    if (command == 0)
        return;
    for (View* view = &from; view; view = view->superview()) {
        // Windows that take no events are passed over, so a command from an embedded one can reach
        // the window around it.
        if (LTakesEvents(LGetWindowOfView(view))) {
            LPostCommandToView(view, command, extra);
            return;
        }
    }
}

View* LFindCommandRouteView(View* view)
{
    if (!view)
        return nullptr;
    if (const auto* content = dynamic_cast<LContentView*>(view); content && content->routeView())
        return content->routeView();
    // The search starts above the view, so its own window is never the answer.
    do {
        view = view->superview();
    } while (view && !LGetWindowOfView(view));
    return view;
}

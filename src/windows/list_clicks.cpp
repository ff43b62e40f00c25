/*
 * Turns mouse presses on the rows of one list or tree into posted commands. The constructor looks
 * the control up by id and starts an event monitor; without a window or control no monitor is
 * started. For each event commandFor picks a command from the button and the click count, then
 * handleMouseDown checks the control, its window and the position before it posts. The commands
 * are read for each event, so they can be set after construction.
 */
#include "windows/list_clicks.h"

#include "platform/ui/application.h"
#include "platform/ui/item_view.h"
#include "platform/ui/scroll_view.h"
#include "windows/command_routing.h"
#include "windows/content_view.h"
#include "windows/window.h"

using platform::EventType;
using platform::Rect;
using platform::View;

namespace {

// Where a list or tree shows its rows; empty for other controls.
Rect RoomForRows(const View& control)
{
    if (const auto* list = dynamic_cast<const platform::ItemView*>(&control))
        return list->roomForRows();
    if (const auto* scroll_view = dynamic_cast<const platform::ScrollView*>(&control))
        return {0, 0, scroll_view->contentSize().width, scroll_view->contentSize().height};
    return {};
}

} // namespace

LListClicks::LListClicks(int32_t id, LWindow* window)
{
    View* const control = window ? LFindViewById(window->ContentView(), id) : nullptr;
    if (!control)
        return;
    m_control = control->shared<View>();
    // The callback captures this, so the object must stay where it is while m_monitor holds the
    // monitor.
    m_monitor = platform::Application::shared().addEventMonitor([this](const platform::Event& event) {
        handleMouseDown(event);
        return false; // the control gets it, too
    });
}

void LListClicks::handleMouseDown(const platform::Event& event) const
{
    const auto control = m_control.lock();
    const int32_t command = commandFor(event);
    // The monitor also hears events of other windows, so the event's window must be the control's
    // own and have the keyboard focus.
    if (command < 0 || !control || !control->window() || control->window() != event.window.get() ||
        !event.window->isKey())
        return;
    LWindow* const window = LGetOwnerWindow(control.get());
    const bool is_usable = window && window->IsAlive() && window->IsVisible() && control->isEnabled() &&
                           !control->isHiddenOrHasHiddenAncestor();
    // The position arrives in window coordinates and is converted to the control's before the
    // test.
    if (is_usable && RoomForRows(*control).contains(control->fromWindow(event.location)))
        LPostCommandToView(window->ContentView(), command, 0);
}

int32_t LListClicks::commandFor(const platform::Event& event) const
{
    if (event.type == EventType::RightMouseDown)
        return m_right_click;
    if (event.type != EventType::LeftMouseDown || event.clickCount > 2)
        return kNoCommand;
    // A double click arrives as two presses, with counts 1 and 2, so it yields m_click and then
    // m_double_click. A third press yields nothing.
    return event.clickCount == 2 ? m_double_click : m_click;
}

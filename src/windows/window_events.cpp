/*
 * Delivers numbered events with two values to the handler attached to a window. A send on the main
 * thread finds the view's window, looks its handler up in one table and calls it directly. A
 * worker's send posts that same call to the main thread and waits on an object that both sides
 * share. The table has no lock, so attaching, detaching and looking up belong on the main thread.
 * Command events go to the command routing instead and need no handler.
 */
#include "windows/window_events.h"

#include "foundation/threads/task_progress.h"
#include "foundation/threads/thread.h"
#include "windows/command_routing.h"
#include "windows/content_view.h"
#include "windows/window.h"

#include <algorithm>
#include <atomic>
#include <vector>

using platform::View;

namespace {

struct LIOSEventHandlerRecord {
    LWindow* window;
    LInterWinMessageHandler* handler;
};

constexpr size_t kMostWindows = 1024;

// Main thread only: workers have their events delivered there.
std::vector<LIOSEventHandlerRecord>& Records()
{
    // Never deleted, so a handler destroyed while the program exits can still detach itself.
    static auto& records = *new std::vector<LIOSEventHandlerRecord>;
    return records;
}

auto FindRecord(const LWindow* window)
{
    return std::find_if(Records().begin(), Records().end(),
        [window](const LIOSEventHandlerRecord& record) { return record.window == window; });
}

// An event on its way from a worker. Either the main thread begins to handle it or the worker drops it, never both.
class Delivery {
public:
    bool Begin() { return Leave(State::Begun); }
    bool Drop() { return Leave(State::Dropped); }

    LSignalObject done;
    std::atomic<bool> handled = false;

private:
    enum class State { Waiting, Begun, Dropped };

    bool Leave(State next)
    {
        State expected = State::Waiting;
        // Succeeds for whichever side comes first; the other finds the state changed and gets
        // false.
        return m_state.compare_exchange_strong(expected, next);
    }

    std::atomic<State> m_state = State::Waiting;
};

} // namespace

bool LInterWinMessageHandler::Attach(LWindow* window)
{
    if (!window)
        return false;
    // Comes before the search, because erasing a record moves those behind it. When the table is
    // full, the handler therefore ends up attached to nothing.
    Detach();
    auto record = FindRecord(window);
    if (record == Records().end()) {
        if (Records().size() == kMostWindows)
            return false;
        record = Records().insert(record, {window, nullptr});
    }
    record->handler = this;
    m_window = window;
    return true;
}

void LInterWinMessageHandler::Detach()
{
    const auto record = FindRecord(m_window);
    // Another handler may have taken over this window since; its record has to stay.
    if (record != Records().end() && record->handler == this)
        Records().erase(record);
    m_window = nullptr;
}

bool LTakesEvents(const LWindow* window)
{
    return window && FindRecord(window) != Records().end();
}

bool LSendEventToView(View* view, int32_t event, int64_t data1, int64_t data2)
{
    if (event == kCommandEvent)
        return LSendCommandToView(view, int32_t(data1), int32_t(data2));
    const LWindow* const window = LGetWindowOfView(view);
    if (!LTakesEvents(window))
        return false;
    // The answer is true even if the window is no longer alive and its handler is passed over.
    if (window->IsAlive())
        FindRecord(window)->handler->OnEvent(event, data1, data2);
    return true;
}

bool LSendEventToView(
    const std::weak_ptr<View>& view, int32_t event, int64_t data1, int64_t data2, LTaskProgress& worker)
{
    if (LIsMainThread())
        return LSendEventToView(view.lock().get(), event, data1, data2);

    const auto delivery = std::make_shared<Delivery>();
    platform::post([=] {
        if (!delivery->Begin())
            return;
        // The view may have gone while the event waited. The event then counts as not handled, but
        // the worker must still be woken.
        if (const auto target = view.lock())
            delivery->handled = LSendEventToView(target.get(), event, data1, data2);
        delivery->done.Set();
    });
    if (worker.WaitForSignalForever(delivery->done) != LWaitResult::Ready) {
        // Once dropped, the posted call returns at its first test. If dropping fails, the handler
        // has begun and has to be waited for.
        if (delivery->Drop())
            return false;
        // The handler may be using what the worker's values point at.
        delivery->done.Wait(kNoTimeLimit);
    }
    return delivery->handled;
}

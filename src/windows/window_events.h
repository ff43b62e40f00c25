#pragma once

#include "platform/ui/view.h"

#include <cstdint>
#include <memory>

class LTaskProgress;
class LWindow;

// Events of a window besides its commands: a number and two values, from any thread, with the sender waiting until they
// are handled. A window that wants them owns a handler and attaches it.
class LInterWinMessageHandler {
public:
    LInterWinMessageHandler() = default;
    virtual ~LInterWinMessageHandler() { Detach(); }
    LInterWinMessageHandler(const LInterWinMessageHandler&) = delete;
    LInterWinMessageHandler& operator=(const LInterWinMessageHandler&) = delete;

    bool Attach(LWindow* window); // false when 1024 windows have one already
    void Detach();

    virtual void OnEvent(int32_t event, int64_t data1, int64_t data2) = 0;

private:
    LWindow* m_window = nullptr;
};

// Sent as an event, a command goes to OnCommand.
inline constexpr int32_t kCommandEvent = -1;

// Main thread: the handler has run when this returns. False when the view's window takes no events.
bool LSendEventToView(platform::View* view, int32_t event, int64_t data1, int64_t data2);

// For a worker, which waits until the handler has run on the main thread. When the worker is asked to stop before that
// begins, the event is dropped: the main thread may be waiting for the worker. False when nobody handled the event.
bool LSendEventToView(
    const std::weak_ptr<platform::View>& view, int32_t event, int64_t data1, int64_t data2, LTaskProgress& worker);

bool LTakesEvents(const LWindow* window);

/*
 * Carries codes, bytes and bare wake-ups to objects of the main thread as functions posted to its
 * loop. Each function shares a small block that points to the receiver, so the block lasts as long
 * as a post is under way. ReleaseImpl empties that pointer, and a function that runs later finds
 * null and does nothing.
 */
#include "foundation/threads/notifications.h"

#include "platform/base/loop.h"

#include <cstddef>
#include <vector>

// What travels between the threads. Only the main thread looks at the receiver, which clears it when it goes: so
// nothing arrives too late, and nobody needs a lock.
class LQueuedNotifyDataHandlerImpl {
public:
    LQueuedNotifyDataHandler* receiver;
};

class LThreadQueuedNotifyImpl {
public:
    LThreadQueuedNotify* receiver;
};

LQueuedNotifyDataHandler::LQueuedNotifyDataHandler() : m_impl(new LQueuedNotifyDataHandlerImpl{this}) {}

LQueuedNotifyDataHandler::~LQueuedNotifyDataHandler()
{
    // The derived part is already gone here, so a class that handles events in its own destructor
    // has to release before that.
    ReleaseImpl();
}

void LQueuedNotifyDataHandler::ReleaseImpl()
{
    m_impl->receiver = nullptr;
}

void LPostQueuedNotifyData(const LNotifyAddress& to, int32_t code, const void* data, size_t length)
{
    if (!data)
        return LPostQueuedNotifyCode(to, code, int64_t(length));
    if (!to)
        return;
    const auto* bytes = static_cast<const std::byte*>(data);
    // The copy belongs to the posted function, so the pointer that OnNotifyData receives is good
    // just for the length of that call.
    platform::post([to, code, copy = std::vector(bytes, bytes + length)] {
        if (to->receiver)
            to->receiver->OnNotifyData(code, copy.data(), int64_t(copy.size()));
    });
}

void LPostQueuedNotifyCode(const LNotifyAddress& to, int32_t code, int64_t number)
{
    if (!to)
        return;
    platform::post([to, code, number] {
        if (to->receiver)
            to->receiver->OnNotifyData(code, nullptr, number);
    });
}

LThreadQueuedNotify::LThreadQueuedNotify() : m_impl(new LThreadQueuedNotifyImpl{this}) {}

LThreadQueuedNotify::~LThreadQueuedNotify()
{
    ReleaseImpl();
}

void LThreadQueuedNotify::Post()
{
    // Captures the block and not this, since the object may be gone when the function runs.
    const auto notify = [impl = m_impl] {
        if (impl->receiver)
            impl->receiver->OnNotify();
    };
    if (platform::isMainThread())
        notify();
    else
        platform::post(notify);
}

void LThreadQueuedNotify::ReleaseImpl()
{
    m_impl->receiver = nullptr;
}

#pragma once

#include <cstdint>
#include <memory>

// How workers reach objects of the main thread. Each post is delivered there once, in the order of posting, also while
// a progress window runs. After Release, or the object's end, nothing arrives any more.

class LQueuedNotifyDataHandler;

// Where a worker posts to. It may be kept longer than the handler lives; posts then go nowhere.
class LQueuedNotifyDataHandlerImpl;
using LNotifyAddress = std::shared_ptr<LQueuedNotifyDataHandlerImpl>;

class LQueuedNotifyDataHandler {
public:
    LQueuedNotifyDataHandler();
    virtual ~LQueuedNotifyDataHandler();
    LQueuedNotifyDataHandler(const LQueuedNotifyDataHandler&) = delete;
    LQueuedNotifyDataHandler& operator=(const LQueuedNotifyDataHandler&) = delete;

    const LNotifyAddress& Address() const { return m_impl; }

    // Ends the delivery. For owners that let the main loop run while they go.
    void ReleaseImpl();

    // On the main thread: the bytes posted and their count, or null and the number posted.
    virtual void OnNotifyData(int32_t code, const void* data, int64_t length_or_number) = 0;

private:
    const LNotifyAddress m_impl;
};

// From any thread; copies the bytes and returns at once.
void LPostQueuedNotifyData(const LNotifyAddress& to, int32_t code, const void* data, size_t length);
void LPostQueuedNotifyCode(const LNotifyAddress& to, int32_t code, int64_t number = 0);

// A bare wake-up.
class LThreadQueuedNotifyImpl;
class LThreadQueuedNotify {
public:
    LThreadQueuedNotify();
    virtual ~LThreadQueuedNotify();
    LThreadQueuedNotify(const LThreadQueuedNotify&) = delete;
    LThreadQueuedNotify& operator=(const LThreadQueuedNotify&) = delete;

    void Post(); // on the main thread it calls OnNotify at once
    void ReleaseImpl();
    virtual void OnNotify() = 0;

private:
    const std::shared_ptr<LThreadQueuedNotifyImpl> m_impl;
};

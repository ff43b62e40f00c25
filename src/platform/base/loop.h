#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <poll.h>
#include <span>

// The main loop: work posted to the main thread, one-shot timers and watched descriptors. One order for all, whether
// the program runs without a display or inside the desktop's own loop.
namespace platform {

inline constexpr uint32_t kNoLimit = ~0u;

// Keeps a timer or a watch alive; when it goes, the function is not called any more.
using Token = std::shared_ptr<void>;

bool isMainThread();

// From any thread; returns at once. Posted functions run on the main thread one by one in the order in which they were
// posted, none merged, also inside modal loops and inside a running posted function.
void post(std::function<void()> work);

// One shot; settable from any thread, called on the main thread.
Token timer(uint32_t milliseconds, std::function<void()> fired);

// Calls ready on the main thread as long as the descriptor has something to read (or its other end is closed).
Token watchReadable(int descriptor, std::function<void()> ready);

// The same for what a descriptor reports as an exceptional condition, as /proc/self/mountinfo does when it changes.
Token watchPriority(int descriptor, std::function<void()> ready);

// Any of several descriptors, each with the events that poll() would wait for. They stay open meanwhile.
Token watchAny(std::span<const pollfd> descriptors, std::function<void()> ready);

// Main thread: handles one source, or waits until the time is up. True when something was handled.
bool runOnce(uint32_t milliseconds);

// For the desktop layer, which hands these to its own loop: a descriptor that is readable while anything is due, and
// the function that then handles it.
int loopDescriptor();
void dispatch();
void setRunOnce(bool (*run)(uint32_t milliseconds));

} // namespace platform

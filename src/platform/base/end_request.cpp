/*
 * Turns signals that ask the program to end into a call from the main loop. The handler only notes
 * the signal and wakes the loop through an eventfd, since little else is allowed inside a handler;
 * the callback then runs as ordinary code.
 */
#include "platform/base/end_request.h"

#include "platform/base/loop.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdint>
#include <sys/eventfd.h>
#include <unistd.h>

namespace platform {

static std::atomic<int> g_request = 0; // the signal's number
static int g_wake = -1;

static void takeRequest(int signal)
{
    const int error = errno;
    const uint64_t one = 1;
    // Only the first signal finds 0 and wakes the loop; later ones just replace the number.
    if (g_request.exchange(signal) == 0) [[maybe_unused]]
        const ssize_t written = write(g_wake, &one, sizeof one);
    errno = error;
}

void onEndRequest(std::function<void()> asked)
{
    g_wake = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    // Descriptor and watch must exist before the first handler is installed, as it writes there at
    // once.
    static const Token watch = watchReadable(g_wake, [asked = std::move(asked)] {
        eventfd_t count;
        eventfd_read(g_wake, &count);
        asked();
    });
    for (const int signal : {SIGHUP, SIGINT, SIGTERM}) {
        struct sigaction action = {};
        sigaction(signal, nullptr, &action);
        if (action.sa_handler == SIG_IGN)
            continue;
        action = {};
        action.sa_handler = takeRequest;
        action.sa_flags = SA_RESTART;
        sigaction(signal, &action, nullptr);
    }
}

bool isGivenUp()
{
    return g_request != 0;
}

void endAsRequested()
{
    if (const int signal = g_request) {
        // With takeRequest still installed, raise would only note the signal again.
        std::signal(signal, SIG_DFL);
        raise(signal);
    }
}

} // namespace platform

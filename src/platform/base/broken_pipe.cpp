/*
 * Blocks SIGPIPE for the calling thread, and at the end takes one that was raised meanwhile before
 * it restores the mask, since unblocking would deliver it. One that was pending beforehand is left
 * pending.
 */
#include "platform/base/broken_pipe.h"

#include <cerrno>
#include <ctime>

namespace platform {

static sigset_t brokenPipe()
{
    sigset_t set;
    sigemptyset(&set);
    sigaddset(&set, SIGPIPE);
    return set;
}

NoBrokenPipeSignal::NoBrokenPipeSignal()
{
    sigset_t pending;
    sigpending(&pending);
    m_was_pending = sigismember(&pending, SIGPIPE);
    const sigset_t blocked = brokenPipe();
    pthread_sigmask(SIG_BLOCK, &blocked, &m_before);
}

NoBrokenPipeSignal::~NoBrokenPipeSignal()
{
    const sigset_t raised = brokenPipe();
    const timespec at_once{};
    while (!m_was_pending && sigtimedwait(&raised, nullptr, &at_once) < 0 && errno == EINTR) {
    }
    pthread_sigmask(SIG_SETMASK, &m_before, nullptr);
}

} // namespace platform

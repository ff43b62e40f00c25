#pragma once

#include <csignal>

namespace platform {

// While it lives, writing to a pipe or socket that nobody reads any more fails in this thread with EPIPE, and doesn't
// end the program with a signal.
class NoBrokenPipeSignal {
public:
    NoBrokenPipeSignal();
    ~NoBrokenPipeSignal();
    NoBrokenPipeSignal(const NoBrokenPipeSignal&) = delete;
    NoBrokenPipeSignal& operator=(const NoBrokenPipeSignal&) = delete;

private:
    sigset_t m_before;
    bool m_was_pending;
};

} // namespace platform

#include "platform/base/loop.h"

#include <atomic>
#include <poll.h>
#include <sys/eventfd.h>
#include <thread>
#include <unistd.h>

namespace platform {

namespace {

// Asking the kernel whether /proc/self/mountinfo has changed also clears the answer, and the desktop's loop asks before
// ours does. So a thread of its own asks, and tells the main loop through an event that stays.
class PriorityWatch : public std::enable_shared_from_this<PriorityWatch> {
public:
    PriorityWatch(int descriptor, std::function<void()> ready) : m_descriptor(descriptor), m_ready(std::move(ready)) {}

    ~PriorityWatch()
    {
        m_ended = true;
        eventfd_write(m_resume, 1);
        m_thread.join();
        m_watch = nullptr;
        close(m_changed);
        close(m_resume);
    }

    void start()
    {
        m_watch = watchReadable(m_changed, [weak = weak_from_this()] {
            if (auto self = weak.lock())
                self->report();
        });
        m_thread = std::thread([this] { wait(); });
    }

private:
    void report()
    {
        eventfd_t changes;
        eventfd_read(m_changed, &changes);
        m_ready();
        eventfd_write(m_resume, 1);
    }

    void wait()
    {
        pollfd waited[] = {{m_descriptor, POLLPRI, 0}, {m_resume, POLLIN, 0}};
        while (!m_ended) {
            if (poll(waited, 2, -1) <= 0)
                continue;
            if (waited[0].revents) {
                waited[0].fd = -1; // until the main thread has dealt with it
                eventfd_write(m_changed, 1);
            }
            if (waited[1].revents) {
                eventfd_t resumed;
                eventfd_read(m_resume, &resumed);
                waited[0].fd = m_descriptor;
            }
        }
    }

    const int m_descriptor;
    const std::function<void()> m_ready;
    const int m_changed = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    const int m_resume = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    std::atomic<bool> m_ended = false;
    std::thread m_thread;
    Token m_watch;
};

} // namespace

Token watchPriority(int descriptor, std::function<void()> ready)
{
    auto watch = std::make_shared<PriorityWatch>(descriptor, std::move(ready));
    watch->start();
    return watch;
}

} // namespace platform

#include "platform/base/descriptor.h"
#include "platform/base/loop.h"

#include <fcntl.h>
#include <sys/epoll.h>
#include <vector>

namespace platform {

// An epoll descriptor is itself readable while one of those in it is ready.
Token watchAny(std::span<const pollfd> descriptors, std::function<void()> ready)
{
    const Descriptor all(epoll_create1(EPOLL_CLOEXEC));
    std::vector<Descriptor> copies; // epoll takes each number once, and a descriptor may be in the list twice
    for (const pollfd& watched : descriptors) {
        copies.emplace_back(fcntl(watched.fd, F_DUPFD_CLOEXEC, 0));
        epoll_event event = {.events = uint32_t(watched.events), .data = {}};
        epoll_ctl(all.number(), EPOLL_CTL_ADD, copies.back().number(), &event);
    }
    return watchReadable(all.number(), std::move(ready));
}

} // namespace platform

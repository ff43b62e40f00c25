#include "platform/base/name_lookup.h"

#include "platform/base/descriptor.h"

#include <mutex>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/eventfd.h>
#include <thread>

namespace platform {

struct NameLookup::Answer {
    Descriptor ready{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
    std::mutex lock;
    std::vector<uint32_t> addresses;
};

static std::vector<uint32_t> askSystem(const std::string& host)
{
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* first = nullptr;
    if (getaddrinfo(host.c_str(), nullptr, &wanted, &first) != 0)
        return {};
    std::vector<uint32_t> addresses;
    for (const addrinfo* found = first; found; found = found->ai_next)
        addresses.push_back(reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr.s_addr);
    freeaddrinfo(first);
    return addresses;
}

NameLookup::NameLookup(const std::string& host) : m_answer(std::make_shared<Answer>())
{
    std::thread([host, answer = m_answer] {
        std::vector<uint32_t> addresses = askSystem(host);
        const std::lock_guard guard(answer->lock);
        answer->addresses = std::move(addresses);
        eventfd_write(answer->ready.number(), 1);
    }).detach();
}

int NameLookup::descriptor() const
{
    return m_answer->ready.number();
}

std::vector<uint32_t> NameLookup::addresses() const
{
    const std::lock_guard guard(m_answer->lock);
    return m_answer->addresses;
}

} // namespace platform

/*
 * Splits host texts into name and port, turns names into IPv4 addresses and sorts addresses by
 * their range. LResolveHostAndPort parses first, takes a dotted address as it stands and asks the
 * system only about other names. Addresses stay in network byte order, so the tests on them look
 * at bytes in memory, not at the number's value.
 */
#include "foundation/network/host_names.h"

#include "foundation/texts/text_utilities.h"
#include "platform/base/name_lookup.h"

#include <arpa/inet.h>
#include <array>
#include <bit>
#include <ifaddrs.h>
#include <net/if.h>

using Bytes = std::array<uint8_t, 4>;

uint16_t LParseHostPort(std::string_view text, std::string& host, uint16_t default_port)
{
    const size_t colon = text.find(':');
    host = text.substr(0, colon);
    if (colon == std::string_view::npos)
        return default_port;
    // The range is tested before the cast: "host:65537" gives 0, where the cast alone would make
    // it port 1.
    const int64_t port = LStringToInt64(text.substr(colon + 1));
    return port > 0 && port <= UINT16_MAX ? uint16_t(port) : 0;
}

LTaskResult LResolveHostAndPort(LTaskProgress& progress, LHostAddressList& list, std::string_view host_text,
    uint16_t default_port, uint32_t milliseconds)
{
    std::string host;
    list = {LParseHostPort(host_text, host, default_port), {}};
    if (host.empty() || list.port == 0)
        return LTaskResult::Failed;
    if (in_addr address; inet_pton(AF_INET, host.c_str(), &address) == 1) {
        list.addresses = {address.s_addr};
        return LTaskResult::Done;
    }

    const platform::NameLookup lookup(host);
    LPollSet answer;
    answer.Add(lookup.descriptor(), POLLIN);
    // A wait that ends without an answer isn't told apart here: the list decides, and an empty one
    // is a failure.
    if (progress.WaitForPollSet(answer, milliseconds) == LWaitResult::Cancelled)
        return LTaskResult::Cancelled;
    constexpr size_t kMostAddresses = 4;
    list.addresses = lookup.addresses();
    list.addresses.resize(std::min(list.addresses.size(), kMostAddresses));
    return list.addresses.empty() ? LTaskResult::Failed : LTaskResult::Done;
}

bool LIsPrivateIPv4Address(uint32_t address)
{
    const auto [first, second, third, fourth] = std::bit_cast<Bytes>(address);
    return first == 10 || (first == 127 && second == 0) || (first == 169 && second == 254) ||
           (first == 172 && second >= 16 && second < 32) || (first == 192 && second == 168);
}

std::string_view LGetIPv4AddressClass(uint32_t address)
{
    const uint8_t first = std::bit_cast<Bytes>(address)[0];
    if (first == 0 || first == 127 || first >= 224)
        return "";
    return first < 128 ? "A" : first < 192 ? "B" : "C";
}

bool LGetFirstPrivateIPv4Address(uint32_t& address)
{
    address = 0;
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0)
        return false;
    for (const ifaddrs* entry = first; entry && address == 0; entry = entry->ifa_next) {
        constexpr unsigned kWorking = IFF_UP | IFF_RUNNING;
        constexpr unsigned kOther = IFF_LOOPBACK | IFF_POINTOPOINT;
        // An interface may have no address at all. The masked flags must equal kWorking: both
        // working flags set, neither of the others.
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET ||
            (entry->ifa_flags & (kWorking | kOther)) != kWorking)
            continue;
        const uint32_t found = reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr.s_addr;
        // The class is empty for 127.0.x.x, which the first test alone would let through.
        if (LIsPrivateIPv4Address(found) && !LGetIPv4AddressClass(found).empty())
            address = found;
    }
    freeifaddrs(first);
    return address != 0;
}

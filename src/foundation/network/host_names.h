#pragma once

#include "foundation/threads/task_progress.h"

#include <string>
#include <string_view>
#include <vector>

// IPv4 addresses are kept as the network sends them: the first byte lies first in memory.

struct LHostAddressList {
    uint16_t port = 0;
    std::vector<uint32_t> addresses; // four at the most
};

// "host:8080" gives the host and 8080, "host" the default port. 0 is no port.
uint16_t LParseHostPort(std::string_view text, std::string& host, uint16_t default_port);

// Fails without a question for an empty name. Can be cancelled while the system still looks for an answer.
LTaskResult LResolveHostAndPort(LTaskProgress& progress, LHostAddressList& list, std::string_view host_text,
    uint16_t default_port, uint32_t milliseconds);

bool LIsPrivateIPv4Address(uint32_t address);
std::string_view LGetIPv4AddressClass(uint32_t address); // "A", "B", "C" or empty

// This machine's own address in its local network. False when it has none.
bool LGetFirstPrivateIPv4Address(uint32_t& address);

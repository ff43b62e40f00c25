#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace platform {

// Asks the system for the IPv4 addresses of a host. That can take many seconds and cannot be called off, so it runs on
// a thread that may outlive this object.
class NameLookup {
public:
    explicit NameLookup(const std::string& host);

    int descriptor() const;                  // readable once the answer is there
    std::vector<uint32_t> addresses() const; // in network byte order; none before the answer

private:
    struct Answer;
    std::shared_ptr<Answer> m_answer;
};

} // namespace platform

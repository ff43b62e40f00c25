#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The web pages behind the commands 9021, 9022 ...
class LHelpLinks {
public:
    void Add(const std::string& address) { m_addresses.push_back(address); }

    // Opens the page in the browser. False when the command has none.
    bool OnCommand(int32_t command) const;

private:
    std::vector<std::string> m_addresses;
};

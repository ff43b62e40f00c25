#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// Stretches of a film's file in which no packet begins: one large picture, or what a download has never brought. The
// film may go on in further files.
class PacketGaps {
public:
    void Add(int64_t position); // of each packet that is read, or below 0

    // Whether one of them holds as many zeros. What is shorter than twice that may be overlooked.
    bool HoldZeros(const std::vector<std::string>& files, int64_t count) const;

    // Whether a broadcast is encrypted in one that is as long, or behind the last packet.
    bool HoldEncryption(const std::string& file, int64_t length) const;

private:
    std::vector<std::pair<int64_t, int64_t>> m_gaps;
    int64_t m_reached = 0;
};

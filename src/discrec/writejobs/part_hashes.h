#pragma once

#include "platform/optical/disc_reader.h"

#include <cstdint>
#include <span>
#include <vector>

// Remembers what went to a disc, part by part, so that it can be compared with what the disc gives back.
class PartHashes {
public:
    static constexpr int kPartBlocks = 16;
    static constexpr size_t kPartSize = kPartBlocks * platform::kDataBlock;

    void Add(std::span<const uint8_t> bytes); // in the order of the disc, in pieces of any size
    void Finish();                            // after the last byte

    int64_t PartCount() const { return int64_t(m_hashes.size()); }
    bool IsSame(int64_t part, std::span<const uint8_t> bytes) const { return m_hashes[part] == Hash(bytes); }

private:
    static uint64_t Hash(std::span<const uint8_t> bytes);

    std::vector<uint64_t> m_hashes;
    std::vector<uint8_t> m_part; // the one that is not complete yet
};

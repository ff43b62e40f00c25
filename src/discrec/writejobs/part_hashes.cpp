#include "discrec/writejobs/part_hashes.h"

#include <algorithm>
#include <cstring>

uint64_t PartHashes::Hash(std::span<const uint8_t> bytes)
{
    constexpr uint64_t kMultiplier = 0x9e3779b97f4a7c15;
    uint64_t hash = bytes.size();
    for (size_t at = 0; at + 8 <= bytes.size(); at += 8) {
        uint64_t word;
        std::memcpy(&word, &bytes[at], 8);
        hash = (hash ^ word) * kMultiplier;
        hash ^= hash >> 32;
    }
    return hash;
}

void PartHashes::Add(std::span<const uint8_t> bytes)
{
    while (!bytes.empty()) {
        if (m_part.empty() && bytes.size() >= kPartSize) {
            m_hashes.push_back(Hash(bytes.first(kPartSize)));
            bytes = bytes.subspan(kPartSize);
            continue;
        }
        size_t count = std::min(bytes.size(), kPartSize - m_part.size());
        m_part.insert(m_part.end(), bytes.begin(), bytes.begin() + count);
        bytes = bytes.subspan(count);
        if (m_part.size() == kPartSize)
            Finish();
    }
}

void PartHashes::Finish()
{
    if (!m_part.empty())
        m_hashes.push_back(Hash(m_part));
    m_part.clear();
}

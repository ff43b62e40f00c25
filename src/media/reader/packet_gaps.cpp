/*
 * Collects the stretches of a film in which no packet begins, and later searches them for zeros or
 * encryption. Positions count on through all files as if these were one.
 */
#include "media/reader/packet_gaps.h"

#include "media/reader/encrypted_packets.h"
#include "sound/missing_end.h"

#include <algorithm>
#include <filesystem>

void PacketGaps::Add(int64_t position)
{
    constexpr int64_t kUsual = 64 << 10;
    // After 100000, a packet at 200000 lies beyond 165536 and leaves the gap 100000 to 200000; one
    // at 150000 only moves the mark.
    if (position > m_reached + kUsual)
        m_gaps.emplace_back(m_reached, position);
    m_reached = std::max(m_reached, position);
}

bool PacketGaps::HoldZeros(const std::vector<std::string>& files, int64_t count) const
{
    if (files.size() == 1 && LHasHole(files[0], m_reached, count)) // where FFmpeg stops reading Ogg
        return true;
    int64_t begin = 0;
    for (const std::string& file : files) {
        std::error_code unknown;
        const auto size = int64_t(std::filesystem::file_size(file, unknown)); // else below 0
        const bool has_hole = std::ranges::any_of(m_gaps, [&](const auto& gap) {
            // Cuts the gap to this file: with files of 1000 and 500 bytes, 900 to 1200 becomes 900
            // to 1000, then 0 to 200.
            const int64_t start = std::max<int64_t>(gap.first - begin, 0), end = std::min(gap.second - begin, size);
            return end - start >= count && LHasZeros(file, start, end, count);
        });
        if (has_hole)
            return true;
        begin += size;
    }
    return false;
}

bool PacketGaps::HoldEncryption(const std::string& file, int64_t length) const
{
    std::error_code unknown;
    std::vector<std::pair<int64_t, int64_t>> gaps = m_gaps;
    gaps.emplace_back(m_reached, int64_t(std::filesystem::file_size(file, unknown)));
    return std::ranges::any_of(gaps, [&](const auto& gap) {
        const int64_t size = gap.second - gap.first;
        // Looks in the middle, since a gap starts where a packet begins and that packet's own data
        // comes first.
        return size >= length && IsBroadcastEncryptedAt(file, gap.first + size / 2);
    });
}

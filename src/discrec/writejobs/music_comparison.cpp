#include "discrec/writejobs/music_comparison.h"

#include <algorithm>
#include <cstring>

static constexpr int kLargestShift = 2000;

MusicComparison::MusicComparison(DiscMusic music, std::vector<int64_t> starts)
    : m_music(std::move(music)), m_starts(std::move(starts))
{
    for (int shift = -kLargestShift; shift <= kLargestShift; shift++)
        m_shifts.push_back(shift);
}

// By places on the disc. Between and around the tracks lies silence.
std::vector<uint32_t> MusicComparison::Expect(int64_t first, int64_t count) const
{
    std::vector<uint32_t> frames(count);
    for (size_t track = 0; track < m_starts.size(); track++) {
        const int64_t start = m_starts[track] * DiscMusic::kFramesInBlock;
        const int64_t from = std::max(first, start);
        const int64_t to = std::min(first + count, start + m_music.TrackLength(track) * DiscMusic::kFramesInBlock);
        if (from < to)
            m_music.Read(m_music.TrackStart(track) * DiscMusic::kFramesInBlock + from - start,
                {reinterpret_cast<uint8_t*>(&frames[from - first]), size_t(to - from) * sizeof(uint32_t)});
    }
    return frames;
}

bool MusicComparison::IsSame(int64_t block, std::span<const uint8_t> read)
{
    const int64_t first = block * DiscMusic::kFramesInBlock, count = read.size() / sizeof(uint32_t);
    const std::vector<uint32_t> expected = Expect(first - kLargestShift, count + 2 * kLargestShift);
    const auto is_silent = [](std::span<const uint8_t> bytes) {
        return std::ranges::all_of(bytes, [](uint8_t byte) { return byte == 0; });
    };
    if (is_silent({reinterpret_cast<const uint8_t*>(expected.data()), expected.size() * sizeof(uint32_t)}))
        return is_silent(read); // which tells nothing of the shift

    // What was moved out at the end of the disc is lost.
    const int64_t end = (m_starts.back() + m_music.TrackLength(m_starts.size() - 1)) * DiscMusic::kFramesInBlock;
    std::erase_if(m_shifts, [&](int shift) {
        const int64_t known = std::clamp<int64_t>(end + shift - first, 0, count);
        return memcmp(read.data(), &expected[kLargestShift - shift], known * sizeof(uint32_t)) != 0;
    });
    return !m_shifts.empty();
}

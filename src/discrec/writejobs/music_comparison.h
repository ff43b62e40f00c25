#pragma once

#include "discrec/writejobs/disc_music.h"

// Whether a drive reads back what was written. Drives deliver sound some hundred samples early or late: one shift for
// the whole disc is right, anything else isn't.
class MusicComparison {
public:
    // Where the tracks lie on the disc, in blocks.
    MusicComparison(DiscMusic music, std::vector<int64_t> starts);

    // Sound as it was read, in any pieces. False when it isn't what was written there.
    bool IsSame(int64_t block, std::span<const uint8_t> read);

private:
    std::vector<uint32_t> Expect(int64_t first, int64_t count) const;

    const DiscMusic m_music;
    std::vector<int64_t> m_starts;
    std::vector<int> m_shifts; // those that may be the drive's, in frames
};

#pragma once

#include <cstdint>

// One colour of pixels whose channels are given by masks, as in bitmap files.
class LBitFieldChannel {
public:
    explicit LBitFieldChannel(uint32_t mask = 0) : m_mask(mask) {}

    bool IsValid() const { return m_mask != 0; }

    // The channel of this pixel, scaled to 0..255; the mask may have gaps. Only of a valid channel.
    uint8_t Extract(uint32_t pixel) const
    {
        uint64_t value = 0;
        uint64_t highest = 0;
        for (int bit = 31; bit >= 0; bit--) {
            if (m_mask >> bit & 1) {
                value = value << 1 | (pixel >> bit & 1);
                highest = highest << 1 | 1;
            }
        }
        return uint8_t((value * 255 + highest / 2) / highest);
    }

private:
    uint32_t m_mask;
};

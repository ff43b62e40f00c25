#pragma once

#include "audioformats/bit_reader.h"

#include <cstdint>
#include <span>
#include <vector>

// A code of the format: frequent symbols have few bits.
class LMP3CodeBook {
public:
    // Each code is its length and its symbol (a byte each), in the order of their bits.
    LMP3CodeBook() = default;
    explicit LMP3CodeBook(std::span<const uint16_t> codes);

    uint8_t Read(LBitReader& bits) const
    {
        uint16_t code = m_codes[bits.Peek(kFirstBits)];
        if (code & kIsLong)
            code = m_codes[(code & ~kIsLong) + (bits.Peek(kFirstBits + m_further_bits) & ((1 << m_further_bits) - 1))];
        bits.Skip(code >> 8);
        return uint8_t(code);
    }

private:
    static constexpr int kFirstBits = 10;
    static constexpr uint16_t kIsLong = 0x8000; // the rest tells where its further bits are looked up

    int m_further_bits = 0;
    std::vector<uint16_t> m_codes;
};

// How a part of the spectrum is coded: two values to a symbol, 15 being followed by extra bits.
struct LMP3SpectrumCode {
    const LMP3CodeBook* book; // null: all values are 0
    int extra_bits;
};

struct LMP3CodeBooks {
    LMP3SpectrumCode spectrum[32];
    LMP3CodeBook quads[2]; // four values of 0 or 1

    static const LMP3CodeBooks& Get();
};

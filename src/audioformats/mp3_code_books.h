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

    // The length and the symbol of the code with which these bits begin; the next one is the highest.
    uint16_t Find(uint64_t bits) const
    {
        const uint16_t code = m_codes[bits >> (64 - kFirstBits)];
        return code & kIsLong ? m_codes[(code & ~kIsLong) + (bits << kFirstBits >> (64 - m_further_bits))] : code;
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

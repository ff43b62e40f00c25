#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

// Reads bits, the highest of each byte first. Behind the last byte there have to be kReadAhead more in memory.
class LMP3BitReader {
public:
    static constexpr int kReadAhead = 64;

    explicit LMP3BitReader(const uint8_t* bytes) : m_bytes(bytes) {}

    uint32_t Peek(int count) const // at most 32
    {
        uint64_t bits;
        memcpy(&bits, m_bytes + (m_position >> 3), sizeof bits);
        return uint32_t(__builtin_bswap64(bits) << (m_position & 7) >> 32 >> (32 - count));
    }
    void Skip(int count) { m_position += count; }
    int Read(int count)
    {
        if (count == 0)
            return 0;
        const uint32_t bits = Peek(count);
        Skip(count);
        return int(bits);
    }

    int Position() const { return m_position; }
    void SetPosition(int position) { m_position = position; }

private:
    const uint8_t* m_bytes;
    int m_position = 0;
};

// A code of the format: frequent symbols have few bits.
class LMP3CodeBook {
public:
    // Each code is its length and its symbol (a byte each), in the order of their bits.
    LMP3CodeBook() = default;
    explicit LMP3CodeBook(std::span<const uint16_t> codes);

    uint8_t Read(LMP3BitReader& bits) const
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

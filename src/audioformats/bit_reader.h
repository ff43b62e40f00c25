#pragma once

#include <cstdint>
#include <cstring>

// Reads bits, the highest of each byte first. Behind the last byte there have to be kReadAhead more in memory.
class LBitReader {
public:
    static constexpr int kReadAhead = 128;
    static constexpr int kMost = 57; // bits that are there in one look, wherever the position is

    explicit LBitReader(const uint8_t* bytes) : m_bytes(bytes) {}

    uint64_t PeekMost() const // the next bit is the highest
    {
        uint64_t bits;
        memcpy(&bits, m_bytes + (m_position >> 3), sizeof bits);
        return __builtin_bswap64(bits) << (m_position & 7);
    }
    uint32_t Peek(int count) const { return uint32_t(PeekMost() >> 32 >> (32 - count)); } // at most 32
    void Skip(int count) { m_position += count; }
    int Read(int count)
    {
        if (count == 0)
            return 0;
        const uint32_t bits = Peek(count);
        Skip(count);
        return int(bits);
    }

    int ReadSigned(int count) { return count == 0 ? 0 : Read(count) << (32 - count) >> (32 - count); }

    int Position() const { return m_position; }
    void SetPosition(int position) { m_position = position; }

private:
    const uint8_t* m_bytes;
    int m_position = 0;
};

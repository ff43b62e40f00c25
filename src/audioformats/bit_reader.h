#pragma once

#include <cstdint>
#include <cstring>

// Reads bits, the highest of each byte first. Behind the last byte there have to be kReadAhead more in memory.
class LBitReader {
public:
    static constexpr int kReadAhead = 64;

    explicit LBitReader(const uint8_t* bytes) : m_bytes(bytes) {}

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

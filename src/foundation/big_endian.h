/*
 * Writes and reads 16-bit and 32-bit numbers with the highest byte first, byte by byte, so neither
 * alignment nor the machine's own byte order matters.
 */
#pragma once

#include <cstdint>

inline void WriteBig16(uint8_t* out, uint32_t value)
{
    out[0] = value >> 8;
    out[1] = value;
}

inline void WriteBig32(uint8_t* out, uint32_t value)
{
    WriteBig16(out, value >> 16);
    // WriteBig16 drops the upper half: 0x12345678 ends as 12 34 56 78.
    WriteBig16(out + 2, value);
}

inline uint32_t ReadBig16(const uint8_t* in)
{
    return in[0] << 8 | in[1];
}

inline uint32_t ReadBig32(const uint8_t* in)
{
    return ReadBig16(in) << 16 | ReadBig16(in + 2);
}

// Also of texts that hold the bytes of a file.
inline uint32_t ReadBig16(const char* in)
{
    return ReadBig16(reinterpret_cast<const uint8_t*>(in));
}

inline uint32_t ReadBig32(const char* in)
{
    return ReadBig32(reinterpret_cast<const uint8_t*>(in));
}

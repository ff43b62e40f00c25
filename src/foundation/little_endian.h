/*
 * Puts little-endian numbers of two, three or four bytes together one byte at a time, whatever the
 * alignment.
 */
#pragma once

#include <cstdint>

inline uint32_t ReadLittle16(const uint8_t* in)
{
    return in[1] << 8 | in[0];
}

inline uint32_t ReadLittle24(const uint8_t* in)
{
    return in[2] << 16 | ReadLittle16(in);
}

inline uint32_t ReadLittle32(const uint8_t* in)
{
    return ReadLittle16(in + 2) << 16 | ReadLittle16(in);
}

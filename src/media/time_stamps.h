#pragma once

#include "foundation/big_endian.h"
#include "foundation/rational.h"

#include <cstddef>

// Streams for discs tell with 33 bits when a picture or a sound is due, in 90,000ths of a second.

constexpr size_t kTimeStampSize = 5;
constexpr int64_t kClockTicksPerTimeStamp = 300; // clocks are finer: 27,000,000 ticks a second

inline int64_t FindTimeStamp(int64_t time, LRational time_base)
{
    const int64_t dividend = time * time_base.num * 90'000;
    return (dividend + (dividend < 0 ? -time_base.den : time_base.den) / 2) / time_base.den;
}

// In three pieces, each followed by a marker. The kind tells whether another one belongs to it. Answers where it ends.
inline uint8_t* WriteTimeStamp(uint8_t* out, uint8_t kind, int64_t time)
{
    out[0] = kind << 4 | (time >> 30 & 7) << 1 | 1;
    WriteBig16(out + 1, (time >> 15 & 0x7FFF) << 1 | 1);
    WriteBig16(out + 3, (time & 0x7FFF) << 1 | 1);
    return out + kTimeStampSize;
}

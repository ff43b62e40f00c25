/*
 * Converts single pixels between their bytes in memory and a 32-bit colour, with the format
 * settled at compile time. Words are taken as they lie in memory, which gives the stated order of
 * channels on a little-endian processor. Channels of 5 or 6 bits are widened on reading and cut
 * off on writing, so that one read and written again keeps its value.
 */
#pragma once

#include "image/buffers/image_format.h"

#include <cstring>

// One pixel of the packed RGB formats, read and written as the colour 0xAARRGGBB.

template<class Word>
inline Word LLoad(const uint8_t* bytes)
{
    // A copy works at addresses that aren't aligned for the word, where access through a cast
    // pointer might not.
    Word word;
    std::memcpy(&word, bytes, sizeof word);
    return word;
}

template<class Word>
inline void LStore(uint8_t* bytes, Word word)
{
    std::memcpy(bytes, &word, sizeof word);
}

// Makes 8 bits of a channel's 5 or 6: the smallest value becomes 0 and the largest 255.
constexpr uint32_t LReplicateBits(uint32_t value, int bits)
{
    // For 4 to 8 bits; of five bits, 16 becomes 128 | 4 = 132.
    return value << (8 - bits) | value >> (2 * bits - 8);
}

constexpr uint32_t LRoundToByte(uint32_t value, int bits)
{
    const uint32_t largest = (1u << bits) - 1;
    // Rounds value * 255 / largest to the nearest: with five bits, 3 becomes (1530 + 31) / 62 =
    // 25, where repeated bits give 24.
    return (value * 510 + largest) / (2 * largest);
}

constexpr uint32_t LExchangeRedAndBlue(uint32_t argb)
{
    // This is its own inverse, so reading and writing share it.
    return (argb & 0xFF00FF00) | (argb & 0xFF) << 16 | (argb >> 16 & 0xFF);
}

template<LPixelFormat format, uint32_t (*Widen)(uint32_t, int) = LReplicateBits>
inline uint32_t LReadPixel(const uint8_t* pixel)
{
    using enum LPixelFormat;
    if constexpr (format == BGRA32)
        return LLoad<uint32_t>(pixel);
    else if constexpr (format == RGBA32)
        return LExchangeRedAndBlue(LLoad<uint32_t>(pixel));
    else if constexpr (format == BGR24)
        return 0xFF000000 | pixel[2] << 16 | pixel[1] << 8 | pixel[0];
    else if constexpr (format == RGB24)
        return 0xFF000000 | pixel[0] << 16 | pixel[1] << 8 | pixel[2];
    else {
        const uint32_t word = LLoad<uint16_t>(pixel);
        const uint32_t blue = Widen(word & 31, 5);
        if constexpr (format == RGB565)
            return 0xFF000000 | Widen(word >> 11, 5) << 16 | Widen(word >> 5 & 63, 6) << 8 | blue;
        // An RGB555 pixel is opaque whatever its bit 15 says.
        const uint32_t alpha = format == RGB555 || word & 0x8000 ? 0xFF000000 : 0;
        return alpha | Widen(word >> 10 & 31, 5) << 16 | Widen(word >> 5 & 31, 5) << 8 | blue;
    }
}

// Bit 15 of an RGB555 pixel stays as it was.
template<LPixelFormat format>
inline void LWritePixel(uint8_t* pixel, uint32_t argb)
{
    using enum LPixelFormat;
    if constexpr (format == BGRA32)
        LStore(pixel, argb);
    else if constexpr (format == RGBA32)
        LStore(pixel, LExchangeRedAndBlue(argb));
    else if constexpr (format == BGR24 || format == RGB24) {
        pixel[format == BGR24 ? 0 : 2] = argb;
        pixel[1] = argb >> 8;
        pixel[format == BGR24 ? 2 : 0] = argb >> 16;
    } else if constexpr (format == RGB565) {
        LStore<uint16_t>(pixel, (argb >> 8 & 0xF800) | (argb >> 5 & 0x07E0) | (argb >> 3 & 0x001F));
    } else {
        const uint16_t colour = (argb >> 9 & 0x7C00) | (argb >> 6 & 0x03E0) | (argb >> 3 & 0x001F);
        // For ARGB1555 the bit 15 is the highest bit of alpha, so it is set from 128 on.
        const uint16_t top = format == RGB555 ? LLoad<uint16_t>(pixel) : argb >> 16;
        LStore<uint16_t>(pixel, (top & 0x8000) | colour);
    }
}

/*
 * Holds one conversion loop for each pair of packed RGB formats, generated from a template, and a
 * table to look them up by source and destination. The choice is thus made once per lookup and not
 * for each pixel.
 */
#include "image/buffers/row_converters.h"

#include "image/buffers/packed_pixels.h"
#include "image/buffers/vectorised.h"

using enum LPixelFormat;

template<LPixelFormat source, LPixelFormat destination>
L_VECTORISED static void ConvertRow(uint8_t* __restrict to, const uint8_t* __restrict from, size_t pixel_count)
{
    constexpr size_t from_size = LBytesPerPixel(source);
    constexpr size_t to_size = LBytesPerPixel(destination);
    // These two formats differ only in what bit 15 means, so the word is copied whole instead of
    // passing through a 32-bit colour.
    constexpr bool same_words = from_size == 2 && to_size == 2 && source != RGB565 && destination != RGB565;
    for (size_t i = 0; i < pixel_count; ++i) {
        if constexpr (source == destination || same_words)
            std::memcpy(to + i * to_size, from + i * from_size, to_size);
        else
            LWritePixel<destination>(to + i * to_size, LReadPixel<source>(from + i * from_size));
    }
}

template<LPixelFormat source>
static constexpr LRowConverter kConvertersFrom[] = {ConvertRow<source, BGRA32>, ConvertRow<source, BGR24>,
    ConvertRow<source, RGB565>, ConvertRow<source, ARGB1555>, ConvertRow<source, RGB555>, ConvertRow<source, RGBA32>,
    ConvertRow<source, RGB24>};

LRowConverter LGetRowConverter(LPixelFormat from, LPixelFormat to)
{
    // The enum values are the indices, unchecked: the order here and in kConvertersFrom must
    // follow LPixelFormat, and callers may pass only these seven formats.
    static constexpr const LRowConverter* converters[] = {kConvertersFrom<BGRA32>, kConvertersFrom<BGR24>,
        kConvertersFrom<RGB565>, kConvertersFrom<ARGB1555>, kConvertersFrom<RGB555>, kConvertersFrom<RGBA32>,
        kConvertersFrom<RGB24>};
    return converters[int(from)][int(to)];
}

/*
 * Lays one picture over another by alpha, in two ways. The rectangle version clips the wanted area
 * to both pictures, then moves a reader and a writer over areas of equal size in step. The centred
 * version goes through whole BGRA32 pictures row by row and also weighs the destination's own
 * alpha. Both work on 32-bit pixels with alpha in the top byte.
 */
#include "image/buffers/blend.h"

#include "image/buffers/area.h"
#include "image/buffers/packed_pixels.h"
#include "image/buffers/pixel_iterator.h"

using enum LPixelFormat;

// Onto a page, which is opaque: colours mix by the alpha of the upper pixel alone.
static uint32_t BlendOntoPage(uint32_t upper, uint32_t lower)
{
    const uint32_t alpha = upper >> 24;
    uint32_t result = std::min(255u, alpha + (lower >> 24)) << 24;
    for (int shift : {0, 8, 16}) {
        // The weights add up to 255, so the sum stays within 65025. With alpha 128, 200 over 100
        // gives 25600 + 12700 = 38300, and a 255th of that is 150.
        const uint32_t mixed = (upper >> shift & 0xFF) * alpha + (lower >> shift & 0xFF) * (255 - alpha);
        result |= LDivideBy255(mixed) << shift;
    }
    return result;
}

// Onto a picture that may be transparent itself: the lower colour counts as far as it shows.
static uint32_t BlendOntoPicture(uint32_t upper, uint32_t lower)
{
    const uint32_t upper_share = (upper >> 24) * 255;
    // Two alphas of 128 give shares of 32640 and 16256, together 48896, and so a resulting alpha
    // of 192.
    const uint32_t lower_share = (lower >> 24) * (255 - (upper >> 24));
    const uint32_t both = upper_share + lower_share;
    // This also keeps the divisions below from meeting zero: both is 0 when neither pixel shows.
    if (upper_share == 0)
        return lower;
    uint32_t result = (both + 127) / 255 << 24;
    for (int shift : {0, 8, 16}) {
        const uint32_t mixed = (upper >> shift & 0xFF) * upper_share + (lower >> shift & 0xFF) * lower_share;
        result |= (mixed + both / 2) / both << shift;
    }
    return result;
}

void LBlendRect(const LImageBuffer& source, LImageBuffer& destination, int32_t destination_x, int32_t destination_y,
    int32_t source_x, int32_t source_y, int32_t width, int32_t height)
{
    // Clipping moves both starts alike: 50 pixels wanted from source_x 0 at destination_x -10
    // become 40 from source column 10 at destination column 0, if both pictures are wide enough.
    const LOverlap x(source_x, source.GetWidth(), destination_x, destination.GetWidth(), width);
    const LOverlap y(source_y, source.GetHeight(), destination_y, destination.GetHeight(), height);
    LImagePixelReader from(source, {x.from, y.from, x.from + x.length, y.from + y.length});
    LImagePixelWriter to(destination, {x.to, y.to, x.to + x.length, y.to + y.length});
    for (; from.HasMore() && to.HasMore(); from.Next(), to.Next())
        to.WritePixel(BlendOntoPage(from.ReadPixel(), to.ReadPixel()));
}

bool LCompositeCentered(LImageBuffer& destination, const LImageBuffer& source)
{
    if (!source.IsValid() || !destination.IsValid() || source.GetPixelFormat() != BGRA32 ||
        destination.GetPixelFormat() != BGRA32 || destination.GetWidth() < source.GetWidth() ||
        destination.GetHeight() < source.GetHeight())
        return false;
    // An odd difference leaves the extra column on the right: 50 in 101 starts at 25.
    const int32_t left = (destination.GetWidth() - source.GetWidth()) / 2;
    const int32_t top = (destination.GetHeight() - source.GetHeight()) / 2;
    for (int32_t y = 0; y < source.GetHeight(); ++y) {
        const uint8_t* upper = source.GetRow(y);
        uint8_t* lower = destination.GetRow(top + y) + 4 * left;
        for (int32_t x = 0; x < source.GetWidth(); ++x, upper += 4, lower += 4)
            LStore(lower, BlendOntoPicture(LLoad<uint32_t>(upper), LLoad<uint32_t>(lower)));
    }
    return true;
}

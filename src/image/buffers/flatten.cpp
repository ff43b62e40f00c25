/*
 * Takes the transparency out of a picture, either in place onto black or into a BGRA32 copy on a
 * given colour. The row functions read a pixel as a 32-bit word with alpha in its top byte, mix
 * the three colour bytes by it and write alpha back as 255.
 */
#include "image/buffers/blend.h"
#include "image/buffers/image_buffer.h"
#include "image/buffers/packed_pixels.h"
#include "image/buffers/vectorised.h"

using enum LPixelFormat;

// BGRA32 and RGBA32 both have alpha in the last byte, and the other three are treated alike, so
// one loop serves both. Alpha 0 gives opaque black.
L_VECTORISED
static void FlattenRow(uint8_t* row, int width)
{
    for (int i = 0; i < width; ++i) {
        const uint32_t pixel = LLoad<uint32_t>(row + 4 * i);
        const uint32_t alpha = pixel >> 24;
        uint32_t flat = 0xFF000000;
        for (int shift : {0, 8, 16})
            flat |= LDivideBy255((pixel >> shift & 0xFF) * alpha) << shift;
        LStore(row + 4 * i, flat);
    }
}

LTaskResult LImageBuffer::FlattenAlpha()
{
    if (!IsValid())
        return LTaskResult::Failed;
    for (int32_t y = 0; LHasAlpha(GetPixelFormat()) && y < GetHeight(); ++y) {
        uint8_t* row = GetRow(y);
        if (GetPixelFormat() != ARGB1555) {
            FlattenRow(row, GetWidth());
            continue;
        }
        // With one bit of alpha nothing is mixed: opaque pixels stay, and the others become black
        // with bit 15 set.
        for (int32_t x = 0; x < GetWidth(); ++x) {
            if ((row[2 * x + 1] & 0x80) == 0)
                LStore<uint16_t>(row + 2 * x, 0x8000);
        }
    }
    return LTaskResult::Done;
}

L_VECTORISED
static void FlattenRowOnto(uint32_t color, uint8_t* row, int width)
{
    for (int i = 0; i < width; ++i) {
        const uint32_t pixel = LLoad<uint32_t>(row + 4 * i);
        const int alpha = pixel >> 24;
        uint32_t flat = 0xFF000000;
        for (int shift : {0, 8, 16}) {
            const int background = color >> shift & 0xFF;
            const int difference = int(pixel >> shift & 0xFF) - background;
            // 257 / 65536 stands in for 1 / 255, and the 255 added makes the ends exact: at alpha
            // 255 a difference of 255 gives 16711680 >> 16 = 255, and one of -255 gives -255.
            flat |= (background + ((difference * alpha * 257 + 255) >> 16)) << shift;
        }
        LStore(row + 4 * i, flat);
    }
}

bool LImageBuffer::FlattenOntoColor(LImageBuffer& destination, uint32_t color) const
{
    LImageFormat format = m_format;
    format.SetFormatAndSize(BGRA32, GetWidth(), GetHeight());
    if (!IsValid() || !destination.Create(format) || !destination.ConvertFrom(*this))
        return false;
    for (int32_t y = 0; y < GetHeight(); ++y) {
        uint8_t* row = destination.GetRow(y);
        if (color != kKeepColors) {
            FlattenRowOnto(color, row, GetWidth());
            continue;
        }
        for (int32_t x = 0; x < GetWidth(); ++x)
            row[4 * x + 3] = 255;
    }
    return true;
}

/*
 * Mirrors a picture in place, plane by plane: rows change places for top to bottom, pixels within
 * a row for left to right, and both steps together turn it by 180 degrees. ChooseMirror gives the
 * row function for the pixel format, and a format without one fails before a byte is moved.
 */
#include "image/buffers/flip.h"

#include <algorithm>
#include <array>

using enum LPixelFormat;

template<size_t size>
static void MirrorRow(uint8_t* row, int width)
{
    // Whole pixels move as arrays of bytes, so the order of the bytes within a pixel stays.
    auto* pixels = reinterpret_cast<std::array<uint8_t, size>*>(row);
    std::reverse(pixels, pixels + width);
}

// Lumas change places one by one, the chroma of pixel pairs with the pair.
static void MirrorYUYVRow(uint8_t* row, int width)
{
    for (int left = 0, right = width - 1; left < right; ++left, --right)
        std::swap(row[2 * left], row[2 * right]);
    // At width 5 there are 3 pairs, and pair 0 changes places with pair 2, whose last byte is byte
    // 11: the row must have 12 bytes, not 10. LImageFlip checks that beforehand.
    for (int left = 0, right = (width + 1) / 2 - 1; left < right; ++left, --right) {
        std::swap(row[4 * left + 1], row[4 * right + 1]);
        std::swap(row[4 * left + 3], row[4 * right + 3]);
    }
}

static auto ChooseMirror(LPixelFormat format) -> void (*)(uint8_t*, int)
{
    switch (format) {
    case BGRA32:
    case RGBA32:
        return MirrorRow<4>;
    case BGR24:
        return MirrorRow<3>;
    case RGB565:
    case ARGB1555:
        return MirrorRow<2>;
    case YUYV:
        return MirrorYUYVRow;
    case YUV420:
    case YUV420Full:
        return MirrorRow<1>;
    default:
        return nullptr;
    }
}

LTaskResult LImageFlip(LImageFlipMode mode, LImageBuffer& buffer)
{
    const LImageFormat& format = buffer.GetFormat();
    const auto mirror = ChooseMirror(format.pixelFormat);
    const bool lacks_chroma = format.pixelFormat == YUYV && format.GetRowSize(0) % 4 != 0; // of the last pixel
    if (!buffer.IsValid() || !mirror || lacks_chroma)
        return LTaskResult::Failed;
    for (int plane = 0; plane < format.GetPlaneCount(); ++plane) {
        const int height = format.GetPlaneHeight(plane);
        if (mode == LImageFlipMode::TopToBottom || mode == LImageFlipMode::Both) {
            // The middle row of an odd height stays where it is. The two rows don't overlap, as
            // swap_ranges demands, because a row is no longer than its stride.
            for (int top = 0, bottom = height - 1; top < bottom; ++top, --bottom) {
                uint8_t* row = buffer.GetRow(top, plane);
                std::swap_ranges(row, row + format.GetRowSize(plane), buffer.GetRow(bottom, plane));
            }
        }
        for (int y = 0; (mode == LImageFlipMode::LeftToRight || mode == LImageFlipMode::Both) && y < height; ++y)
            mirror(buffer.GetRow(y, plane), format.GetPlaneWidth(plane));
    }
    return LTaskResult::Done;
}

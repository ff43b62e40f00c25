#include "image/buffers/deinterlace.h"

#include "image/buffers/vectorised.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

using enum LPixelFormat;

static bool HasColorsInBytes(LPixelFormat format)
{
    switch (format) {
    case BGRA32:
    case BGR24:
    case RGBA32:
    case RGB24:
    case YUYV:
    case YUV420:
    case YUV420Full:
    case NV12:
        return true;
    default:
        return false;
    }
}

// Weights -1, 4, 2, 4, -1 eighths: smooth over both fields, and as sharp as the one that stays.
L_VECTORISED
static void BlendRows(const uint8_t* const (&rows)[5], uint8_t* __restrict to, size_t size)
{
    for (size_t i = 0; i < size; ++i) {
        const int16_t sum = 4 * (rows[1][i] + rows[3][i]) + 2 * rows[2][i] - rows[0][i] - rows[4][i] + 4;
        to[i] = uint8_t(std::clamp<int16_t>(sum >> 3, 0, 255));
    }
}

// Beyond the edges the picture goes on as in a mirror, so that rows of the same field take each other's place.
static int32_t RowInside(int32_t y, int32_t height)
{
    return std::clamp(y < height ? std::abs(y) : 2 * (height - 1) - y, 0, height - 1);
}

bool LDeinterlace(const LImageBuffer& source, LImageBuffer& destination)
{
    const LImageFormat& format = source.GetFormat();
    if (!source.IsValid() || !HasColorsInBytes(format.pixelFormat) || !destination.Create(format))
        return false;
    for (int plane = 0; plane < format.GetPlaneCount(); ++plane) {
        const int32_t height = format.GetPlaneHeight(plane);
        const size_t size = format.GetRowSize(plane);
        for (int32_t y = 0; y < height; ++y) {
            uint8_t* to = destination.GetRow(y, plane);
            if (y % 2 == 0) {
                std::memcpy(to, source.GetRow(y, plane), size);
                continue;
            }
            const uint8_t* rows[5];
            for (int i = 0; i < 5; ++i)
                rows[i] = source.GetRow(RowInside(y + i - 2, height), plane);
            BlendRows(rows, to, size);
        }
    }
    return true;
}

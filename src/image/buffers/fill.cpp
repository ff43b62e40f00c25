/*
 * Fills a whole picture with one colour: the first row of a plane is painted, and the rows below
 * it are copies. FillBlack and FillColor both end in FillColorWithProgress, which needs a buffer
 * that already has memory.
 */
#include "image/buffers/image_buffer.h"
#include "image/buffers/packed_pixels.h"
#include "image/buffers/pixel_iterator.h"
#include "image/buffers/ycbcr.h"

#include <algorithm>

// Fills a row with a few bytes again and again.
static void Repeat(uint8_t* row, size_t size, std::initializer_list<uint8_t> pattern)
{
    // The pattern is cut off where the row ends: a YUYV row of 10 bytes takes it two and a half
    // times and ends with y, cb.
    for (size_t i = 0; i < size; ++i)
        row[i] = pattern.begin()[i % pattern.size()];
}

// Paints row 0 of a plane. Bits24 and Bits4 have no known colours, so they take only black, as
// zero bytes; any other colour gives false.
static bool FillFirstRow(LImageBuffer& buffer, int plane, uint32_t argb)
{
    const LPixelFormat format = buffer.GetPixelFormat();
    if (LBytesPerPixel(format) > 0) {
        for (LImagePixelWriter pixel(buffer, {0, 0, buffer.GetWidth(), 1}); pixel.HasMore(); pixel.Next())
            pixel.WritePixel(argb);
        return true;
    }

    const int red = argb >> 16 & 0xFF;
    const int green = argb >> 8 & 0xFF;
    const int blue = argb & 0xFF;
    const LYCbCrMatrix& matrix = format == LPixelFormat::YUV420Full ? kBT601Full : kBT601Studio;
    const uint8_t y = LRGBToY(matrix, red, green, blue);
    const uint8_t cb = LRGBToChroma(matrix.cb, red, green, blue, 0);
    const uint8_t cr = LRGBToChroma(matrix.cr, red, green, blue, 0);

    uint8_t* row = buffer.GetRow(0, plane);
    const size_t size = buffer.GetFormat().GetRowSize(plane);
    // NV12 has to be asked for plane 1 before the YUV420 test, which is true for NV12 as well and
    // would fill the pairs with cb alone.
    if (format == LPixelFormat::YUYV)
        Repeat(row, size, {y, cb, y, cr});
    else if (format == LPixelFormat::NV12 && plane == 1)
        Repeat(row, size, {cb, cr});
    else if (LIsYUV420PixelFormat(format))
        Repeat(row, size, {plane == 0 ? y : plane == 1 ? cb : cr});
    else if ((argb & 0xFFFFFF) == 0)
        Repeat(row, size, {0});
    else
        return false;
    return true;
}

LTaskResult LImageBuffer::FillColorWithProgress(LTaskProgress& progress, uint32_t argb)
{
    if (!IsValid())
        return LTaskResult::Failed;
    const int32_t rows_per_check = std::max(500, GetHeight() / 100);
    for (int plane = 0; plane < m_format.GetPlaneCount(); ++plane) {
        if (!FillFirstRow(*this, plane, argb))
            return LTaskResult::Failed;
        for (int32_t y = 1; y < m_format.GetPlaneHeight(plane); ++y) {
            if (y % rows_per_check == 0 && progress.IsCancelled())
                return LTaskResult::Cancelled;
            std::memcpy(GetRow(y, plane), GetRow(0, plane), m_format.GetRowSize(plane));
        }
    }
    return LTaskResult::Done;
}

void LImageBuffer::FillBlack()
{
    // The word 0 has alpha 0 as well, unlike the one that FillOpaqueBlack passes.
    FillColor(0);
}

LTaskResult LImageBuffer::FillColor(uint32_t argb)
{
    LNullTaskProgress progress;
    return FillColorWithProgress(progress, argb);
}

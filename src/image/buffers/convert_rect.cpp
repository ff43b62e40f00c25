/*
 * Copies a rectangle from one packed RGB picture into another, row by row, with a converter chosen
 * once for the pair of formats. Everything is checked before the first pixel is written, so Failed
 * leaves the destination as it was, while Cancelled leaves the rows done so far. The time that the
 * first row took decides how often the rest ask for cancellation.
 */
#include "image/buffers/convert_rect.h"

#include "foundation/counters.h"
#include "image/buffers/row_converters.h"

#include <algorithm>

using enum LPixelFormat;

static bool LiesInside(const LRectangle& area, const LImageBuffer& picture)
{
    return area.left >= 0 && area.top >= 0 && area.left < area.right && area.top < area.bottom &&
           area.right <= picture.GetWidth() && area.bottom <= picture.GetHeight();
}

// How many rows take a tenth of a second when one takes this long.
static uint32_t RowsPerCheck(uint32_t microseconds_per_row)
{
    // 250 microseconds a row give 100000 / 250 = 400 rows. A row slower than a tenth of a second
    // would give 0, which must not become the divisor in y % rows_per_check.
    return microseconds_per_row == 0 ? 100000 : std::max(1u, 100000 / microseconds_per_row);
}

LTaskResult LConvertRect(LTaskProgress& progress, LImageBuffer& destination, const LImageBuffer& source,
    const LRectangle& destination_area, const LRectangle& source_area)
{
    const LPixelFormat from = source.GetPixelFormat();
    const LPixelFormat to = destination.GetPixelFormat();
    if (!destination.IsValid() || !source.IsValid() || !LIsPackedRGBFormat(from) || !LIsPackedRGBFormat(to) ||
        !LiesInside(source_area, source) || !LiesInside(destination_area, destination))
        return LTaskResult::Failed;

    const LRowConverter convert = LGetRowConverter(from, to);
    const bool set_top_bits = to == RGB555 || (from == RGB555 && to == ARGB1555);
    const int32_t width = source_area.Width();
    uint32_t rows_per_check = 1;
    for (int32_t y = 0; y < source_area.Height(); ++y) {
        const uint32_t start = LGetMicroseconds();
        uint8_t* row = destination.GetRow(destination_area.top + y) + destination_area.left * LBytesPerPixel(to);
        convert(row, source.GetRow(source_area.top + y) + source_area.left * LBytesPerPixel(from), width);
        // Bit 15 of a little-endian word is the top bit of its second byte.
        for (int32_t x = 0; set_top_bits && x < width; ++x)
            row[2 * x + 1] |= 0x80;

        if (y == 0)
            rows_per_check = RowsPerCheck(LGetMicroseconds() - start);
        if (y % rows_per_check == 0 && progress.IsCancelled())
            return LTaskResult::Cancelled;
    }
    return LTaskResult::Done;
}

/*
 * Decodes WBMP images of type 0: a few numbers of variable length, then rows of one bit per pixel
 * that each begin on a new byte. Each bit becomes three equal bytes of BGR24.
 */
#include "image/files/decoders.h"
#include "image/files/file_reader.h"

#include <algorithm>

using enum LTaskResult;

// Seven bits in each byte; the highest says that another one follows.
static int32_t ReadNumber(ImageFileReader& file)
{
    uint64_t number = 0;
    uint8_t byte;
    do {
        byte = file.ReadByte();
        // 0x81 0x00 is 1 << 7 | 0 = 128. Limiting the number at each step keeps the shift from
        // overflowing, and what is too large ends as INT32_MAX.
        number = std::min<uint64_t>(number << 7 | (byte & 0x7F), INT32_MAX);
    } while (byte & 0x80);
    return int32_t(number);
}

LTaskResult DecodeWbmp(LTaskProgress& progress, ImageDecodeRequest& request)
{
    progress.SetText("Decoding WBMP image", 0);
    ImageFileReader file(request.source, std::endian::big);
    const int32_t type = ReadNumber(file);
    const uint8_t fixed_header = file.ReadByte();
    const int32_t width = ReadNumber(file);
    const int32_t height = ReadNumber(file);
    if (!file.IsComplete() || type != 0 || fixed_header != 0)
        return Failed;
    DecodeProgress decoding(progress);
    if (!decoding.Begin())
        return Cancelled;
    if (!CreateDestination(request, file, {LPixelFormat::BGR24, width, height}))
        return Failed;

    // Rounded up to whole bytes: 10 pixels take 2.
    std::vector<uint8_t> row((size_t(width) + 7) / 8);
    for (int32_t y = 0; y < height; ++y) {
        if (!file.Read(row.data(), row.size()))
            return Failed;
        uint8_t* to = request.destination.GetRow(y);
        // The highest bit is the leftmost pixel, and 1 is white: x = 9 is bit 6 of the second
        // byte.
        for (int32_t x = 0; x < width; ++x, to += 3)
            std::fill_n(to, 3, row[x / 8] >> (7 - x % 8) & 1 ? 255 : 0);
        if (!decoding.Advance(double(y + 1) / height))
            return Cancelled;
    }
    constexpr int expected_by_callers = 2; // though a pixel takes one bit
    request.bitsPerPixel = expected_by_callers;
    return Done;
}

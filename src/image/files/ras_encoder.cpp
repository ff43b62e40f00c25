/*
 * Writes an uncompressed 24-bit Sun raster image without a colour map: a big-endian header of
 * eight fields, then the rows in BGR order.
 */
#include "image/files/encoders.h"
#include "image/files/image_rows.h"
#include "image/files/row_writer.h"

using enum LTaskResult;

LTaskResult EncodeRas(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding RAS image", 0);
    const LImageFormat& format = request.image.GetFormat();
    ImageRows rows(request.image, LPixelFormat::BGR24);
    enum { Signature = 0x59A66A95, BitsPerPixel = 24, Standard = 1 };
    FileBytes header(std::endian::big);
    header.Add32(Signature).Add32(uint32_t(format.width)).Add32(uint32_t(format.height)).Add32(BitsPerPixel);
    // Length of the pixels left at 0, the type, then no map and its size of 0.
    header.Add32(0).Add32(Standard).Add32(0).Add32(0);
    if (!rows.IsValid() || !header.WriteTo(request.output))
        return Failed;
    return WriteRows(progress, request.output, std::endian::big, format.height, [&](int32_t y, FileBytes& bytes) {
        const uint8_t* const row = rows.Row(y);
        bytes.AddBytes({row, row + 3 * size_t(format.width)});
        // Rows have an even length: 5 pixels take 15 bytes and one of filler.
        bytes.AlignTo(2);
    });
}

/*
 * Writes a picture as BMP, with 32 bits and masks or with 24 bits and no alpha. The header is
 * built from sizes worked out beforehand, so the rows written after it must have exactly the
 * length that was computed. Each row is taken as BGRA32, from the bottom up, and without an alpha
 * channel in the output it is first laid over the background colour.
 */
#include "image/buffers/packed_pixels.h"
#include "image/files/encoders.h"
#include "image/files/image_rows.h"
#include "image/files/row_writer.h"

#include <cmath>

using enum LTaskResult;

namespace {

constexpr uint32_t kFileHeaderSize = 14;

void AddHeader(FileBytes& bytes, const LImageFormat& format, int bit_count, uint32_t pixel_size)
{
    // The longer header is the 40 bytes of the short one, 16 of masks, 4 of text and 64 zeros.
    const uint32_t header_size = bit_count == 32 ? 124 : 40;
    const uint32_t pixel_offset = kFileHeaderSize + header_size;
    const double aspect = double(format.pixelAspect.num) / format.pixelAspect.den;

    bytes.AddText("BM").Add32(pixel_offset + pixel_size).Add32(0).Add32(pixel_offset);
    bytes.Add32(header_size).Add32(uint32_t(format.width)).Add32(uint32_t(format.height));
    enum { NoCompression = 0, BitFields = 3 };
    bytes.Add16(1).Add16(uint32_t(bit_count)).Add32(bit_count == 32 ? BitFields : NoCompression).Add32(pixel_size);
    // The horizontal density follows from the aspect: 1000 per metre down and pixels half as wide
    // as high give 2000 across.
    bytes.Add32(uint32_t(std::lround(format.yResolution / aspect))).Add32(format.yResolution);
    bytes.Add32(0).Add32(0); // colours of a palette
    if (bit_count == 32) {
        bytes.Add32(0x00FF0000).Add32(0x0000FF00).Add32(0x000000FF).Add32(0xFF000000);
        bytes.AddText("BGRs").AddZeros(64); // the usual colours of screens
    }
}

uint32_t PutOver(uint32_t argb, uint32_t background)
{
    const uint32_t alpha = argb >> 24;
    // The blend divides by 256, which would turn a full 255 into 254; returning early keeps opaque
    // colours exact.
    if (alpha == 255)
        return argb;
    uint32_t result = 0xFF000000;
    for (int shift = 0; shift < 24; shift += 8) {
        const uint32_t above = argb >> shift & 255;
        const uint32_t below = background >> shift & 255;
        result |= (above * alpha + below * (255 - alpha)) >> 8 << shift;
    }
    return result;
}

// Goes through RGB565 and back, so the colour has only the precision of 16 bits but is still
// stored in 24.
uint32_t ReduceTo16Bits(uint32_t argb)
{
    uint8_t pixel[2];
    LWritePixel<LPixelFormat::RGB565>(pixel, argb);
    return LReadPixel<LPixelFormat::RGB565>(pixel);
}

} // namespace

LTaskResult EncodeBmp(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding BMP image", 0);
    const LImageFormat& format = request.image.GetFormat();
    const BmpMode mode = request.options.bmpMode;
    const int bit_count = mode == BmpMode::Colors32 ? 32 : 24;
    const uint64_t row_size = (uint64_t(format.width) * bit_count + 31) / 32 * 4;
    const uint64_t pixel_size = row_size * format.height;
    ImageRows rows(request.image, LPixelFormat::BGRA32);
    // The margin leaves room for the headers, at most 138 bytes, in the 32-bit file size.
    if (!rows.IsValid() || pixel_size > UINT32_MAX - 1000)
        return Failed;
    FileBytes header(std::endian::little);
    AddHeader(header, format, bit_count, uint32_t(pixel_size));
    if (!header.WriteTo(request.output))
        return Failed;

    const bool keeps_alpha = format.pixelFormat == LPixelFormat::BGRA32;
    return WriteRows(progress, request.output, std::endian::little, format.height, [&](int32_t y, FileBytes& bytes) {
        const uint8_t* row = rows.Row(format.height - 1 - y);
        for (int32_t x = 0; x < format.width; ++x, row += 4) {
            const uint32_t argb = LLoad<uint32_t>(row);
            if (mode == BmpMode::Colors32) {
                // Pictures without alpha are written as opaque.
                bytes.Add32(keeps_alpha ? argb : argb | 0xFF000000);
                continue;
            }
            const uint32_t opaque = PutOver(argb, request.options.bmpBackground);
            const uint32_t color = mode == BmpMode::Colors16 ? ReduceTo16Bits(opaque) : opaque;
            bytes.Add16(color & 0xFFFF).Add8(color >> 16 & 255);
        }
        // Pads the row to the row_size used in the header: 3 pixels make 9 bytes, then 12.
        bytes.AlignTo(4);
    });
}

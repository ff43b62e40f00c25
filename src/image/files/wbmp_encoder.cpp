#include "foundation/counters.h"
#include "image/files/encoders.h"
#include "image/files/image_rows.h"
#include "image/files/row_writer.h"

#include <cmath>

using enum LTaskResult;

namespace {

// Seven bits in each byte, the highest first; all but the last have bit 7 set.
void AddNumber(FileBytes& bytes, uint32_t number)
{
    for (int shift = 28; shift > 0; shift -= 7) {
        if (number >> shift != 0)
            bytes.Add8(0x80 | (number >> shift & 0x7F));
    }
    bytes.Add8(number & 0x7F);
}

// Which of a number of neighbours with the same brightness become white: now by chance, now in a pattern.
bool IsWhite(double brightness, uint64_t pixel_number)
{
    const int random = LRandom();
    if (brightness <= 0.1 || brightness >= 0.9)
        return brightness >= 0.9;
    if (!LRandomBit())
        return brightness > (random % 1000 / 999.0 - 0.5) * 0.5 + 0.5;
    const double black = brightness < 0.5 ? (1 - brightness) / brightness : 1;
    const double white = brightness < 0.5 ? 1 : brightness / (1 - brightness);
    return white > std::fmod(double(pixel_number), black + white);
}

} // namespace

LTaskResult EncodeWbmp(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding WBMP image", 0);
    const LImageFormat& format = request.image.GetFormat();
    ImageRows rows(request.image, LPixelFormat::BGR24);
    FileBytes header(std::endian::big);
    header.Add16(0); // type, and a header that is always empty
    AddNumber(header, uint32_t(format.width));
    AddNumber(header, uint32_t(format.height));
    if (!rows.IsValid() || !header.WriteTo(request.output))
        return Failed;
    std::vector<uint8_t> bits(size_t(format.width));
    return WriteRows(progress, request.output, std::endian::big, format.height, [&](int32_t y, FileBytes& bytes) {
        const uint8_t* pixel = rows.Row(y);
        for (int32_t x = 0; x < format.width; ++x, pixel += 3) {
            const double brightness = (0.3 * pixel[2] + 0.59 * pixel[1] + 0.11 * pixel[0]) / 255;
            bits[x] = IsWhite(brightness, uint64_t(y) * format.width + x);
        }
        bytes.AddBits(bits);
    });
}

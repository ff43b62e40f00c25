#include "image/files/encoders.h"
#include "image/files/image_rows.h"
#include "image/files/row_writer.h"

using enum LTaskResult;

namespace {

void AddHeader(FileBytes& bytes, const LImageFormat& format, uint32_t bytes_per_line)
{
    constexpr double metres_per_inch = 0.0254;
    const double aspect = double(format.pixelAspect.num) / format.pixelAspect.den;
    const double dots_per_inch = format.yResolution * metres_per_inch;
    enum { ZSoft = 10, Version = 5, Runs = 1, BitsPerPlane = 8, Planes = 3 };
    bytes.Add8(ZSoft).Add8(Version).Add8(Runs).Add8(BitsPerPlane);
    bytes.Add16(0).Add16(0).Add16(uint32_t(format.width - 1)).Add16(uint32_t(format.height - 1));
    bytes.Add16(uint32_t(dots_per_inch / aspect)).Add16(uint32_t(dots_per_inch));
    bytes.AddZeros(49).Add8(Planes).Add16(bytes_per_line).Add16(1).AddZeros(58);
}

void AddRun(FileBytes& bytes, uint8_t value, uint32_t length)
{
    constexpr uint8_t run = 0xC0;
    if (length > 1 || value >= run)
        bytes.Add8(run | length);
    bytes.Add8(value);
}

void AddPlane(FileBytes& bytes, const uint8_t* samples, int32_t width)
{
    constexpr uint32_t longest_run = 63;
    uint32_t length = 0;
    for (int32_t x = 0; x < width; ++x) {
        ++length;
        if (x + 1 == width || samples[4 * size_t(x) + 4] != samples[4 * size_t(x)] || length == longest_run) {
            AddRun(bytes, samples[4 * size_t(x)], length);
            length = 0;
        }
    }
    if (width % 2 == 1)
        bytes.Add8(0);
}

} // namespace

LTaskResult EncodePcx(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding PCX image", 0);
    const LImageFormat& format = request.image.GetFormat();
    const uint32_t bytes_per_line = uint32_t(format.width + format.width % 2);
    ImageRows rows(request.image, LPixelFormat::BGRA32);
    if (!rows.IsValid() || bytes_per_line > UINT16_MAX || format.height > UINT16_MAX)
        return Failed;
    FileBytes header(std::endian::little);
    AddHeader(header, format, bytes_per_line);
    if (!header.WriteTo(request.output))
        return Failed;
    return WriteRows(progress, request.output, std::endian::little, format.height, [&](int32_t y, FileBytes& bytes) {
        const uint8_t* const row = rows.Row(y);
        for (int channel = 2; channel >= 0; --channel) // red, green, blue
            AddPlane(bytes, row + channel, format.width);
    });
}

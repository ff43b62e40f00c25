#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "image/files/encoders.h"
#include "image/files/image_rows.h"
#include "image/files/row_writer.h"

using enum LTaskResult;

namespace {

enum class Kind { Bitmap, Greymap, Pixmap };

int GreyOf(const uint8_t* pixel)
{
    return (76 * pixel[2] + 155 * pixel[1] + 25 * pixel[0]) >> 8;
}

// The samples of a row: black is 1 in bitmaps.
void TakeSamples(std::vector<uint8_t>& samples, const uint8_t* row, int32_t width, Kind kind, int threshold)
{
    samples.clear();
    for (const uint8_t* pixel = row; pixel < row + 4 * size_t(width); pixel += 4) {
        if (kind == Kind::Pixmap)
            samples.insert(samples.end(), {pixel[2], pixel[1], pixel[0]});
        else
            samples.push_back(uint8_t(kind == Kind::Greymap ? GreyOf(pixel) : GreyOf(pixel) < threshold));
    }
}

void AddText(FileBytes& bytes, const std::vector<uint8_t>& samples)
{
    for (size_t i = 0; i < samples.size(); ++i)
        bytes.AddText(i == 0 ? "" : " ").AddText(LIntToText(samples[i]));
    bytes.AddText("\n");
}

} // namespace

LTaskResult EncodePnm(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding PNM image", 0);
    const int number = int(request.options.pnmKind); // that of "P1" less 1
    const Kind kind = Kind(number % 3);
    const bool is_text = number < 3;
    const LImageFormat& format = request.image.GetFormat();
    ImageRows rows(request.image, LPixelFormat::BGRA32);
    FileBytes header(std::endian::big);
    header.AddText(LFormat("P%d\n%d %d\n", number + 1, format.width, format.height));
    header.AddText(kind == Kind::Bitmap ? "" : "255\n");
    if (!rows.IsValid() || !header.WriteTo(request.output))
        return Failed;
    std::vector<uint8_t> samples;
    return WriteRows(progress, request.output, std::endian::big, format.height, [&](int32_t y, FileBytes& bytes) {
        TakeSamples(samples, rows.Row(y), format.width, kind, request.options.pnmThreshold);
        if (is_text)
            AddText(bytes, samples);
        else if (kind == Kind::Bitmap)
            bytes.AddBits(samples);
        else
            bytes.AddBytes(samples);
    });
}

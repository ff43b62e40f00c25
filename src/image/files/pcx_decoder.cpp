#include "image/files/decoders.h"
#include "image/files/file_reader.h"

#include <algorithm>

using enum LTaskResult;

namespace {

struct PcxHeader {
    uint8_t version, encoding, bitsPerPlane;
    int width, height;
    uint16_t xDotsPerInch, yDotsPerInch;
    uint8_t planeCount;
    uint16_t bytesPerLine; // of one plane
};

PcxHeader ReadHeader(ImageFileReader& file)
{
    PcxHeader header;
    file.Skip(1); // manufacturer
    header.version = file.ReadByte();
    header.encoding = file.ReadByte();
    header.bitsPerPlane = file.ReadByte();
    const int left = file.Read16();
    const int top = file.Read16();
    header.width = file.Read16() - left + 1;
    header.height = file.Read16() - top + 1;
    header.xDotsPerInch = file.Read16();
    header.yDotsPerInch = file.Read16();
    file.Skip(49); // palette of 16 colours
    header.planeCount = file.ReadByte();
    header.bytesPerLine = file.Read16();
    file.Skip(60);
    return header;
}

bool IsSupported(const PcxHeader& header)
{
    if (header.version == 1 || header.version > 5 || header.width <= 0 || header.height <= 0)
        return false;
    if (header.bitsPerPlane == 1)
        return header.planeCount == 1 && header.bytesPerLine >= (header.width + 7) / 8;
    return header.bitsPerPlane == 8 && (header.planeCount == 1 || header.planeCount == 3) &&
           header.bytesPerLine >= header.width;
}

// Bytes of which those above 191 say how often the next one comes.
class RunReader {
public:
    RunReader(ImageFileReader& file, bool has_runs) : m_file(file), m_has_runs(has_runs) {}

    uint8_t ReadByte()
    {
        while (m_left == 0 && m_file.IsComplete()) {
            m_byte = m_file.ReadByte();
            m_left = 1;
            if (m_has_runs && m_byte >= 0xC0) {
                m_left = m_byte & 0x3F;
                m_byte = m_file.ReadByte();
            }
        }
        --m_left;
        return m_byte;
    }
    bool IsInRun() const { return m_left > 0; }

private:
    ImageFileReader& m_file;
    bool m_has_runs;
    uint8_t m_byte = 0;
    int m_left = 0;
};

void StoreLine(const std::vector<uint8_t>& line, const PcxHeader& header, int plane, uint8_t* row)
{
    for (int x = 0; x < header.width; ++x) {
        uint8_t* const pixel = row + 3 * size_t(x);
        if (header.bitsPerPlane == 1)
            std::fill_n(pixel, 3, line[x / 8] >> (7 - x % 8) & 1 ? 255 : 0);
        else
            pixel[2 - plane] = line[x]; // red, green, blue; or an index in the place of red
    }
}

bool ApplyPalette(ImageFileReader& file, LImageBuffer& image)
{
    constexpr uint8_t palette_follows = 12;
    if (file.ReadByte() != palette_follows)
        return false;
    std::array<uint8_t, 768> colors;
    file.Read(colors.data(), colors.size());
    for (int32_t y = 0; y < image.GetHeight(); ++y) {
        uint8_t* pixel = image.GetRow(y);
        for (int32_t x = 0; x < image.GetWidth(); ++x, pixel += 3)
            std::reverse_copy(&colors[3 * pixel[2]], &colors[3 * pixel[2]] + 3, pixel);
    }
    return true;
}

uint32_t DotsPerMetre(int dots_per_inch)
{
    return uint32_t(dots_per_inch / 0.0254);
}

} // namespace

LTaskResult DecodePcx(LTaskProgress& progress, ImageDecodeRequest& request)
{
    progress.SetText("Decoding PCX image", 0);
    ImageFileReader file(request.source, std::endian::little);
    const PcxHeader header = ReadHeader(file);
    if (!file.IsComplete() || !IsSupported(header))
        return Failed;

    LImageBuffer& image = request.destination;
    LImageFormat format(LPixelFormat::BGR24, header.width, header.height);
    format.xResolution = DotsPerMetre(header.xDotsPerInch);
    format.yResolution = DotsPerMetre(header.yDotsPerInch);
    format.SetPixelAspect({header.yDotsPerInch, header.xDotsPerInch});
    if (!CreateDestination(request, file, format))
        return Failed;
    DecodeProgress decoding(progress);
    if (!decoding.Begin())
        return Cancelled;

    RunReader bytes(file, header.encoding != 0);
    std::vector<uint8_t> line(header.bytesPerLine);
    for (int y = 0; y < header.height; ++y) {
        for (int plane = 0; plane < header.planeCount; ++plane) {
            std::generate(line.begin(), line.end(), [&bytes] { return bytes.ReadByte(); });
            StoreLine(line, header, plane, image.GetRow(y));
        }
        if (!file.IsComplete())
            return Failed;
        if (!decoding.Advance(double(y + 1) / header.height))
            return Cancelled;
    }
    const bool has_palette = header.bitsPerPlane == 8 && header.planeCount == 1;
    if (bytes.IsInRun() || (has_palette && !ApplyPalette(file, image)))
        return Failed;
    request.bitsPerPixel = header.bitsPerPlane * header.planeCount;
    return Done;
}

#include "image/buffers/row_converters.h"
#include "image/files/decoders.h"
#include "image/files/file_reader.h"

#include <algorithm>
#include <optional>

using enum LTaskResult;

namespace {

// "P1" to "P3" are written as text, "P4" to "P6" as bytes.
struct PnmHeader {
    enum class Kind { Bitmap, Greymap, Pixmap };

    Kind kind = Kind::Bitmap;
    bool isText = false;
    int32_t width = 0;
    int32_t height = 0;
    uint32_t largest = 1; // value of a sample

    int BytesPerSample() const { return largest < 256 ? 1 : 2; }
    int SamplesPerPixel() const { return kind == Kind::Pixmap ? 3 : 1; }
    int BitsPerPixel() const { return kind == Kind::Bitmap ? 1 : 8 * BytesPerSample() * SamplesPerPixel(); }
};

constexpr bool IsBlank(uint8_t byte)
{
    return byte <= ' ';
}

// With comments, which reach to the end of their line.
void SkipBlanks(ImageFileReader& file)
{
    while (file.HasMore() && (IsBlank(file.Peek()) || file.Peek() == '#')) {
        if (file.ReadByte() != '#')
            continue;
        while (file.HasMore() && file.ReadByte() != '\n') {
        }
    }
}

constexpr bool IsDigit(uint8_t byte)
{
    return byte >= '0' && byte <= '9';
}

std::optional<uint32_t> ReadNumber(ImageFileReader& file)
{
    constexpr uint64_t largest = INT32_MAX;
    SkipBlanks(file);
    if (!IsDigit(file.Peek()))
        return {};
    uint64_t number = 0;
    while (IsDigit(file.Peek()))
        number = std::min(10 * number + (file.ReadByte() - '0'), largest);
    return uint32_t(number);
}

std::optional<PnmHeader> ReadHeader(ImageFileReader& file)
{
    if (file.ReadByte() != 'P' || file.Peek() < '1' || file.Peek() > '6')
        return {};
    const int number = file.ReadByte() - '1';
    PnmHeader header;
    header.kind = PnmHeader::Kind(number % 3);
    header.isText = number < 3;
    const auto width = ReadNumber(file);
    const auto height = ReadNumber(file);
    const auto largest = header.kind == PnmHeader::Kind::Bitmap ? 1 : ReadNumber(file);
    if (!width || !height || !largest || *largest == 0 || *largest > 65535)
        return {};
    header.width = int32_t(*width);
    header.height = int32_t(*height);
    header.largest = *largest;
    if (!header.isText && !IsBlank(file.ReadByte()))
        return {};
    return file.IsComplete() ? std::optional(header) : std::nullopt;
}

class PnmDecoder {
public:
    PnmDecoder(ImageFileReader& file, const PnmHeader& header)
        : m_file(file), m_header(header), m_line(header.isText ? 0 : LineSize())
    {
    }

    // False when the row isn't there.
    bool DecodeRow(uint8_t* row)
    {
        if (m_header.isText)
            return m_header.kind == PnmHeader::Kind::Bitmap ? DecodeWrittenBits(row) : DecodeWrittenSamples(row);
        if (!m_file.Read(m_line.data(), m_line.size()))
            return false;
        if (m_header.kind == PnmHeader::Kind::Bitmap)
            DecodeBits(row);
        else if (m_header.kind == PnmHeader::Kind::Pixmap && m_header.largest == 255)
            LGetRowConverter(LPixelFormat::RGB24, LPixelFormat::BGR24)(row, m_line.data(), size_t(m_header.width));
        else
            DecodeSamples(row);
        return true;
    }

private:
    size_t LineSize() const { return (size_t(m_header.width) * m_header.BitsPerPixel() + 7) / 8; }
    uint8_t Scale(uint32_t sample) const { return uint8_t(sample * 255 / m_header.largest); }

    void SetSample(uint8_t* row, size_t index, uint8_t value) const
    {
        if (m_header.kind == PnmHeader::Kind::Pixmap)
            row[index / 3 * 3 + 2 - index % 3] = value;
        else
            std::fill_n(row + 3 * index, 3, value);
    }

    bool DecodeWrittenBits(uint8_t* row)
    {
        for (int32_t x = 0; x < m_header.width; ++x) {
            SkipBlanks(m_file);
            const uint8_t bit = m_file.ReadByte();
            if (bit != '0' && bit != '1')
                return false;
            SetSample(row, x, bit == '0' ? 255 : 0);
        }
        return true;
    }

    bool DecodeWrittenSamples(uint8_t* row)
    {
        for (size_t i = 0; i < size_t(m_header.width) * m_header.SamplesPerPixel(); ++i) {
            const auto sample = ReadNumber(m_file);
            if (!sample)
                return false;
            SetSample(row, i, Scale(*sample));
        }
        return true;
    }

    void DecodeBits(uint8_t* row) const
    {
        for (int32_t x = 0; x < m_header.width; ++x)
            SetSample(row, x, m_line[x / 8] >> (7 - x % 8) & 1 ? 0 : 255);
    }

    void DecodeSamples(uint8_t* row) const
    {
        const size_t count = size_t(m_header.width) * m_header.SamplesPerPixel();
        for (size_t i = 0; i < count; ++i) {
            const uint8_t* bytes = &m_line[i * m_header.BytesPerSample()];
            SetSample(row, i, Scale(m_header.BytesPerSample() == 1 ? bytes[0] : bytes[0] << 8 | bytes[1]));
        }
    }

    ImageFileReader& m_file;
    const PnmHeader& m_header;
    std::vector<uint8_t> m_line;
};

} // namespace

LTaskResult DecodePnm(LTaskProgress& progress, ImageDecodeRequest& request)
{
    progress.SetText("Decoding PNM image", 0);
    ImageFileReader file(request.source, std::endian::big);
    const std::optional<PnmHeader> header = ReadHeader(file);
    if (!header || !CreateDestination(request, file, {LPixelFormat::BGR24, header->width, header->height}))
        return Failed;
    DecodeProgress decoding(progress);
    if (!decoding.Begin())
        return Cancelled;
    PnmDecoder decoder(file, *header);
    for (int32_t y = 0; y < header->height; ++y) {
        if (!decoder.DecodeRow(request.destination.GetRow(y)))
            return Failed;
        if (!decoding.Advance(double(y + 1) / header->height))
            return Cancelled;
    }
    request.bitsPerPixel = header->BitsPerPixel();
    return Done;
}

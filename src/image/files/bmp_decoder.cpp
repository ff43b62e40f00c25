/*
 * Decodes BMP pictures into BGR24, or BGRA32 when they have 32 bits per pixel. Control runs
 * strictly forward through the file: signature, header, palette, then the pixels. The header is
 * checked before anything is computed from it, and the destination is created before the decoder
 * asks it for rows. The decoder then picks one of four ways to read pixels, by compression and
 * depth. They share the file position, the palette and the mapping from file rows to picture rows,
 * and report progress so that the task can be cancelled.
 */
#include "foundation/bit_field_channel.h"
#include "image/buffers/packed_pixels.h"
#include "image/files/decoders.h"
#include "image/files/file_reader.h"

#include <algorithm>

using enum LTaskResult;

namespace {

enum class Compression : uint32_t { None, RunsOfBytes, RunsOfNibbles, BitFields };

struct DibHeader {
    uint32_t size = 0;
    int32_t width = 0;
    int32_t height = 0; // below 0: from top to bottom
    uint16_t bitCount = 0;
    Compression compression = Compression::None;
    int32_t xPixelsPerMetre = 0;
    int32_t yPixelsPerMetre = 0;
    uint32_t colorsUsed = 0;
    std::array<uint32_t, 4> masks = {}; // red, green, blue, alpha

    bool IsTopDown() const { return height < 0; }
    // Rows are padded to whole groups of 4 bytes: 3 pixels of 24 bits need 72 bits, which become
    // 12 bytes. The width must be positive here.
    size_t RowSize() const { return (size_t(width) * bitCount + 31) / 32 * 4; }
    // The pixels that fit a row with its padding: 5 pixels of 4 bits take a row of 4 bytes, which
    // has room for 8. Needs a bitCount other than 0, so IsSupported has to come first.
    int32_t PaddedWidth() const { return int32_t(RowSize() * 8 / bitCount); } // some programs pack the padding, too
};

constexpr uint32_t kOldHeaderSize = 12; // of OS/2
constexpr uint32_t kHeaderSize = 40;    // masks may follow
constexpr uint32_t kHeaderSizeWithMasks = 52;
constexpr uint32_t kHeaderSizeWithAlphaMask = 56;

DibHeader ReadHeader(ImageFileReader& file)
{
    const uint64_t start = file.Position();
    DibHeader header;
    header.size = file.Read32();
    const bool is_old = header.size == kOldHeaderSize;
    header.width = int32_t(is_old ? file.Read16() : file.Read32());
    header.height = int32_t(is_old ? file.Read16() : file.Read32());
    file.Skip(2); // planes
    header.bitCount = file.Read16();
    if (!is_old) {
        header.compression = Compression(file.Read32());
        file.Skip(4); // size of the pixels
        header.xPixelsPerMetre = int32_t(file.Read32());
        header.yPixelsPerMetre = int32_t(file.Read32());
        header.colorsUsed = file.Read32();
        file.Skip(4); // important colours
    }
    // No count means a full palette: 16 colours for 4 bits, 256 for 8. The old header has no such
    // field and always ends up here.
    if (header.colorsUsed == 0 && header.bitCount <= 8)
        header.colorsUsed = 1u << header.bitCount;

    // With the 40-byte header the masks lie behind it and are not part of its size; larger headers
    // contain them. Only from 56 bytes on is there one for alpha.
    const bool masks_follow = header.size == kHeaderSize && header.compression == Compression::BitFields;
    if (masks_follow || header.size >= kHeaderSizeWithMasks) {
        for (int i = 0; i < (header.size >= kHeaderSizeWithAlphaMask ? 4 : 3); ++i)
            header.masks[i] = file.Read32();
    }
    // Skips the fields of larger headers that are not read. Where masks followed a 40-byte header,
    // the position is already 52 bytes past the start and must not go back.
    file.Seek(std::max(file.Position(), start + header.size));
    return header;
}

bool HasRuns(const DibHeader& header)
{
    return header.compression == Compression::RunsOfBytes || header.compression == Compression::RunsOfNibbles;
}

// Channels must not share bits, though a mask may be 0. With 16 bits per pixel no mask may reach
// above them, since DecodeMaskedRows has a table of just 65536 colours.
bool AreMasksSound(const DibHeader& header)
{
    uint32_t seen = 0;
    for (const uint32_t mask : header.masks) {
        if ((mask & seen) != 0 || (header.bitCount == 16 && mask > 0xFFFF))
            return false;
        seen |= mask;
    }
    return true;
}

bool IsSupported(const DibHeader& header)
{
    if (header.size != kOldHeaderSize && header.size < kHeaderSize)
        return false;
    // INT32_MIN has no positive counterpart, so std::abs in DecodeDib would overflow. The limit on
    // colours bounds what ReadPalette allocates.
    if (header.width <= 0 || header.height == 0 || header.height == INT32_MIN || header.colorsUsed > 256)
        return false;
    const int bits = header.bitCount;
    switch (header.compression) {
    case Compression::None:
        return bits == 1 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32;
    case Compression::RunsOfBytes:
        return bits == 8 && !header.IsTopDown();
    case Compression::RunsOfNibbles:
        return bits == 4 && !header.IsTopDown();
    case Compression::BitFields:
        return (bits == 16 || bits == 32) && AreMasksSound(header);
    }
    // The compression is cast from any number in the file, so unknown values arrive here.
    return false;
}

// Takes a pixel with masks apart. Nearly all channels are whole bytes.
class MaskedChannel {
public:
    // For a mask of 0 countr_zero gives 32, and shifting by that is undefined, hence the
    // remainder. 0x00FF0000 has shift 16 and leaves 255, a whole byte; 0xF800 leaves 31 and goes
    // through m_channel.
    MaskedChannel(uint32_t mask, uint8_t when_missing)
        : m_channel(mask)
        , m_shift(std::countr_zero(mask))
        , m_is_byte(mask >> m_shift % 32 == 255)
        , m_when_missing(when_missing)
    {
    }

    uint32_t Extract(uint32_t pixel) const
    {
        if (m_is_byte)
            return pixel >> m_shift & 255;
        return m_channel.IsValid() ? m_channel.Extract(pixel) : m_when_missing;
    }

private:
    LBitFieldChannel m_channel;
    int m_shift;
    bool m_is_byte;
    uint8_t m_when_missing;
};

class MaskedPixels {
public:
    // A missing colour counts as 0, a missing alpha as opaque.
    explicit MaskedPixels(const std::array<uint32_t, 4>& masks)
        : m_red(masks[0], 0), m_green(masks[1], 0), m_blue(masks[2], 0), m_alpha(masks[3], 255)
    {
    }
    uint32_t ToARGB(uint32_t pixel) const
    {
        return m_alpha.Extract(pixel) << 24 | m_red.Extract(pixel) << 16 | m_green.Extract(pixel) << 8 |
               m_blue.Extract(pixel);
    }

private:
    MaskedChannel m_red, m_green, m_blue, m_alpha;
};

class DibDecoder {
public:
    DibDecoder(LTaskProgress& progress, ImageFileReader& file, const DibHeader& header, LImageBuffer& destination)
        : m_progress(progress), m_file(file), m_header(header), m_destination(destination)
    {
    }

    void ReadPalette();
    LTaskResult Decode();

private:
    uint8_t* Row(int32_t y)
    {
        // Unless the height is negative, the file begins with the bottom row: of 3 rows, file row
        // 0 is picture row 2.
        return m_destination.GetRow(m_header.IsTopDown() ? y : m_destination.GetHeight() - 1 - y);
    }
    bool PutIndex(uint8_t* row, int32_t x, uint32_t index) const; // false when one of them cannot be

    template<class ConvertRow>
    LTaskResult DecodeRows(const ConvertRow& convert);
    LTaskResult DecodePlainRows();
    LTaskResult DecodeIndexedRows();
    LTaskResult DecodeMaskedRows();
    LTaskResult DecodeRuns();

    DecodeProgress m_progress;
    ImageFileReader& m_file;
    const DibHeader& m_header;
    LImageBuffer& m_destination;
    std::vector<uint32_t> m_palette;
};

void DibDecoder::ReadPalette()
{
    // The palette is read for every depth, because a picture without indices may still have one
    // that must be passed over. Entries are blue, green, red and, except with the old header, an
    // unused byte.
    m_palette.resize(m_header.colorsUsed);
    for (uint32_t& color : m_palette) {
        color = m_file.ReadByte();
        color |= m_file.ReadByte() << 8;
        color |= m_file.ReadByte() << 16;
        if (m_header.size != kOldHeaderSize)
            m_file.Skip(1);
    }
}

bool DibDecoder::PutIndex(uint8_t* row, int32_t x, uint32_t index) const
{
    // Pixels in the padding are accepted but not written; even there the index must be in the
    // palette. A null row means that the runs have gone below the picture.
    if (!row || x >= m_header.PaddedWidth() || index >= m_palette.size())
        return false;
    if (x < m_header.width)
        LWritePixel<LPixelFormat::BGR24>(row + 3 * size_t(x), m_palette[index]);
    return true;
}

// A file that breaks off shows what there is; the rest is black.
template<class ConvertRow>
LTaskResult DibDecoder::DecodeRows(const ConvertRow& convert)
{
    const int32_t height = m_destination.GetHeight();
    // One buffer serves all rows. It includes the padding, so the file position is at the next row
    // after each read.
    std::vector<uint8_t> row(m_header.RowSize());
    for (int32_t y = 0; y < height; ++y) {
        m_file.Read(row.data(), row.size());
        if (!convert(row.data(), y))
            return Failed;
        if (!m_progress.Advance(double(y + 1) / height))
            return Cancelled;
    }
    return Done;
}

// Rows that lie in the file as in memory.
LTaskResult DibDecoder::DecodePlainRows()
{
    const int32_t height = m_destination.GetHeight();
    for (int32_t y = 0; y < height; ++y) {
        // The padding is read into the destination as well, so its rows must have room for it: 3
        // pixels of 24 bits take 9 bytes, but 12 are written.
        m_file.Read(Row(y), m_header.RowSize());
        if (!m_progress.Advance(double(y + 1) / height))
            return Cancelled;
    }
    return Done;
}

LTaskResult DibDecoder::DecodeIndexedRows()
{
    const int bits = m_header.bitCount;
    return DecodeRows([&](const uint8_t* row, int32_t y) {
        uint8_t* const to = Row(y);
        for (int32_t x = 0; x < m_header.width; ++x) {
            const size_t bit = size_t(x) * bits;
            // The leftmost pixel is in the highest bits. With 4 bits, x = 1 starts at bit 4 and is
            // shifted by 8 - 4 - 4 = 0, the lower nibble; with 1 bit, x = 10 is in byte 1, shifted
            // by 5.
            const uint32_t index = row[bit / 8] >> (8 - bits - bit % 8) & ((1 << bits) - 1);
            if (!PutIndex(to, x, index))
                return false;
        }
        return true;
    });
}

LTaskResult DibDecoder::DecodeMaskedRows()
{
    constexpr std::array<uint32_t, 4> five_bits_each = {0x7C00, 0x03E0, 0x001F, 0};
    // Without compression only 16-bit pictures come here, and they have five bits for each colour.
    const MaskedPixels pixels(m_header.compression == Compression::None ? five_bits_each : m_header.masks);
    if (m_header.bitCount == 32) {
        return DecodeRows([&](const uint8_t* row, int32_t y) {
            uint8_t* to = Row(y);
            for (size_t i = 0; i < 4 * size_t(m_header.width); i += 4)
                LStore(to + i, pixels.ToARGB(LLoad<uint32_t>(row + i)));
            return true;
        });
    }
    // All 65536 possible pixels are converted once, so each pixel of the picture costs only a
    // lookup.
    std::vector<uint32_t> colors(1 << 16);
    for (uint32_t i = 0; i < colors.size(); ++i)
        colors[i] = pixels.ToARGB(i);
    return DecodeRows([&](const uint8_t* row, int32_t y) {
        uint8_t* to = Row(y);
        for (size_t x = 0; x < size_t(m_header.width); ++x)
            LWritePixel<LPixelFormat::BGR24>(to + 3 * x, colors[LLoad<uint16_t>(row + 2 * x)]);
        return true;
    });
}

// Pairs of bytes: a count and the index that it repeats (two in turns, when they are nibbles), or a zero and a command.
LTaskResult DibDecoder::DecodeRuns()
{
    enum { EndOfLine, EndOfPicture, Move };
    const bool are_nibbles = m_header.compression == Compression::RunsOfNibbles;
    // For nibbles, 0x5A gives 5 at even positions and 10 at odd ones.
    const auto index_of = [are_nibbles](uint8_t byte, int i) {
        return are_nibbles ? (i % 2 == 0 ? byte >> 4 : byte & 15) : byte;
    };
    const int32_t width = m_destination.GetWidth();
    const int32_t height = m_destination.GetHeight();
    int32_t x = 0;
    int32_t y = 0;
    uint8_t* row = Row(y); // null below the last
    while (m_file.IsComplete()) {
        const uint8_t count = m_file.ReadByte();
        const uint8_t value = m_file.ReadByte();
        if (count > 0) {
            for (int i = 0; i < count; ++i) {
                if (!PutIndex(row, x++, index_of(value, i)))
                    return Failed;
            }
        } else if (value == EndOfLine) {
            // A line may not end before its last pixel. As Move is refused too, a picture that
            // succeeds has had all its pixels set. It also keeps y from passing height: below the
            // last row no pixel is accepted, so x stays 0 and another end of line fails.
            if (x < width)
                return Failed;
            x = 0;
            ++y;
            row = y < height ? Row(y) : nullptr;
        } else if (value == EndOfPicture) {
            // The last row may be closed by an end of line or directly by the end of the picture.
            return y >= height || (y == height - 1 && x >= width) ? Done : Failed;
        } else if (value == Move) {
            return Failed;
        } else {
            uint8_t byte = 0;
            for (int i = 0; i < value; ++i) {
                if (!are_nibbles || i % 2 == 0)
                    byte = m_file.ReadByte();
                if (!PutIndex(row, x++, index_of(byte, i)))
                    return Failed;
            }
            // Literal indices fill an even number of bytes: 5 nibbles take 3 bytes, and one more
            // is skipped.
            const int byte_count = are_nibbles ? (value + 1) / 2 : value;
            m_file.Skip(byte_count % 2);
        }
        if (!m_progress.Advance(double(y) / height))
            return Cancelled;
    }
    // Runs that break off before the end of the picture fail, unlike the rows of DecodeRows.
    return Failed;
}

LTaskResult DibDecoder::Decode()
{
    if (!m_progress.Begin())
        return Cancelled;
    // Pictures with runs have 4 or 8 bits too, so they must be sorted out before the depth is
    // looked at. What remains at the end is 24 or 32 bits without masks.
    if (HasRuns(m_header))
        return DecodeRuns();
    if (m_header.bitCount <= 8)
        return DecodeIndexedRows();
    if (m_header.compression == Compression::BitFields || m_header.bitCount == 16)
        return DecodeMaskedRows();
    return DecodePlainRows();
}

LTaskResult DecodeDib(
    LTaskProgress& progress, ImageFileReader& file, uint64_t pixel_offset, ImageDecodeRequest& request)
{
    progress.SetText("Decoding DIB image", 0);
    const DibHeader header = ReadHeader(file);
    if (!file.IsComplete() || !IsSupported(header))
        return Failed;
    DibDecoder decoder(progress, file, header, request.destination);
    decoder.ReadPalette();
    // An offset of 0 means that the pixels follow the palette at once. Any other offset must not
    // point back into the header or palette.
    if (pixel_offset > 0 && file.Position() > pixel_offset)
        return Failed;
    if (pixel_offset > 0)
        file.Seek(pixel_offset);

    LImageFormat format(
        header.bitCount == 32 ? LPixelFormat::BGRA32 : LPixelFormat::BGR24, header.width, std::abs(header.height));
    format.xResolution = uint32_t(std::max(header.xPixelsPerMetre, 0));
    format.yResolution = uint32_t(std::max(header.yPixelsPerMetre, 0));
    // The aspect is the width of a pixel by its height, the inverse of the densities: 2000 per
    // metre across and 1000 down make a pixel half as wide as high.
    format.SetPixelAspect({header.yPixelsPerMetre, header.xPixelsPerMetre});
    if (!CreateDestination(request, file, format))
        return Failed;
    const LTaskResult result = decoder.Decode();
    if (result != Done)
        return result;
    // Many 32-bit files leave the fourth byte at 0, which would make the whole picture invisible.
    MakeOpaqueWhenInvisible(request.destination);
    request.bitsPerPixel = header.bitCount;
    return Done;
}

} // namespace

LTaskResult DecodeBmp(LTaskProgress& progress, ImageDecodeRequest& request)
{
    progress.SetText("Decoding BMP image", 0);
    ImageFileReader file(request.source, std::endian::little);
    constexpr uint16_t signature = 'B' | 'M' << 8;
    if (file.Read16() != signature)
        return Failed;
    file.Skip(8); // size and reserved
    const uint32_t pixel_offset = file.Read32();
    LSubTaskProgress dib_progress(progress, 0, 1);
    return DecodeDib(dib_progress, file, pixel_offset, request);
}

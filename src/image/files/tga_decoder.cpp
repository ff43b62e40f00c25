/*
 * Decodes TGA images, plain or with runs, into BGR24 or BGRA32. The header is read and checked
 * first; then the id is skipped and the colour map read, in the order in which they lie in the
 * file, which leaves it at the first pixel. Decode takes the packets apart and has each pixel
 * turned into ARGB, and Put stores it. The cursor m_x, m_y counts in file order, and only Put
 * translates it into a place in the picture.
 */
#include "image/buffers/packed_pixels.h"
#include "image/files/decoders.h"
#include "image/files/file_reader.h"


using enum LTaskResult;

namespace {

// The values are those of the low three bits of the type byte, so Kind can cast them.
enum class TgaKind { Mapped = 1, TrueColor, Grey };

struct TgaHeader {
    uint8_t idSize, mapType, type;
    uint16_t firstMapEntry, mapLength;
    uint8_t mapEntryBits;
    uint16_t width, height;
    uint8_t pixelBits, descriptor;

    // Type 10 is 8 + 2: true colour with runs. Other bits can yield a value outside the enum,
    // which IsSupported refuses.
    TgaKind Kind() const { return TgaKind(type & 7); }
    bool HasRuns() const { return type & 8; }
    int AlphaBits() const { return descriptor & 15; }
    bool IsRightToLeft() const { return descriptor & 0x10; }
    bool IsTopToBottom() const { return descriptor & 0x20; }
    // Rounded up to whole bytes: 15 bits take 2.
    int MapEntrySize() const { return (mapEntryBits + 7) / 8; }
    int PixelSize() const { return (pixelBits + 7) / 8; }
};

// Goes field by field, since the struct has padding that the file lacks. Whether the file was long
// enough is for the caller to ask afterwards.
TgaHeader ReadHeader(ImageFileReader& file)
{
    TgaHeader header;
    header.idSize = file.ReadByte();
    header.mapType = file.ReadByte();
    header.type = file.ReadByte();
    header.firstMapEntry = file.Read16();
    header.mapLength = file.Read16();
    header.mapEntryBits = file.ReadByte();
    file.Skip(4); // origin
    header.width = file.Read16();
    header.height = file.Read16();
    header.pixelBits = file.ReadByte();
    header.descriptor = file.ReadByte();
    return header;
}

bool IsColorSize(int bits)
{
    return bits == 15 || bits == 16 || bits == 24 || bits == 32;
}

bool IsSupported(const TgaHeader& header)
{
    // A type above 15 has bits that Kind and HasRuns would ignore.
    if (header.type > 15 || header.mapType > 1 || (header.mapType == 0 && header.mapLength > 0))
        return false;
    switch (header.Kind()) {
    case TgaKind::Mapped:
        return header.pixelBits == 8 && header.mapLength > 0 && IsColorSize(header.mapEntryBits);
    case TgaKind::TrueColor:
        // With 32 bits the fourth byte is either a full alpha or, at 0 alpha bits, ignored.
        return header.pixelBits == 32 ? header.AlphaBits() == 0 || header.AlphaBits() == 8
                                      : IsColorSize(header.pixelBits);
    case TgaKind::Grey:
        return header.pixelBits == 8 || header.pixelBits == 16;
    }
    return false;
}

bool HasAlpha(const TgaHeader& header)
{
    switch (header.Kind()) {
    case TgaKind::Mapped:
        return header.mapEntryBits == 32;
    case TgaKind::TrueColor:
        return header.pixelBits == 32 && header.AlphaBits() == 8;
    default:
        return header.pixelBits == 16;
    }
}

uint32_t ReadColor(const uint8_t* bytes, int size)
{
    // 15 and 16 bits both arrive here as size 2, and HasAlpha reports no alpha for them.
    switch (size) {
    case 2:
        return LReadPixel<LPixelFormat::RGB555>(bytes);
    case 3:
        return LReadPixel<LPixelFormat::BGR24>(bytes);
    default:
        return LReadPixel<LPixelFormat::BGRA32>(bytes);
    }
}

class TgaDecoder {
public:
    TgaDecoder(LTaskProgress& progress, ImageFileReader& file, const TgaHeader& header, LImageBuffer& image)
        : m_progress(progress), m_file(file), m_header(header), m_image(image)
    {
    }

    void ReadMap();
    LTaskResult Decode();

private:
    bool ReadPixel(uint32_t& argb);
    void Put(uint32_t argb);

    DecodeProgress m_progress;
    ImageFileReader& m_file;
    const TgaHeader& m_header;
    LImageBuffer& m_image;
    std::vector<uint32_t> m_map; // of the numbers from firstMapEntry on
    int m_x = 0;
    int m_y = 0;
    // Fetched by Put at the start of each row and used until its end.
    uint8_t* m_row = nullptr;
};

void TgaDecoder::ReadMap()
{
    // Images of the other kinds may carry a map too. It is stepped over, or its bytes would be
    // taken for pixels.
    if (m_header.Kind() != TgaKind::Mapped) {
        m_file.Skip(size_t(m_header.mapLength) * m_header.MapEntrySize());
        return;
    }
    m_map.resize(m_header.mapLength);
    for (uint32_t& color : m_map) {
        uint8_t bytes[4];
        m_file.Read(bytes, size_t(m_header.MapEntrySize()));
        color = ReadColor(bytes, m_header.MapEntrySize());
    }
}

bool TgaDecoder::ReadPixel(uint32_t& argb)
{
    uint8_t bytes[4];
    if (!m_file.Read(bytes, size_t(m_header.PixelSize())))
        return false;
    if (m_header.Kind() == TgaKind::Mapped) {
        // A number below firstMapEntry wraps round to a huge index, so the one comparison catches
        // both ends: 3 with a first entry of 10 is refused like one past the map.
        const size_t index = size_t(bytes[0]) - m_header.firstMapEntry;
        if (index >= m_map.size())
            return false;
        argb = m_map[index];
    } else if (m_header.Kind() == TgaKind::Grey) {
        const uint32_t alpha = m_header.PixelSize() == 2 ? bytes[1] : 255;
        // The product copies the grey into all three colours: 0x80 becomes 0x808080.
        argb = alpha << 24 | bytes[0] * 0x010101;
    } else {
        argb = ReadColor(bytes, m_header.PixelSize());
    }
    return true;
}

void TgaDecoder::Put(uint32_t argb)
{
    // Rows come from the bottom up unless the header says otherwise: with a height of 100, the
    // first one is row 99.
    if (m_x == 0)
        m_row = m_image.GetRow(m_header.IsTopToBottom() ? m_y : m_header.height - 1 - m_y);
    const size_t x = m_header.IsRightToLeft() ? m_header.width - 1 - m_x : m_x;
    if (m_image.GetPixelFormat() == LPixelFormat::BGRA32)
        LWritePixel<LPixelFormat::BGRA32>(m_row + 4 * x, argb);
    else
        LWritePixel<LPixelFormat::BGR24>(m_row + 3 * x, argb);
    if (++m_x == m_header.width) {
        m_x = 0;
        ++m_y;
    }
}

LTaskResult TgaDecoder::Decode()
{
    if (!m_progress.Begin())
        return Cancelled;
    uint32_t argb = 0;
    int left = 0;         // of the current packet
    bool repeats = false; // its only pixel
    while (m_y < m_header.height) {
        // An image without runs is treated as a chain of raw packets of 128 pixels, whose header
        // 0x7F is made up here, so one loop serves both.
        if (left == 0) {
            const uint8_t packet = m_header.HasRuns() ? m_file.ReadByte() : 0x7F;
            repeats = packet & 0x80;
            // 0x83 is one pixel to be repeated 4 times, 0x03 is 4 different ones. A packet may go
            // on in the next row, as left is not reset there.
            left = (packet & 0x7F) + 1;
            if (repeats && !ReadPixel(argb))
                return Failed;
        }
        if (!repeats && !ReadPixel(argb))
            return Failed;
        --left;
        Put(argb);
        // Put has just returned to column 0, so a row is complete; progress and cancellation are
        // handled once per row.
        if (m_x == 0 && !m_progress.Advance(double(m_y) / m_header.height))
            return Cancelled;
    }
    return Done;
}

} // namespace

LTaskResult DecodeTga(LTaskProgress& progress, ImageDecodeRequest& request)
{
    progress.SetText("Decoding TGA image", 0);
    ImageFileReader file(request.source, std::endian::little);
    const TgaHeader header = ReadHeader(file);
    if (!file.IsComplete() || !IsSupported(header))
        return Failed;
    file.Skip(header.idSize);
    TgaDecoder decoder(progress, file, header, request.destination);
    decoder.ReadMap();
    const LPixelFormat format = HasAlpha(header) ? LPixelFormat::BGRA32 : LPixelFormat::BGR24;
    // Must come before Decode, which asks the destination for its rows and its pixel format.
    if (!CreateDestination(request, file, {format, header.width, header.height}))
        return Failed;
    const LTaskResult result = decoder.Decode();
    // The depth in the file, such as 8 for a mapped image, not that of the destination.
    if (result == Done)
        request.bitsPerPixel = header.pixelBits;
    return result;
}

/*
 * Reads Sun raster images of 1, 8, 24 or 32 bits per pixel into BGR or BGRA rows. DecodeRas takes
 * the header, then the colour map, which leaves the file at the first pixel, and then one padded
 * row at a time, directly or through RunReader. RowConverter turns each row into the destination's
 * format, looking up small pixels in the map and reordering true colours.
 */
#include "image/buffers/packed_pixels.h"
#include "image/files/decoders.h"
#include "image/files/file_reader.h"

#include <algorithm>

using enum LTaskResult;

namespace {

enum class RasType : uint32_t { Old, Standard, Runs, RedFirst };
enum class RasMap : uint32_t { None, Colors };

struct RasHeader {
    uint32_t signature;
    int32_t width, height;
    uint32_t depth;
    RasType type;
    RasMap mapType;
    uint32_t mapSize; // in bytes
};

// The fields are read in file order and unchecked; a short file shows up in the caller's
// IsComplete. Type and map may hold values outside their enums until IsSupported has seen them.
RasHeader ReadHeader(ImageFileReader& file)
{
    RasHeader header;
    header.signature = file.Read32();
    header.width = int32_t(file.Read32());
    header.height = int32_t(file.Read32());
    header.depth = file.Read32();
    file.Skip(4); // size of the pixels, which old files leave empty
    header.type = RasType(file.Read32());
    header.mapType = RasMap(file.Read32());
    header.mapSize = file.Read32();
    return header;
}

bool IsSupported(const RasHeader& header)
{
    if (header.signature != 0x59A66A95 || header.type > RasType::RedFirst || header.mapType > RasMap::Colors)
        return false;
    if (header.depth == 1 || header.depth == 8)
        return true;
    // True colours are accepted without a map only, while 1 and 8 bits may come with or without
    // one.
    return (header.depth == 24 || header.depth == 32) && header.mapType == RasMap::None;
}

// Bytes of which 0x80 says that a run follows.
class RunReader {
public:
    // One reader serves the whole picture, as a run left over at the end of a row goes on in the
    // next.
    explicit RunReader(ImageFileReader& file) : m_file(file) {}

    uint8_t ReadByte()
    {
        if (m_left > 0) {
            --m_left;
            return m_byte;
        }
        constexpr uint8_t run = 0x80;
        const uint8_t byte = m_file.ReadByte();
        if (byte != run)
            return byte;
        // The count is one less than the length: 80 03 41 gives 41 four times, one now and three
        // from m_left. 80 00 stands for a single 80 and has no third byte.
        m_left = m_file.ReadByte();
        m_byte = m_left > 0 ? m_file.ReadByte() : run;
        return m_byte;
    }

private:
    ImageFileReader& m_file;
    uint8_t m_byte = 0;
    int m_left = 0;
};

// What the numbers of pixels stand for: all red values of the file's map come first, then green, then blue.
std::vector<uint32_t> ReadColors(ImageFileReader& file, const RasHeader& header)
{
    // With 256 entries any byte is a valid index; those that the map lacks stay black.
    std::vector<uint32_t> colors(256);
    if (header.mapType == RasMap::None) {
        // Without a map, a bit of 0 is white and 1 is black, and a byte is a grey: 0x80 becomes
        // 0x808080.
        for (uint32_t i = 0; i < colors.size(); ++i)
            colors[i] = header.depth == 1 ? (i == 0 ? 0xFFFFFF : 0) : i * 0x010101;
        file.Skip(header.mapSize);
        return colors;
    }
    const uint32_t count = header.mapSize / 3;
    for (int shift = 16; shift >= 0; shift -= 8) {
        // Entries past 256 are read but dropped, so that the next colour starts at its place. The
        // test of the file ends the loop early when a large map size meets a short file.
        for (uint32_t i = 0; i < count && file.IsComplete(); ++i) {
            const uint32_t value = file.ReadByte();
            if (i < colors.size())
                colors[i] |= value << shift;
        }
    }
    file.Skip(header.mapSize % 3);
    return colors;
}

class RowConverter {
public:
    RowConverter(const RasHeader& header, std::vector<uint32_t> colors) : m_header(header), m_colors(std::move(colors))
    {
    }

    void Convert(const uint8_t* from, uint8_t* to) const
    {
        for (int32_t x = 0; x < m_header.width; ++x) {
            if (m_header.depth == 32) {
                const uint8_t* pixel = from + 4 * size_t(x); // its first byte is no colour: alpha, or empty
                // The mask leaves the top byte to alpha: FF 10 20 30 becomes FF302010, or FF102030
                // when red is first.
                LStore(to + 4 * size_t(x), uint32_t(pixel[0]) << 24 | (TrueColor(pixel + 1) & 0xFFFFFF));
            } else {
                LWritePixel<LPixelFormat::BGR24>(to + 3 * size_t(x), ColorAt(from, x));
            }
        }
    }

private:
    uint32_t TrueColor(const uint8_t* pixel) const
    {
        return m_header.type == RasType::RedFirst ? LReadPixel<LPixelFormat::RGB24>(pixel)
                                                  : LReadPixel<LPixelFormat::BGR24>(pixel);
    }
    uint32_t ColorAt(const uint8_t* row, int32_t x) const
    {
        switch (m_header.depth) {
        case 1:
            // The leftmost pixel is the highest bit: x = 10 takes bit 5 of the second byte.
            return m_colors[row[x / 8] >> (7 - x % 8) & 1];
        case 8:
            return m_colors[row[x]];
        default:
            return TrueColor(row + 3 * size_t(x));
        }
    }

    // Not a copy: the header has to outlive the converter.
    const RasHeader& m_header;
    std::vector<uint32_t> m_colors;
};

} // namespace

LTaskResult DecodeRas(LTaskProgress& progress, ImageDecodeRequest& request)
{
    progress.SetText("Decoding RAS image", 0);
    ImageFileReader file(request.source, std::endian::big);
    const RasHeader header = ReadHeader(file);
    if (!file.IsComplete() || !IsSupported(header))
        return Failed;
    const RowConverter converter(header, ReadColors(file, header));
    const LPixelFormat format = header.depth == 32 ? LPixelFormat::BGRA32 : LPixelFormat::BGR24;
    if (!file.IsComplete() || !CreateDestination(request, file, {format, header.width, header.height}))
        return Failed;

    DecodeProgress decoding(progress);
    if (!decoding.Begin())
        return Cancelled;
    RunReader runs(file);
    // Rows are filled up to 16 bits: 5 pixels of 24 bits take 15 bytes, stored as 16. The filler
    // is part of the runs too.
    std::vector<uint8_t> row((size_t(header.width) * header.depth + 15) / 16 * 2);
    for (int32_t y = 0; y < header.height; ++y) {
        if (header.type == RasType::Runs)
            std::generate(row.begin(), row.end(), [&runs] { return runs.ReadByte(); });
        else
            file.Read(row.data(), row.size());
        if (!file.IsComplete())
            return Failed;
        converter.Convert(row.data(), request.destination.GetRow(y));
        if (!decoding.Advance(double(y + 1) / header.height))
            return Cancelled;
    }
    MakeOpaqueWhenInvisible(request.destination);
    request.bitsPerPixel = 24;
    return Done;
}

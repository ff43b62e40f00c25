/*
 * Decodes one picture out of an icon file. DecodeIco walks the directory at the start, picks an
 * entry, jumps to its offset and looks at the first byte there: a PNG goes to DecodePng through a
 * copy in memory, anything else is read as a bitmap. Such a bitmap consists of header, palette,
 * colours and a mask of one bit per pixel, in this order. All steps share one ImageFileReader, so
 * each must leave it exactly where the next one begins.
 */
#include "image/buffers/packed_pixels.h"
#include "image/files/decoders.h"
#include "image/files/file_reader.h"
#include "image/files/streams.h"

#include <optional>

using enum LTaskResult;

namespace {

struct IconEntry {
    int width = 0;
    int height = 0;
    int colorCount = 0; // 0 for 256 and more
    uint32_t size = 0;
    uint32_t offset = 0;

    int Area() const { return width * height; }
};

// A byte can't hold 256, so 0 stands for it.
constexpr auto OneTo256 = [](uint8_t byte) { return byte == 0 ? 256 : int(byte); };

std::optional<IconEntry> ReadEntry(ImageFileReader& file)
{
    IconEntry entry;
    entry.width = OneTo256(file.ReadByte());
    entry.height = OneTo256(file.ReadByte());
    entry.colorCount = file.ReadByte();
    if (file.ReadByte() != 0)
        return {};
    file.Skip(4); // planes and bits, which many programs leave empty
    entry.size = file.Read32();
    entry.offset = file.Read32();
    return file.IsComplete() ? std::optional(entry) : std::nullopt;
}

// The one with the most colours, and among these the largest.
std::optional<IconEntry> ChooseEntry(ImageFileReader& file)
{
    constexpr int icons = 1;
    if (file.Read16() != 0 || file.Read16() != icons)
        return {};
    const int count = file.Read16();
    std::optional<IconEntry> best;
    for (int i = 0; i < count; ++i) {
        const std::optional<IconEntry> entry = ReadEntry(file);
        // One unreadable entry ends the search, even when a good one came before it.
        if (!entry)
            return {};
        const bool has_colors = !best || entry->colorCount == 0 || entry->colorCount >= best->colorCount;
        // Of entries with the same colour count and area the last one wins.
        if (has_colors && (!best || entry->Area() >= best->Area()))
            best = entry;
    }
    return best;
}

LTaskResult DecodePngEntry(LTaskProgress& progress, ImageFileReader& file, const IconEntry& entry, uint64_t file_size,
    ImageDecodeRequest& request)
{
    // The size is whatever the file claims, up to 4 GB, so it is compared with the real size
    // before memory is taken for it.
    if (entry.size > file_size)
        return Failed;
    std::vector<uint8_t> png(entry.size);
    if (!file.Read(png.data(), png.size()))
        return Failed;
    LMemoryReader source(png);
    // The inner request shares the destination, so the picture needs no copy; only the depth has
    // to be handed back.
    ImageDecodeRequest png_request{source, request.destination};
    const LTaskResult result = DecodePng(progress, png_request);
    request.bitsPerPixel = png_request.bitsPerPixel;
    return result;
}

struct IconBitmap {
    int32_t width = 0;
    int32_t height = 0;
    int bitCount = 0;
    std::vector<uint32_t> palette;
};

// Takes the 40 bytes of the header and, up to 8 bits, the palette behind them, which must have its
// full 2, 16 or 256 colours.
std::optional<IconBitmap> ReadBitmapHeader(ImageFileReader& file)
{
    IconBitmap bitmap;
    file.Skip(4); // size of the header
    bitmap.width = int32_t(file.Read32());
    bitmap.height = int32_t(file.Read32()) / 2; // the mask lies below the colours
    file.Skip(2);                               // planes
    bitmap.bitCount = file.Read16();
    file.Skip(24);
    switch (bitmap.bitCount) {
    case 1:
    case 4:
    case 8:
        bitmap.palette.resize(size_t(1) << bitmap.bitCount);
        // The bytes blue, green, red and an unused one read as 0x00RRGGBB; the alpha is then set
        // to opaque.
        for (uint32_t& color : bitmap.palette)
            color = 0xFF000000 | (file.Read32() & 0xFFFFFF);
        break;
    case 16:
    case 24:
    case 32:
        break;
    default:
        return {};
    }
    return file.IsComplete() ? std::optional(bitmap) : std::nullopt;
}

uint32_t ColorAt(const IconBitmap& bitmap, const uint8_t* row, int32_t x)
{
    switch (bitmap.bitCount) {
    case 16:
        return LReadPixel<LPixelFormat::RGB555>(row + 2 * size_t(x));
    case 24:
        return LReadPixel<LPixelFormat::BGR24>(row + 3 * size_t(x));
    case 32:
        return LReadPixel<LPixelFormat::BGRA32>(row + 4 * size_t(x));
    default:
        // The leftmost pixel has the highest bits. With 4 bits and x = 3, bit is 12: byte 1 is
        // shifted by 8 - 4 - 4 = 0 and masked with 15, which gives its lower half. The mask also
        // keeps the index inside the palette.
        const size_t bit = size_t(x) * bitmap.bitCount;
        return bitmap.palette[row[bit / 8] >> (8 - bitmap.bitCount - bit % 8) & (bitmap.palette.size() - 1)];
    }
}

// Visits the pixels of rows that are stored from the bottom up, each filled up to four bytes.
template<class Visit>
bool ForEachPixel(ImageFileReader& file, int bit_count, LImageBuffer& image, const Visit& visit)
{
    // 17 pixels of 24 bits are 408 bits: (408 + 31) / 32 * 4 = 52 bytes, of which the last is
    // filling.
    std::vector<uint8_t> row((size_t(image.GetWidth()) * bit_count + 31) / 32 * 4);
    for (int32_t y = image.GetHeight() - 1; y >= 0; --y) {
        if (!file.Read(row.data(), row.size()))
            return false;
        uint8_t* to = image.GetRow(y);
        for (int32_t x = 0; x < image.GetWidth(); ++x, to += 4)
            visit(row.data(), x, to);
    }
    return true;
}

LTaskResult DecodeBitmapEntry(ImageFileReader& file, ImageDecodeRequest& request)
{
    const std::optional<IconBitmap> bitmap = ReadBitmapHeader(file);
    if (!bitmap || !CreateDestination(request, file, {LPixelFormat::BGRA32, bitmap->width, bitmap->height}))
        return Failed;
    const bool has_colors = ForEachPixel(file, bitmap->bitCount, request.destination,
        [&](const uint8_t* row, int32_t x, uint8_t* to) { LStore(to, ColorAt(*bitmap, row, x)); });
    // Pixels of 32 bits bring their own alpha, and their mask stays unread. Otherwise the mask
    // decides the alpha, and it must come second because it follows the colours in the file.
    const bool has_mask = bitmap->bitCount < 32;
    if (!has_colors ||
        (has_mask && !ForEachPixel(file, 1, request.destination, [](const uint8_t* row, int32_t x, uint8_t* to) {
            const bool is_transparent = row[x / 8] >> (7 - x % 8) & 1;
            to[3] = is_transparent ? 0 : 255;
        })))
        return Failed;
    request.bitsPerPixel = bitmap->bitCount;
    return Done;
}

} // namespace

LTaskResult DecodeIco(LTaskProgress& progress, ImageDecodeRequest& request)
{
    progress.SetText("Decoding ICO image", 0);
    ImageFileReader file(request.source, std::endian::little);
    const std::optional<IconEntry> entry = ChooseEntry(file);
    if (!entry)
        return Failed;
    // An offset beyond the end lands on the end. Peek then answers 0, and the bitmap header turns
    // out incomplete.
    file.Seek(entry->offset);
    constexpr uint8_t png_starts_with = 0x89;
    return file.Peek() == png_starts_with ? DecodePngEntry(progress, file, *entry, request.source.size(), request)
                                          : DecodeBitmapEntry(file, request);
}

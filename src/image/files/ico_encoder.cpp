/*
 * Writes an icon file with one entry for each size and depth that the options ask for. EncodeIco
 * fits the picture into a transparent square per size, turns each square into a bitmap or a PNG in
 * memory, and only then builds the directory, which needs the final length of each entry.
 * Directory and entries go to the output last, in the order in which the offsets were counted. The
 * bitmaps have the layout that DecodeIco reads: header, palette, colours, mask.
 */
#include "image/buffers/packed_pixels.h"
#include "image/buffers/palette.h"
#include "image/files/encoders.h"
#include "image/files/row_writer.h"
#include "image/files/streams.h"

#include <algorithm>
#include <array>
#include <map>

using enum LTaskResult;

namespace {

struct IconKind {
    int size;
    int bitCount;

    // The depth plays no part here: what is 256 wide becomes a PNG, the smaller sizes become
    // bitmaps.
    bool IsPng() const { return size == 256; }
};

// A bit of ImageSaveOptions::icoSizes stands for each.
constexpr std::array<IconKind, 13> kKinds = {{
    {16, 4},
    {16, 8},
    {16, 32},
    {32, 4},
    {32, 8},
    {32, 32},
    {48, 4},
    {48, 8},
    {48, 32},
    {256, 32},
    {24, 4},
    {24, 8},
    {24, 32},
}};

// The picture in a square of this size, with nothing above and below or beside it.
bool FitIntoSquare(LImageBuffer& square, const LImageBuffer& image, int32_t size)
{
    const double width = image.GetWidth();
    const double height = image.GetHeight();
    int32_t scaled_width = size;
    // The width fills the square first; if the height then sticks out, the height fills it
    // instead. For a size of 48, a picture of 200 x 100 becomes 48 x 24 and lies 12 rows below the
    // top, and one of 100 x 200 becomes 24 x 48.
    int32_t scaled_height = int32_t(size / width * height + 0.5);
    if (scaled_height > size) {
        scaled_width = int32_t(size / height * width + 0.5);
        scaled_height = size;
    }
    LImageBuffer colors({LPixelFormat::BGRA32, image.GetWidth(), image.GetHeight()});
    LImageBuffer scaled;
    if (!colors.ConvertFrom(image) || !square.Create({LPixelFormat::BGRA32, size, size}))
        return false;
    // A very flat picture would round to nothing: 1000 x 1 in a square of 16 gives a height of 0,
    // which is raised to 1.
    colors.ScaleTo(scaled, std::max(scaled_width, 1), std::max(scaled_height, 1), false, LScaleMethod::Smooth);
    if (!scaled.IsValid() || square.FillColor(0) != Done)
        return false;
    LNullTaskProgress progress;
    return LImageBuffer::CopyRect(progress, scaled, square, (size - scaled.GetWidth()) / 2,
               (size - scaled.GetHeight()) / 2, 0, 0, scaled.GetWidth(), scaled.GetHeight()) == Done;
}

// Colours and mask lie from the bottom up, each row filled up to four bytes.

void AddTrueColors(FileBytes& bytes, const LImageBuffer& square)
{
    // Pixels of four bytes fill each row up by themselves, so nothing needs aligning here.
    for (int32_t y = square.GetHeight() - 1; y >= 0; --y) {
        const uint8_t* row = square.GetRow(y);
        bytes.AddBytes({row, row + square.GetFormat().GetRowSize(0)});
    }
}

LTaskResult AddIndexedColors(LTaskProgress& progress, FileBytes& bytes, const LImageBuffer& square, int bit_count)
{
    const size_t color_count = size_t(1) << bit_count;
    ImagePalette palette;
    LTaskResult result = LGeneratePalette(progress, square, {color_count, LPaletteMethod::Octree, true}, palette);
    if (result != Done)
        return result;
    LImageBuffer indices({LPixelFormat::Index8, square.GetWidth(), square.GetHeight()});
    result = ConvertToIndexedColor(progress, square, palette, indices, false);
    if (result != Done)
        return result;

    // The palette may have come out smaller, but a reader expects all 16 or 256 entries before the
    // pixels. It grows only after the conversion, so that no pixel is matched with a filler.
    palette.colors.resize(color_count);
    for (const LPaletteColor& color : palette.colors)
        bytes.Add8(color[0]).Add8(color[1]).Add8(color[2]).Add8(0);
    for (int32_t y = indices.GetHeight() - 1; y >= 0; --y) {
        const uint8_t* row = indices.GetRow(y);
        // With 4 bits two pixels share a byte, the left one in the upper half: indices 3 and 10
        // give 0x3A. x + 1 stays inside the row because the sizes in kKinds are even.
        for (int32_t x = 0; x < indices.GetWidth(); x += 8 / bit_count)
            bytes.Add8(bit_count == 8 ? row[x] : row[x] << 4 | row[x + 1]);
        bytes.AlignTo(4);
    }
    return Done;
}

void AddMask(FileBytes& bytes, const LImageBuffer& square)
{
    // A set bit means transparent. An alpha of 126 sets it and 127 does not, so with 4 or 8 bits a
    // half transparent pixel ends up either invisible or opaque.
    std::vector<uint8_t> bits(size_t(square.GetWidth()));
    for (int32_t y = square.GetHeight() - 1; y >= 0; --y) {
        const uint8_t* row = square.GetRow(y);
        for (size_t x = 0; x < bits.size(); ++x)
            bits[x] = row[4 * x + 3] < 127;
        bytes.AddBits(bits).AlignTo(4);
    }
}

LTaskResult MakeBitmap(LTaskProgress& progress, FileBytes& entry, const LImageBuffer& square, int bit_count)
{
    // The colours are collected apart from the entry because the header before them states their
    // size.
    FileBytes colors(std::endian::little);
    if (bit_count == 32) {
        AddTrueColors(colors, square);
    } else {
        const LTaskResult result = AddIndexedColors(progress, colors, square, bit_count);
        if (result != Done)
            return result;
    }
    const uint32_t size = uint32_t(square.GetWidth());
    // The height counts colours and mask together, so a square of 32 says 64. The fields up to the
    // 16 zeros add up to the 40 bytes that the first one announces.
    entry.Add32(40).Add32(size).Add32(2 * size).Add16(1).Add16(uint32_t(bit_count));
    entry.Add32(0).Add32(uint32_t(colors.Size())).AddZeros(16).AddBytes(colors.Bytes());
    AddMask(entry, square);
    return Done;
}

LTaskResult MakePng(
    LTaskProgress& progress, FileBytes& entry, const LImageBuffer& square, const ImageSaveOptions& options)
{
    // The PNG goes into memory first, since the directory needs its length before anything is
    // written.
    LMemoryStream png;
    LMemoryWriter output(png);
    const LTaskResult result = EncodePng(progress, {square, options, output});
    entry.AddBytes({png.Bytes().begin(), png.Bytes().end()});
    return result;
}

void AddDirectory(FileBytes& bytes, const std::vector<IconKind>& kinds, const std::vector<FileBytes>& entries)
{
    enum { Icons = 1, HeaderSize = 6, EntrySize = 16 };
    bytes.Add16(0).Add16(Icons).Add16(uint32_t(kinds.size()));
    // The first entry starts right behind the directory. With two entries that is 6 + 2 * 16 = 38,
    // and if the first has 1000 bytes, the second starts at 1038. So kinds and entries must have
    // the same order, and the entries must be written without gaps.
    uint32_t offset = HeaderSize + EntrySize * uint32_t(kinds.size());
    for (size_t i = 0; i < kinds.size(); ++i) {
        const uint32_t size = kinds[i].size % 256; // 0 is 256
        bytes.Add8(size).Add8(size).Add8(kinds[i].bitCount == 4 ? 16 : 0).Add8(0);
        bytes.Add16(1).Add16(uint32_t(kinds[i].bitCount)).Add32(uint32_t(entries[i].Size())).Add32(offset);
        offset += uint32_t(entries[i].Size());
    }
}

} // namespace

LTaskResult EncodeIco(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding ICO image", 0);
    std::vector<IconKind> kinds;
    for (size_t i = 0; i < kKinds.size(); ++i) {
        // Bit i chooses kKinds[i]: a value of 5 sets bits 0 and 2 and gives 16 pixels with 4 and
        // with 32 bits. Reordering the table would change what existing values mean.
        if (request.options.icoSizes >> i & 1)
            kinds.push_back(kKinds[i]);
    }
    if (kinds.empty())
        return Failed;

    // Kinds of the same size share a square, so the picture is scaled once per size and not once
    // per depth.
    std::map<int, LImageBuffer> squares;
    std::vector<FileBytes> entries;
    for (const IconKind& kind : kinds) {
        if (progress.IsCancelled())
            return Cancelled;
        LImageBuffer& square = squares[kind.size];
        if (!square.IsValid() && !FitIntoSquare(square, request.image, kind.size))
            return Failed;
        // This reference holds only until the next emplace_back, which may move the entries.
        FileBytes& entry = entries.emplace_back(std::endian::little);
        // Each entry gets an equal share of the progress: the third of four starts at 0.5 and
        // takes 0.25.
        LSubTaskProgress entry_progress(progress, double(entries.size() - 1) / kinds.size(), 1.0 / kinds.size());
        const LTaskResult result = kind.IsPng() ? MakePng(entry_progress, entry, square, request.options)
                                                : MakeBitmap(entry_progress, entry, square, kind.bitCount);
        if (result != Done)
            return result;
    }

    FileBytes directory(std::endian::little);
    AddDirectory(directory, kinds, entries);
    bool written = directory.WriteTo(request.output);
    for (const FileBytes& entry : entries)
        written = written && entry.WriteTo(request.output);
    return written ? Done : Failed;
}

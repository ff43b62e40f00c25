/*
 * Turns a picture into palette indices row by row, holding no more than two rows of colours. Each
 * row is read one ahead of its use, so that dithering can change the colours below before they are
 * matched. A colour goes through a cache to the search over the palette, and the entry found goes
 * to the dithering step, which passes the difference on. The reader runs through the source
 * without a seek, so the rows must be read once each and in order.
 */
#include "image/buffers/palette.h"
#include "image/buffers/pixel_iterator.h"
#include "image/buffers/vectorised.h"

#include <algorithm>

namespace {

constexpr size_t kMostColors = 256;
using Channels = std::array<std::array<int16_t, kMostColors>, 3>;

// The distance stands above the index, so that the least of all numbers tells the first of the nearest.
L_VECTORISED uint8_t FindNearest(const Channels& palette, int16_t c0, int16_t c1, int16_t c2)
{
    int32_t nearest = INT32_MAX;
    for (int32_t i = 0; i < int32_t(kMostColors); ++i) {
        const int16_t d0 = c0 - palette[0][i], d1 = c1 - palette[1][i], d2 = c2 - palette[2][i];
        // The largest distance, to an unused entry, is below 3 * 1000 * 1000, and 256 times that
        // still fits into 31 bits. Of two equally near entries the lower index wins.
        nearest = std::min(nearest, (d0 * d0 + d1 * d1 + d2 * d2) * 256 + i);
    }
    return uint8_t(nearest);
}

// Finds the nearest entry of a palette, and remembers it for as many colours as fit into a processor's cache.
class NearestColor {
public:
    explicit NearestColor(const ImagePalette& palette) : m_known(1 << kSizeBits)
    {
        // Unused and transparent entries keep this value. They are at least 745 away in each
        // channel and a real entry at most 255, so they can't win against one.
        constexpr int16_t kTooFar = 1000; // from any colour
        for (std::array<int16_t, kMostColors>& channel : m_palette)
            channel.fill(kTooFar);
        for (size_t i = 0; i < std::min(palette.colors.size(), kMostColors); ++i)
            for (int channel = 0; i != palette.transparentIndex && channel < 3; ++channel)
                m_palette[channel][i] = palette.colors[i][channel];
        // The other places may start as 0, since only black has the number 0. The value ~0u reads
        // as white, but white belongs to place 2404, so it isn't taken for a hit here.
        m_known[0] = ~0u; // the place of black, which isn't known yet
    }

    uint8_t Find(LPaletteColor color)
    {
        const auto [c0, c1, c2] = color;
        const uint32_t number = uint32_t(c0) << 16 | uint32_t(c1) << 8 | c2;
        // The top 15 bits of the product choose the place. Colours that share one displace each
        // other, and the number kept beside the index shows whose it is.
        uint32_t& known = m_known[(number * 0x9E3779B1u) >> (32 - kSizeBits)];
        if (known >> 8 != number)
            known = number << 8 | FindNearest(m_palette, c0, c1, c2);
        return uint8_t(known);
    }

private:
    static constexpr int kSizeBits = 15;

    Channels m_palette;
    std::vector<uint32_t> m_known; // the colour, and below it the index
};

struct Pixel {
    LPaletteColor color;
    bool visible;
};

void ReadRow(LImagePixelReader& reader, std::vector<Pixel>& row)
{
    for (Pixel& pixel : row) {
        const uint32_t argb = reader.ReadPixel();
        pixel = {{uint8_t(argb), uint8_t(argb >> 8), uint8_t(argb >> 16)}, argb >> 24 != 0};
        reader.Next();
    }
}

// Gives the neighbours that come later what the palette's colour lacks, unless it is too bright in every channel.
void SpreadError(std::vector<Pixel>& row, std::vector<Pixel>& next_row, size_t x, LPaletteColor chosen)
{
    std::array<int, 3> error;
    for (int channel = 0; channel < 3; ++channel)
        error[channel] = row[x].color[channel] - chosen[channel];
    if (std::ranges::max(error) <= 0)
        return;
    const auto give = [&](Pixel& pixel, int sixteenths) {
        // An error of 32 gives 14, 6, 10 and 2 to the four neighbours. The shift rounds down, so 7
        // * -1 becomes -1, and the clamp keeps the sum within a byte.
        for (int channel = 0; channel < 3; ++channel)
            pixel.color[channel] = std::clamp(pixel.color[channel] + (sixteenths * error[channel] >> 4), 0, 255);
    };
    const bool has_right = x + 1 < row.size();
    if (has_right)
        give(row[x + 1], 7);
    if (x > 0)
        give(next_row[x - 1], 3);
    give(next_row[x], 5);
    if (has_right)
        give(next_row[x + 1], 1);
}

} // namespace

LTaskResult ConvertToIndexedColor(LTaskProgress& progress, const LImageBuffer& source, const ImagePalette& palette,
    LImageBuffer& destination, bool dither)
{
    progress.SetText("Converting to indexed color", 0);
    const auto fail = [&](std::string_view message) {
        progress.ShowError(message);
        return LTaskResult::Failed;
    };
    if (!source.IsValid())
        return fail("Invalid source image");
    if (palette.colors.empty())
        return fail("Invalid color palette");
    if (!destination.Create({LPixelFormat::Index8, source.GetWidth(), source.GetHeight()}))
        return fail("Invalid destination image");

    NearestColor nearest(palette);
    LImagePixelReader reader(source);
    std::vector<Pixel> row(source.GetWidth());
    std::vector<Pixel> next_row(source.GetWidth());
    ReadRow(reader, next_row);
    for (int y = 0; y < source.GetHeight(); ++y) {
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        progress.SetProgress(double(y) / source.GetHeight());
        row.swap(next_row);
        // In the last row next_row holds old colours, and what dithering adds to them isn't read
        // again.
        if (y + 1 < source.GetHeight())
            ReadRow(reader, next_row);
        uint8_t* indices = destination.GetRow(y);
        for (size_t x = 0; x < row.size(); ++x) {
            // Without a transparent entry an invisible pixel is matched by its hidden colour. With
            // one it passes no error on.
            if (!row[x].visible && palette.transparentIndex) {
                indices[x] = *palette.transparentIndex;
                continue;
            }
            indices[x] = nearest.Find(row[x].color);
            if (dither)
                SpreadError(row, next_row, x, palette.colors[indices[x]]);
        }
    }
    return LTaskResult::Done;
}

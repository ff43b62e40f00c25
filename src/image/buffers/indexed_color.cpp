#include "image/buffers/palette.h"
#include "image/buffers/pixel_iterator.h"

#include <algorithm>

namespace {

// Finds the nearest entry of a palette, and searches only once for each colour.
class NearestColor {
public:
    explicit NearestColor(const ImagePalette& palette) : m_palette(palette), m_blocks(1 << 18) {}

    uint8_t Find(LPaletteColor color)
    {
        const auto [c0, c1, c2] = color;
        std::unique_ptr<Block>& block = m_blocks[(c0 >> 2) << 12 | (c1 >> 2) << 6 | c2 >> 2];
        if (!block)
            block = std::make_unique<Block>();
        const int slot = (c0 & 3) << 4 | (c1 & 3) << 2 | (c2 & 3);
        if ((block->known >> slot & 1) == 0) {
            block->indices[slot] = Search(color);
            block->known |= uint64_t(1) << slot;
        }
        return block->indices[slot];
    }

private:
    // Neighbouring colours, which pictures tend to have together.
    struct Block {
        uint64_t known = 0;
        std::array<uint8_t, 64> indices;
    };

    uint8_t Search(LPaletteColor color) const
    {
        uint8_t nearest = 0;
        int least_distance = INT32_MAX;
        for (size_t i = 0; i < std::min<size_t>(m_palette.colors.size(), 256); ++i) {
            if (i == m_palette.transparentIndex)
                continue;
            int distance = 0;
            for (int channel = 0; channel < 3; ++channel) {
                const int difference = color[channel] - m_palette.colors[i][channel];
                distance += difference * difference;
            }
            if (distance < least_distance) {
                least_distance = distance;
                nearest = i;
            }
        }
        return nearest;
    }

    const ImagePalette& m_palette;
    std::vector<std::unique_ptr<Block>> m_blocks;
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
        if (y + 1 < source.GetHeight())
            ReadRow(reader, next_row);
        uint8_t* indices = destination.GetRow(y);
        for (size_t x = 0; x < row.size(); ++x) {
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

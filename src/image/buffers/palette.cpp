/*
 * Generates a palette with one of two methods that share a signature, then adds an entry for
 * invisible pixels if the format has alpha and such pixels exist. Both methods ignore alpha, so
 * hidden colours take part in them too. The colours are gathered in a local list, and the palette
 * is changed only after the method has succeeded.
 */
#include "image/buffers/palette.h"

#include "image/buffers/median_cut.h"
#include "image/buffers/octree.h"
#include "image/buffers/pixel_iterator.h"

#include <algorithm>

static LPaletteColor GetColor(uint32_t argb)
{
    return {uint8_t(argb), uint8_t(argb >> 8), uint8_t(argb >> 16)};
}

static LTaskResult FillOctree(
    LTaskProgress& progress, const LImageBuffer& source, size_t limit, std::vector<LPaletteColor>& colors)
{
    LPaletteOctree tree(limit);
    LImagePixelReader pixel(source);
    for (int y = 0; y < source.GetHeight(); ++y) {
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        progress.SetProgress(double(y) / source.GetHeight());
        // The reader goes on to the next row by itself, so x and y only count.
        for (int x = 0; x < source.GetWidth(); ++x, pixel.Next())
            tree.AddColor(GetColor(pixel.ReadPixel()));
    }
    colors = tree.GetPalette();
    return LTaskResult::Done;
}

// Invisible pixels have colours too: their mean is what programs without transparency will show.
static void AppendTransparentEntry(const LImageBuffer& source, ImagePalette& palette)
{
    std::array<uint64_t, 3> sums = {};
    uint64_t count = 0;
    for (LImagePixelReader pixel(source); pixel.HasMore(); pixel.Next()) {
        const uint32_t argb = pixel.ReadPixel();
        if (argb >> 24 != 0)
            continue;
        for (int channel = 0; channel < 3; ++channel)
            sums[channel] += GetColor(argb)[channel];
        ++count;
    }
    // Without invisible pixels no entry is added, and transparentIndex is left as it was.
    if (count == 0)
        return;
    // Taken before push_back, while the size is still the index of the new entry.
    palette.transparentIndex = palette.colors.size();
    palette.colors.push_back({uint8_t(sums[0] / count), uint8_t(sums[1] / count), uint8_t(sums[2] / count)});
}

LTaskResult LGeneratePalette(
    LTaskProgress& progress, const LImageBuffer& source, const LPaletteRequest& request, ImagePalette& palette)
{
    progress.SetText("Generating color palette", 0);
    if (!source.IsValid()) {
        progress.ShowError("Invalid source image");
        return LTaskResult::Failed;
    }
    const bool reserves_entry = !request.noTransparentEntry && source.GetPixelFormat() == LPixelFormat::BGRA32;
    // The condition is subtracted as 1 or 0: 256 becomes 255, and 0 stays 0 instead of wrapping
    // round.
    const size_t limit = request.colorCount - (reserves_entry && request.colorCount > 0);
    std::vector<LPaletteColor> colors;
    const auto generate = request.method == LPaletteMethod::Octree ? FillOctree : LCutMedian;
    const LTaskResult result = generate(progress, source, limit, colors);
    if (result != LTaskResult::Done)
        return result;
    palette.colors = std::move(colors);
    if (!request.noTransparentEntry && LHasAlpha(source.GetPixelFormat()))
        AppendTransparentEntry(source, palette);
    return LTaskResult::Done;
}

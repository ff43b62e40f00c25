/*
 * Reduces a picture to a few colours by splitting its colour space into boxes. A histogram comes
 * first: when it holds more colours than wanted, its entries are cut, weighted by their counts;
 * otherwise the pixels themselves are copied and cut with all 8 bits of a channel. The boxes are
 * spans into one array, which the cutting sorts in place, so that array must outlive them.
 */
#include "image/buffers/median_cut.h"

#include "foundation/containers/allocation.h"
#include "image/buffers/pixel_iterator.h"

#include <algorithm>
#include <span>

namespace {

using Channels = std::array<uint8_t, 3>; // red, green, blue

// Pictures of few colours are cut pixel by pixel ...
struct PixelItem {
    Channels channels;
    // Lets the templates treat a pixel like a histogram entry, yet takes no room in the item.
    static constexpr uint64_t count = 1;
};

// ... and others by their colours in 6 bits a channel.
struct ColorItem {
    Channels channels;
    uint64_t count;
};

constexpr int kHistogramSize = 1 << 18;

template<class Item>
struct ColorBox {
    std::span<Item> items;
    int sorted_by = -1;
    int widest_channel = 0;
    int extent = 0; // the range of that channel

    // Needs at least one item. Of equally wide channels the first wins, and a box of a single
    // colour keeps the extent 0.
    ColorBox(std::span<Item> box_items, int sorted_channel) : items(box_items), sorted_by(sorted_channel)
    {
        Channels lowest = items.front().channels;
        Channels highest = lowest;
        for (const Item& item : items) {
            for (int i = 0; i < 3; ++i) {
                lowest[i] = std::min(lowest[i], item.channels[i]);
                highest[i] = std::max(highest[i], item.channels[i]);
            }
        }
        for (int i = 0; i < 3; ++i) {
            if (highest[i] - lowest[i] > extent) {
                extent = highest[i] - lowest[i];
                widest_channel = i;
            }
        }
    }
};

size_t FindMedian(std::span<const PixelItem> items)
{
    // From two items on, both halves get something: 5 are cut into 3 and 2.
    return (items.size() + 1) / 2;
}

// Cuts where half of the pixels are reached, but before the last item, so that neither side of two
// or more items is empty. Counts of 1, 1 and 8 have the half 5: after two items the sum is only 2,
// yet the loop stops and the cut is 2.
size_t FindMedian(std::span<const ColorItem> items)
{
    uint64_t total = 0;
    for (const ColorItem& item : items)
        total += item.count;
    uint64_t before = 0;
    size_t median = 0;
    do {
        before += items[median++].count;
    } while (before < total / 2 && median < items.size() - 1);
    return median;
}

// The boxes with the widest range come first. False when cancelled.
template<class Item>
bool CutBoxes(LTaskProgress& progress, std::span<Item> items, size_t wanted, std::vector<ColorBox<Item>>& boxes)
{
    const auto insert = [&](std::span<Item> part, int sorted_by) {
        const ColorBox<Item> box(part, sorted_by);
        const auto narrower =
            std::ranges::find_if(boxes, [&](const auto& other) { return other.extent <= box.extent; });
        boxes.insert(narrower, box);
    };
    insert(items, -1);
    // When the widest box has one item, its extent is 0 and so is that of all others: no cut could
    // part two colours any more.
    while (boxes.size() < wanted && boxes.front().items.size() > 1) {
        // A copy, since erase would leave a reference on another box.
        const ColorBox<Item> box = boxes.front();
        boxes.erase(boxes.begin());
        const int channel = box.widest_channel;
        // Parts of a sorted span stay sorted, so a further cut along the same channel needs no
        // sort.
        if (box.sorted_by != channel)
            std::ranges::sort(box.items, {}, [&](const Item& item) { return item.channels[channel]; });
        const size_t median = FindMedian(box.items);
        insert(box.items.first(median), channel);
        insert(box.items.subspan(median), channel);
        if (boxes.size() % 10 == 0) {
            progress.SetProgress(double(boxes.size()) / wanted);
            if (progress.IsCancelled())
                return false;
        }
    }
    return true;
}

// The mean colour, with `scale` for each unit of a channel.
template<class Item>
LPaletteColor GetMean(std::span<const Item> items, int scale, double rounding)
{
    std::array<uint64_t, 3> sums = {};
    uint64_t count = 0;
    for (const Item& item : items) {
        for (int i = 0; i < 3; ++i)
            sums[i] += item.channels[i] * scale * item.count;
        count += item.count;
    }
    // The conversion to a byte drops the fraction, so 0.5 rounds to the nearest, and even 255.5
    // gives 255.
    const auto mean = [&](int i) -> uint8_t { return double(sums[i]) / count + rounding; };
    return {mean(2), mean(1), mean(0)};
}

std::vector<uint32_t> CountColors(const LImageBuffer& source)
{
    std::vector<uint32_t> histogram(kHistogramSize);
    for (LImagePixelReader pixel(source); pixel.HasMore(); pixel.Next()) {
        const uint32_t argb = pixel.ReadPixel();
        // Takes the top 6 bits of each channel, red lowest: 0xFFFF8000 gives 63 + (32 << 6) =
        // 2111. Alpha is ignored, so invisible pixels count too.
        ++histogram[(argb >> 18 & 63) | (argb >> 10 & 63) << 6 | (argb >> 2 & 63) << 12];
    }
    return histogram;
}

} // namespace

LTaskResult LCutMedian(
    LTaskProgress& progress, const LImageBuffer& source, size_t wanted, std::vector<LPaletteColor>& colors)
{
    const std::vector<uint32_t> histogram = CountColors(source);
    std::vector<ColorItem> color_items;
    for (uint32_t i = 0; i < histogram.size(); ++i) {
        if (histogram[i] > 0)
            color_items.push_back({{uint8_t(i & 63), uint8_t(i >> 6 & 63), uint8_t(i >> 12)}, histogram[i]});
    }
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    if (color_items.size() > wanted) {
        std::vector<ColorBox<ColorItem>> boxes;
        if (!CutBoxes<ColorItem>(progress, color_items, wanted, boxes))
            return LTaskResult::Cancelled;
        for (const auto& box : boxes)
            colors.push_back(GetMean<ColorItem>(box.items, 4, 0));
        return LTaskResult::Done;
    }

    const size_t pixel_count = size_t(source.GetWidth()) * source.GetHeight();
    const auto memory = LTryNewByteArray(pixel_count * sizeof(PixelItem));
    if (!memory)
        return LTaskResult::Failed;
    // An item is 3 bytes without alignment needs, so a byte array can hold them side by side.
    const std::span pixels(reinterpret_cast<PixelItem*>(memory.get()), pixel_count);
    LImagePixelReader reader(source);
    for (PixelItem& pixel : pixels) {
        const uint32_t argb = reader.ReadPixel();
        pixel.channels = {uint8_t(argb >> 16), uint8_t(argb >> 8), uint8_t(argb)};
        reader.Next();
    }
    std::vector<ColorBox<PixelItem>> boxes;
    if (!CutBoxes(progress, pixels, wanted, boxes))
        return LTaskResult::Cancelled;
    for (const auto& box : boxes) {
        const LPaletteColor color = GetMean<PixelItem>(box.items, 1, 0.5);
        // A box of equal pixels can be cut as well and then gives the same mean twice, so there
        // may be fewer colours than wanted.
        if (std::ranges::find(colors, color) == colors.end())
            colors.push_back(color);
    }
    return LTaskResult::Done;
}

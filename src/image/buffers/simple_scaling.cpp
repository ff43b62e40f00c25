/*
 * Scales packed RGB pictures in two ways. BoxScaleImage walks along each side with whole-number
 * error terms, as in line drawing, and notes for each new position which two old neighbours to mix
 * and in what share. ScaleRectNearest notes one old position for each new one and copies pixels
 * unchanged. In both, the lists for columns and rows are finished before the first pixel is
 * written, so the inner loops merely look them up.
 */
#include "image/buffers/simple_scaling.h"

#include "image/buffers/packed_pixels.h"

#include <algorithm>
#include <vector>

using enum LPixelFormat;

const uint8_t* LGetReciprocal255Table()
{
    static constexpr auto table = [] {
        std::array<uint8_t, 256> values = {};
        for (int n = 1; n < 256; ++n)
            values[n] = 255 / n;
        return values;
    }();
    return table.data();
}

namespace {

// A new pixel or row: the first of two old ones with a share of the second in 256ths.
struct Mix {
    int first, second;
    uint8_t share;
};

// Beyond the table there is nothing left to mix.
uint8_t Reciprocal(int n)
{
    return n < 256 ? LGetReciprocal255Table()[n] : 0;
}

// Old pixels are spread over the new positions, and gaps between them are filled with mixtures.
// From 2 to 5, the error starts at -2 and yields old pixel 0, a half-and-half mix, then pixel 1.
std::vector<Mix> Enlarge(int old_size, int new_size)
{
    const int old_steps = old_size - 1;
    const int new_steps = new_size - 1;
    std::vector<Mix> mixes = {{0, 0, 0}};
    int error = 2 * old_steps - new_steps;
    int old = 0;
    int gap = 0; // new positions between two old ones
    for (int step = 0; step < new_steps; ++step) {
        if (error < 0) {
            ++gap;
            error += 2 * old_steps;
            continue;
        }
        // Shares grow evenly over the gap: three positions between two old pixels get 63, 126 and
        // 189. The largest, gap times 255 / (gap + 1), still fits into a byte.
        for (int k = 1; k <= gap; ++k)
            mixes.push_back({old, old + 1, uint8_t(k * Reciprocal(gap + 1))});
        ++old;
        mixes.push_back({old, old, 0});
        gap = 0;
        error += 2 * (old_steps - new_steps);
    }
    // A gap after the last old pixel has no right neighbour, so it repeats that pixel. In the
    // example from 2 to 5 this adds the last two entries.
    mixes.resize(new_size, {old_steps, old_steps, 0});
    return mixes;
}

// Walks over the old pixels and emits a new one whenever the error is no longer negative. After
// skipped pixels it mixes the last skipped one with its successor; the others that were skipped do
// not count.
std::vector<Mix> Shrink(int old_size, int new_size)
{
    const int old_steps = old_size - 1;
    const int new_steps = new_size - 1;
    std::vector<Mix> mixes = {{0, 0, 0}};
    int error = 2 * new_steps - old_steps;
    int skipped = 0;
    const auto next = [&](int old) {
        return skipped == 0 ? Mix{old + 1, old + 1, 0} : Mix{old, old + 1, Reciprocal(skipped + 1)};
    };
    for (int old = 0; old < old_steps; ++old) {
        if (error < 0) {
            ++skipped;
            error += 2 * new_steps;
            continue;
        }
        mixes.push_back(next(old));
        skipped = 0;
        error += 2 * (new_steps - old_steps);
    }
    // Old pixels skipped at the end would be lost, so the last entry is made anew to reach the
    // final one. From 5 to 3 the entries are pixel 0, pixel 1, and a mix of 2 and 3, which is
    // replaced by a mix of 3 and 4.
    if (skipped > 0)
        mixes.back() = next(old_steps - 1);
    return mixes;
}

std::vector<Mix> MixPixels(int old_size, int new_size)
{
    return new_size >= old_size ? Enlarge(old_size, new_size) : Shrink(old_size, new_size);
}

// As with pixels, but the last old row stays as it is.
std::vector<Mix> MixRows(int old_size, int new_size)
{
    std::vector<Mix> mixes = MixPixels(old_size, new_size);
    // From 5 to 3 the last row is thus old row 4 alone, where MixPixels has a mix of 3 and 4.
    mixes.back() = {old_size - 1, old_size - 1, 0};
    return mixes;
}

constexpr uint32_t MixColors(uint32_t a, uint32_t b, int share)
{
    uint32_t result = 0;
    for (int shift : {0, 8, 16, 24}) {
        const int from = a >> shift & 0xFF;
        const int to = b >> shift & 0xFF;
        // The difference is signed, so this works in both directions, and the shift rounds down.
        // With a share of 127, going from 10 to 200 gives 104 and from 200 to 10 gives 105.
        result |= uint32_t(from + ((to - from) * share >> 8)) << shift;
    }
    return result;
}

template<LPixelFormat format>
void BoxScale(LImageBuffer& destination, const LImageBuffer& source)
{
    constexpr int size = LBytesPerPixel(format);
    const int width = destination.GetWidth();
    const std::vector<Mix> columns = MixPixels(source.GetWidth(), width);
    const std::vector<Mix> rows = MixRows(source.GetHeight(), destination.GetHeight());

    const auto mix = [](uint8_t* to, const uint8_t* first, const uint8_t* second, int share) {
        LWritePixel<format>(to, MixColors(LReadPixel<format>(first), LReadPixel<format>(second), share));
    };
    const auto scale_row = [&](int y, uint8_t* to) {
        const uint8_t* from = source.GetRow(y);
        for (int x = 0; x < width; ++x)
            mix(to + x * size, from + columns[x].first * size, from + columns[x].second * size, columns[x].share);
    };
    std::vector<uint8_t> second(size_t(width) * size);
    for (int y = 0; y < destination.GetHeight(); ++y) {
        uint8_t* to = destination.GetRow(y);
        // The first old row is scaled directly into the destination. Only if a second one has a
        // share is it scaled into the spare row and then mixed in, in place.
        scale_row(rows[y].first, to);
        if (rows[y].share == 0)
            continue;
        scale_row(rows[y].second, second.data());
        for (int x = 0; x < width; ++x)
            mix(to + x * size, to + x * size, &second[x * size], rows[y].share);
    }
}

bool HaveSameFormat(const LImageBuffer& destination, const LImageBuffer& source)
{
    return destination.IsValid() && source.IsValid() && LIsPackedRGBFormat(source.GetPixelFormat()) &&
           destination.GetPixelFormat() == source.GetPixelFormat();
}

} // namespace

bool BoxScaleImage(LImageBuffer& destination, const LImageBuffer& source)
{
    // A side of one pixel has no steps between pixels, which the walks are built on.
    if (!HaveSameFormat(destination, source) ||
        std::min({destination.GetWidth(), destination.GetHeight(), source.GetWidth(), source.GetHeight()}) < 2)
        return false;
    // Channels are mixed alike, so their order does not matter: RGBA32 can go as BGRA32 and RGB24
    // as BGR24. Two-byte formats must be told apart by where their channel bits lie, and RGB555
    // shares the layout of ARGB1555.
    switch (LBytesPerPixel(source.GetPixelFormat())) {
    case 4:
        BoxScale<BGRA32>(destination, source);
        break;
    case 3:
        BoxScale<BGR24>(destination, source);
        break;
    default:
        if (source.GetPixelFormat() == RGB565)
            BoxScale<RGB565>(destination, source);
        else
            BoxScale<ARGB1555>(destination, source);
    }
    return true;
}

// Which old position lies in the middle of each new one. False when one lies outside the picture.
static bool FindMiddles(double start, double length, int old_size, int new_size, std::vector<int>& positions)
{
    // An area that reaches beyond the far edge is shortened to end there, while a negative start
    // makes the result false.
    length = std::min(length, old_size - start);
    positions.resize(new_size);
    // The half aims at the middle of a new pixel: from 10 to 4, the middles 1.25, 3.75, 6.25 and
    // 8.75 pick the old positions 1, 3, 6 and 8.
    for (int i = 0; i < new_size; ++i)
        positions[i] = int((i + 0.5) * length / new_size + start);
    // Positions never decrease when the length is positive, so checking the last one against the
    // edge is enough.
    return start >= 0 && length > 0 && positions.back() < old_size;
}

template<size_t size>
static void PickPixels(uint8_t* to, const uint8_t* from, const std::vector<int>& columns)
{
    for (size_t i = 0; i < columns.size(); ++i)
        std::memcpy(to + i * size, from + columns[i] * size, size);
}

LTaskResult LImageBuffer::ScaleRectNearest(
    LImageBuffer& destination, const LImageBuffer& source, const LScaleArea& area, LTaskProgress& progress)
{
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    std::vector<int> columns;
    std::vector<int> rows;
    // The formats are checked first, so that no positions are worked out for pictures that cannot
    // be used.
    if (!HaveSameFormat(destination, source) ||
        !FindMiddles(area.x, area.width, source.GetWidth(), destination.GetWidth(), columns) ||
        !FindMiddles(area.y, area.height, source.GetHeight(), destination.GetHeight(), rows))
        return LTaskResult::Failed;

    const int size = LBytesPerPixel(source.GetPixelFormat());
    const auto copy = size == 4 ? PickPixels<4> : size == 3 ? PickPixels<3> : PickPixels<2>;
    for (size_t y = 0; y < rows.size(); ++y)
        copy(destination.GetRow(y), source.GetRow(rows[y]), columns);
    progress.SetProgress(1);
    return LTaskResult::Done;
}

/*
 * Converts rows between BGRA and YCbCr in 16-bit arithmetic. The weights are split once per row;
 * the fine sums carry the bias and are shifted down before they join the coarse ones. Chroma is
 * taken from blocks of two by two pixels, so on the way back its samples must first be doubled to
 * one per pixel. The remaining loops separate, interleave and rescale samples. Nothing is kept
 * between calls, and an output row must not overlap another row.
 */
#include "image/buffers/ycbcr_rows.h"

#include "image/buffers/packed_pixels.h"
#include "image/buffers/vectorised.h"

#include <algorithm>

namespace {

// The formulas need more than 16 bits, but a vector holds twice as many numbers of 16 bits as of 32. So the weights
// are taken apart into high x 2^bits + low, and with them the sum of products:
//
//     sum >> (bits + rest) == (high_sum + (low_sum >> bits)) >> rest
struct SplitWeight {
    int16_t high, low;

    // Rounding high to the nearest keeps low small and signed: with 4 bits it lies in -8..7. So
    // 263 becomes 16 and 7, and 100 becomes 6 and 4.
    SplitWeight(int weight, int bits) : high((weight + (1 << (bits - 1))) >> bits), low(weight - high * (1 << bits)) {}
};

constexpr int kToYCbCrBits = 4;
constexpr int kToRGBBits = 5;

struct SplitWeights {
    SplitWeight r, g, b;

    explicit SplitWeights(const LYCbCrMatrix::Weights& weights)
        : r(weights.r, kToYCbCrBits), g(weights.g, kToYCbCrBits), b(weights.b, kToYCbCrBits)
    {
    }

    // (the sum of products + bias) >> kToYCbCrBits
    int16_t Sum(int16_t red, int16_t green, int16_t blue, int16_t bias) const
    {
        // The bias belongs to the low part, whose carry reaches the high part through the shift.
        // Both must fit 16 bits, and there is no room to spare: a blue sum of 1020 with weight 512
        // gives 32 x 1020 + (2047 >> 4) = 32767.
        const int16_t low = red * r.low + green * g.low + blue * b.low + bias;
        return red * r.high + green * g.high + blue * b.high + (low >> kToYCbCrBits);
    }
};

inline int16_t ToByte(int16_t value)
{
    return std::clamp<int16_t>(value, 0, 255);
}

} // namespace

L_VECTORISED
void LBGRAToLuma(const LYCbCrMatrix& matrix, const uint8_t* __restrict bgra, uint8_t* __restrict y, int width)
{
    const SplitWeights weights(matrix.y);
    const int16_t bias = matrix.y_bias;
    for (int i = 0; i < width; ++i) {
        const uint32_t pixel = LLoad<uint32_t>(bgra + 4 * i);
        const uint16_t blue_green = pixel;
        const uint16_t red_alpha = pixel >> 16;
        y[i] = weights.Sum(red_alpha & 0xFF, blue_green >> 8, blue_green & 0xFF, bias) >> (10 - kToYCbCrBits);
    }
}

L_VECTORISED
void LBGRAToChroma(const LYCbCrMatrix& matrix, const uint8_t* __restrict top, const uint8_t* __restrict bottom,
    uint8_t* __restrict cb, uint8_t* __restrict cr, int width)
{
    const SplitWeights cb_weights(matrix.cb);
    const SplitWeights cr_weights(matrix.cr);
    const auto convert = [&](int i, int left, int right) {
        const uint32_t pixels[] = {LLoad<uint32_t>(top + 4 * left), LLoad<uint32_t>(top + 4 * right),
            LLoad<uint32_t>(bottom + 4 * left), LLoad<uint32_t>(bottom + 4 * right)};
        // Red and blue are added in one word, 16 bits apart. Four bytes make at most 1020, so blue
        // cannot carry into red.
        uint32_t red_blue = 0;
        uint16_t green = 0;
        for (const uint32_t pixel : pixels) {
            red_blue += pixel & 0xFF00FF;
            green += uint16_t(pixel) >> 8;
        }
        // Half a unit for the sum of four pixels, less one so that an exact half rounds down, as
        // in LRGBToChroma with a shift of 2.
        constexpr int16_t bias = (512 << 2) - 1;
        cb[i] = 128 + (cb_weights.Sum(red_blue >> 16, green, red_blue, bias) >> (12 - kToYCbCrBits));
        cr[i] = 128 + (cr_weights.Sum(red_blue >> 16, green, red_blue, bias) >> (12 - kToYCbCrBits));
    };
    for (int i = 0; i < width / 2; ++i)
        convert(i, 2 * i, 2 * i + 1);
    // Width 5 takes samples 0 and 1 from pairs and sample 2 from pixel 4 twice, so the sum still
    // covers four pixels.
    if (width % 2 == 1)
        convert(width / 2, width - 1, width - 1);
}

L_VECTORISED
void LYCbCrToBGRA(const LYCbCrMatrix& matrix, const uint8_t* __restrict y, const uint8_t* __restrict cb,
    const uint8_t* __restrict cr, uint8_t* __restrict bgra, int width)
{
    const SplitWeight luma(matrix.luma, kToRGBBits);
    const SplitWeight cr_to_r(matrix.cr_to_r, kToRGBBits);
    const SplitWeight cb_to_g(matrix.cb_to_g, kToRGBBits);
    const SplitWeight cr_to_g(matrix.cr_to_g, kToRGBBits);
    const SplitWeight cb_to_b(matrix.cb_to_b, kToRGBBits);
    const int16_t bias = matrix.rgb_bias;
    const auto sum = [](int16_t high, int16_t low) { return int16_t(high + (low >> kToRGBBits)) >> (10 - kToRGBBits); };
    for (int i = 0; i < width; ++i) {
        const int16_t u = cb[i] - 128;
        const int16_t v = cr[i] - 128;
        const int16_t high = y[i] * luma.high;
        // The bias also removes the black level. In studio range y = 16 gives high 592 and low 128
        // - 18560 = -18432; 592 - 576 = 16, which the last shift turns into 0.
        const int16_t low = y[i] * luma.low + bias;
        const int16_t red = sum(high + v * cr_to_r.high, low + v * cr_to_r.low);
        const int16_t green = sum(high + u * cb_to_g.high + v * cr_to_g.high, low + u * cb_to_g.low + v * cr_to_g.low);
        const int16_t blue = sum(high + u * cb_to_b.high, low + u * cb_to_b.low);
        LStore<uint16_t>(bgra + 4 * i, ToByte(blue) | ToByte(green) << 8);
        LStore<uint16_t>(bgra + 4 * i + 2, ToByte(red) | 0xFF00);
    }
}

L_VECTORISED
void LDoubleSamples(const uint8_t* __restrict from, uint8_t* __restrict to, int to_count)
{
    for (int i = 0; i < to_count / 2; ++i)
        LStore<uint16_t>(to + 2 * i, from[i] * 0x0101);
    // With 5 samples to write, the loop makes 4 and from[2] is used once, so the source must hold
    // (to_count + 1) / 2 samples.
    if (to_count % 2 == 1)
        to[to_count - 1] = from[to_count / 2];
}

L_VECTORISED
void LSplitPairs(const uint8_t* __restrict pairs, uint8_t* __restrict first, uint8_t* __restrict second, int count)
{
    for (int i = 0; i < count; ++i) {
        const uint16_t pair = LLoad<uint16_t>(pairs + 2 * i);
        first[i] = pair;
        second[i] = pair >> 8;
    }
}

L_VECTORISED
void LJoinPairs(const uint8_t* __restrict first, const uint8_t* __restrict second, uint8_t* __restrict pairs, int count)
{
    for (int i = 0; i < count; ++i)
        LStore<uint16_t>(pairs + 2 * i, first[i] | second[i] << 8);
}

L_VECTORISED
void LChangeRange(const LRangeChange& change, const uint8_t* __restrict from, uint8_t* __restrict to, int count)
{
    const auto [weight, bias, lowest] = change;
    for (int i = 0; i < count; ++i)
        to[i] = std::clamp((from[i] * weight + bias) >> 10, lowest, 255);
}

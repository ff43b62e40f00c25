/*
 * Reduces fractions, derives pixel shapes and scales values, with products in 64 bits so that they
 * can't overflow.
 */
#include "foundation/rational.h"

#include <algorithm>
#include <numeric>

void LRational::Reduce()
{
    // The divisor is 0 only when both terms are.
    if (const int32_t divisor = std::gcd(num, den)) {
        num /= divisor;
        den /= divisor;
    }
}

LRational LRational::PixelAspectFromDisplayAspect(LRational display_aspect, int width, int height)
{
    constexpr int64_t kLargestTerm = 255; // more is no aspect that a picture has

    const int64_t num = int64_t(display_aspect.num) * height;
    const int64_t den = int64_t(display_aspect.den) * width;
    if (num == 0 || den == 0)
        return {1, 1};
    const int64_t divisor = std::gcd(num, den);
    // 16:9 at 720 x 576 is 9216/6480, reduced 64/45. At 1366 x 768 it is 2048/2049, which counts
    // as unknown.
    if (num / divisor > kLargestTerm || den / divisor > kLargestTerm)
        return {1, 1};
    return {int32_t(num / divisor), int32_t(den / divisor)};
}

int32_t LRational::ScaleValue(int32_t fallback, int32_t value, LRational ratio)
{
    if (ratio.num == 0 || ratio.den == 0)
        return fallback;
    // Multiplies before dividing, to lose less: 720 x 64/45 is 1024. Negative results become 0.
    return std::max(0, int32_t(int64_t(ratio.num) * value / ratio.den));
}

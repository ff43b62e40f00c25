/*
 * Makes a BGRA32 picture opaque when its alpha is 0 everywhere; the first pass stops at any other
 * value, and then the picture stays as it is.
 */
#include "image/files/decoders.h"

template<class Visit>
static bool ForEachAlpha(LImageBuffer& image, const Visit& visit)
{
    for (int32_t y = 0; y < image.GetHeight(); ++y) {
        uint8_t* row = image.GetRow(y);
        for (int32_t x = 0; x < image.GetWidth(); ++x) {
            if (!visit(row[4 * size_t(x) + 3]))
                return false;
        }
    }
    return true;
}

void MakeOpaqueWhenInvisible(LImageBuffer& image)
{
    if (image.GetPixelFormat() != LPixelFormat::BGRA32)
        return;
    if (ForEachAlpha(image, [](const uint8_t& alpha) { return alpha == 0; }))
        ForEachAlpha(image, [](uint8_t& alpha) { return alpha = 255, true; });
}

/*
 * Works out how a picture lies in memory and what shape it has on the screen. GetRowSize gives the
 * bytes of a row, default strides are these, rounded up for formats outside the YUV420 family, and
 * plane offsets and the total size follow from strides and plane heights. Strides have to be
 * renewed when the size or the pixel format changes, as SetFormatAndSize and MakeSquarePixels do;
 * IsValid tells whether the rows fit.
 */
#include "image/buffers/image_format.h"

#include <algorithm>
#include <numeric>
#include <utility>

static constexpr size_t RoundUp(size_t value, size_t alignment)
{
    // Works for powers of two only: 10 rounded up to 4 is 13 & ~3 = 12.
    return (value + alignment - 1) & ~(alignment - 1);
}

bool LIsPackedRGBFormat(LPixelFormat format)
{
    // Relies on the order of LPixelFormat: a value inserted between these two counts as packed
    // RGB. LIsYUV420PixelFormat depends on the order in the same way.
    return format >= LPixelFormat::BGRA32 && format <= LPixelFormat::RGB24;
}

bool LIsYUV420PixelFormat(LPixelFormat format)
{
    return format >= LPixelFormat::YUV420 && format <= LPixelFormat::NV12;
}

bool LHasAlpha(LPixelFormat format)
{
    return format == LPixelFormat::BGRA32 || format == LPixelFormat::ARGB1555 || format == LPixelFormat::RGBA32;
}

// In plane 0.
static int BitsPerPixel(LPixelFormat format)
{
    // Apart from None, a format for which LBytesPerPixel gives 0 needs a case here, or its rows
    // would have no bytes.
    switch (format) {
    case LPixelFormat::Bits24:
        return 24;
    case LPixelFormat::YUYV:
        return 16;
    case LPixelFormat::YUV420:
    case LPixelFormat::YUV420Full:
    case LPixelFormat::NV12:
        return 8;
    case LPixelFormat::Bits4:
        return 4;
    default:
        return 8 * LBytesPerPixel(format);
    }
}

LImageFormat::LImageFormat(LPixelFormat pixel_format, int32_t width, int32_t height)
{
    SetFormatAndSize(pixel_format, width, height);
}

void LImageFormat::Reset()
{
    const LRational aspect = pixelAspect;
    *this = {};
    pixelAspect = aspect;
}

void LImageFormat::SetFormatAndSize(LPixelFormat new_pixel_format, int32_t new_width, int32_t new_height)
{
    pixelFormat = new_pixel_format;
    width = new_width;
    height = new_height;
    UpdateStrides();
}

void LImageFormat::UpdateStrides()
{
    for (int plane = 0; plane < 3; ++plane)
        strides[plane] = GetDefaultStride(plane);
}

void LImageFormat::AlignStrides(size_t alignment)
{
    for (int plane = 0; plane < 3; ++plane)
        strides[plane] = RoundUp(GetRowSize(plane), alignment);
}

int LImageFormat::GetPlaneCount() const
{
    return !LIsYUV420PixelFormat(pixelFormat) ? 1 : pixelFormat == LPixelFormat::NV12 ? 2 : 3;
}

size_t LImageFormat::GetRowSize(int plane) const
{
    if (width <= 0 || height <= 0 || plane >= GetPlaneCount())
        return 0;
    if (plane > 0)
        return size_t(GetChromaWidth()) * (pixelFormat == LPixelFormat::NV12 ? 2 : 1);
    // Rounded up to whole bytes: 5 pixels of Bits4 are 20 bits and take 3.
    const size_t size = (size_t(width) * BitsPerPixel(pixelFormat) + 7) / 8;
    // The last pixel of an odd YUYV row has a pair of its own, unless the stride cuts it off.
    if (pixelFormat == LPixelFormat::YUYV && width % 2 == 1 && strides[0] >= size + 2)
        return size + 2;
    return size;
}

size_t LImageFormat::GetDefaultStride(int plane) const
{
    // The rounding also gives an odd YUYV row room for its full last pair: width 5 has 10 bytes of
    // pixels and a stride of 12.
    return LIsYUV420PixelFormat(pixelFormat) ? GetRowSize(plane) : RoundUp(GetRowSize(plane), 4);
}

// Called with the plane count, this gives the size of the whole picture. NV12 of 6 x 5 with
// strides of 6 has its chroma at 6 * 6 = 36, and 3 chroma rows of 6 bytes make 54 in all.
size_t LImageFormat::GetPlaneOffset(int plane) const
{
    size_t offset = 0;
    for (int before = 0; before < plane; ++before) {
        size_t rows = GetPlaneHeight(before);
        // Decoders hand NV12 over with an even number of luma rows.
        if (pixelFormat == LPixelFormat::NV12 && before == 0)
            rows = RoundUp(rows, 2);
        offset += rows * strides[before];
    }
    return offset;
}

bool LImageFormat::IsValid() const
{
    if (pixelFormat == LPixelFormat::None || width <= 0 || height <= 0)
        return false;
    for (int plane = 0; plane < GetPlaneCount(); ++plane) {
        // The upper bound also keeps GetByteSize within 64 bits: fewer than 2^31 luma rows of less
        // than 2^32 bytes stay below 2^63, and the chroma planes add less than that again.
        if (strides[plane] < GetRowSize(plane) || strides[plane] > UINT32_MAX)
            return false;
    }
    return true;
}

bool LImageFormat::HasHDColors() const
{
    constexpr int64_t high_definition = 1280 * 720;
    return colors == LColorStandard::BySize ? int64_t(width) * height >= high_definition
                                            : colors == LColorStandard::BT709;
}

void LImageFormat::SetPixelAspect(LRational aspect)
{
    if (aspect.num <= 0 || aspect.den <= 0)
        return;
    aspect.Reduce();
    pixelAspect = aspect;
}

void LImageFormat::MakeSquarePixels()
{
    // One side grows and the other stays: 720 x 576 at 16:15 becomes 768 x 576, and 720 x 480 at
    // 8:9 becomes 720 x 540.
    const auto [num, den] = std::exchange(pixelAspect, {1, 1});
    if (num == den || num == 0 || den == 0)
        return;
    if (num > den)
        width = int64_t(num) * width / den;
    else
        height = int64_t(den) * height / num;
    UpdateStrides();
}

LRational LImageFormat::GetDisplayAspect() const
{
    if (width == 0 || height == 0)
        return {0, 0};
    const bool aspect_known = pixelAspect.num != 0 && pixelAspect.den != 0;
    // 720 x 576 at 16:15 gives 11520:8640, and divided by 2880 that is 4:3.
    int64_t num = int64_t(width) * (aspect_known ? pixelAspect.num : 1);
    int64_t den = int64_t(height) * (aspect_known ? pixelAspect.den : 1);
    const int64_t divisor = std::gcd(num, den);
    num /= divisor;
    den /= divisor;
    while (std::max(num, den) > INT32_MAX) { // terms that nothing divides: the nearest shape that fits
        // The lower limit of 1 keeps the smaller term of a very long shape from becoming 0.
        num = std::max<int64_t>(num / 2, 1);
        den = std::max<int64_t>(den / 2, 1);
    }
    return {int32_t(num), int32_t(den)};
}

bool LImageFormat::HasSameDisplayAspect(const LImageFormat& other) const
{
    // Both sides are in lowest terms, so 1920 x 1080 and 1280 x 720 with square pixels are equal
    // at 16:9. Two formats without a size are equal, too, at 0:0.
    return GetDisplayAspect() == other.GetDisplayAspect();
}

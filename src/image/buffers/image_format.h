#pragma once

#include "foundation/rational.h"

#include <array>
#include <cstddef>
#include <cstdint>

// How the pixels of a picture lie in memory. 16-bit pixels are little-endian words; the numbers also travel in files
// and settings.
enum class LPixelFormat : int32_t {
    None = -1,
    BGRA32,     // bytes B, G, R, A with straight alpha: the word 0xAARRGGBB. The format that everything is painted in
    BGR24,      // bytes B, G, R
    RGB565,     // bits 15..11 red, 10..5 green, 4..0 blue
    ARGB1555,   // bit 15 opaque, 14..10 red, 9..5 green, 4..0 blue
    RGB555,     // the same, but bit 15 means nothing
    RGBA32,     // bytes R, G, B, A
    RGB24,      // bytes R, G, B
    YUYV,       // two pixels in the bytes Y0, Cb, Y1, Cr; studio range
    YUV420,     // planes Y, Cb, Cr, the last two of half width and height; studio range (black is Y 16)
    YUV420Full, // the same in full range (black is Y 0)
    NV12,       // plane Y, then one plane of Cb, Cr pairs; studio range
    Bits24,     // 24 bits of no known meaning
    Bits4,      // 4 bits a pixel
    Index8,     // an index into a palette
};

// What the numbers of YCbCr pixels mean as colours.
enum class LColorStandard : uint8_t {
    BySize, // BT.709 for pictures of high definition, BT.601 for smaller ones
    BT601,
    BT709,
};

bool LIsPackedRGBFormat(LPixelFormat format); // BGRA32 to RGB24
bool LIsYUV420PixelFormat(LPixelFormat format);
bool LHasAlpha(LPixelFormat format);

// 0 when a pixel has no whole bytes of its own.
constexpr int LBytesPerPixel(LPixelFormat format)
{
    switch (format) {
    case LPixelFormat::BGRA32:
    case LPixelFormat::RGBA32:
        return 4;
    case LPixelFormat::BGR24:
    case LPixelFormat::RGB24:
        return 3;
    case LPixelFormat::RGB565:
    case LPixelFormat::ARGB1555:
    case LPixelFormat::RGB555:
        return 2;
    case LPixelFormat::Index8:
        return 1;
    default:
        return 0;
    }
}

// The shape of a picture: everything about it but its pixels.
struct LImageFormat {
    LPixelFormat pixelFormat = LPixelFormat::None;
    int32_t width = 0;
    int32_t height = 0;
    LRational pixelAspect = {1, 1};
    LColorStandard colors = LColorStandard::BySize;
    uint32_t xResolution = 0; // dots per metre, 0 when unknown
    uint32_t yResolution = 0;
    std::array<size_t, 3> strides = {}; // bytes from one row of a plane to the next, 0 for planes that are not there

    LImageFormat() = default;
    LImageFormat(LPixelFormat pixel_format, int32_t width, int32_t height); // rows packed as tightly as usual

    void Reset(); // no picture; keeps the pixel aspect
    void SetFormatAndSize(LPixelFormat pixel_format, int32_t width, int32_t height); // keeps all but the strides
    void UpdateStrides();
    void AlignStrides(size_t alignment); // a power of two

    int GetPlaneCount() const;
    int32_t GetPlaneWidth(int plane) const { return plane == 0 ? width : GetChromaWidth(); }
    int32_t GetPlaneHeight(int plane) const { return plane == 0 ? height : GetChromaHeight(); }
    size_t GetRowSize(int plane) const; // bytes of pixels in a row, at most the stride
    size_t GetDefaultStride(int plane) const;
    int32_t GetChromaWidth() const { return width / 2 + width % 2; }
    int32_t GetChromaHeight() const { return height / 2 + height % 2; }
    size_t GetPlaneOffset(int plane) const; // where the plane begins when all lie one after another
    size_t GetByteSize() const { return GetPlaneOffset(GetPlaneCount()); }

    bool IsValid() const;     // there is a picture, and its rows fit into their strides
    bool HasHDColors() const; // BT.709
    bool IsSameSize(const LImageFormat& other) const { return width == other.width && height == other.height; }

    void SetPixelAspect(LRational aspect); // ignored unless both terms are above 0
    bool HasSquarePixels() const { return pixelAspect.num == pixelAspect.den; }
    void MakeSquarePixels();            // the size at which the picture is to be shown
    LRational GetDisplayAspect() const; // the shape of the picture on the screen; 0:0 without one
    bool HasSameDisplayAspect(const LImageFormat& other) const;

    bool operator==(const LImageFormat&) const = default;
};

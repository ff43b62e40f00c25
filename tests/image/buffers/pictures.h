#pragma once

#include "image/buffers/image_buffer.h"

#include <random>
#include <string>

// Memory without a byte to spare, so that AddressSanitizer sees every step beside the picture. As with a decoder's
// frame, a buffer can neither give it away nor lay it out anew.
class TightStore : public LImageBufferStore {
public:
    explicit TightStore(size_t size) : m_bytes(new uint8_t[size]()) { planes[0] = m_bytes.get(); }

private:
    std::unique_ptr<uint8_t[]> m_bytes;
};

// A format whose rows follow each other without gaps.
inline LImageFormat TightFormat(LPixelFormat pixel_format, int width, int height)
{
    LImageFormat format(pixel_format, width, height);
    for (int plane = 0; plane < format.GetPlaneCount(); ++plane)
        format.strides[plane] = format.GetRowSize(plane);
    return format;
}

struct TightPicture : LImageBuffer {
    explicit TightPicture(const LImageFormat& format)
    {
        AttachStore(format, std::make_unique<TightStore>(format.GetByteSize()));
    }
    TightPicture(LPixelFormat pixel_format, int width, int height)
        : TightPicture(TightFormat(pixel_format, width, height))
    {
    }
};

template<class Visit>
void ForEachRow(const LImageBuffer& picture, Visit visit)
{
    for (int plane = 0; plane < picture.GetFormat().GetPlaneCount(); ++plane) {
        for (int y = 0; y < picture.GetFormat().GetPlaneHeight(plane); ++y)
            visit(plane, y, picture.GetFormat().GetRowSize(plane));
    }
}

inline void FillWithNoise(LImageBuffer& picture, unsigned seed = 1)
{
    std::minstd_rand random(seed);
    ForEachRow(picture, [&](int plane, int y, size_t size) {
        for (size_t i = 0; i < size; ++i)
            picture.GetRow(y, plane)[i] = random() >> 8;
    });
}

// The bytes of all pixels, row by row.
inline std::string Bytes(const LImageBuffer& picture)
{
    std::string bytes;
    ForEachRow(picture, [&](int plane, int y, size_t size) {
        bytes.append(reinterpret_cast<const char*>(picture.GetRow(y, plane)), size);
    });
    return bytes;
}

inline void SetBytes(LImageBuffer& picture, std::initializer_list<int> bytes)
{
    auto next = bytes.begin();
    ForEachRow(picture, [&](int plane, int y, size_t size) {
        for (size_t i = 0; i < size && next != bytes.end(); ++i)
            picture.GetRow(y, plane)[i] = *next++;
    });
}

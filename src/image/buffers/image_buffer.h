#pragma once

#include "foundation/rectangle.h"
#include "foundation/threads/task_progress.h"
#include "image/buffers/image_format.h"

#include <memory>

// The memory that holds a picture. One over memory that the program does not own, such as a decoder's frame, derives
// from this.
class LImageBufferStore {
public:
    virtual ~LImageBufferStore() = default;

    // The bytes that a picture may take here; 0 when the memory is somebody else's, who decides about its layout.
    virtual size_t GetCapacity() const { return 0; }

    // Whether the memory stays as long as this object does, so that it can go from one buffer to another; pictures in
    // other memory are copied.
    virtual bool IsMovable() const { return GetCapacity() > 0; }

    // False for what is only lent: a decoder still needs the picture that it has handed out. Whoever writes into such a
    // picture gets a copy.
    virtual bool IsWritable() const { return true; }

    std::array<uint8_t*, 3> planes = {}; // only the first is set when the planes lie one after another
};

// A part of a picture to scale, in pixels. What reaches beyond the right and the lower edge is cut off.
struct LScaleArea {
    double x = 0;
    double y = 0;
    double width = UINT32_MAX;
    double height = UINT32_MAX;
};

enum class LScaleMethod { Nearest, Smooth };

struct LImageSize {
    int32_t width, height;
    bool operator==(const LImageSize&) const = default;
};

// The largest size of the same shape inside a box, at least 1 x 1; 0 x 0 when anything is 0.
LImageSize LImageFitInside(LImageSize size, LImageSize box);

// A picture in memory: its format and the pixels. One thread at a time uses it.
//
// A buffer may have a format and no memory yet; then the first access to its pixels makes the memory, in magenta.
class LImageBuffer {
public:
    LImageBuffer() = default;
    explicit LImageBuffer(const LImageFormat& format) { Create(format); }
    LImageBuffer(const LImageBuffer&) = delete;
    LImageBuffer& operator=(const LImageBuffer&) = delete;

    // Takes the format with memory for it: the one it has when the new picture fills at least half of it. The pixels
    // are not set. The buffer ends empty when the format is not valid or memory is missing.
    bool Create(const LImageFormat& format);
    bool Create() { return IsValid() || Create(m_format); } // memory for the format it has, when there is none

    // Takes the format without memory, but keeps the memory it has when the picture fits.
    void SetFormat(const LImageFormat& format);

    void AttachStore(const LImageFormat& format, std::unique_ptr<LImageBufferStore> store);
    void Clear();

    bool IsValid() const { return m_store && m_format.IsValid(); }
    const LImageFormat& GetFormat() const { return m_format; }
    LPixelFormat GetPixelFormat() const { return m_format.pixelFormat; }
    int32_t GetWidth() const { return m_format.width; }
    int32_t GetHeight() const { return m_format.height; }
    size_t GetStride(int plane = 0) const { return m_format.strides[plane]; }
    void SetXResolution(uint32_t dots_per_metre) { m_format.xResolution = dots_per_metre; }
    void SetYResolution(uint32_t dots_per_metre) { m_format.yResolution = dots_per_metre; }
    void SetPixelAspect(LRational aspect) { m_format.SetPixelAspect(aspect); }
    void SetColors(LColorStandard standard) { m_format.colors = standard; } // of the pixels as they are

    // The first pixel of a plane; null when there is no such plane or no memory. Who only reads asks a const buffer:
    // pixels that may be written cost a copy when the memory is lent.
    uint8_t* GetData(int plane = 0) { return MakeWritable() ? FindPlane(plane) : nullptr; }
    const uint8_t* GetData(int plane = 0) const { return IsValid() ? FindPlane(plane) : nullptr; }
    uint8_t* GetRow(int32_t y, int plane = 0)
    {
        uint8_t* data = GetData(plane);
        return data ? data + y * GetStride(plane) : nullptr;
    }
    const uint8_t* GetRow(int32_t y, int plane = 0) const
    {
        const uint8_t* data = GetData(plane);
        return data ? data + y * GetStride(plane) : nullptr;
    }
    bool MakeWritable(); // false when there is no memory

    // Takes over the other picture, which ends empty. Without one this buffer stays as it is.
    void MoveFrom(LImageBuffer& other);
    bool CopyFrom(const LImageBuffer& other);
    bool CopyPixels(const LImageBuffer& other); // from a picture of the same pixel format and size
    void Swap(LImageBuffer& other);

    // Colours are words 0xAARRGGBB.
    LTaskResult FillColorWithProgress(LTaskProgress& progress, uint32_t argb);
    LTaskResult FillColor(uint32_t argb);
    void FillBlack();
    void FillOpaqueBlack() { FillColor(0xFF000000); }

    // Takes the colours of a picture of the same size into this buffer's pixel format. False for sizes that differ and
    // for formats that nothing leads to.
    bool ConvertFrom(const LImageBuffer& source);

    // Makes all pixels opaque, as if the picture lay on black.
    LTaskResult FlattenAlpha();

    // Gives the picture in BGRA32, opaque, as if it lay on a colour 0x00RRGGBB. With kKeepColors only the alpha goes.
    static constexpr uint32_t kKeepColors = 0xFFFFFFFF;
    bool FlattenOntoColor(LImageBuffer& destination, uint32_t color) const;

    // Gives the picture, or a rectangle of it, at another size in the same pixel format. With `fit` it keeps its shape
    // inside that size. The destination ends empty when nothing would be left, and black where nothing is to scale.
    void ScaleTo(LImageBuffer& destination, int32_t width, int32_t height, bool fit, LScaleMethod method) const;
    LTaskResult ScaleRectTo(LTaskProgress& progress, LImageBuffer& destination, const LRectangle& area, int32_t width,
        int32_t height, bool fit, LScaleMethod method) const;

    // These scale the whole source onto the whole destination, which has its size and the same pixel format.
    static bool ScaleSmooth(LImageBuffer& destination, const LImageBuffer& source); // not YUYV and NV12
    static bool ScaleQuality(LImageBuffer& destination, const LImageBuffer& source);
    static LTaskResult ScaleRectNearest(
        LImageBuffer& destination, const LImageBuffer& source, const LScaleArea& area, LTaskProgress& progress);

    // Scales the whole source into a rectangle inside the destination and paints what is around it black. Both have the
    // same pixel format: BGRA32, YUV420 or YUV420Full.
    static bool ScaleIntoRect(LImageBuffer& destination, const LImageBuffer& source, const LRectangle& place);

    // Copies a rectangle between pictures of packed formats, as far as it lies inside both.
    static LTaskResult CopyRect(LTaskProgress& progress, const LImageBuffer& source, LImageBuffer& destination,
        int32_t destination_x, int32_t destination_y, int32_t source_x, int32_t source_y, int32_t width,
        int32_t height);

private:
    uint8_t* FindPlane(int plane) const;

    LImageFormat m_format;
    std::unique_ptr<LImageBufferStore> m_store;
};

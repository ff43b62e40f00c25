/*
 * Copies a rectangle out of a picture turned by a quarter, half or three-quarter turn without ever
 * building the turned picture. Turn describes each source plane by a start address and two steps,
 * so that moving right or down in the turned picture moves some other way through the old memory.
 * Apply clips the area against that turned plane and passes the overlap to CopyPixels, chosen by
 * pixel size.
 */
#include "image/buffers/rotate_crop.h"

#include "image/buffers/area.h"

#include <algorithm>
#include <cstring>

namespace {

// A plane whose pixels are read on a way of their own, so that turning it takes no more than another way.
struct TurnedPlane {
    const uint8_t* origin;
    ptrdiff_t right, down; // from one pixel to the next
    int width, height;
};

// The top left corner of the turned picture decides the origin. A 3 x 2 picture at 90 becomes 2 x
// 3: it starts at the old bottom left pixel, goes right by climbing one old row and down by moving
// one old pixel to the right. Angles other than 90, 180 and 270 count as 0.
TurnedPlane Turn(const uint8_t* data, ptrdiff_t stride, ptrdiff_t size, int width, int height, int angle)
{
    const ptrdiff_t to_right_edge = (width - 1) * size;
    const ptrdiff_t to_bottom_edge = (height - 1) * stride;
    switch (angle) {
    case 90:
        return {data + to_bottom_edge, -stride, size, height, width};
    case 180:
        return {data + to_bottom_edge + to_right_edge, -size, -stride, width, height};
    case 270:
        return {data + to_right_edge, stride, -size, height, width};
    default:
        return {data, size, stride, width, height};
    }
}

template<size_t size>
void CopyPixels(uint8_t* to, size_t to_stride, const TurnedPlane& from, int left, int top, int width, int height)
{
    const uint8_t* origin = from.origin + left * from.right + top * from.down;
    // When a step right is one pixel forward in memory, whole rows can be copied. At 180 the step
    // is minus one pixel, so that case takes the tiles below.
    if (from.right == size) {
        for (int y = 0; y < height; ++y)
            std::memcpy(to + y * to_stride, origin + y * from.down, width * size);
        return;
    }
    constexpr int tile = 16; // turned rows are columns: a tile at a time stays in the cache
    for (int tile_y = 0; tile_y < height; tile_y += tile) {
        for (int tile_x = 0; tile_x < width; tile_x += tile) {
            const int right = std::min(tile_x + tile, width);
            for (int y = tile_y; y < std::min(tile_y + tile, height); ++y) {
                for (int x = tile_x; x < right; ++x)
                    std::memcpy(to + y * to_stride + x * size, origin + x * from.right + y * from.down, size);
            }
        }
    }
}

} // namespace

LTaskResult LImageRotateCrop::Apply(LImageBuffer& destination, const LImageBuffer& source) const
{
    const LPixelFormat format = source.GetPixelFormat();
    const bool planar = format == LPixelFormat::YUV420 || format == LPixelFormat::YUV420Full;
    // Create comes last, so that nothing is allocated for formats that cannot be handled.
    if (!source.IsValid() || destination.GetPixelFormat() != format || !(planar || LIsPackedRGBFormat(format)) ||
        !destination.Create())
        return LTaskResult::Failed;

    const int size = planar ? 1 : LBytesPerPixel(format);
    const auto copy = size == 1 ? CopyPixels<1> : size == 2 ? CopyPixels<2> : size == 3 ? CopyPixels<3> : CopyPixels<4>;
    const LImageFormat& from = source.GetFormat();
    const LImageFormat& to = destination.GetFormat();
    for (int plane = 0; plane < from.GetPlaneCount(); ++plane) {
        const TurnedPlane turned = Turn(source.GetData(plane), from.strides[plane], size, from.GetPlaneWidth(plane),
            from.GetPlaneHeight(plane), angle);
        // The planes after the first have half the resolution, so the area's corner is halved for
        // them.
        const int shift = plane > 0 ? 1 : 0;
        const int width = to.GetPlaneWidth(plane);
        const int height = to.GetPlaneHeight(plane);
        const LOverlap x(area.left >> shift, turned.width, 0, width, width);
        const LOverlap y(area.top >> shift, turned.height, 0, height, height);
        // Has to happen before the first plane is copied, since a later fill would wipe out copied
        // pixels.
        if (plane == 0 && (x.length < width || y.length < height))
            destination.FillBlack();
        uint8_t* target = destination.GetRow(y.to, plane) + x.to * size;
        copy(target, to.strides[plane], turned, x.from, y.from, x.length, y.length);
    }
    return LTaskResult::Done;
}

/*
 * Works out sizes and places of pictures by their shape on the screen rather than by their count
 * of pixels.
 */
#include "video/filters/picture_place.h"

#include <cmath>
#include <cstdlib>

static int32_t MakeEven(int64_t length)
{
    return length + length % 2;
}

LImageSize LGetSquarePixelSize(const LImageFormat& picture, LRational display_aspect)
{
    const LImageSize size = {picture.width, picture.height};
    if (display_aspect.num <= 0 || display_aspect.den <= 0)
        return size;
    // One side is stretched rather than the other shrunk: 720x576 shown at 16:9 becomes 1024x576,
    // while 720x480 at 4:3 would need a width of only 640 and so becomes 720x540.
    const int64_t width = int64_t(size.height) * display_aspect.num / display_aspect.den;
    if (width > size.width)
        return {MakeEven(width), MakeEven(size.height)};
    const int64_t height = int64_t(size.width) * display_aspect.den / display_aspect.num;
    return height == size.height ? size : LImageSize{MakeEven(size.width), MakeEven(height)};
}

LRectangle LFindPicturePlace(const LImageFormat& picture, const LImageFormat& target)
{
    LImageSize size = {picture.width, picture.height};
    LImageSize box = {target.width, target.height};
    // With different pixel aspects both are compared in square pixels, and only widths are scaled
    // back. Square 640x480 in a 720x576 target shown at 16:9 gets a box of 1024x576, takes 768x576
    // of it from 128 on, and ends up in columns 90 to 630.
    if (picture.pixelAspect != target.pixelAspect) {
        const LRational shape = target.GetDisplayAspect();
        size = LGetSquarePixelSize(picture, picture.GetDisplayAspect());
        box.width = MakeEven(int64_t(target.height) * shape.num / shape.den);
    }
    LImageSize fitted = LImageFitInside(size, box);
    // A difference of one is taken for rounding; it would leave a black line at one edge.
    if (std::abs(fitted.width - box.width) == 1)
        fitted.width = box.width;
    if (std::abs(fitted.height - box.height) == 1)
        fitted.height = box.height;

    const int32_t left = (box.width - fitted.width) / 2;
    const int32_t top = (box.height - fitted.height) / 2;
    const auto across = [&](int32_t x) { return int32_t(std::lround(double(x) * target.width / box.width)); };
    return {across(left), top, across(left + fitted.width), top + fitted.height};
}

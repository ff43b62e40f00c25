/*
 * Gives a test a picture filled with one colour, a paint context that draws into it, and ways to
 * read the result.
 */
#pragma once

#include "image/buffers/image_buffer.h"
#include "painting/image_paint_context.h"

// A white picture to paint on and to look at.
struct Painted {
    explicit Painted(int32_t width = 100, int32_t height = 100, uint32_t ground = 0xFFFFFFFF)
        : picture(LImageFormat(LPixelFormat::BGRA32, width, height))
    {
        picture.FillColor(ground);
        // The picture is filled before the context is made on it. It is also declared first, so
        // the context is destroyed before the picture.
        target = std::make_unique<LImageDirectPaintContext>(picture);
    }

    LPaintContext& Context() { return target->Context(); }
    uint32_t At(int32_t x, int32_t y) const { return reinterpret_cast<const uint32_t*>(picture.GetRow(y))[x]; }

    // What differs from the ground at the top left corner.
    LRectangle Ink() const
    {
        // Starts inside out, so the first differing pixel sets all four sides. If none differs,
        // right and bottom stay 0. Painting over (0, 0) changes what counts as ground.
        LRectangle ink{picture.GetWidth(), picture.GetHeight(), 0, 0};
        for (int32_t y = 0; y < picture.GetHeight(); ++y) {
            for (int32_t x = 0; x < picture.GetWidth(); ++x) {
                if (At(x, y) != At(0, 0))
                    ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1),
                        std::max(ink.bottom, y + 1)};
            }
        }
        return ink;
    }

    LImageBuffer picture;
    std::unique_ptr<LImageDirectPaintContext> target;
};

#pragma once

// For platform/graphics and platform/ui only.

#include "platform/graphics/picture.h"

#include <QImage>

namespace platform {

// With exactly so many pixels; a null image for an empty picture.
QImage toImage(const Picture& picture, QSize pixels);

// The pixels to draw from when the whole picture covers an area of this size in pixels.
QImage imageForDrawing(const Picture& picture, QSizeF pixels);

Picture toPicture(const QImage& image);

// Shares the memory.
QImage wrapPixels(const Pixels& pixels);

} // namespace platform

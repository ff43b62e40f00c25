#pragma once

// For platform/graphics and platform/ui only.

#include "platform/graphics/canvas.h"

#include <QImage>
#include <QPainter>

namespace platform {

struct Canvas::Surface {
    QImage image; // null when somebody else owns the painter
    std::unique_ptr<QPainter> own;
    QPainter* painter = nullptr;
};

// Paints where the painter paints; the painter outlives the canvas and gets its state back when the canvas goes.
Canvas canvasOn(QPainter& painter);

} // namespace platform

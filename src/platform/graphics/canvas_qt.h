#pragma once

// For platform/graphics and platform/ui only.

#include "platform/graphics/canvas.h"

#include <QImage>
#include <QPainter>

namespace platform {

struct Canvas::Surface {
    explicit Surface(const Pixels& pixels);
    explicit Surface(QPainter& painter);
    ~Surface();

    void save();
    void restore();

    QImage image;
    std::unique_ptr<QPainter> own;
    QPainter* painter;
    int saved = 0;
    bool valid = true;
};

// Paints where the painter paints. The painter outlives the canvas and has its state back when the canvas goes.
Canvas canvasOn(QPainter& painter);

} // namespace platform

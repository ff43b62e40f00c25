#pragma once

// For this folder only.

#include "platform/ui/screen.h"

#include <QPoint>
#include <QRect>

namespace platform {

// Qt counts pixels from the top left of all screens, we from that of the primary one.
QPoint primaryOrigin();
QRect toDesktop(const Rect& pixels);
Rect fromDesktop(const QRect& pixels);

// Like screenOfPixels, but only those of this scale count, if there are any.
Screen screenOfPixels(const Rect& pixels, double scale);

} // namespace platform

#pragma once

// For platform/graphics and platform/ui only.

#include "platform/graphics/font.h"

#include <QFont>

namespace platform {

// For a widget of a window where Qt works in device pixels: as many pixels as the font has points, times the scale of
// the screen (its logical dpi / 96), rounded to whole ones by Qt.
QFont widgetFont(const Font& font);

// For layouts of our own, whatever the screen. Qt knows fonts only in whole sizes and counts in 64ths, so a text is
// laid out at a size that suits it, and everything is divided by this scale.
struct LayoutFont {
    QFont font;
    double scale = 1;
};

const LayoutFont& layoutFont(const Font& font);

} // namespace platform

#pragma once

// For platform/graphics and platform/ui only.

#include "platform/graphics/font.h"

#include <QFont>

namespace platform {

// For a widget of a window where Qt works in device pixels: as many pixels as the font has points, times the scale of
// the screen (its logical dpi / 96).
QFont widgetFont(const Font& font);

// For layouts of our own: as many units as the font has points, whatever the screen.
QFont layoutFont(const Font& font);

} // namespace platform
